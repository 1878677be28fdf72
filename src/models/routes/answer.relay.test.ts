/*
 * Sends questions from the page's relay adapter through the local relay to a scripted provider,
 * and checks both ends: the request the provider receives and the answer or failure the page gets
 * back. connect() starts the provider, points the relay at it and sets the route, so it has to
 * come before the first question; ask() then sends the same short conversation with whatever a
 * test changes. Most behaviour is run through three API forms, because they differ in how tools,
 * pictures and thoughts are written.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Generation } from '#core/generation'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { adapters } from '#models/ask-by-way'
import { noteToolsInWords, wantsToolsInWords } from '#models/long-talks/room-for-talk'
import type { Answer, ModelCall, ProviderFailure, ToolDeclaration } from '#models/types'
import { probeNodes76 } from '#relay/nodes'
import type { ProviderRoute } from '#rules/wire/provider-routes'
import { freshState } from '../../../tests/support/fresh-state'
import { reachLocalRelay } from '../../../tests/support/local-relay'
import { type Script, startModels } from '../../../tests/support/model-server'
import { savedChat } from '../../../tests/support/saved-state'

beforeEach(freshState)

const forms = ['deepseek', 'anthropic', 'openai'] as const

/** The page asks the relay that comes with the app, and behind that a scripted provider. */
async function connect(api: ProviderRoute['api'], more: Record<string, string> = {}, also: object = {}) {
  const provider = await startModels()
  onTestFinished(provider.close)
  // The relay's settings are named after the form in capitals, so deepseek is reached through
  // DEEPSEEK_URL and DEEPSEEK_KEY.
  const name = api.toUpperCase()
  reachLocalRelay({ [`${name}_URL`]: provider.url, [`${name}_KEY`]: 'sk-hidden', ...more })
  const model = api === 'deepseek' ? 'deepseek-flash' : 'a-model'
  const route = { api, name: api, displayName: name, baseURL: '', model, reasoningEffort: 'low', ...also } as const
  late.answeringRoute = () => route
  return provider
}

const question: ModelCall = {
  payload: [
    { role: 'system', content: 'Be brief.' },
    { role: 'system', content: 'Be kind.' },
    { role: 'assistant', content: 'Hello.' },
    { role: 'user', content: 'Which colour?' },
  ],
}

async function ask(more: Partial<ModelCall> = {}, options = {}): Promise<Answer & ProviderFailure> {
  // A failure is returned instead of thrown, so one value can be matched for either outcome: text
  // is undefined after a failure, and code72 after a success.
  return adapters.relay({ ...question, ...more }, options).catch((failure) => failure)
}

test.each(forms)('%s answers word by word, with its thoughts', async (api) => {
  const provider = await connect(api)
  provider.reply({ thoughts: 'The sky, maybe', text: 'Vexora: Blue it is.' })
  const heard = vi.fn()
  const onSign = vi.fn()
  const answer = await ask({ onText: heard, onSign }, { sessionId: 'c', purpose: 'chat', maxTokens: 50 })
  expect(answer).toMatchObject({ text: 'Blue it is.', thinking: 'The sky, maybe', finish: 'stop', leg: 'provider' })
  // The words are passed on as they arrive, with the name still in front; it is gone only from the
  // finished answer.
  expect(heard.mock.calls.map(([text]) => text)).toContain('Vexora: Blue it')
  expect(onSign).toHaveBeenCalled()
  const { system, question, body } = provider.asked[0]!
  // The forms may join the two system messages with one line break or with two, and both are
  // accepted here.
  expect([system.replace('\n\n', '\n'), question, body.max_tokens]).toEqual([
    'Be brief.\nBe kind.',
    'Which colour?',
    50,
  ])
  expect(body).not.toHaveProperty('purpose')
  if (api !== 'openai') expect(body).toMatchObject({ thinking: { type: 'enabled' }, output_config: { effort: 'low' } })
})

test('a provider that stands in answers with a model that it has', async () => {
  const provider = await connect('openai', {}, { standsIn: true })
  provider.when(({ model }) => model === 'a-model', { status: 404 })
  provider.reply('One.', 'Two.')
  expect([await ask(), await ask()]).toMatchObject([{ text: 'One.', model: 'scripted-model' }, { text: 'Two.' }])
  // The first question costs two requests, the 404 and the one with a model the provider has. The
  // second goes straight to that model, which makes three. The two questions run one after the
  // other, since each is awaited before the next begins.
  expect(provider.asked.map(({ model }) => model)).toEqual(['a-model', 'scripted-model', 'scripted-model'])
})

test('a relay without a model says so, and its provider answers at once', async () => {
  const provider = await connect('openai')
  const standIn = late.answeringRoute?.()
  delete (late as Partial<typeof late>).answeringRoute
  late.findStandIn = async () => standIn ?? null
  provider.reply('Blue.')
  expect((await ask()).text).toBe('Blue.')
  expect((await ask({}, { pin: true })).code72).toBe('ASK_PROVIDER')
})

test('small calls, which nobody waits for, go without thoughts', async () => {
  const provider = await connect('deepseek')
  await ask({}, { purpose: 'title', temperature: 0 })
  // The route asks for low effort, yet the purpose switches the thoughts off. The temperature of 0
  // has to arrive as a number and not be dropped as if it were unset.
  expect(provider.asked[0]?.body).toMatchObject({ thinking: { type: 'disabled' }, temperature: 0 })
})

/**
 * Made anew for each use, because an AbortController that has been aborted cannot be used again.
 */
const turn = (): Generation => ({
  chatId: 'A',
  controller: new AbortController(),
  t0: 0,
  stopped: false,
  recall: [],
  recallUsed: false,
})

test.each(forms)('%s is offered the tools of a turn, and its calls come back', async (api) => {
  const parameters = { type: 'object', properties: { query: { type: 'string' } } }
  const tool: ToolDeclaration = { type: 'function', function: { name: 'search_web', description: 'Looks', parameters } }
  const armed = { ...turn(), armed48: true, offered48: { tools: [tool], inWords: '' } }
  const provider = await connect(api)
  provider.reply({ calls: [{ name: 'search_web', arguments: { query: 'lakes' } }] })
  expect(await ask({ generation: armed })).toMatchObject({
    text: '[[vexora-tool-calls]]',
    toolCalls: [{ id: 'call-1', type: 'function', function: { name: 'search_web', arguments: '{"query":"lakes"}' } }],
  })
  // The openai form takes the declaration as it is; the other two want it flat, with the
  // parameters under input_schema.
  const inMessages = { name: 'search_web', description: 'Looks', input_schema: parameters }
  expect(provider.asked[0]?.tools).toEqual([api === 'openai' ? tool : inMessages])
})

test('a provider that refuses tools answers without them, and is not offered any again', async () => {
  const tool: ToolDeclaration = { type: 'function', function: { name: 'search_web', description: '', parameters: {} } }
  const armed = { ...turn(), armed48: true, offered48: { tools: [tool], inWords: '' } }
  // That tools were refused is remembered beyond the call, so it is taken back for the tests that
  // follow.
  onTestFinished(() => noteToolsInWords('', false))
  const provider = await connect('openai')
  // Any request with tools gets a 400, so the answer below can only come from a second request
  // without them.
  provider.when(({ tools }) => tools.length > 0, { status: 400 })
  provider.reply('On the lakes.')
  expect((await ask({ generation: armed })).text).toBe('On the lakes.')
  expect(wantsToolsInWords('')).toBe(true)
})

const png = 'data:image/png;base64,aGk='

function sendsPicture(): Partial<ModelCall> {
  state.chats.A = savedChat('A', ['What is this?'])
  const asked = { role: 'user', content: 'What is this?', pictures: [{ name: 'cat.png', url: png }] } as const
  return { generation: turn(), payload: [asked] }
}

test.each(forms)('%s sees the pictures of the conversation', async (api) => {
  const provider = await connect(api)
  await ask(sendsPicture())
  const inline = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'aGk=' } }
  // The openai form takes the whole data URL, while the others want its media type and its data
  // apart.
  expect(provider.asked[0]?.messages.at(-1)?.content).toContainEqual(
    api === 'openai' ? { type: 'image_url', image_url: { url: png } } : inline,
  )
})

test('a model that turns out to see nothing is asked again, and says so from then on', async () => {
  const provider = await connect('openai')
  const hasPicture = ({ messages }: { messages: unknown }) => JSON.stringify(messages).includes('image_url')
  provider.when(hasPicture, { status: 400 })
  provider.when((asked) => !hasPicture(asked), "I can't see it.")
  // The first round takes two requests, one refused with the picture and one without it. The
  // second round adds only one, making three, because the picture is left out from the start.
  for (const count of [2, 3]) {
    expect((await ask(sendsPicture())).text).toBe("I can't see it.")
    expect(provider.asked).toHaveLength(count)
  }
  expect(provider.asked[1]?.question).toContain('Pictures that the user has sent: cat.png. You cannot see them')
})

test.each<[string, Script, Partial<ProviderFailure>]>([
  ['a wrong key', { status: 401 }, { code72: 'PROVIDER_AUTH', status: 401, retryable72: false }],
  ['too many questions', { status: 429 }, { code72: 'RATE_LIMITED', status: 429 }],
  ['an unknown model', { status: 404 }, { code72: 'MODEL_NOT_ALLOWED' }],
  ['a broken server', { status: 500 }, { code72: 'PROVIDER_DOWN', retryable72: true }],
  ['half an answer', { text: 'one two three', unended: true }, { code72: 'PROVIDER_DOWN' }],
  ['nothing at all', { text: '' }, { message: 'empty' }],
])('%s is told as such, whoever is asked', async (_, script, failure) => {
  for (const api of forms) {
    const provider = await connect(api)
    provider.reply(script)
    // The failing leg is expected by name only where the row has a code; the empty answer has just
    // a message.
    const legs72 = failure.code72 && [{ leg: api.toUpperCase(), code: failure.code72 }]
    expect(await ask()).toMatchObject({ ...failure, ...(legs72 && { legs72 }) })
    // Even a failure marked as retryable leads to one request only: trying again is not done at
    // this level.
    expect(provider.asked).toHaveLength(1)
  }
})

test('the user is told what only the user can do', async () => {
  const provider = await connect('openai')
  const remedy = async (status: number) => {
    provider.reply({ status })
    return (await ask()).remedy
  }
  expect([await remedy(401), await remedy(404), await remedy(500)]).toEqual([
    'OPENAI refuses the key that is set where Vexora is started. Put in a new one there, or choose another model.',
    'OPENAI has no model called “a-model”. Choose another one.',
    undefined,
  ])
})

test.each(forms)('Stop ends the request to %s too', async (api) => {
  const provider = await connect(api)
  provider.reply({ text: 'a long story without end', pace: 50 })
  const stopped = turn()
  // The first words to arrive set off Stop, while the slow pace keeps the provider in the middle
  // of its story.
  const asked = ask({ generation: stopped, onText: () => stopped.controller.abort() })
  expect((await asked).text).toBeUndefined()
  // The page's call ends before the provider notices that its request was dropped, so this has to
  // be waited for.
  await vi.waitFor(() => expect(provider.asked[0]?.stopped).toBe(true))
})

test('a picture that the provider keeps is handed over once, but never from a temporary chat', async () => {
  const provider = await connect('deepseek', { DEEPSEEK_FILES: 'on' })
  late.dsKeyConfigured20 = () => true
  // The real fetch is kept before it is replaced, so that all but the file uploads still reach the
  // relay.
  const relay = fetch
  const handedOver: unknown[] = []
  vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
    if (!address.endsWith('/deepseek/files')) return relay(address, options)
    handedOver.push(JSON.parse(String(options.body)))
    return Response.json({ ok: true, file_id: 'file-1' })
  })
  await probeNodes76()
  const sent = async (more: Partial<Chat> = {}) => {
    const call = sendsPicture()
    // sendsPicture() saves a new chat A each time, so changes to the chat have to follow it. Two
    // sends with one upload also show that the file id does not depend on that chat object.
    Object.assign(state.chats.A!, more)
    await ask(call)
    return provider.asked.at(-1)?.messages.at(-1)?.content
  }
  const named = { type: 'image', source: { type: 'file_id', file_id: 'file-1' } }
  expect([await sent(), await sent()]).toEqual([expect.arrayContaining([named]), expect.arrayContaining([named])])
  expect(handedOver).toEqual([{ filename: 'cat.png', mime: 'image/png', data: 'aGk=', purpose: 'chat' }])
  expect(await sent({ ephemeral: true })).toContainEqual({
    type: 'image',
    source: { type: 'base64', media_type: 'image/png', data: 'aGk=' },
  })
})
