/*
 * Drives the file sheet the way a user would: each test opens a file, presses the real buttons by
 * their ids and reads what the sheet then says. Translation and the question before a delete are
 * mocked, while copies and downloads are caught in two lists that the tests compare. The preview,
 * the sheet's layer and those lists outlive a test, so the set-up before each one clears them and
 * opens a new page.
 */
import { readFileSync } from 'node:fs'
import { zipSync } from 'fflate'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { late } from '#core/late'
import { state } from '#core/state'
import { trackBlob } from '#files/blobs'
import type { Downloaded } from '#files/downloads'
import * as downloads from '#files/downloads'
import { byId } from '#kit/page'
import { translateLong74 } from '#models/translate'
import { deleteGate105 } from '#render/delete-gate'
import { closeFileSheet, openFilePreview } from '#render/file-preview'
import '#render/offers'
import { filePreview } from '#render/preview-state'
import { says, showChat } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

/**
 * Taken at load, so that the delete test can put it back on `late` before it uses it.
 */
const { VexoraViewer105 } = late

// Vitest lifts these mocks above the imports, so the sheet's modules get them too. The gate agrees
// unless a test says otherwise.
vi.mock('#render/delete-gate', () => ({ deleteGate105: vi.fn(async () => true) }))
vi.mock('#models/translate', () => ({ translateLong74: vi.fn(), tookTooLong: () => false }))

const copied: string[] = []
const saved: [Blob | string, string][] = []
let count = 0

beforeEach(() => {
  freshState()
  // Drops the preview and the raised layer that the former test may have left in module variables,
  // before the next page is opened.
  closeFileSheet()
  openPage()
  copied.length = 0
  saved.length = 0
  vi.stubGlobal('isSecureContext', true)
  Object.defineProperty(navigator, 'clipboard', {
    configurable: true,
    value: { writeText: async (text: string) => copied.push(text) },
  })
  vi.spyOn(downloads, 'downloadBlob').mockImplementation(async (file, name): Promise<Downloaded> => {
    saved.push([file, name])
    return { ok: true }
  })
  // Plain assignments, which unstubAllGlobals does not take back; each test simply sets them
  // again.
  URL.createObjectURL = () => 'blob:shown'
  URL.revokeObjectURL = () => undefined
  onTestFinished(() => void vi.unstubAllGlobals())
})

const body = () => byId('fileSheetBody').textContent
/**
 * A label that ends in "ing…" marks work under way, so this waits until it has gone. A button
 * whose label never changes passes at once.
 */
const press = async (id: string) => {
  byId(id).click()
  await vi.waitFor(() => expect(byId(id).textContent).not.toMatch(/ing…$/))
}

/** Opens a file that the page holds. */
function open(name: string, content: BlobPart, type = ''): Promise<void> {
  // A new address for each file, so the registry can't answer with the blob of an earlier one.
  count += 1
  return openFilePreview(name, trackBlob(`blob:${count}`, new Blob([content], { type })))
}

const archive = (files: Record<string, string>) =>
  new Uint8Array(
    zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, new TextEncoder().encode(text)]))),
  )

test('a long text is shown up to a point and copied to its end', async () => {
  await open('log.txt', 'x'.repeat(70_000))
  // The sheet shows 60,000 of the 70,000 characters and a note, yet the copy below must have all
  // 70,000: copying works from the whole text, not from what is painted.
  expect(body()).toBe(`${'x'.repeat(60_000)}\n… (preview trimmed — Download gives the full file)`)
  await press('fileCopyBtn')
  await vi.waitFor(() => expect(copied.map((text) => text.length)).toEqual([70_000]))
  expect(byId('fileCopyBtn').textContent).toBe('Copied ✓')
})

// Each row ends on a different message: a NUL character in an unknown type, a workbook that can't
// be read, an archive with just a folder in it, and a .zip whose bytes are no archive. The last is
// treated as an archive because of its name.
test.each([
  ['a.bin', 'ab\0cd', 'No preview for this file type — Download saves it as-is.'],
  ['a.xlsx', 'x', 'I could not read that spreadsheet just now.'],
  ['a.zip', archive({ 'folder/': '' }), 'The zip is empty.'],
  ['a.zip', 'no archive', 'Preview failed for this file — Download still works.'],
])('%s says why there is nothing to see', async (name, content, words) => {
  await open(name, content as BlobPart)
  expect(body()).toBe(words)
  expect(byId('fileTranslateBtn').classList).toContain('hidden')
})

test('a workbook is shown as tables, with its numbers as they are printed', async () => {
  await open('costs.xlsx', readFileSync('tests/support/files/costs.xlsx'))
  // Read cell by cell, so that a value in the wrong column fails as well as a wrong value.
  const rows = [...byId('fileSheetBody').querySelectorAll('tr')].map((row) =>
    Array.from(row.querySelectorAll('th, td'), ({ textContent }) => textContent),
  )
  expect(rows.slice(0, 2)).toEqual([
    ['Item', 'Paid on', 'Euro', 'Share'],
    ['Paint', '2026-03-14', '412.5', '91.7%'],
  ])
  expect(byId('fileSheetBody').textContent).not.toContain('##')
})

test('a text is translated and comes back, and an empty one has nothing to translate', async () => {
  state.translationLanguage76 = 'de'
  vi.mocked(translateLong74).mockResolvedValue({ text: 'Guten Morgen' } as never)
  await open('note.md', 'Good morning to all of you')
  await press('fileTranslateBtn')
  expect([body(), byId('fileTranslateBtn').textContent]).toEqual(['Guten Morgen', 'Show original'])
  // Copied while the translation is showing, so the list must hold the translated text. The next
  // press on the translate button brings back the original without a second translation being
  // expected.
  await press('fileCopyBtn')
  await press('fileTranslateBtn')
  expect([copied, body()]).toEqual([['Guten Morgen'], 'Good morning to all of you'])

  // Opened over the former file without closing the sheet, so the buttons must also have let go of
  // the earlier text.
  await open('empty.txt', '')
  await press('fileTranslateBtn')
  expect(byId('notify20').textContent).toContain('There is no readable text to translate.')
  byId('fileCopyBtn').click()
  await vi.waitFor(() => expect(byId('fileCopyBtn').textContent).toBe('No text in file'))
})

test('each file of an archive is looked at, copied and saved by itself', async () => {
  state.translationLanguage76 = 'de'
  vi.mocked(translateLong74).mockResolvedValue({ text: 'Übersetzt' } as never)
  await open('all.zip', archive({ 'docs/': '', 'docs/one.txt': 'The first of the files', 'docs/.env': 'SIZE=2' }))
  const rows = () => Array.from(document.querySelectorAll<HTMLElement>('[data-zip-entry]'))
  // The folder entry "docs/" gets no row, which makes docs/one.txt the first one.
  expect(rows().map((row) => row.textContent)).toEqual(['docs/one.txt›', 'docs/.env›'])
  rows()[0]!.click()
  await vi.waitFor(() => expect(body()).toBe('← All filesThe first of the files'))
  await press('fileTranslateBtn')
  expect(body()).toContain('Übersetzt')
  await press('fileDownloadBtn')

  byId('zipBack53').click()
  rows()[1]!.click()
  await vi.waitFor(() => expect(body()).toContain('SIZE=2'))
  // The first entry was left translated. The label must be back at "Translate" here, since each
  // entry starts from its own original.
  expect([byId('fileSheetName').textContent, byId('fileTranslateBtn').textContent]).toEqual(['docs/.env', 'Translate'])
  await press('fileCopyBtn')
  await press('fileDownloadBtn')
  // The folder is dropped from the saved name, and ".env", which has nothing before its dot, is
  // saved as "file.env".
  expect([copied, saved.map(([, name]) => name)]).toEqual([['SIZE=2'], ['one.txt', 'file.env']])
  byId('zipBack53').click()
  expect(byId('fileSheetName').textContent).toBe('all.zip')
})

test('what is slow never shows up in a sheet that has moved on', async () => {
  let arrive: (answer: Response) => void = () => undefined
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise<Response>((resolve) => {
        // Keeps the resolver, so the test decides when the slow answer comes in.
        arrive = resolve
      }),
  )
  // Not awaited: the call runs as far as the fetch and stops there, so `arrive` is already set
  // when the second file opens.
  const slow = openFilePreview('slow.txt', 'https://files.example/slow')
  await open('quick.txt', 'quick')
  arrive(new Response('slow'))
  // Waiting for the first opening to end shows that the late answer was dropped, not merely still
  // on its way.
  await slow
  expect([body(), byId('fileSheetName').textContent]).toEqual(['quick', 'quick.txt'])
  byId('fileClose').click()
  expect([filePreview, byId('fileSheet').classList.contains('hidden')]).toEqual([null, true])
})

test('a file that the page no longer holds is made anew to be saved, and is marked as saved', async () => {
  const message = says('assistant', '')
  const whenSaved = vi.fn()
  const made = new Blob(['made'])
  // With no address there are no bytes to show, so the sheet explains itself and the download has
  // to call makeBlob.
  await openFilePreview('build.zip', null, message, whenSaved, { makeBlob: async () => made })
  expect(body()).toMatch(/^This file was created in an earlier session/)
  await press('fileDownloadBtn')
  // The second press must neither save the file again nor report it again: one entry in the list
  // and one call are expected.
  await press('fileDownloadBtn')
  expect([saved, message.savedFiles]).toEqual([[[made, 'build.zip']], { 'build.zip': true }])
  expect(whenSaved).toHaveBeenCalledOnce()
})

test('Delete takes the one attachment that is shown, and nothing for a file of an archive', async () => {
  late.VexoraViewer105 = VexoraViewer105
  // Two attachments share a name, so the right one can be found only by the object passed as
  // `file`. The message gets a copy of the list, which leaves this one whole for comparison.
  const files = [{ name: 'image.jpg', dataUrl: 'data:1' }, { name: 'image.jpg', dataUrl: 'data:2' }, { name: 'a.zip' }]
  const message = says('user', '', { files: [...files] })
  showChat([message])
  vi.mocked(deleteGate105).mockResolvedValueOnce(false)
  await openFilePreview('image.jpg', null, message, null, { file: files[1] })
  const offered = (id: string) => [byId('fileSaveBtn105').textContent, byId(id).hidden]
  await vi.waitFor(() => expect(offered('fileDeleteBtn105')).toEqual(['Save to Photos', false]))
  // The gate refuses this first time, so all three attachments stay. The second call meets the
  // default yes and takes away the middle one.
  await VexoraViewer105.deleteFile105()
  expect(message.files).toHaveLength(3)
  await VexoraViewer105.deleteFile105()
  expect([message.files, filePreview]).toEqual([[files[0], files[2]], null])

  // The archive's entry bears the same name as the attachment that is left. Deleting while the
  // entry is shown must not reach that attachment, so the count stays at 2.
  await openFilePreview('a.zip', null, message, null, { zipFiles: [{ name: 'image.jpg', body: 'x' }] })
  await vi.waitFor(() => expect(offered('fileReplyBtn105')).toEqual(['Save', false]))
  document.querySelector<HTMLElement>('[data-zip-entry]')!.click()
  await vi.waitFor(() => byId('zipBack53'))
  await VexoraViewer105.deleteFile105()
  expect(message.files).toHaveLength(2)
})
