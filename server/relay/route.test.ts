/*
 * Checks what the route endpoint proposes for a message, with a scripted model server in place of
 * a real one. Each test starts the app with that server's address, asks over the relay and
 * compares the whole JSON answer. A usable reply becomes a proposal; a reply that can't be used,
 * an error, an absent model and a slow one all end as unsure.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { localApp } from '../../tests/support/local-app'
import { type Script, startModels } from '../../tests/support/model-server'

const unsure = { intent: 'unsure' }

// In the first row the JSON stands in a code fence and names no wish, so the user's message is
// expected in its place.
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
  const { ask } = localApp({ MODEL_URL: models.url })
  expect(await (await ask('/relay/route', { body: { message: 'Good morning' } })).json()).toEqual(proposal)
})

test('without a model nothing is proposed', async () => {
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
    // This signal replaces the real time limit. It aborts once the server has been asked more
    // often than when the signal was made, so the test needn't wait.
    const limit = new AbortController()
    const before = models.asked.length
    void models.heard(() => models.asked.length > before).then(() => limit.abort())
    return limit.signal
  })
  const { ask } = localApp({ MODEL_URL: models.url, MODEL_NAME: 'm' })
  for (const _ of 'abcd') {
    expect(await (await ask('/relay/route', { body: { message: 'Good morning' } })).json()).toEqual(unsure)
  }
  // Four questions, two requests: the third and fourth are answered without asking the model.
  expect(models.asked).toHaveLength(2)
})
