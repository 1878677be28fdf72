/*
 * Asks `/relay/route` to sort a message while a scripted model server plays the model, and
 * compares the JSON that comes back. Where no usable proposal comes, the answer has to be unsure
 * and not an error. Later tests replace AbortSignal.timeout so that a time limit runs out on cue,
 * and the last one depends on its order, since each step builds on what the app has learned about
 * the model's speed.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { type Asked, type Script, startModels } from '../../../tests/support/model-server'

const unsure = { intent: 'unsure' }

// The first row shows that JSON inside a code fence is accepted and that the user's message is
// added to it. The other rows all end as unsure, even the one with a failing server.
test.each<[Script, object]>([
  [{ text: '```json\n{"intent":"chat"}\n```' }, { intent: 'chat', what_user_wants: 'Good morning' }],
  [{ json: { intent: 'unsure' } }, unsure],
  [{ json: { intent: 'terminal_command', terminal: { command: 'rm' } } }, unsure],
  [{ text: 'It is a greeting.' }, unsure],
  [{ status: 500 }, unsure],
])('a model that says %o', async (reply, proposal) => {
  const models = await startModels()
  onTestFinished(models.close)
  models.when(() => true, reply)
  const { ask } = localApp({ MODEL_URL: models.url, MODEL_KEY: 'key' })
  expect(await (await ask('/relay/route', { body: { message: 'Good morning' } })).json()).toEqual(proposal)
})

test('without a model nothing is proposed', async () => {
  // Without an address the relay would try the usual local one, where a real model might answer on
  // somebody's machine.
  const { ask } = localApp({ MODEL_URL: 'http://127.0.0.1:10/v1' })
  expect(await (await ask('/relay/route', { body: { message: 'Good morning' } })).json()).toEqual(unsure)
})

test('a model that is too slow for this is left alone after two tries', async () => {
  const models = await startModels()
  onTestFinished(models.close)
  onTestFinished(() => void vi.restoreAllMocks())
  models.when(() => true, { silent: 'before head' })
  // The time is up as soon as the model has been asked.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => {
    const limit = new AbortController()
    // Counted when the limit is made, so that it runs out only after a further question has
    // arrived and been recorded.
    const before = models.asked.length
    void models.heard(() => models.asked.length > before).then(() => limit.abort())
    return limit.signal
  })
  const { ask } = localApp({ MODEL_URL: models.url, MODEL_KEY: 'key', MODEL_NAME: 'm' })
  for (const _ of 'abcd') {
    expect(await (await ask('/relay/route', { body: { message: 'Good morning' } })).json()).toEqual(unsure)
  }
  // Four messages went out, so at least two were answered without asking the model.
  expect(models.asked).toHaveLength(2)
})

test('nobody waits until a model at home has sorted a message, unless it writes faster than anybody reads', async () => {
  const models = await startModels()
  onTestFinished(models.close)
  const { ask } = localApp({ MODEL_URL: models.url })
  const isTale = ({ question }: Asked) => question === 'Tell me a tale'
  const route = async () => (await ask('/relay/route', { body: { message: 'Good morning' } })).json()
  expect(await route()).toEqual({ ...unsure, isSlow: true })
  expect(models.asked).toEqual([])
  models.reply('Once upon a time. '.repeat(40))
  const messages = [{ role: 'user', content: 'Tell me a tale' }]
  // Reading the answer to its end lets the app see how fast the model writes; only then is it
  // asked to sort.
  await (await ask('/relay/chat', { body: { messages, stream: true } })).text()
  models.when(() => true, { json: { intent: 'chat' } })
  expect(await route()).toMatchObject({ intent: 'chat' })
  // It has others to answer by now: whoever has waited once for that doesn't do so for the next message.
  models.when(() => true, { silent: 'before head' })
  // Only one limit has already run out. The second round would get a real one, and wait for a
  // silent model if it were asked.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(AbortSignal.abort())
  onTestFinished(() => void vi.restoreAllMocks())
  for (const _ of 'ab') expect(await route()).toEqual({ ...unsure, isSlow: true })
  models.reset()
  // One that writes as fast, and only after a while, would take its time for each message twice.
  models.when(isTale, { text: 'Once'.repeat(100), pace: 1100 })
  await (await ask('/relay/chat', { body: { messages, stream: true } })).text()
  expect(await route()).toEqual({ ...unsure, isSlow: true })
})
