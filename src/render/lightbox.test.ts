/*
 * Drives the picture viewer through the real page elements: each test opens it over a chat with
 * three pictures, then presses keys and buttons and reads the page. The viewer keeps its state in
 * its module and hides itself by a timer, so the setup uses fake timers and closes it after each
 * test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { late } from '#core/late'
import { displaySurface20 } from '#kit/notices'
import { byId } from '#kit/page'
import { closeLightbox, openLightbox } from '#render/lightbox'
import { says, showChat } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'

/**
 * The name is encoded into the address, so each picture has its own; the viewer finds its place by
 * address.
 */
const picture = (name: string) => ({ name, dataUrl: `data:image/png;base64,${btoa(name)}` })
const files = ['a.png', 'b.png', 'c.png'].map(picture)

beforeEach(() => {
  vi.useFakeTimers()
  freshState()
  // The pictures are spread over two messages, so a count of three shows that the viewer goes
  // beyond one message.
  showChat([says('user', 'One', { files: files.slice(0, 2) }), says('user', 'Two', { files: files.slice(2) })])
  // Closing only starts the timer. Running it before the real timers return keeps a late hide out
  // of the next test.
  onTestFinished(() => {
    closeLightbox()
    vi.runAllTimers()
    vi.useRealTimers()
  })
})

const shown = () => byId<HTMLImageElement>('lbImg').alt
const key = (name: string) => byId('lightbox').dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true }))

test('the viewer goes through the pictures of the conversation', () => {
  openLightbox(files[1]!.dataUrl, 'b.png')
  expect(byId('lbPlace').textContent).toBe('2 / 3')
  key('ArrowRight')
  // The second press finds nothing after c.png and leaves it shown.
  key('ArrowRight')
  expect([shown(), byId('lbNext').hidden]).toEqual(['c.png', true])
  byId('lbPrevious').click()
  key('ArrowLeft')
  expect([shown(), byId('lbPrevious').hidden]).toEqual(['a.png', true])
  // This address is not in the chat, so there is no place and nothing to turn to; without a name
  // the alt text is "Picture".
  openLightbox('data:image/png;base64,AAAA')
  expect([shown(), byId('lbPlace').textContent, byId('lbNext').hidden]).toEqual(['Picture', '', true])
})

test('a press on the picture enlarges it, and opening it again ends the closing', () => {
  late.lvClose102 = vi.fn()
  displaySurface20().open('browser')
  openLightbox(files[0]!.dataUrl, 'a.png')
  expect([displaySurface20().surface, vi.mocked(late.lvClose102).mock.calls.length]).toEqual(['image', 1])
  // A click made by script has detail 0, so the picture's own click listener handles it.
  byId('lbImg').click()
  expect(byId('lightbox').classList).toContain('enlarged68')
  byId('lbImg').click()
  expect(byId('lightbox').classList).not.toContain('enlarged68')

  byId('lbClose2').click()
  // The surface is released at once, while the element is still on its way out.
  expect([byId('lightbox').dataset.closing, displaySurface20().surface]).toEqual(['true', 'none'])
  vi.advanceTimersByTime(100)
  // Opened 100 ms into the closing. Were the old timer still running, the next 1000 ms would hide
  // the viewer again.
  openLightbox(files[1]!.dataUrl, 'b.png')
  vi.advanceTimersByTime(1000)
  expect([byId('lightbox').classList.contains('hidden'), shown()]).toEqual([false, 'b.png'])
  byId('lbStage').click()
  vi.advanceTimersByTime(180)
  expect([byId('lightbox').classList.contains('hidden'), byId('lbImg').getAttribute('src')]).toEqual([true, null])
})

test('a reply quotes the picture below what is written already', () => {
  const field = byId<HTMLTextAreaElement>('promptInput')
  for (const before of ['', 'Look:']) {
    field.value = before
    openLightbox(files[0]!.dataUrl, 'a.png')
    byId('lbReplyBtn').click()
    // An empty field gets no line break in front; "Look:" gets one, so the quote starts on its own
    // line.
    expect(field.value).toBe(`${before && `${before}\n`}> [image: a.png]\n`)
  }
})

// Each row gives the error that share rejects with, whether the clipboard works, and the notice
// expected. An AbortError brings no notice, even where copying would work.
test.each([
  ['AbortError', true, ''],
  ['NotAllowedError', true, 'Sharing is not available here — image link copied.'],
  ['NotAllowedError', false, 'Could not share this image.'],
])('a share that ends with %s, where copying works: %s', async (name, copies, notice) => {
  const share = vi.fn().mockRejectedValue(Object.assign(new Error(), { name }))
  const writeText = copies ? async () => undefined : () => Promise.reject(new Error())
  vi.stubGlobal('isSecureContext', true)
  vi.stubGlobal('navigator', Object.assign(Object.create(navigator), { share, clipboard: { writeText } }))
  onTestFinished(() => void vi.unstubAllGlobals())
  openLightbox('https://pictures.example/a.png', 'a.png')
  byId('lbShareBtn').click()
  await vi.advanceTimersByTimeAsync(0)
  expect(share).toHaveBeenCalledWith({ title: 'a.png', url: 'https://pictures.example/a.png' })
  // Cuts off the closing sign at the end of the notice, leaving its words.
  expect(byId('notify20').textContent.trim().replace(/\s+✕$/, '')).toBe(notice)
})
