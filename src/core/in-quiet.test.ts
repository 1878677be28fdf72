/*
 * Plays turns with `genStart` and `genEnd81` against questions given to `inQuiet`, and looks at
 * what is asked, in which order, and what each caller gets. The questions are plain functions that
 * write down when they are asked and settle when the test says so, so no model is needed. The last
 * test runs on a false clock, since the pauses there last longer than a test may.
 */
import { expect, test, vi } from 'vitest'
import { inQuiet, quietWork } from '#core/in-quiet'
import { genEnd81, genStart } from '#core/running'

interface Call {
  name: string
  stop: AbortSignal
  done(answer: string): void
}

test('questions that nobody waits for come one by one, between the turns, and make room for each', async () => {
  const calls: Call[] = []
  const ask = (name: string, isWanted?: () => boolean) =>
    inQuiet(name, (stop) => new Promise<string>((done) => calls.push({ name, stop, done })), isWanted)
  const names = () => calls.map(({ name }) => name).join('')
  const reaches = (expected: string) => vi.waitFor(() => expect(names()).toBe(expected))

  const first = genStart('one')
  let isWanted = true
  const [a, b, c] = [ask('a'), ask('b', () => isWanted), ask('c')]
  await new Promise((wake) => setTimeout(wake, 5))
  expect(names()).toBe('')
  genEnd81(first)
  await reaches('a')

  const next = genStart('two')
  // The new turn aborts the signal of the question at once. 'half' therefore arrives as a cut
  // answer and is thrown away, and `a` lines up again, now behind `c`.
  expect(calls[0]!.stop.aborted).toBe(true)
  calls[0]!.done('half')
  // `b` is still in line and is looked at again only when its place comes: it ends with null and
  // is never asked.
  isWanted = false
  genEnd81(next)
  await reaches('ac')
  calls[1]!.done('C')
  await reaches('aca')
  calls[2]!.done('A')
  expect(await Promise.all([a, b, c])).toEqual(['A', null, 'C'])
})

test('one that fails holds up no other', async () => {
  const failed = inQuiet('a', () => Promise.reject(new Error('gone')))
  const next = inQuiet('b', async () => 'B')
  await expect(failed).rejects.toThrow('gone')
  expect(await next).toBe('B')
})

test('the user can see what is being asked, and end it for good', async () => {
  let asked = 0
  const learning = inQuiet('Learning', (stop) => {
    asked += 1
    return new Promise<string>((done) => stop.addEventListener('abort', () => done('half')))
  })
  await vi.waitFor(() => expect(quietWork()?.what).toBe('Learning'))
  quietWork()!.stop()
  // The question itself settles with 'half' on the abort; `inQuiet` throws all the same, so the
  // caller can't take the half for an answer.
  await expect(learning).rejects.toMatchObject({ name: 'AbortError' })
  expect([asked, quietWork()]).toEqual([1, null])
})

test('a slow model is not asked anew between messages that follow each other, but when the user pauses', async () => {
  vi.useFakeTimers()
  let asked = 0
  const slow = (stop: AbortSignal) =>
    new Promise<string>((done) => {
      asked += 1
      const timer = setTimeout(() => done('all'), 60_000)
      stop.addEventListener('abort', () => done('half'))
      stop.addEventListener('abort', () => clearTimeout(timer))
    })
  const learnt = inQuiet('Learning', slow)
  // The first turn cuts the question after 20 s, which sets the pause to 2 × 20 = 40 s. Each gap
  // between the turns is 20 s, too short to ask again.
  for (let message = 0; message < 8; message += 1) {
    await vi.advanceTimersByTimeAsync(20_000)
    const turn = genStart('one')
    await vi.advanceTimersByTimeAsync(5000)
    genEnd81(turn)
  }
  expect(asked).toBe(1)
  // After the last turn 40 s of quiet pass and the second asking takes 60 s, so 120 s are enough.
  await vi.advanceTimersByTimeAsync(120_000)
  expect([await learnt, asked]).toEqual(['all', 2])
  vi.useRealTimers()
})
