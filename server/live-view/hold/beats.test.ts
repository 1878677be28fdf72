import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Beats, openBeats } from './beats'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Each is asked for so many milliseconds after the answer before. */
function fetchAll(beats: Beats, ...all: [address: string, after: number][]): void {
  for (const [address, after] of all) {
    vi.advanceTimersByTime(after)
    beats.ask('GET', `https://a.example${address}`)
    beats.answer('GET', `https://a.example${address}`)
  }
}
const has = (beats: Beats, address: string) => beats.has('GET', `https://a.example${address}`)

test('a chat pauses before it asks for news again, and does so on the next page as well', () => {
  const beats = openBeats()
  fetchAll(beats, ['/news?after=0', 0], ['/news?after=1', 1200])
  beats.arrive()
  expect([has(beats, '/news?after=0'), has(beats, '/prices')]).toEqual([true, false])
})

test('neither does a list that comes bit by bit, nor what is looked up by one press after the other', () => {
  const beats = openBeats()
  fetchAll(beats, ['/list?page=1', 0], ['/list?page=2', 50], ['/list?page=3', 50], ['/days/5', 0])
  beats.press()
  fetchAll(beats, ['/days/6', 5000], ['/days/7', 5000])
  expect([has(beats, '/list?page=4'), has(beats, '/days/8')]).toEqual([false, false])
})
