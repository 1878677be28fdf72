/*
 * Paints the real screen with one idea, sends pointer events to its row and reads the feedback
 * from the store.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { paint } from '#kit/markup'
import { createIdea105 } from '#memory/goals/ideas'
import { draw, opened } from '#memory/goals/ideas-screen'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

let body: HTMLElement

beforeEach(() => {
  freshState()
  openPage()
  createIdea105(state.ideas105, { title: 'Sell kites' }, 1)
  body = document.createElement('main')
  document.body.append(body)
  paint(body, draw())
  opened(body)
})
afterEach(() => body.remove())

// The first two rows lie exactly on the limits of 60 across, 30 down and 500 ms, which still
// count. The others each miss one limit by 1.
test.each([
  [60, 0, 0, 'like'],
  [-60, 30, 500, 'dislike'],
  [59, 0, 0, ''],
  [80, 31, 0, ''],
  [80, 0, 501, ''],
])('a swipe of %i, %i in %i ms: "%s"', (right, down, time, feedback) => {
  // The clock stands at 0 for the pointerdown and jumps to the given time before the pointerup, so
  // the length of the swipe doesn't depend on the speed of the test.
  const now = vi.spyOn(performance, 'now').mockReturnValue(0)
  const point = (type: string, clientX: number, clientY: number) =>
    body
      .querySelector('[data-press="openIdea"]')!
      .dispatchEvent(Object.assign(new MouseEvent(type, { bubbles: true, clientX, clientY }), { isPrimary: true }))
  point('pointerdown', 100, 100)
  now.mockReturnValue(time)
  point('pointerup', 100 + right, 100 + down)
  expect(state.ideas105.list[0]!.feedback).toBe(feedback)
})
