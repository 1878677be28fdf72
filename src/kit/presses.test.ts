/*
 * Sends made-up pointer events to a single button and compares, in order, what the gesture given
 * to `onPresses` was told. The clock is a fake one, which also moves the time stamps of the
 * events, so a hold of 500 ms passes at once.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { onPresses, type Trail } from '#kit/presses'

beforeEach(() => {
  vi.useFakeTimers()
  document.body.innerHTML = '<button>Hi</button>'
  return () => vi.useRealTimers()
})

const button = () => document.querySelector('button')!

function point(type: string, clientX = 0, clientY = 0, more: PointerEventInit = {}): void {
  button().dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, clientX, clientY, ...more }))
}

/**
 * Sets no `slack`, so the default of 10 pixels holds. The list it returns goes on filling while
 * the test runs.
 */
function watch(): unknown[] {
  const said: unknown[] = []
  const where = ({ right, down, time, hasMoved }: Trail) => [right, down, time, hasMoved]
  onPresses(button(), () => ({
    hold: { after: 500, act: () => said.push('held') },
    move: (trail) => said.push(['moved', ...where(trail)]),
    end: (trail) => said.push(['ended', ...where(trail)]),
    cancel: () => said.push('cancelled'),
  }))
  return said
}

test('a press that rests is held, and the click after it means nothing', () => {
  const said = watch()
  const click = vi.fn()
  button().addEventListener('click', click)
  point('pointerdown')
  point('pointermove', 10, -10)
  vi.advanceTimersByTime(500)
  point('pointerup')
  button().click()
  // A move of exactly 10 is still within the slack, so the timer fires. The release then finds no
  // listener left, and the first click is stopped at the window before it reaches the button.
  expect([said, click.mock.calls.length]).toEqual([[['moved', 10, -10, 0, false], 'held'], 0])
  button().click()
  expect(click).toHaveBeenCalledOnce()
})

test('a press that rests is held also where the page was too busy to look at the clock', () => {
  const said = watch()
  point('pointerdown')
  // The clock jumps by 500 ms but the timer doesn't run, so the release itself has to notice the
  // hold. It clears the timer too, or "held" would come twice.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 500)
  point('pointerup')
  vi.advanceTimersByTime(500)
  expect(said).toEqual(['held'])
})

test('a press that moves ends where it is let go, however long it takes', () => {
  const said = watch()
  point('pointerdown', 5, 5)
  // 16 - 5 = 11 is over the slack and ends the wait for the hold. Coming back to 1 pixel from the
  // start doesn't undo that.
  point('pointermove', 16, 5)
  vi.advanceTimersByTime(700)
  point('pointerup', 6, 5)
  expect(said).toEqual([
    ['moved', 11, 0, 0, true],
    ['ended', 1, 0, 700, true],
  ])
})

test('a second finger, the browser and other buttons end a press or begin none', () => {
  const said = watch()
  point('pointerdown')
  // This gives up the first press and begins none: the first "cancelled". The second belongs to
  // the next press, which `pointercancel` ends.
  point('pointerdown', 50, 0, { isPrimary: false })
  point('pointerdown')
  point('pointercancel')
  point('pointerdown', 0, 0, { button: 2 })
  vi.advanceTimersByTime(1000)
  point('pointerup')
  expect(said).toEqual(['cancelled', 'cancelled'])
})
