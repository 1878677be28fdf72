/*
 * Drives `bindZoom` with made-up pointer events on a small area that holds a picture and a text.
 * Each test gets a new document, a fake clock and a new `Zoom`; `close` is one shared mock,
 * cleared each time. Neither `turn` nor `staysPut` is given, so an enlarged picture goes back to
 * the middle when it is let go.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { bindZoom, type Zoom } from '#render/zoom'

let area: HTMLElement
let picture: HTMLElement
let zoom: Zoom
const close = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  document.body.innerHTML = '<div><img><p>Text</p></div>'
  area = document.querySelector('div')!
  picture = document.querySelector('img')!
  close.mockClear()
  zoom = bindZoom(area, {
    picture: () => picture,
    close,
    // `zoom` is read only when a tap comes, by which time it has been assigned.
    tap: ({ isSecond }) => isSecond && zoom.enlarge(zoom.factor > 1 ? 1 : 2),
  })
})
afterEach(() => void vi.useRealTimers())

type Step = [type: 'down' | 'move' | 'up' | 'cancel', x: number, y: number, pointerId?: number]

/**
 * Pointer 1 is the primary one, whose press makes the pinch code forget earlier fingers. The
 * events must bubble, as they are sent to a child of the area.
 */
function touch(steps: Step[], target: Element = picture, pointerType = 'touch'): void {
  for (const [type, clientX, clientY, pointerId = 1] of steps) {
    const isPrimary = pointerId === 1
    const details = { bubbles: true, clientX, clientY, pointerId, isPrimary, pointerType }
    target.dispatchEvent(new PointerEvent(`pointer${type}`, details))
  }
}

/**
 * Moves by exactly the 8 pixels of `slack`, which must still count as a tap.
 */
const tap = (...rest: [Element?, string?]) => {
  touch(
    [
      ['down', 0, 0],
      ['move', 0, 8],
      ['up', 0, 8],
    ],
    ...rest,
  )
}

// Letting go closes only past 120, so 121 does and 120 doesn't.
test.each([
  [150, 1],
  [121, 1],
  [120, 0],
])('a pull of %d pixels closes %d times', (distance, times) => {
  touch([
    ['down', 0, 0],
    ['move', 0, distance],
  ])
  expect(area.style.translate).toBe(`0 ${distance}px`)
  // The area follows no further than 200 pixels. Coming back before the release shows that the
  // last position decides, not the furthest.
  touch([['move', 0, 900]])
  expect(area.style.translate).toBe('0 200px')
  touch([
    ['move', 0, distance],
    ['up', 0, distance],
  ])
  expect([close.mock.calls.length, area.style.translate]).toEqual([times, ''])
})

test('two taps enlarge and two more lead back, and a slow pair is none', () => {
  tap()
  // A gap of 300 ms is already too long for a pair, but the late tap counts as a new first one, so
  // the tap 100 ms after it enlarges.
  vi.advanceTimersByTime(300)
  tap()
  expect(zoom.factor).toBe(1)
  vi.advanceTimersByTime(100)
  tap()
  expect([zoom.factor, picture.style.transform]).toEqual([2, 'translate(0px, 0px) scale(2)'])
  tap()
  tap()
  expect([zoom.factor, picture.style.transform]).toEqual([1, ''])
  touch([['down', 0, 0]])
  // Held for 300 ms, this press is no tap, so the one after it stands alone.
  vi.advanceTimersByTime(300)
  touch([['up', 0, 0]])
  tap()
  expect(zoom.factor).toBe(1)
})

test('two fingers enlarge up to four times, and then one moves the picture about', () => {
  // The fingers start 100 apart: at 250 the factor is 2.5, and at 900 it would be 9 but stops at
  // 4.
  touch([
    ['down', 0, 0],
    ['down', 100, 0, 2],
    ['move', 250, 0, 2],
  ])
  expect(zoom.factor).toBe(2.5)
  touch([['move', 900, 0, 2]])
  expect(zoom.factor).toBe(4)
  touch([
    ['up', 900, 0, 2],
    ['up', 0, 0],
  ])
  touch([
    ['down', 0, 0],
    ['move', 30, 200],
  ])
  expect(picture.style.transform).toBe('translate(30px, 200px) scale(4)')
  touch([['up', 30, 200]])
  expect([close.mock.calls.length, picture.style.transform]).toEqual([0, 'translate(0px, 0px) scale(4)'])
  // From 4, closing the fingers from 100 to 1 would give 0.04, which is raised to 1. The finger
  // that stays down no longer changes the factor.
  touch([
    ['down', 0, 0],
    ['down', 100, 0, 2],
    ['move', 1, 0, 2],
    ['up', 1, 0, 2],
    ['move', 0, 300],
    ['up', 0, 300],
  ])
  expect(zoom.factor).toBe(1)
})

test('a mouse selects text, and moves pictures alone', () => {
  const text = area.querySelector('p')!
  touch(
    [
      ['down', 0, 0],
      ['move', 0, 300],
      ['up', 0, 300],
    ],
    text,
    'mouse',
  )
  tap(text, 'mouse')
  tap(text, 'mouse')
  expect([close.mock.calls.length, zoom.factor]).toEqual([0, 1])
  // On the picture the same 300 pixels count as a pull, and they are past the 120 that close.
  touch(
    [
      ['down', 0, 0],
      ['move', 0, 300],
      ['up', 0, 300],
    ],
    picture,
    'mouse',
  )
  expect(close).toHaveBeenCalledOnce()
})
