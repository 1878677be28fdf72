/*
 * Tests the interface that the relay offers to other programs, which know only a key. Each test
 * starts a scripted model server and a local app that points to it, makes a key as the owner, and
 * then calls with that key alone. The checks cover both the form of the answers and what the
 * scripted server was asked, which shows whether a request went to the right place or nowhere.
 */
import { expect, onTestFinished, test } from 'vitest'
import { type LocalApp, localApp } from '../../../tests/support/local-app'
import { type ScriptedModels, startModels } from '../../../tests/support/model-server'

/**
 * Making, listing and deleting keys happens under this header; the program's own calls don't send
 * it.
 */
const owner = { 'X-Vexora-User-Key': 'a'.repeat(32) }
const messages = [{ role: 'user', content: 'Hi' }]

interface Ground {
  models: ScriptedModels
  app: LocalApp
  /** A program elsewhere, which knows nothing but the key. */
  call(path: string, body?: object, headers?: Record<string, string>): Promise<Response>
}

/**
 * Settings are a function because the address of the scripted server is known only once it runs.
 */
async function setUp(settings = (url: string): Record<string, string> => ({ MODEL_URL: url })): Promise<Ground> {
  const models = await startModels()
  onTestFinished(models.close)
  const app = localApp(settings(models.url))
  const { key } = await (await app.ask('/relay/v1/keys', { headers: owner, body: { name: 'Laptop' } })).json()
  // The key is sent unless other headers are given: passing {} makes a call with no key at all. A
  // call with a body is a POST, one without is a GET.
  const call: Ground['call'] = async (path, body, headers = { Authorization: `Bearer ${key}` }) =>
    app.request(`http://localhost/relay/v1/${path}`, {
      method: body ? 'POST' : 'GET',
      headers,
      ...(body && { body: JSON.stringify(body) }),
    })
  return { models, app, call }
}

/**
 * Only data lines that hold an object are parsed, which leaves out event names, blank lines and a
 * closing [DONE]. The six characters cut off are "data: ".
 */
const eventsOf = async (response: Response) =>
  (await response.text())
    .split('\n')
    .filter((line) => line.startsWith('data: {'))
    .map((line) => JSON.parse(line.slice(6)))

test('programs ask the models of a provider too, in whichever form it speaks', async () => {
  // Nothing is expected to listen at the MODEL_URL here, so the list below holds the providers'
  // models alone.
  const { models, call } = await setUp((url) => ({
    ...{ MODEL_URL: 'http://127.0.0.1:9/v1', OPENAI_URL: url, OPENAI_KEY: 'o-key' },
    ...{ ANTHROPIC_URL: url, ANTHROPIC_KEY: 'a-key' },
  }))
  const listed: { id: string }[] = (await (await call('models')).json()).data
  expect(listed.map(({ id }) => id)).toEqual(['provider:openai/scripted-model', 'provider:anthropic/scripted-model'])
  const tools = [{ type: 'function', function: { name: 'look', parameters: { type: 'object' } } }]
  const said = [{ role: 'system', content: 'Be short.' }, ...messages]
  // The listed id is used as it is to choose the provider, while the answer names the bare model
  // without the prefix.
  for (const { id } of listed) {
    const body = await (await call('chat/completions', { model: id, messages: said, tools })).json()
    expect(body).toMatchObject({
      model: 'scripted-model',
      choices: [{ message: { content: expect.stringMatching('model') }, finish_reason: 'stop' }],
    })
  }
  const [openai, anthropic] = models.asked
  expect([openai?.headers.authorization, anthropic?.headers['x-api-key']]).toEqual(['Bearer o-key', 'a-key'])
  // The same request reaches Anthropic in another form: the system text stands apart, the content
  // is a block, and the tool's parameters are called input_schema.
  expect(anthropic?.body).toMatchObject({
    system: 'Be short.',
    messages: [{ role: 'user', content: [{ type: 'text', text: 'Hi' }] }],
    tools: [{ name: 'look', input_schema: { type: 'object' } }],
  })
  // This provider has no address or key in the settings, so a model under its name doesn't exist.
  expect((await call('chat/completions', { model: 'provider:deepseek/x', messages })).status).toBe(404)
})

test('what was meant for a model at home goes to no provider while that is away', async () => {
  const { models, call } = await setUp((url) => ({
    ...{ MODEL_URL: 'http://127.0.0.1:9/v1', OPENAI_URL: url, OPENAI_KEY: 'o-key' },
  }))
  // A name without a provider prefix belongs to the model at home. With that out of reach the call
  // fails, and the empty list below proves that the provider was not asked instead.
  expect((await call('chat/completions', { model: 'home-model', messages })).status).toBe(503)
  expect(models.asked).toEqual([])
})

test('a key lets a program in, until it is taken back', async () => {
  const { models, app, call } = await setUp()
  expect((await call('models', undefined, {})).status).toBe(401)
  expect((await call('models', undefined, { Authorization: 'Bearer vxk_made-up' })).status).toBe(401)
  expect((await (await call('models')).json()).data).toMatchObject([{ id: 'scripted-model', object: 'model' }])
  expect([(await call('models/scripted-model')).status, (await call('models/gone')).status]).toEqual([200, 404])
  // A message of 200,000 characters must still get through and be answered.
  const long = 'x'.repeat(200_000)
  const reply = await call('chat/completions', {
    model: 'scripted-model',
    messages: [{ role: 'user', content: long }],
    temperature: 0.2,
  })
  expect(await reply.json()).toMatchObject({
    object: 'chat.completion',
    model: 'scripted-model',
    choices: [{ message: { role: 'assistant', content: 'This is the scripted model.' }, finish_reason: 'stop' }],
  })
  expect(models.asked[0]?.body.temperature).toBe(0.2)

  const { keys } = await (await app.ask('/relay/v1/keys', { headers: owner })).json()
  // Four calls were let in: the list, the two single models and the chat. The one for a missing
  // model counts although it got 404, while the two refused for their key don't.
  expect(keys[0]).toMatchObject({ calls: 4, lastUsedAt: expect.any(Number) })
  await app.ask(`/relay/v1/keys/${keys[0].id}`, { headers: owner, method: 'DELETE' })
  expect((await call('chat/completions', { messages })).status).toBe(401)
  // Still the one chat from before, so the call with the deleted key was turned away before any
  // model heard of it.
  expect(models.asked).toHaveLength(1)
})

test('a streamed answer and its tool calls come in the form that programs read', async () => {
  const { models, call } = await setUp()
  // Replies are used up in order: the streamed call gets the text, the next one the tool call, and
  // the third, with the script at its end, the standard sentence.
  models.reply('One two', { calls: [{ name: 'look', arguments: { at: 'sea' } }] })
  const events = await eventsOf(await call('chat/completions', { messages, stream: true }))
  expect(events[0]).toMatchObject({ object: 'chat.completion.chunk', choices: [{ index: 0, finish_reason: null }] })
  // How the text is cut into pieces isn't fixed, so only the joined result is compared.
  expect(events.map(({ choices }) => choices[0].delta.content ?? '').join('')).toBe('One two')
  expect(events.at(-1).choices[0].finish_reason).toBe('stop')
  const tools = [{ type: 'function', function: { name: 'look' } }]
  const { choices } = await (await call('chat/completions', { messages, tools })).json()
  expect(choices[0]).toMatchObject({ finish_reason: 'tool_calls', message: { tool_calls: [{ type: 'function' }] } })
  const { choices: texts } = await (await call('completions', { prompt: 'Once upon' })).json()
  expect(texts[0].text).toBe('This is the scripted model.')
})

test('a program may speak in messages with blocks', async () => {
  const { models, call } = await setUp()
  const body = {
    system: [{ type: 'text', text: 'Be brief' }],
    tools: [{ name: 'look', description: 'Looks', input_schema: { type: 'object' } }],
    messages: [
      { role: 'user', content: 'Where?' },
      { role: 'assistant', content: [{ type: 'tool_use', id: 't1', name: 'look', input: { at: 'sea' } }] },
      {
        role: 'user',
        content: [
          { type: 'tool_result', tool_use_id: 't1', content: [{ type: 'text', text: 'Blue' }] },
          { type: 'text', text: 'And now?' },
        ],
      },
    ],
  }
  const calls = [{ name: 'look', arguments: { at: 'sky' } }]
  // The same reply twice, once for the whole answer and once for the streamed one.
  models.reply({ text: 'Wait', calls }, { text: 'Wait', calls })
  expect(await (await call('messages', body)).json()).toMatchObject({
    type: 'message',
    stop_reason: 'tool_use',
    content: [
      { type: 'text', text: 'Wait' },
      { type: 'tool_use', name: 'look', input: { at: 'sky' } },
    ],
  })
  // Three messages and a system text become five: the last user message is split, with the tool's
  // result ahead of the text, so that it directly follows the call it answers.
  expect(models.asked[0]?.messages.map(({ role }) => role)).toEqual(['system', 'user', 'assistant', 'tool', 'user'])
  expect(models.asked[0]?.tools).toMatchObject([{ function: { name: 'look', parameters: { type: 'object' } } }])

  const events = await eventsOf(await call('messages', { ...body, stream: true }))
  // Blocks come one after another, each closed before the next opens: first the text, then the
  // tool call. Pings may stand anywhere and are left aside.
  expect(events.map(({ type }) => type).filter((type) => type !== 'ping')).toEqual([
    'message_start',
    ...['content_block_start', 'content_block_delta', 'content_block_stop'],
    ...['content_block_start', 'content_block_delta', 'content_block_stop'],
    ...['message_delta', 'message_stop'],
  ])
  // The tool's input is streamed as JSON text, not as an object.
  expect(events.find(({ delta }) => delta?.partial_json).delta.partial_json).toBe('{"at":"sky"}')
})

test('a key makes a hundred calls an hour, and what went wrong names no address', async () => {
  const { models, call } = await setUp()
  // Every request to the scripted server now fails, so the refusal below comes from a model that
  // can be reached but doesn't work.
  models.when(() => true, { status: 500 })
  const refused = await call('chat/completions', { messages })
  expect(refused.status).toBe(503)
  expect(await refused.text()).not.toContain('127.0.0.1')
  // The refused chat was the first call and these 99 make a hundred, so the next is one too many.
  // Calls that fail or find nothing count as well.
  for (let count = 1; count < 100; count += 1) await call('models/none')
  const late = await call('models')
  expect([late.status, Number(late.headers.get('Retry-After'))]).toEqual([429, expect.any(Number)])
})
