/*
 * Plays through what happens when a widget's page is shown, the browser ends, and the same page is
 * shown again. Notes in `localStorage` outlive such an end while the module's own memory doesn't,
 * and the tests rest on that difference. Fake timers have to be on before the first page opens, so
 * that the clock and the removal of notes are both in the test's hands.
 */
import { afterEach, expect, test, vi } from 'vitest'

let { showInFrame } = await import('#render/sealed-frame')

afterEach(() => void vi.useRealTimers())

/** The browser has ended Vexora, and it is opened anew. */
async function openAnew(): Promise<void> {
  // A fresh module has forgotten which pages it began itself.
  vi.resetModules()
  ;({ showInFrame } = await import('#render/sealed-frame'))
  // Setting the clock makes the note 30 seconds old without running the timer that would have
  // removed it.
  vi.setSystemTime(Date.now() + 30_000)
}

/** Whether a page runs, and otherwise what stands in its place. */
function opened(page: string): { frame: HTMLIFrameElement; button: HTMLElement | null } {
  document.body.innerHTML = '<div><iframe></iframe></div>'
  const frame = document.querySelector('iframe')!
  showInFrame(frame, page)
  return { frame, button: document.querySelector('.laid-aside') }
}

test('what has held up the whole page is opened by its user alone, and once it goes on, by itself again', async () => {
  vi.useFakeTimers()
  localStorage.clear()
  const loop = '<script>while (true);</script>'
  expect(opened(loop).button).toBeNull()
  await openAnew()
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
  // The note made by the click is taken back after 10 seconds, so 11 are enough to show that the
  // page went on.
  vi.advanceTimersByTime(11_000)
  await openAnew()
  expect([button !== null, opened(loop).button]).toEqual([true, null])
})

test('a page that was only left, or put out of sight, has not stood still', async () => {
  vi.useFakeTimers()
  localStorage.clear()
  for (const sign of ['pagehide', 'visibilitychange']) {
    expect(opened('<p>Plan</p>').button).toBeNull()
    document.dispatchEvent(new Event(sign, { bubbles: true }))
    await openAnew()
  }
  // Each round checks the sign of the round before, so the last sign needs this check after the
  // loop.
  expect(opened('<p>Plan</p>').button).toBeNull()
})

test('nor has one whose chat was left for a moment', () => {
  vi.useFakeTimers()
  localStorage.clear()
  opened('<p>Plan</p>')
  // Four seconds are past the 2 allowed for another tab, yet short of the 10 after which the note
  // goes. Only the module's memory of its own pages prevents a button here.
  vi.advanceTimersByTime(4000)
  expect(opened('<p>Plan</p>').button).toBeNull()
})
