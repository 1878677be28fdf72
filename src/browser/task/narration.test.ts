/*
 * Checks with fake timers that the reading line appears only after four seconds of waiting and
 * gives way to the next line.
 */
import { expect, test, vi } from 'vitest'
import { taskOf } from '#browser/task/judging.fixture'
import { lvLine5, whileRead } from '#browser/task/narration'
import type { Message } from '#core/records'

test('whoever waits for a slow model sees that the page is being read, until there is something else to tell', async () => {
  vi.useFakeTimers()
  const message: Message = { role: 'assistant', content: '', ts: 1, lvTask: taskOf('Book a table') }
  const reads = (ms: number) => whileRead(message, new Promise((done) => setTimeout(done, ms)))
  lvLine5(message, 'Clicked "Book"')
  // Done after one second, which clears the timer before it can write anything.
  const quick = reads(1000)
  await vi.advanceTimersByTimeAsync(10_000)
  await quick
  expect(message.lvTask?.lines).toEqual(['Clicked "Book"'])
  // Takes 15 seconds, so the line is there when 10 have passed. It stays after the read has ended,
  // until the next lvLine5 filters it out.
  const slow = reads(15_000)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(message.lvTask?.lines).toEqual(['Clicked "Book"', 'Reading the page…'])
  await vi.advanceTimersByTimeAsync(10_000)
  await slow
  lvLine5(message, 'Clicked "Send"')
  expect(message.lvTask?.lines).toEqual(['Clicked "Book"', 'Clicked "Send"'])
  vi.useRealTimers()
})
