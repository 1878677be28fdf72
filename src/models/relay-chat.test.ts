import { afterEach, expect, test, vi } from 'vitest'
import { readStream } from '#models/read-stream'
import { askRelay, providerUnified76, providerUnifiedStream76 } from '#models/relay-chat'
import type { AdapterServices, Answer, ModelCall, ProviderFailure, RelayOptions, ToolDeclaration } from '#models/types'

afterEach(() => vi.useRealTimers())

const payload: ModelCall['payload'] = [{ role: 'user', content: 'Hi' }]
const tool: ToolDeclaration = { type: 'function', function: { name: 'search_web', description: '', parameters: {} } }
const offersTools: Partial<AdapterServices> = { toolsBody48: () => ({ tools: [tool], tool_choice: 'auto' }) }

interface Asked {
  path: string
  headers: Record<string, string>
  body: Record<string, unknown>
}

/** The relay, with one reply to give. */
function relay(reply: Response) {
  const asked: Asked[] = []
  const services: Partial<AdapterServices> = {
    relayFetch76: async (path, { headers = {}, body } = {}) => {
      asked.push({ path, headers, body: JSON.parse(String(body)) })
      return reply
    },
    sanitize: (text) => text,
  }
  return { asked, services }
}

const whole = (message: object, choice: object = {}, about: object = {}) =>
  Response.json({ choices: [{ message, finish_reason: 'stop', ...choice }], _vexora: about })

const line = (delta: object, finish_reason?: string) =>
  `data: ${JSON.stringify({ choices: [{ delta, finish_reason }] })}\n`
const done = 'data: [DONE]\n'

function stream(parts: (string | Uint8Array)[], headers: Record<string, string> = {}): Response {
  const encoder = new TextEncoder()
  const body = new ReadableStream({
    start(controller) {
      for (const part of parts) controller.enqueue(typeof part === 'string' ? encoder.encode(part) : part)
      controller.close()
    },
  })
  return new Response(body, { headers })
}

async function streamed(reply: Response, options?: RelayOptions, more: Partial<AdapterServices> = {}) {
  const heard: string[] = []
  const call = { payload, onText: (text: string) => void heard.push(text) }
  const answer = await askRelay(call, options, { ...relay(reply).services, ...more }).catch((error: Error) => error)
  return { answer: answer as Answer & ProviderFailure, heard }
}

test('the relay is told what is set, and nothing else', async () => {
  const { asked, services } = relay(whole({ content: 'Hello' }))
  const options = { model: 'openai', maxTokens: 100, sessionId: '', effort: 'low', affinity: 'parent', pin: true }
  await askRelay({ payload }, { ...options, fileTurn: 'yes' as never, purpose: 'summary' }, services)
  expect(asked[0]).toMatchObject({ path: '/chat', headers: { 'X-Vexora-Human': '1', 'X-Vexora-Affinity': 'parent' } })
  expect(JSON.stringify(asked[0]?.body)).toBe(
    '{"messages":[{"role":"user","content":"Hi"}],"purpose":"chat","model":"openai","max_tokens":100,"effort":"low","affinity":"parent","pin":true}',
  )
})

test('a whole answer says who gave it', async () => {
  const about = { leg: 'groq', model: 'm2', movedTo: 'm2', movedFromId: 'm1', thinking: 'x'.repeat(5000) }
  const { services } = relay(whole({ content: ' assistant:  Hello ' }, {}, about))
  expect(await askRelay({ payload }, {}, services)).toEqual({
    text: 'Hello',
    finish: 'stop',
    leg: 'groq',
    model: 'm2',
    movedTo: 'm2',
    movedFrom: 'm1',
    thinking: 'x'.repeat(4000),
    toolCalls: [],
  })
})

test.each([
  [{ finish_reason: 'stop', continuation: true }, {}, 'stop'],
  [{ finish_reason: null }, { continuation: true }, 'length'],
  [{ finish_reason: '' }, {}, ''],
])('an answer with %o and %o ended with "%s"', async (choice, about, finish) => {
  const { services } = relay(whole({ content: 'Hello' }, choice, about))
  expect((await askRelay({ payload }, {}, services)).finish).toBe(finish)
})

const calls = [{ id: 'c1', type: 'function', function: { name: 'search_web', arguments: '{}' } }]

test.each([
  ['4', [], '4'],
  ['AI: AI: 4', [], 'AI: 4'],
  ['.', calls, '[[vexora-tool-calls]]'],
  ['OK', calls, 'OK'],
  ['Vexora: ', [], 'empty'],
  ['The api key used for this request has reached its budget', [], 'notice'],
])('the reply "%s" with the calls %o counts as "%s"', async (content, tool_calls, counts) => {
  const { services } = relay(whole({ content, tool_calls }))
  const answer = askRelay({ payload }, {}, { ...services, ...offersTools })
  expect(await answer.then(({ text }) => text).catch(({ message }) => message)).toBe(counts)
})

test('what only greets is no answer', async () => {
  const { services } = relay(whole({ content: 'Hello! I am Someone.Chat' }))
  expect((await askRelay({ payload }, {}, { ...services, sanitize: () => 'Ready.' })).text).toBe('')
})

test('what becomes part of a file keeps its blanks', async () => {
  const { services } = relay(whole({ content: '\n    return 1\n' }))
  expect((await askRelay({ payload }, {}, { ...services, asWritten: true })).text).toBe('\n    return 1\n')
})

test('tool calls count only where tools were offered', async () => {
  const { services } = relay(whole({ content: '', tool_calls: calls }))
  await expect(askRelay({ payload }, {}, services)).rejects.toThrow('empty')
})

test('a stream that is cut in the middle of a letter, and ends without its last line', async () => {
  const bytes = new TextEncoder().encode(line({ content: 'é' }))
  const cut = bytes.indexOf(0xc3) + 1
  const first = new Uint8Array([...new TextEncoder().encode(line({ content: 'Caf' })), ...bytes.slice(0, cut)])
  const last = 'data: {"choices":[{"delta":{},"finish_reason":"stop"}]}'
  const { answer, heard } = await streamed(stream([first, bytes.slice(cut), last]))
  expect(answer.text).toBe('Café')
  expect(heard).toEqual(['Caf', 'Café'])
})

test.each([
  ['it reports an error after its end', [line({ content: 'Café' }), done, 'data: {"vexora_stream_error":true}']],
  ['it has neither an end nor a reason for one', [line({ content: 'Café' })]],
  ['it is a failure with a good status', ['{"status":"provider_error","code":"RATE_LIMITED"}']],
])('a stream is refused when %s', async (_, parts) => {
  expect((await streamed(stream(parts))).answer.message).toBe('streamclosed')
})

test('thoughts and pieces of calls are put together, and damaged lines passed over', async () => {
  const piece = (index: number | undefined, text: string) => ({
    tool_calls: [{ index, id: index === 2 ? 'two' : '', function: { name: 'run', arguments: text } }],
  })
  const parts = [
    ': waiting\n',
    line({ reasoning_content: 'Hm' }),
    line({ reasoning_content: ', well' }),
    'data: {"choices":[{\n',
    line(piece(0, '{"a"')),
    line(piece(0, ':1}')),
    line(piece(2, '{}')),
    line(piece(undefined, '[]')),
    line({ content: 'One\u2028two' }),
    done,
  ]
  const { answer } = await streamed(stream(parts), {}, offersTools)
  expect(answer.text).toBe('One\u2028two')
  expect(answer.thinking).toBe('Hm, well')
  expect(answer.toolCalls?.map((call) => [call.id, call.function.arguments])).toEqual([
    ['', '{"a":1}'],
    ['two', '{}'],
    ['', '[]'],
  ])
})

test('a pinned model answers by itself, or no word is shown', async () => {
  const options = { model: 'openai/gpt-oss-120b', pin: true }
  const reply = (leg: string) => stream([line({ content: 'Hello there' }), done], { 'X-Vexora-Leg': leg })
  const other = reply('gemini')
  const { answer, heard } = await streamed(other, options)
  expect([answer.message, answer.code72, heard]).toEqual(['pinned-leg-mismatch', 'PINNED_LEG_MISMATCH', []])
  expect((await streamed(reply('groq'), options)).answer).toMatchObject({ text: 'Hello there', leg: 'groq' })
  expect((await streamed(reply('gemini'), { ...options, pin: false })).answer.text).toBe('Hello there')
  const { services } = relay(whole({ content: 'Hello' }, {}, { leg: 'gemini' }))
  await expect(askRelay({ payload }, options, services)).rejects.toThrow('pinned-leg-mismatch')
})

test('a stream of thoughts alone is given up after 45 seconds, and its model is told', async () => {
  vi.useFakeTimers()
  const told = vi.fn()
  let timer: ReturnType<typeof setInterval>
  const body = new ReadableStream({
    start(controller) {
      const thought = new TextEncoder().encode(line({ reasoning_content: 'Hm' }))
      timer = setInterval(() => controller.enqueue(thought), 1000)
    },
    cancel() {
      clearInterval(timer)
      told()
    },
  })
  const result = streamed(new Response(body))
  await vi.advanceTimersByTimeAsync(45_000)
  expect((await result).answer.message).toBe('slow')
  expect(told).toHaveBeenCalled()
})

test('a slow model that is at work is not given up', async () => {
  vi.useFakeTimers()
  const call: ModelCall = { payload, onText: () => {} }
  call.onAtWork = () => {
    call.onSign = () => {}
  }
  const body = new ReadableStream({
    async start(controller) {
      const send = (text: string) => controller.enqueue(new TextEncoder().encode(text))
      for (let sign = 0; sign < 40; sign += 1) {
        send(': at work\n\n')
        await new Promise((wake) => setTimeout(wake, 5000))
      }
      send(line({ content: 'Hello there' }, 'stop'))
      controller.close()
    },
  })
  const answer = readStream(new Response(body), call)
  await vi.advanceTimersByTimeAsync(200_000)
  expect((await answer).text).toBe('Hello there')
})

test.each([
  ['Tell me of lakes', 'loop'],
  ['Write 500 times that lakes are deep', 'stop'],
])('a model that only repeats itself is stopped, unless that was asked for: %s', async (content, finish) => {
  const pieces = Array.from({ length: 200 }, () => line({ content: 'Lakes are deep and cold. ' }))
  const call: ModelCall = { payload: [{ role: 'user', content }], onText: () => {} }
  const answer = await readStream(new Response([...pieces, line({}, 'stop'), done].join('')), call)
  expect(answer.finish).toBe(finish)
  expect(answer.text.length > 100).toBe(finish === 'stop')
})

test.each([
  [402, { status: 'provider_error', code: 'PAYMENT_REQUIRED' }, 'rate', undefined],
  [503, 'Bad gateway', 'http 503', 503],
  [429, { status: 'provider_error', code: 'RATE_LIMITED', retryable: true }, 'RATE_LIMITED', 429],
])('a streamed request that is answered with %i and %o fails with "%s"', async (status, body, message, failed) => {
  const { answer } = await streamed(Response.json(body, { status }))
  expect([answer.message, answer.status]).toEqual([message, failed])
})

test('legs that the relay reports as down are noted, whatever the status', async () => {
  const legs = [{ leg: 'pollinations', code: 'BUDGET_EXCEEDED' }]
  const { services } = relay(Response.json({ status: 'provider_error', code: '', legs }))
  const noteWalkLegsDown76 = vi.fn()
  const failure = await askRelay({ payload }, {}, { ...services, noteWalkLegsDown76 }).catch((error) => error)
  expect(failure).toMatchObject({ message: 'provider_error', code72: '', legs72: legs, status: 200 })
  expect(noteWalkLegsDown76).toHaveBeenCalledWith(legs)
})

test('under their published names the calls answer with the text alone', async () => {
  expect(await providerUnified76([], {}, undefined, relay(whole({ content: 'Hello' })).services)).toBe('Hello')
  const { services } = relay(stream([line({ content: 'Hello' }), done]))
  expect(await providerUnifiedStream76([], undefined, {}, undefined, services)).toBe('Hello')
})

test.each<[string, object[]]>([
  [
    'numbers none of its calls',
    [
      { id: 'a', function: { name: 'one', arguments: '{"x"' } },
      { function: { arguments: ':1}' } },
      { id: 'b', function: { name: 'two' } },
    ],
  ],
  [
    'gives all calls the same number',
    [
      { index: 0, id: 'a', function: { name: 'one', arguments: '{"x":1}' } },
      { index: 0, id: 'b', function: { name: 'two', arguments: '' } },
    ],
  ],
  [
    'sends arguments as they are, and names its call in each piece',
    [
      { index: 0, id: 'a', function: { name: 'one', arguments: { x: 1 } } },
      { index: 0, id: 'a', function: { name: 'one' } },
      { index: 1, id: 'b', function: { name: 'two' } },
    ],
  ],
])('a server that %s is understood', async (_, pieces) => {
  const lines = pieces.map((piece) => line({ tool_calls: [piece] }))
  const { answer } = await streamed(stream([...lines, done]), {}, offersTools)
  expect(answer.toolCalls?.map(({ id, function: { name, arguments: given } }) => [id, name, given])).toEqual([
    ['a', 'one', '{"x":1}'],
    ['b', 'two', ''],
  ])
})
