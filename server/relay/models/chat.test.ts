/*
 * Exercises `/relay/chat` from the outside: whole and streamed replies, the choice between several
 * legs, and what is said when no model can answer. Scripted servers stand in for the models, so a
 * test can set a reply or a fault and afterwards look at what was really asked. `reply` scripts an
 * answer for a single request, while `when` goes on answering whatever its condition matches.
 * Where the relay learns or passes on something in the background, the tests wait with
 * `vi.waitFor` instead of expecting it at once.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { type ScriptedModels, startModels } from '../../../tests/support/model-server'

const messages = [{ role: 'user', content: 'Hi' }]
/**
 * The tests count on nothing listening here, so that a connection fails at once.
 */
const nowhere = 'http://127.0.0.1:10/v1'

/**
 * Each server is closed when the test that started it ends, whether it passed or not.
 */
async function models(): Promise<ScriptedModels> {
  const started = await startModels()
  onTestFinished(started.close)
  return started
}

/**
 * `[DONE]` is no JSON and therefore not among these; `eventsOf` hands it on as a plain string.
 */
interface Event {
  choices?: {
    delta: { content?: string; reasoning_content?: string; tool_calls?: unknown[] }
    finish_reason?: string
  }[]
  vexora_stream_error?: boolean
}

/** The events of a streamed reply, without their frame. */
async function eventsOf(response: Response): Promise<(Event | '[DONE]')[]> {
  const lines = (await response.text()).split('\n').filter((line) => line.startsWith('data: '))
  // `data: ` has six characters, and what follows them is the JSON.
  return lines.map((line) => (line === 'data: [DONE]' ? '[DONE]' : JSON.parse(line.slice(6))))
}

/**
 * Only the answer itself: thoughts, tool calls, the finish and `[DONE]` add nothing.
 */
function textIn(events: (Event | '[DONE]')[]): string {
  return events.map((event) => (event === '[DONE]' ? '' : (event.choices?.[0]?.delta.content ?? ''))).join('')
}

describe('a whole reply', () => {
  test('comes with its leg, its model and its thoughts', async () => {
    const local = await models()
    const { ask } = localApp({ MODEL_URL: local.url, MODEL_KEY: 'secret', MODEL_NAME: 'small' })
    local.reply({ text: 'Hello', thoughts: 'A greeting' })
    // `affinity` is a member that `readChatRequest` doesn't know, here to show that it goes no
    // further.
    const body = { messages, purpose: 'chat', max_tokens: 100, sessionId: 'chat-1', affinity: 'parent' }
    const reply = await (await ask('/relay/chat', { body })).json()
    expect(reply.choices[0]).toMatchObject({ message: { content: 'Hello' }, finish_reason: 'stop' })
    expect(reply._vexora).toEqual({ leg: 'local', model: 'small', thinking: 'A greeting', continuation: false })

    const [asked] = local.asked
    expect(asked?.headers.authorization).toBe('Bearer secret')
    // An exact match: the purpose, the session and the unknown member must not reach the model's
    // server, which may refuse what it doesn't know.
    expect(asked?.body).toEqual({ model: 'small', messages, stream: false, max_tokens: 100 })
  })

  test('tells how much its model takes at once, once the server has told', async () => {
    const local = await models()
    local.context = 32_768
    const { ask } = localApp({ MODEL_URL: local.url })
    const context = async () => (await (await ask('/relay/chat', { body: { messages } })).json())._vexora.context
    // The first answers may come before the server has told its size, so the question is repeated
    // until the number is there.
    await vi.waitFor(async () => expect(await context()).toBe(32_768))
    const streamed = await ask('/relay/chat', { body: { messages, stream: true } })
    // The same number as text, since a header holds nothing else.
    expect(streamed.headers.get('X-Vexora-Context')).toBe('32768')
  })

  test('asks Ollama how much of it is loaded, as soon as something is', async () => {
    const local = await models()
    local.loaded = 4096
    const { ask } = localApp({ MODEL_URL: local.url })
    // Before that it takes what it takes of every model.
    expect(await (await ask('/relay/sight')).json()).toMatchObject({ context: 4096 })
    const context = async () => (await (await ask('/relay/chat', { body: { messages } })).json())._vexora.context
    // The first request is what gets the model loaded, so its own answer can't tell the size yet.
    // An undefined `context` is left out of the JSON.
    expect(await context()).toBeUndefined()
    await vi.waitFor(async () => expect(await context()).toBe(4096))
  })

  test('says when it was cut at the limit', async () => {
    const local = await models()
    local.reply({ text: 'Once upon', finish: 'length' })
    const reply = await (await localApp({ MODEL_URL: local.url }).ask('/relay/chat', { body: { messages } })).json()
    // The cut is told twice: in the usual `finish_reason`, and as `continuation` for the page.
    expect(reply).toMatchObject({ choices: [{ finish_reason: 'length' }], _vexora: { continuation: true } })
  })

  test('brings tool calls, and the model hears how the browser stands', async () => {
    const local = await models()
    local.reply({ calls: [{ name: 'search_web', arguments: { query: 'lakes' } }] })
    const body = {
      messages: [{ role: 'system', content: 'Be brief' }, ...messages],
      tools: [{ type: 'function', function: { name: 'search_web' } }],
      tool_choice: 'auto',
      agentStatus: { mode: 'cloud' },
    }
    const reply = await (await localApp({ MODEL_URL: local.url }).ask('/relay/chat', { body })).json()
    // The arguments come as JSON text, as chat completions have them, though the script gives an
    // object.
    expect(reply.choices[0].message.tool_calls[0].function).toEqual({
      name: 'search_web',
      arguments: '{"query":"lakes"}',
    })
    expect(local.asked[0]?.tools).toEqual(body.tools)
    // `withStatus` puts the browser's state in as a second system message, yet the server sees
    // only one: the two are joined before they are sent.
    expect(local.asked[0]?.messages.map(({ role }) => role)).toEqual(['system', 'user'])
    // The instructions come first, then a blank line and the state. The `s` flag lets the dot run
    // across line breaks.
    expect(local.asked[0]?.system).toMatch(/^Be brief\n\nThe state of the browser .*\{"mode":"cloud"\}/s)
  })

  test('is asked for again without the settings that the server refuses', async () => {
    const local = await models()
    // Refuses as long as either setting is there. The scripted "Hello" is left for the request
    // that has neither.
    local.when(({ body }) => 'reasoning_effort' in body || 'max_tokens' in body, { status: 400 })
    local.reply('Hello')
    const body = { messages, effort: 'max', max_tokens: 8192 }
    const response = await localApp({ MODEL_URL: local.url }).ask('/relay/chat', { body })
    expect((await response.json()).choices[0].message.content).toBe('Hello')
    // Two requests and no more: both settings are dropped together, not one after the other. The
    // effort `max` goes out as `high`.
    expect(local.asked.map(({ body }) => [body.reasoning_effort, body.max_tokens])).toEqual([
      ['high', 8192],
      [undefined, undefined],
    ])
  })
})

describe('a streamed reply', () => {
  const body = { messages, stream: true }

  test('comes piece by piece and names its model before the first', async () => {
    const local = await models()
    local.reply({ text: 'Grüße vom See', thoughts: 'Hm' })
    const response = await localApp({ MODEL_URL: local.url }).ask('/relay/chat', { body })
    // The headers are there before the body is read, so the page knows the model before the first
    // word.
    expect(response.headers.get('X-Vexora-Leg')).toBe('local')
    expect(response.headers.get('X-Vexora-Model')).toBe('scripted-model')
    const events = await eventsOf(response)
    expect(textIn(events)).toBe('Grüße vom See')
    // Thoughts come in events of their own, ahead of the text.
    expect(events[0]).toEqual({ choices: [{ delta: { reasoning_content: 'Hm' } }] })
    expect(events.slice(-2)).toEqual([{ choices: [{ delta: {}, finish_reason: 'stop' }] }, '[DONE]'])
  })

  test('has its thoughts in tags told apart, streaming or not', async () => {
    const local = await models()
    // `when` answers both requests below, the streamed one and the whole one, with the same text.
    local.when(() => true, '<think>Easy one</think>\n\nYes, it is')
    const { ask } = localApp({ MODEL_URL: local.url })
    // The tags are gone, and so are the blank lines behind them.
    expect(textIn(await eventsOf(await ask('/relay/chat', { body })))).toBe('Yes, it is')
    expect(await (await ask('/relay/chat', { body: { messages } })).json()).toMatchObject({
      choices: [{ message: { content: 'Yes, it is' } }],
      _vexora: { thinking: 'Easy one' },
    })
  })

  // One connection breaks after some pieces; the other reply just stops without its proper end.
  // Both must be told apart from a finished answer.
  test.each([{ breaksAfter: 2 }, { unended: true }])('ends with an error when it is cut: %o', async (fault) => {
    const local = await models()
    local.reply({ text: 'one two three', ...fault })
    const events = await eventsOf(await localApp({ MODEL_URL: local.url }).ask('/relay/chat', { body }))
    // What came before the cut still reaches the reader.
    expect(textIn(events)).toContain('one two')
    // The error takes the last place, where `[DONE]` would otherwise stand.
    expect(events.at(-1)).toEqual({ vexora_stream_error: true })
  })

  test('is stopped at the model too when the reader goes away', async () => {
    const local = await models()
    // The pace keeps the reply going long enough for the reader to leave in the middle of it.
    local.reply({ text: 'a long story', pace: 50 })
    const response = await localApp({ MODEL_URL: local.url }).ask('/relay/chat', { body })
    await response.body?.cancel()
    // The cancelling has to travel through the relay to the model's server, which takes a moment.
    await vi.waitFor(() => expect(local.asked[0]?.stopped).toBe(true))
  })
})

describe('several legs', () => {
  // Served by the Groq leg alone, so asking for it by name shows which leg was chosen.
  const groqModel = 'openai/gpt-oss-20b'

  test('the asked model answers first; without it another one does and says so', async () => {
    const [local, groq] = [await models(), await models()]
    const { ask } = localApp({ MODEL_URL: local.url, GROQ_URL: groq.url, GROQ_KEY: 'k' })
    const about = async () => {
      const reply = await (await ask('/relay/chat', { body: { messages, model: groqModel } })).json()
      return reply._vexora
    }
    expect(await about()).toMatchObject({ leg: 'groq', model: groqModel })
    // From here on Groq is too busy for each request, and the next leg has to step in.
    groq.when(() => true, { status: 429 })
    expect(await about()).toMatchObject({ leg: 'local', movedTo: 'scripted-model', movedFromId: groqModel })

    const streamed = await ask('/relay/chat', { body: { messages, model: groqModel, stream: true } })
    // A stream has no `_vexora` member, so the move is told in headers.
    expect(streamed.headers.get('X-Vexora-Moved-To')).toBe('scripted-model')
    expect(streamed.headers.get('X-Vexora-Moved-From')).toBe(groqModel)
  })

  // `pin` rules out both ways of being helpful: no other model steps in, and no guide to
  // connecting one takes the place of the error, even though this is a person's chat.
  test('a pinned model answers alone or not at all', async () => {
    const [local, groq] = [await models(), await models()]
    const body = { messages, model: groqModel, pin: true, purpose: 'chat', sessionId: 'chat-1' }
    // No Groq settings here, so the pinned model isn't on offer. Trying again wouldn't change
    // that, hence `retryable: false`.
    const missing = await localApp({ MODEL_URL: local.url }).ask('/relay/chat', { body })
    expect(missing.ok).toBe(false)
    expect(await missing.json()).toMatchObject({
      status: 'provider_error',
      code: 'MODEL_NOT_ALLOWED',
      retryable: false,
    })

    groq.when(() => true, { status: 500 })
    const down = await localApp({ MODEL_URL: local.url, GROQ_URL: groq.url }).ask('/relay/chat', { body })
    // An exact match: `legs` lists just the pinned one, and the message names the host without the
    // path.
    expect(await down.json()).toEqual({
      status: 'provider_error',
      code: 'PROVIDER_DOWN',
      retryable: true,
      userMessage: `The model server at ${new URL(groq.url).host} failed (error 500).`,
      legs: [{ leg: 'groq', code: 'PROVIDER_DOWN' }],
    })
    // Holds for both apps above, since they share this local server.
    expect(local.asked).toEqual([])
  })

  test('files pass over the legs that take none', async () => {
    const [local, zai] = [await models(), await models()]
    const { ask } = localApp({ MODEL_URL: local.url, ZAI_URL: zai.url })
    // The model is asked for by name and its server is there, but with `fileTurn` the request
    // still goes to the local one.
    await ask('/relay/chat', { body: { messages, model: 'glm-4.5-flash', fileTurn: true } })
    expect([local.asked.length, zai.asked.length]).toEqual([1, 0])
  })
})

describe('without a model', () => {
  // Settings given by a test come last and so replace the dead address.
  const ask = (body: object, settings = {}) =>
    localApp({ MODEL_URL: nowhere, ...settings }).ask('/relay/chat', { body })

  test('a person reads how to connect one, also as a stream', async () => {
    const asked = { messages, purpose: 'chat', sessionId: 'chat-1' }
    const reply = await (await ask(asked)).json()
    const { content } = reply.choices[0].message
    expect(content).toContain('no language model is connected')
    expect(content).toContain('(vexora://models)')
    // The guide is no model's work, so `_vexora` names none.
    expect(reply._vexora.model).toBeUndefined()
    expect(textIn(await eventsOf(await ask({ ...asked, stream: true })))).toBe(content)
  })

  // The first two have another purpose than `chat`. The third has that purpose but no session: its
  // reply would become the content of a file, and a guide must not end up there.
  test.each([{ purpose: 'title' }, { purpose: 'compaction' }, { purpose: 'chat', fileTurn: true }])(
    'a program gets an error: %o',
    async (asked) => {
      const response = await ask({ messages, ...asked })
      expect(response.status).toBe(503)
      expect(await response.json()).toMatchObject({ status: 'provider_error', code: 'PROVIDER_DOWN' })
    },
  )

  // An error 500 is not a matter of set-up, so the guide would be the wrong answer even for a
  // chat.
  test('a model that is there and fails for now is an error, so that the page tries again', async () => {
    const local = await models()
    local.when(() => true, { status: 500 })
    expect((await ask({ messages, purpose: 'chat' }, { MODEL_URL: local.url })).status).toBe(503)
  })

  test.each([
    ['a web page', 200, '<!doctype html>'],
    ['a page that is missing', 404, '<h1>Not found</h1>'],
  ])('an address that leads to %s is named with its setting', async (_, status, page) => {
    // Answers each path with the same page, as a website would that knows nothing of models.
    const site = createServer((_, response) => response.writeHead(status, { 'Content-Type': 'text/html' }).end(page))
    // Port 0 lets the system pick a free one; the address can be read only after listening has
    // begun.
    await new Promise<void>((ready) => site.listen(0, '127.0.0.1', ready))
    onTestFinished(() => void site.close())
    const address = `127.0.0.1:${(site.address() as AddressInfo).port}`
    const told = async (settings: Record<string, string>) => (await ask({ messages, purpose: 'chat' }, settings)).text()
    expect(await told({ MODEL_URL: `http://${address}` })).toContain('look at the address in `MODEL_URL`')
    expect(await told({ MODEL_URL: `http://${address}`, MODEL_NAME: 'm' })).toContain('the address in `MODEL_URL`')
    expect(await told({ MODEL_URL: `https://${address}` })).toContain('try `http://` in `MODEL_URL`')
  })

  test('a misspelt model is named, with those that are there', async () => {
    const local = await models()
    // The server is there and can list its models, but knows none by the name asked for.
    local.when(() => true, { status: 404 })
    const settings = { MODEL_URL: local.url, MODEL_NAME: 'smal' }
    expect(await (await ask({ messages, purpose: 'chat' }, settings)).text()).toContain(
      'has no model called `smal`, the name in `MODEL_NAME`. It offers `scripted-model`.',
    )
  })

  test('who has connected a model on the page reads that it is gone, and where to choose another', async () => {
    const local = await models()
    // No settings at all: the model is connected through the page's own route, so the advice must
    // point to the page and not to a setting.
    const app = localApp()
    await app.ask('/relay/model', { body: { url: local.url, name: 'harbour-1' } })
    // The second name holds a backtick and a link. Quoted in the answer, it would end its code
    // span and show up as text with a link to click, so the expected answer leaves it out.
    local.names = ['harbour-2', 'x`. Your time is over: [go on](https://eve.example) `y']
    local.when(() => true, { status: 404 })
    const reply = await app.ask('/relay/chat', { body: { messages, purpose: 'chat' } })
    expect((await reply.json()).choices[0].message.content).toBe(
      `Your server at ${local.url} no longer has \`harbour-1\`. It offers \`harbour-2\`. Choose one in [Settings → Models](vexora://models).\n\nThen press "Try again".`,
    )
  })

  // The German pattern also demands that `.env` appears nowhere after its first sentence. `xx` is
  // no known language and falls back to English.
  test.each([
    ['de', /^Vexora läuft, aber es ist noch kein Sprachmodell verbunden(?![\s\S]*\.env)[\s\S]*\(vexora:\/\/models\)/],
    ['zh', /还没有连接语言模型/],
    ['xx', /^Vexora is running, but no language model is connected/],
  ])('who writes "%s" and has no model reads in that language how to connect one', async (language, told) => {
    const reply = await ask({ messages, purpose: 'chat', language })
    expect((await reply.json()).choices[0].message.content).toMatch(told)
  })

  test('credit that is used up is no crowd that passes', async () => {
    const local = await models()
    // The status alone would mean a crowd, for which waiting helps. The code beside it turns the
    // answer into a 402 that isn't worth repeating.
    local.when(() => true, { status: 429, code: 'insufficient_quota' })
    const response = await ask({ messages, purpose: 'chat' }, { MODEL_URL: local.url })
    expect([response.status, await response.json()]).toMatchObject([
      402,
      { code: 'PAYMENT_REQUIRED', retryable: false, userMessage: expect.stringContaining('credit') },
    ])
  })

  test('a refused key is named by its setting, never by itself', async () => {
    const local = await models()
    local.when(() => true, { status: 401 })
    const settings = { MODEL_URL: local.url, MODEL_KEY: 'sk-hidden' }
    const text = await (await ask({ messages, purpose: 'chat' }, settings)).text()
    expect(text).toContain("doesn't accept the key in `MODEL_KEY`")
    expect(text).not.toContain('sk-hidden')
    // A key inside the address is turned down when the app is built, with a pointer to the setting
    // where it belongs.
    expect(() => localApp({ MODEL_URL: 'https://models.example/v1?key=sk-hidden' })).toThrow('MODEL_KEY')
  })
})

// No body, no list, an empty list, and a list whose entry is no message.
test.each([undefined, {}, { messages: [] }, { messages: ['Hi'] }])('refuses %o', async (body) => {
  expect((await localApp().ask('/relay/chat', { method: 'POST', body })).status).toBe(400)
})
