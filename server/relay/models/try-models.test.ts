/*
 * Checks which of several model servers gets a question, and what is remembered about them between
 * questions. Scripted servers fail, stall or answer on demand, and connectModels is given them as
 * legs in order of preference. The tests then compare the leg that answered with the calls that
 * each server counted. That memory belongs to one connectModels result, so the tests ask the same
 * one repeatedly, and make a new one where nothing may be known yet.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startModels } from '../../../tests/support/model-server'
import { readChatRequest } from './chat-request'
import { connectModels } from './try-models'

// Vitest moves this above the imports, so the modules under test see these waits in milliseconds
// and a silent server costs a test only a moment.
vi.mock('#rules/wire/patience', () => ({
  PATIENCE: { relay: { silence: 50, list: 2000, signs: 20, answer: 5000, betweenPieces: 5000 } },
}))

test('a leg that was down comes last for a minute', async () => {
  const [first, second] = [await startModels(), await startModels()]
  onTestFinished(() => Promise.all([first.close(), second.close()]).then(() => undefined))
  first.when(() => true, { status: 503 })
  // The clock is handed in, so a minute passes by setting a number.
  let now = 0
  const legs = [first, second].map(({ url }, index) => ({ id: `leg-${index}`, url, key: '', model: 'm' }))
  const models = connectModels(legs, { clock: () => now })
  const request = readChatRequest({ messages: [{ role: 'user', content: 'Hi' }] })!
  const ask = () => models.whole(request, new AbortController().signal)

  expect(await ask()).toMatchObject({ leg: 'leg-1' })
  // Still within the minute after the 503: the first server is not asked again, and its count
  // stays at one.
  now = 59_000
  expect(await ask()).toMatchObject({ leg: 'leg-1' })
  expect(first.asked).toHaveLength(1)
  // The minute is over, so the first leg is back in its old place.
  now = 61_000
  first.reset()
  expect(await ask()).toMatchObject({ leg: 'leg-0' })
})

test('a server that has answered before is away for a moment, not missing', async () => {
  const first = await startModels()
  const legs = [{ id: 'local', url: first.url, key: '', model: '' }]
  const models = connectModels(legs)
  const request = readChatRequest({ messages: [{ role: 'user', content: 'Hi' }] })!
  const ask = () => models.whole(request, new AbortController().signal)
  // The leg names no model, so the name in the outcome was learned from the server.
  expect(await ask()).toMatchObject({ model: 'scripted-model' })
  await first.close()
  expect(await ask()).toMatchObject({ failures: [{ failure: { code: 'PROVIDER_DOWN', needsSetUp: false } }] })
  // The same closed address, but a fresh connection that never heard an answer from it. Now the
  // failure does ask for setting up.
  expect(await connectModels(legs).whole(request, new AbortController().signal)).toMatchObject({
    failures: [{ failure: { needsSetUp: true } }],
  })
})

// A home model that was never set up gives way to the provider. One that was set up doesn't, even
// while it is away, unless the question names the provider's model itself.
test.each([
  [false, '', 'openai'],
  [true, '', undefined],
  [true, 'provider:openai/m', 'openai'],
])('with a home model set up (%s) that is away, “%s” is answered by %s', async (isSet, model, leg) => {
  const provider = await startModels()
  onTestFinished(provider.close)
  const home = { id: 'local', url: 'http://127.0.0.1:9/v1', key: '', model: '', isSet }
  const openai = { id: 'openai', url: provider.url, key: 'k', model: 'm', isProvider: true as const }
  const asked = readChatRequest({ messages: [{ role: 'user', content: 'Hi' }], model })!
  const models = connectModels([home], { providers: [openai] })
  const outcome = await models.whole({ ...asked, asksProviders: true }, new AbortController().signal)
  // An outcome of failures has no leg and reads as undefined, which is what the second row
  // expects.
  expect('leg' in outcome ? outcome.leg : undefined).toBe(leg)
})

/**
 * Shared by the tests below. Its words are private on purpose of the case: they show what is at
 * stake when a question leaves the user's own model.
 */
const request = readChatRequest({ messages: [{ role: 'user', content: 'I found a lump' }], stream: true })!

/** The first leg is the user's own model, the second a service elsewhere. */
async function twoModels() {
  const [own, service] = [await startModels(), await startModels()]
  onTestFinished(async () => {
    await Promise.all([own.close(), service.close()])
  })
  const legs = [own, service].map(({ url }, index) => ({ id: index ? 'zai' : 'local', url, key: '', model: 'm' }))
  return { own, service, models: connectModels(legs) }
}

test('a slow model keeps the question, and says meanwhile that it is at work', async () => {
  const { own, service, models } = await twoModels()
  // A pace of 300 is far beyond the 50 of silence and the 20 of signs set above, so the wait is
  // long enough to matter.
  own.when(() => true, { text: 'See a doctor', pace: 300 })
  const outcome = await models.streamed(request, new AbortController().signal)
  expect(outcome).toMatchObject({ leg: 'local' })
  const pieces = []
  // With failures there is nothing to loop over, and the expectations below fail instead of the
  // loop.
  for await (const piece of 'reply' in outcome ? outcome.reply : []) pieces.push(piece)
  // The empty piece is the sign of work: it reaches the reader before any content does.
  expect(pieces[0]).toEqual({})
  expect(pieces.map(({ content = '' }) => content).join('')).toBe('See a doctor')
  expect(await models.whole(request, new AbortController().signal)).toMatchObject({ leg: 'local' })
  expect(service.asked).toEqual([])
})

test('a server that says nothing at all is passed over at once, and next time not asked first', async () => {
  const { own, service, models } = await twoModels()
  own.when(() => true, { silent: 'before head' })
  own.listsNothing = true
  // The streamed question comes first and finds the server silent. The whole one then profits from
  // what was learned.
  for (const ask of [models.streamed, models.whole]) {
    expect(await ask(request, new AbortController().signal)).toMatchObject({ leg: 'zai' })
  }
  // Two questions were asked: the silent server saw only the first, the service answered both.
  expect([own.asked.length, service.asked.length]).toEqual([1, 2])
  // The call that was given up must also be ended at the server, which notices it a little later,
  // hence the waiting.
  await vi.waitFor(() => expect(own.asked[0]?.stopped).toBe(true))
})

test("what the user's own model refuses is not tried elsewhere", async () => {
  const { own, service, models } = await twoModels()
  own.when(() => true, { status: 400 })
  // Unlike the 503 in the first test, a 400 ends the search: the refusal is the outcome, and the
  // service never sees the question.
  expect(await models.whole(request, new AbortController().signal)).toMatchObject({
    failures: [{ leg: 'local', failure: { code: 'BAD_REQUEST' } }],
  })
  expect(service.asked).toEqual([])
})

test('a service that asks for time gets it', async () => {
  const limited = await startModels()
  onTestFinished(limited.close)
  limited.when(() => true, { status: 429, headers: { 'Retry-After': '60' } })
  let now = 0
  const models = connectModels([{ id: 'local', url: limited.url, key: '', model: 'm' }], { clock: () => now })
  const restMs = async () => {
    const outcome = await models.whole(request, new AbortController().signal)
    // Gives false when the question was answered, which no expected number equals.
    return 'failures' in outcome && outcome.failures[0]?.failure.restMs
  }
  // The header counts in seconds and the failure in milliseconds, so 60 becomes 60,000.
  expect(await restMs()).toBe(60_000)
  now = 40_000
  // At 40,000 of 60,000 there are 20,000 left. This is worked out without a call, so the server's
  // count stays at one.
  expect(await restMs()).toBe(20_000)
  expect(limited.asked).toHaveLength(1)
  // The rest is over, and the server is asked a second time.
  now = 61_000
  await restMs()
  expect(limited.asked).toHaveLength(2)
})

test('a chosen model of the own server answers, also where a service has one of that name', async () => {
  const { own, service, models } = await twoModels()
  const ask = async (more: object) => {
    const request = readChatRequest({ messages: [{ role: 'user', content: 'Hi' }], ...more })!
    return models.whole(request, new AbortController().signal)
  }
  // The prefix "local:" ties the name to the own server. Without it, the same name goes to the
  // service below.
  expect(await ask({ model: 'local:glm-4.5-flash', sessionId: 'A' })).toMatchObject({
    leg: 'local',
    model: 'glm-4.5-flash',
  })
  expect(await ask({ model: 'glm-4.5-flash', sessionId: 'A' })).toMatchObject({ leg: 'zai', model: 'glm-4.5-flash' })
  // A small call between two messages doesn't make the server load another model.
  expect(await ask({})).toMatchObject({ leg: 'local', model: 'glm-4.5-flash' })
  // Nor does one that is gone hold up the next.
  own.when(({ model }) => model === 'glm-4.5-flash', { status: 404 })
  // The 404 concerns the chosen model and not the server, which answers with its usual "m"
  // instead.
  expect(await ask({ model: 'local:glm-4.5-flash', sessionId: 'A' })).toMatchObject({ leg: 'local', model: 'm' })
  // The missing model is no longer the one in use, so a call that names none gets "m" at once.
  expect(await ask({})).toMatchObject({ leg: 'local', model: 'm' })
  // Only the question with the bare name reached the service. The missing model didn't send any
  // there.
  expect(service.asked).toHaveLength(1)
})
