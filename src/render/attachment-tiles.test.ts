/*
 * Checks the composer's tiles from the outside: files are pushed into the shared `attachedFiles`,
 * the preview is drawn, and the assertions read the markup or press its buttons. Removal is
 * followed through to the store and the archive blobs. Fresh state, a fresh page and an emptied
 * list stand before each test, since all three are shared.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { state } from '#core/state'
import { zipBlobs } from '#files/archives/zip'
import { type Attachment, attachedFiles } from '#files/attachment'
import { byId } from '#kit/page'
import { renderPreview, tileSizeFor76 } from '#render/attachment-tiles'
import { wordsOf } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
  // Emptied in place, because the renderer imports this very array and would not see a new one.
  attachedFiles.length = 0
})

const twelve = Array.from({ length: 12 }, (_, place) => ({ name: `${place}.txt` }))

/**
 * Adds to the files already attached rather than replacing them; a name that is given wins over
 * 'a'.
 */
const show = (...files: Partial<Attachment>[]) => {
  attachedFiles.push(...files.map((file) => ({ name: 'a', ...file })))
  renderPreview()
  return byId('filePreview')
}

test.each<[Partial<Attachment>, string]>([
  [{ status: 'ready', pageCount20: 4, pdfImagePages65: 2, text: 'x' }, '✓ Ready · 4 pages · 2 diagram pages'],
  [{ status: 'ready', zipKey: 'z', zipManifest: twelve }, '✓ 12 files'],
  [{ status: 'ready', zipKey: 'z', zipManifest: twelve, readPartial20: true }, '✓ 12 files · read in part'],
  [{ status: 'ready', readPartial20: true }, '✓ Partial — some pages could not be read'],
  [{ status: 'ready', truncated: true }, '✓ Partial'],
  [{ status: 'unreadable', truncated: true }, '! Attached, not read'],
  [{ status: 'error', error: 'Too large' }, '× Too large'],
  [{ status: 'loading', warn: 'Slow', stage: 'Unzipping…' }, '⚠ Unzipping…'],
  [{ status: 'loading' }, ''],
])('%o reads "%s"', (file, line) => {
  expect(wordsOf(show(file), '.tile-line').join()).toBe(line)
})

test('a file that is taken out gives up what it held, as far as nobody else needs it', () => {
  const released = vi.fn().mockResolvedValue(0)
  late.fileStore20 = { get: async () => null, releaseRef: released }
  zipBlobs.set('z', new Blob())
  const box = show(
    { name: 'one.zip', zipKey: 'z', attachmentId20: 'id' },
    { name: 'two.zip', zipKey: 'z' },
    { name: '' },
  )
  // Copied first, as each removal splices `attachedFiles`.
  const [first, second] = [...attachedFiles]
  const press = (name: string) => box.querySelector<HTMLElement>(`[aria-label="Remove ${name}"]`)!.click()
  press('one.zip')
  // The blob of 'z' stays, for two.zip still names it; the next removal takes the last user away.
  expect([first!.removed20, released.mock.calls, zipBlobs.has('z')]).toEqual([true, [['id']], true])
  press('two.zip')
  expect([attachedFiles.includes(second!), zipBlobs.has('z')]).toEqual([false, false])
  press('file')
  expect(box.children).toHaveLength(0)
})

test('the user is told when the model that was picked sees no pictures', () => {
  const chat = newChat('', { model76: 'liquid/lfm-3-1.7b:free' })
  Object.assign(state, { chats: { [chat.id]: chat }, currentChatId: chat.id })
  expect(show({ status: 'ready' }).textContent).not.toContain("can't read images")
  expect(show({ dataUrl: 'data:image/png;base64,AAAA' }).textContent).toContain("This model can't read images.")
})

test('sent files get smaller the more there are', () => {
  // With a base of 88, three files give 88 × 0.85 = 74.8, so 75; thirteen pass the last step and
  // give 88 × 0.42 = 36.96, so 37.
  expect([1, 2, 3, 4, 5, 6, 7, 8, 9, 12, 13].map((count) => tileSizeFor76(count, 88))).toEqual([
    88, 88, 75, 66, 56, 56, 49, 49, 42, 42, 37,
  ])
})
