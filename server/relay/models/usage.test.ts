/*
 * Sends questions through a local app to model servers that the tests start, then reads back from
 * the relay's routes what was counted. The first test moves a faked date over two days, and covers
 * estimated and reported tokens, the filter by model and a rate limit. The second covers answers
 * that don't come through the chat route.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { startModels } from '../../../tests/support/model-server'
import { proofOf } from '../../../tests/support/vault'

/**
 * Where a server reports no usage, four signs are taken for a token: these 400 make 100 prompt
 * tokens.
 */
const messages = [{ role: 'user', content: 'x'.repeat(400) }]

test('what the models were asked is counted by day, leg and model, and never the words', async () => {
  const [local, groq] = [await startModels(), await startModels()]
  onTestFinished(() => Promise.all([local.close(), groq.close()]).then(() => undefined))
  // Only the date is faked. Timers stay real, so the relay's own waiting still comes to an end.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2026, 0, 5, 12) })
  onTestFinished(() => void vi.useRealTimers())
  const { ask } = localApp({ MODEL_URL: local.url, MODEL_NAME: 'small', GROQ_URL: groq.url })
  const chat = async (more: object) => (await ask('/relay/chat', { body: { messages, ...more } })).text()
  const usage = async (query: string) => (await ask(`/relay/usage?${query}`)).json()

  local.reply('y'.repeat(40))
  await chat({ stream: true })
  vi.setSystemTime(Date.UTC(2026, 0, 6, 12))
  local.reply({ text: 'Hi', usage: { prompt_tokens: 7, completion_tokens: 3 } })
  expect(await chat({})).not.toContain('usage')
  await chat({ model: 'openai/gpt-oss-20b' })

  // The filter leaves out the call to the other model. Both days add up in byModel, 100 + 7 and 10
  // + 3, while the totals are those of today alone.
  expect(await usage('days=2&model=small')).toEqual({
    ok: true,
    totals: { calls: 1, total_tokens: 10, prompt_tokens: 7, completion_tokens: 3 },
    byModel: { local: { small: { calls: 2, total_tokens: 120, prompt_tokens: 107, completion_tokens: 13 } } },
    days: [
      { day: '20260105', totals: { calls: 1, total_tokens: 110, prompt_tokens: 100, completion_tokens: 10 } },
      { day: '20260106', totals: { calls: 1, total_tokens: 10, prompt_tokens: 7, completion_tokens: 3 } },
    ],
  })
  expect(await usage('days=nonsense')).toMatchObject({ totals: { calls: 2 }, days: [{ day: '20260106' }] })

  groq.when(() => true, { status: 429, headers: { 'Retry-After': '60' } })
  // Pinned, so that no other leg answers instead. As the clock stands still, the end of the pause
  // can be compared exactly.
  expect(JSON.parse(await chat({ model: 'openai/gpt-oss-20b', pin: true }))).toMatchObject({
    code: 'RATE_LIMITED',
    userMessage: `The model server at ${new URL(groq.url).host} has too much to do and asks for a pause of 60 seconds.`,
    soonestReset: Date.now() + 60_000,
  })
  // The refused call adds nothing, so groq stays at 1. Local has 1 and not 2, because yesterday's
  // call doesn't count for today.
  expect((await (await ask('/relay/budgets')).json()).budgets).toEqual({
    local: { limit: null, spent: 1, status: 'ok' },
    groq: { limit: null, spent: 1, status: 'rate-limited' },
  })
})

test('a service that is asked alone counts too, and so does a model of the user’s own', async () => {
  const server = await startModels()
  onTestFinished(() => server.close())
  const { ask } = localApp({ POLLINATIONS_URL: server.url })
  await ask('/relay/pollinations/openai', { body: { model: 'openai', messages } })
  const askVault = (path: string, body: object) =>
    ask(`/live-view${path}`, { body, headers: { 'X-Vexo-Install': 'one', 'X-Vexo-Secret': 'two' } })
  const proof = await proofOf(askVault)
  await askVault('/custom/key/save', { ...proof, key: 'k' })
  await askVault('/custom/chat', { ...proof, endpoint: server.url, model: 'mine', messages })
  const { byModel } = await (await ask('/relay/usage')).json()
  expect(byModel).toMatchObject({ pollinations: { openai: { calls: 1 } }, custom: { mine: { calls: 1 } } })
})
