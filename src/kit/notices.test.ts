/*
 * Checks the notices on a page opened anew for each test: their kinds, how long they stay, how
 * many stand at once and what keeps one from leaving. The clock is a fake one and moves only when
 * a test advances it. A notice leaves in two steps: when its time is up its row counts as closing,
 * and a little later the row is removed. `texts` shows the first step, the number of children the
 * second.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { clearNotices, displaySurface20, notify20, sessionState20 } from '#kit/notices'
import { deviceWith } from '../../tests/support/device'
import { openPage } from '../../tests/support/page'

const stack = () => document.getElementById('notify20')!
/**
 * Rows on their way out have `data-closing` and are left out, though they are still in the page.
 */
const texts = () =>
  Array.from(stack().querySelectorAll('.notify-row20:not([data-closing]) span'), (one) => one.textContent)

beforeEach(() => {
  vi.useFakeTimers()
  openPage()
})

// One argument alone is the text of a `done` notice, unless it is `done` itself: then the text is
// empty. Of 300 signs 280 are left.
test.each([
  [['Saved'], 'done', 'Saved', 4000],
  [['done'], 'done', '', 4000],
  [['action', 'Choose one'], 'action', 'Choose one', 5000],
  [['fail', 'x'.repeat(300)], 'fail', 'x'.repeat(280), 8000],
] as const)('%o is a notice of its kind, for its time', (args, type, text, time) => {
  const notice = notify20(...(args as [string]))
  expect(notice).toMatchObject({ type, text })
  const row = stack().lastElementChild!
  expect(row.className).toContain(`notify-row20 notify-${type}`)
  expect(row.getAttribute('role')).toBe(type === 'fail' ? 'alert' : 'status')
  expect(texts()).toEqual([text])
  vi.advanceTimersByTime(time - 1)
  expect(texts()).toEqual([text])
  vi.advanceTimersByTime(1)
  // Its time is up, but the row stays for 180 ms more while it closes.
  expect([texts(), stack().childElementCount]).toEqual([[], 1])
  vi.advanceTimersByTime(180)
  expect(stack().childElementCount).toBe(0)
})

const readAll = (...said: [type: 'done' | 'fail', text: string][]) => {
  for (const [type, text] of said) notify20(type, text)
  return texts()
}

test.each([
  ['on a desk four', 'none', ['2', '3', '4', '5']],
  ['on a phone three', '(max-width: 600px)', ['3', '4', '5']],
])('%s stand at once, the oldest goes first', (_, device, left) => {
  deviceWith(device)
  expect(readAll(...['1', '2', '3', '4', '5'].map((text) => ['done', text] as ['done', string]))).toEqual(left)
})

test('a failure stays its time, whatever comes after', () => {
  const later = ['1', '2', '3', '4', '5'].map((text) => ['done', text] as ['done', string])
  // The failure keeps one of the four places, so `1` and `2` go although it is older.
  expect(readAll(['fail', 'Not saved'], ...later)).toEqual(['Not saved', '3', '4', '5'])
  clearNotices()
  expect(texts()).toEqual(['Not saved'])
  // No time had passed until here, so the failure has its full 8000 ms: 7999 and 1.
  vi.advanceTimersByTime(7999)
  expect(texts()).toEqual(['Not saved'])
  vi.advanceTimersByTime(1)
  expect(texts()).toEqual([])
})

test('what is said again stands there once', () => {
  // The earlier `Saved` goes, and the later one stands behind `Copied`.
  expect(readAll(['done', 'Saved'], ['done', 'Copied'], ['done', 'Saved'])).toEqual(['Copied', 'Saved'])
})

test('one that somebody is about to press stays', () => {
  notify20('0')
  stack().querySelector('button')!.focus()
  for (const text of ['1', '2', '3', '4']) notify20(text)
  // With the focus in it, `0` keeps its place and `1`, the next oldest, goes.
  expect(texts()).toEqual(['0', '2', '3', '4'])
  vi.advanceTimersByTime(20_000)
  expect(texts()).toEqual(['0'])
  ;(document.activeElement as HTMLElement).blur()
  vi.advanceTimersByTime(4000)
  expect(texts()).toEqual([])
})

describe('while the pointer is over it', () => {
  // Sent to the row itself, since an event made like this doesn't bubble.
  const hover = (type: string) => stack().firstElementChild!.dispatchEvent(new Event(type))

  test('a mouse stops the time', () => {
    deviceWith('(hover: hover) and (pointer: fine)')
    notify20('Saved')
    vi.advanceTimersByTime(3000)
    hover('pointerenter')
    vi.advanceTimersByTime(10_000)
    hover('pointerleave')
    // 3000 ms had run before the pointer came and the 10,000 under it don't count, so 1000 are
    // left.
    vi.advanceTimersByTime(999)
    expect(texts()).toEqual(['Saved'])
    vi.advanceTimersByTime(1)
    expect(texts()).toEqual([])
  })

  test('a finger does not', () => {
    notify20('Saved')
    hover('pointerenter')
    vi.advanceTimersByTime(4000)
    expect(texts()).toEqual([])
  })
})

test('with less motion a dismissed notice is gone at once', () => {
  deviceWith('(prefers-reduced-motion: reduce)')
  notify20('Saved')
  stack().querySelector('button')!.click()
  expect(stack().childElementCount).toBe(0)
})

test('the stack lies above open settings until it is empty', () => {
  document.getElementById('settingsDesktop76')!.classList.add('open')
  notify20('Saved')
  expect(stack().classList).toContain('notify-above191')
  // 4000 ms in view and 180 for the exit.
  vi.advanceTimersByTime(4180)
  expect(stack().classList).not.toContain('notify-above191')
})

test('without its place in the page a notice shows nothing', () => {
  document.body.innerHTML = ''
  expect(notify20('Saved')).toBeNull()
})

test('there is one surface and one model session for the page', () => {
  displaySurface20().open('image')
  // The second call gets the same surface: it knows that `image` was open.
  expect(displaySurface20().open('browser')).toEqual({ opened: true, closed: 'image' })
  sessionState20().set('connecting')
  expect(window.__vexoraSession20?.state).toBe('connecting')
})

test('a notice that comes from a drawer stands above the composer once that has closed', () => {
  const composer = document.querySelector('.input-area')!
  const drawer = document.createElement('div')
  vi.spyOn(composer, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, innerHeight - 100, innerWidth, 100))
  const inFront = vi.fn((): Element[] => [drawer, composer])
  Object.assign(document, { elementsFromPoint: inFront })
  notify20('action', 'Say what it is about')
  const place = () => document.getElementById('notices')!.style.getPropertyValue('--composer')
  expect(place()).toBe('')
  // Only the notice itself is in front of the composer now, so the composer's 100 pixels count.
  inFront.mockReturnValue([stack().lastElementChild!, composer])
  vi.advanceTimersByTime(400)
  expect(place()).toBe('100px')
  Object.assign(document, { elementsFromPoint: undefined })
})
