/*
 * Checks how much of a long list is built, with an observer that is fired by hand.
 */
import { expect, test, vi } from 'vitest'
import type { KeyedRow } from '#kit/keyed-rows'
import { paintLongList } from '#kit/long-list'
import { html } from '#kit/markup'

test('rows far down are made when somebody comes near them', () => {
  let look: (entries: unknown[]) => void = () => {}
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(callback: typeof look) {
        look = callback
      }
      observe() {}
      unobserve() {}
    },
  )
  const list = document.createElement('div')
  const made = vi.fn((place: number): KeyedRow => [`${place}`, html`<p>${place}</p>`])
  const rows = (count: number) =>
    function* () {
      for (let place = 0; place < count; place += 1) yield made(place)
    }
  const shown = () => list.querySelectorAll('p').length
  paintLongList(list, rows(500))
  // The ninth is built only to learn that the list goes on; the end mark takes its place.
  expect([shown(), made.mock.calls.length]).toEqual([8, 9])
  look([{ isIntersecting: true, target: list.lastElementChild }])
  expect(shown()).toBe(32)
  paintLongList(list, rows(3))
  expect(list.children).toHaveLength(3)
  // Three rows set the count to 3, so the 32 from before are forgotten: max(8, 3) is 8.
  paintLongList(list, rows(500))
  expect(shown()).toBe(8)
})
