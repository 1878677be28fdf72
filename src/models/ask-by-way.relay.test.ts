import { serve } from '@hono/node-server'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Generation } from '#core/generation'
import { adapters } from '#models/ask-by-way'
import type { Answer, ModelCall, ProviderFailure, ToolDeclaration } from '#models/types'
import { useDeployment } from '#relay/deployment'
import { clientToken } from '../../server/store'
import { localApp } from '../../tests/support/local-app'
import { type ScriptedModels, signal, startModels } from '../../tests/support/model-server'

/** The page's own requests go over the network to the relay that comes with the app. Only the models are scripted. */
async function connect(settings: Record<string, string> = {}): Promise<ScriptedModels> {
  const models = await service()
  const app = localApp({ MODEL_URL: models.url, ...settings })
  const port = await new Promise<number>((ready) => {
    const server = serve({ fetch: app.fetch, hostname: '127.0.0.1', port: 0 }, (address) => ready(address.port))
    onTestFinished(() => void server.close())
  })
  const token = clientToken(app.dataDir)
  useDeployment({ relay: `http://127.0.0.1:${port}/relay`, token, origin: '', liveView: '' })
  return models
}

async function service(): Promise<ScriptedModels> {
  const models = await startModels()
  onTestFinished(models.close)
  return models
}

const question: ModelCall = { payload: [{ role: 'user', content: 'Hi' }] }

async function listen(more: Partial<ModelCall> = {}) {
  const heard: string[] = []
  const onText: ModelCall['onText'] = (text, ...others) => {
    heard.push(text)
    more.onText?.(text, ...others)
  }
  const result = adapters.relay({ ...question, ...more, onText }, {}).catch((failure: ProviderFailure) => failure)
  return { heard, answer: (await result) as Answer & ProviderFailure }
}

test('a whole answer comes with who gave it and what was thought', async () => {
  const models = await connect({ MODEL_NAME: 'small' })
  models.reply({ text: 'Hello there', thoughts: 'A greeting', finish: 'length' })
  expect(await adapters.relay(question, { maxTokens: 50 })).toMatchObject({
    text: 'Hello there',
    finish: 'length',
    leg: 'local',
    model: 'small',
    thinking: 'A greeting',
  })
  expect(models.asked[0]?.body.max_tokens).toBe(50)
})

test('nothing that nobody sees comes with an answer', async () => {
  const models = await connect()
  models.reply({ text: 'See you\u{E004B} s\u200Bo\u200Bo\u200Bn' })
  expect((await listen()).answer.text).toBe('See you soon')
})

test('the words of a slow model are heard one by one, while it still writes', async () => {
  const models = await connect()
  const half = signal()
  models.reply({ text: 'one two three', rest: half.given })
  const { heard, answer } = await listen({ onText: (text) => text === 'one two' && half.give() })
  expect(heard).toEqual(['one', 'one two', 'one two three'])
  expect(answer).toMatchObject({ text: 'one two three', finish: 'stop', leg: 'local', model: 'scripted-model' })
})

test.each([{ breaksAfter: 2 }, { unended: true }])('half an answer is none: %o', async (fault) => {
  const models = await connect()
  models.reply({ text: 'one two three', ...fault })
  const { heard, answer } = await listen()
  expect(heard[1]).toBe('one two')
  expect(answer.message).toBe('streamclosed')
})

test('a refusal says which leg refused and why', async () => {
  const models = await connect()
  models.when(() => true, { status: 429 })
  const refusal = {
    message: 'RATE_LIMITED',
    code72: 'RATE_LIMITED',
    status: 429,
    retryable72: true,
    legs72: [{ leg: 'local', code: 'RATE_LIMITED' }],
  }
  expect((await listen()).answer).toMatchObject(refusal)
  await expect(adapters.relay(question, {})).rejects.toMatchObject(refusal)
})

test('another model takes over and says so, unless only one may answer', async () => {
  const groq = await service()
  const models = await connect({ GROQ_URL: groq.url })
  groq.when(() => true, { status: 500 })
  const model = 'openai/gpt-oss-20b'
  const moved = { leg: 'local', movedTo: 'scripted-model', movedFrom: model }
  expect(await adapters.relay(question, { model })).toMatchObject(moved)
  expect(await adapters.relay({ ...question, onText() {} }, { model })).toMatchObject(moved)
  await expect(adapters.relay(question, { model, pin: true })).rejects.toMatchObject({ code72: 'PROVIDER_DOWN' })
  expect(models.asked).toHaveLength(2)
})

const turn = (): Generation => ({
  chatId: 'c1',
  controller: new AbortController(),
  t0: 0,
  stopped: false,
  recall: [],
  recallUsed: false,
})

test('the tools of a turn are offered to the model, and its calls come back', async () => {
  const tool: ToolDeclaration = { type: 'function', function: { name: 'search_web', description: '', parameters: {} } }
  const armed = { ...turn(), armed48: true, offered48: { tools: [tool], inWords: '' } }
  const models = await connect({ MODEL_KEY: 'k' })
  models.when(({ tools }) => tools.length > 0, { calls: [{ name: 'search_web', arguments: { query: 'lakes' } }] })
  const called = {
    text: '[[vexora-tool-calls]]',
    toolCalls: [{ id: 'call-1', type: 'function', function: { name: 'search_web', arguments: '{"query":"lakes"}' } }],
  }
  expect(await adapters.relay({ ...question, generation: armed }, {})).toMatchObject(called)
  expect((await listen({ generation: armed })).answer).toMatchObject(called)
  expect(await adapters.relay({ ...question, generation: turn() }, {})).toMatchObject({ toolCalls: [] })
  expect(models.asked.map(({ tools }) => tools)).toEqual([[tool], [tool], []])
})

test.each([
  ['in the middle of an answer', { text: 'a long story', pace: 100 }],
  ['before its first word', { silent: 'after head' as const }],
])('Stop %s ends the request to the model too', async (_, script) => {
  const models = await connect()
  models.reply(script)
  const stopped = turn()
  const result = listen({ generation: stopped })
  await models.heard()
  setTimeout(() => stopped.controller.abort(), 150)
  expect((await result).answer.name).toBe('AbortError')
  await vi.waitFor(() => expect(models.asked[0]?.stopped).toBe(true))
})

test('each backup service is asked by itself', async () => {
  const own = await service()
  const names = ['POLLINATIONS', 'TOKENHARBOR', 'ZAI', 'GEMINI']
  const models = await connect(Object.fromEntries(names.map((name) => [`${name}_URL`, own.url])))
  own.when(
    () => true,
    ({ model }) => `I am ${model}`,
  )
  const heard = vi.fn()
  const answers = [
    await adapters.pollinations(question, undefined),
    await adapters.pollinations({ ...question, onText: heard }, undefined),
    await adapters.relayLeg(question, { route: '/tokenharbor/chat/completions', model: 'mimo-v2.6-flash:free' }),
    await adapters.relayLeg(question, { route: '/zai/chat/completions', model: 'glm-4.5-flash' }),
    await adapters.gemini(question, {}),
  ]
  expect(answers.map(({ text }) => text)).toEqual([
    'I am openai-fast',
    'I am openai-fast',
    'I am mimo-v2.6-flash:free',
    'I am glm-4.5-flash',
    'I am gemini-2.5-flash',
  ])
  expect(heard).toHaveBeenLastCalledWith('I am openai-fast', '')
  expect(models.asked).toEqual([])
})
