/*
 * Checks how the walk over several model servers chooses, remembers and gives up, using scripted
 * servers as legs. The memory of rests and earlier answers belongs to one connectModels call, so a
 * test keeps its instance to build on it and makes a new one to start without it. Time comes from
 * a clock of the test's own or from faked timers.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startModels } from '../../tests/support/model-server'
import { readChatRequest } from './chat-request'
import { connectModels } from './walk'

test('a leg that was down comes last for a minute', async () => {
  const [first, second] = [await startModels(), await startModels()]
  onTestFinished(() => Promise.all([first.close(), second.close()]).then(() => undefined))
  first.when(() => true, { status: 503 })
  let now = 0
  const legs = [first, second].map(({ url }, index) => ({ id: `leg-${index}`, url, key: '', model: 'm' }))
  const models = connectModels(legs, () => now)
  const request = readChatRequest({ messages: [{ role: 'user', content: 'Hi' }] })!
  const ask = () => models.whole(request, new AbortController().signal)

  expect(await ask()).toMatchObject({ leg: 'leg-1' })
  // The 503 came at 0, so the first leg rests until 60,000. At 59,000 it is still last, the second
  // answers before its turn, and its count stays at one.
  now = 59_000
  expect(await ask()).toMatchObject({ leg: 'leg-1' })
  expect(first.asked).toHaveLength(1)
  now = 61_000
  first.reset()
  expect(await ask()).toMatchObject({ leg: 'leg-0' })
})

test('a server that has answered before is away for a moment, not missing', async () => {
  const first = await startModels()
  // Without a model name the walk asks the server for its list and takes the first entry.
  const legs = [{ id: 'local', url: first.url, key: '', model: '' }]
  const models = connectModels(legs)
  const request = readChatRequest({ messages: [{ role: 'user', content: 'Hi' }] })!
  const ask = () => models.whole(request, new AbortController().signal)
  expect(await ask()).toMatchObject({ model: 'scripted-model' })
  await first.close()
  expect(await ask()).toMatchObject({ failures: [{ failure: { code: 'PROVIDER_DOWN', needsSetUp: false } }] })
  // The same closed server, but a fresh instance doesn't know that it ever answered, so it counts
  // as not set up.
  expect(await connectModels(legs).whole(request, new AbortController().signal)).toMatchObject({
    failures: [{ failure: { needsSetUp: true } }],
  })
})

test('silence is waited for longer when nobody else is left to ask', async () => {
  const silent = await startModels()
  onTestFinished(silent.close)
  silent.when(() => true, { silent: 'after head' })
  // Just these two are faked, so that the real connections to the scripted server go on working.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const legs = ['first', 'last'].map((id) => ({ id, url: silent.url, key: '', model: 'm' }))
  const request = readChatRequest({ messages: [{ role: 'user', content: 'Hi' }], stream: true })!
  // Not awaited yet: it can settle only after the time below has been moved on.
  const outcome = connectModels(legs).streamed(request, new AbortController().signal)
  const asked = (count: number) => vi.waitFor(() => expect(silent.asked).toHaveLength(count), 5000)
  await asked(1)
  await vi.advanceTimersByTimeAsync(40_000)
  await asked(2)
  await vi.advanceTimersByTimeAsync(280_000)
  // Both legs share one server, so its requests stand in the order of the legs. The first was
  // given up within 40 seconds; the last is still open after 280 and ends within the 20 that
  // follow.
  expect(silent.asked.map(({ stopped }) => stopped)).toEqual([true, false])
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await outcome).toMatchObject({ failures: [{ leg: 'first' }, { leg: 'last' }] })
})
