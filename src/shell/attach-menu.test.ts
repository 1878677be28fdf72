/*
 * Runs the attach menu, the drop handling and the chat import on a test page, with a mock standing
 * where files are handed over. Before each test the timers are faked, state and page are set up,
 * and only then are the two modules wired. The tests send clicks and events to the page and read
 * the mock, the recorded pickers or the notice text.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { raise } from '#kit/layers'
import { byId } from '#kit/page'
import { wireAttachMenu } from '#shell/attach-menu'
import { importChat, wireImport } from '#shell/import-chat'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

const handleFiles = vi.fn(async (..._: Parameters<typeof late.handleFiles>) => {})

beforeEach(() => {
  vi.useFakeTimers()
  freshState()
  openPage()
  deviceWith('(any-pointer: coarse)')
  handleFiles.mockClear()
  // This has to come before `wireAttachMenu`, which reads `late.handleFiles` once and wires
  // nothing when it is missing.
  late.handleFiles = handleFiles
  wireAttachMenu()
  wireImport()
})

/** The pickers that were asked for, by the ids of their inputs. */
function watchPickers(): string[] {
  const opened: string[] = []
  // A `function` is needed, since `this` is the input that was clicked. Elements that are not
  // inputs keep their real `click`, so the menu button and its rows still work.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    opened.push(this.id)
  })
  return opened
}

const choose = (kind: string) => {
  byId('attachBtn').click()
  document.querySelector<HTMLElement>(`[data-att="${kind}"]`)!.click()
}

test('without a camera, photos are offered instead; a picker that opened ends the matter', () => {
  const opened = watchPickers()
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  choose('cam')
  // The `cancel` event shows that a picker had opened, so 1500 ms later no other has been asked
  // for. The second round sends no event, and the photo picker follows.
  byId('camInput55').dispatchEvent(new Event('cancel'))
  vi.advanceTimersByTime(1500)
  expect(opened).toEqual(['camInput55'])
  choose('cam')
  vi.advanceTimersByTime(1500)
  expect(opened).toEqual(['camInput55', 'camInput55', 'imgInput55'])
  expect(byId('notify20').textContent).toContain("Camera isn't available here")
})

test('of a folder the first hundred files are taken', async () => {
  const files = Array.from({ length: 150 }, (_, place) => new File([''], `${place}.txt`))
  const folder = byId<HTMLInputElement>('folderInput55')
  Object.defineProperty(folder, 'files', { value: files })
  folder.dispatchEvent(new Event('change'))
  await vi.waitFor(() => expect(handleFiles).toHaveBeenCalledOnce())
  // All 150 files are handed over together with the limit; the wiring itself cuts nothing.
  expect(handleFiles).toHaveBeenCalledWith(files, { maxFiles: 100 })
})

test('a file may be dropped anywhere, a folder is told to come as a ZIP, and nothing falls through a dialog', () => {
  const drop = (dataTransfer: object) => {
    const event = Object.assign(new Event('drop', { bubbles: true, cancelable: true }), { dataTransfer })
    document.body.dispatchEvent(event)
    return event.defaultPrevented
  }
  const [file, folder] = [new File(['a'], 'a.txt'), new File([], 'photos')]
  // Entries are matched to files by place: the second is a directory, so `photos` is left out and
  // only `a.txt` goes on.
  const items = [false, true].map((isDirectory) => ({ webkitGetAsEntry: () => ({ isDirectory }) }))
  expect(drop({ types: ['Files'], files: [file, folder], items })).toBe(true)
  expect(handleFiles).toHaveBeenCalledWith([file])
  expect(byId('notify20').textContent).toContain('pack it into a ZIP')
  expect(drop({ types: ['text/plain'], files: [] })).toBe(false)

  handleFiles.mockClear()
  const lower = raise(byId('projectModal'))
  // Under a dialog the drop is still prevented, or the browser would open the file, but nothing is
  // handed over.
  expect(drop({ types: ['Files'], files: [file], items })).toBe(true)
  lower()
  expect(handleFiles).not.toHaveBeenCalled()
})

test('whoever has no file to import pastes a link, and an empty one is not taken', () => {
  watchPickers()
  importChat()
  byId('importChatFile129').dispatchEvent(new Event('cancel'))
  expect(byId('promptTitle176').textContent).toBe('Import a shared chat')
  byId('promptOk176').click()
  expect(byId('notify20').textContent).toContain('Paste a link first')
  expect(byId('promptModal176').classList.contains('hidden')).toBe(false)
})
