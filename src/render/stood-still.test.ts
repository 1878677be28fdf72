import { afterEach, expect, test, vi } from 'vitest'
import { showInFrame } from '#render/sealed-frame'

afterEach(() => void vi.useRealTimers())

/** As a page that is opened anew: whether it runs what was last seen to begin, and otherwise what stands in its place. */
function opened(page: string): { frame: HTMLIFrameElement; button: HTMLElement | null } {
  document.body.innerHTML = '<div><iframe></iframe></div>'
  const frame = document.querySelector('iframe')!
  showInFrame(frame, page)
  return { frame, button: document.querySelector('.laid-aside') }
}

test('what has held up the whole page is opened by its user alone, and once it goes on, by itself again', () => {
  vi.useFakeTimers()
  localStorage.clear()
  const loop = '<script>while (true);</script>'
  expect(opened(loop).button).toBeNull()
  // Nothing runs any more, until the browser ends it.
  vi.setSystemTime(Date.now() + 30_000)
  const { frame, button } = opened(loop)
  expect([frame.src, frame.style.display]).toEqual(['', 'none'])
  expect(opened('<p>Another</p>').button).toBeNull()
  const again = opened(loop)
  again.button!.click()
  expect([again.frame.src === '', again.frame.style.display, document.querySelector('.laid-aside')]).toEqual([
    false,
    '',
    null,
  ])
  vi.advanceTimersByTime(11_000)
  vi.setSystemTime(Date.now() + 30_000)
  expect([button !== null, opened(loop).button]).toEqual([true, null])
})

test('a page that was only left, or put out of sight, has not stood still', () => {
  vi.useFakeTimers()
  localStorage.clear()
  for (const sign of ['pagehide', 'visibilitychange']) {
    expect(opened('<p>Plan</p>').button).toBeNull()
    document.dispatchEvent(new Event(sign, { bubbles: true }))
    vi.setSystemTime(Date.now() + 30_000)
  }
  expect(opened('<p>Plan</p>').button).toBeNull()
})
