/*
 * Checks the bound provider calls and the stream reader against a fake relay that records each
 * request and answers with a canned Response. Small helpers build stream bodies line by line, in
 * the messages form and as chat completion chunks. The tests cover what is sent, how refusals and
 * broken streams are reported, how text and tool calls are put together, and when silence ends a
 * request. One test runs on fake timers, and the hook below gives the real ones back.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { routeCalls } from '#models/routes/calls'
import { readDeepSeekStream } from '#models/routes/messages'
import { type GivenServices, servicesFrom } from '#models/routes/services'

afterEach(() => vi.useRealTimers())

const user = [{ role: 'user', content: 'Hi' }]

const callsWith = (given: GivenServices) => routeCalls(servicesFrom(given))

/** What a caller from outside brings along, with a relay that always answers the same. */
function services(answer: () => Response, more: object = {}) {
  // Shared with the returned object, so a test can look afterwards at what was sent and how often.
  const requests: { path: string; body: Record<string, unknown> }[] = []
  const deepseekFetch76 = async (path: string, { body }: { body?: unknown } = {}) => {
    requests.push({ path, body: JSON.parse(String(body)) })
    return answer()
  }
  // The extras come last, so a test can replace either default as well as add to them.
  return { requests, own: { deepseekFetch76, relayHeaders65: () => ({}), ...more } }
}

/**
 * Strings go in as raw lines, anything else as a data line of JSON. Each ends in a newline, which
 * the reader needs to take a line as complete.
 */
const lines = (...events: unknown[]) =>
  events.map((event) => `${typeof event === 'string' ? event : `data: ${JSON.stringify(event)}`}\n`).join('')

const delta = (text: string) => ({ type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text } })
const start = [{ type: 'message_start' }, { type: 'content_block_start', index: 0 }]
const end = [
  { type: 'content_block_stop', index: 0 },
  { type: 'message_delta', delta: { stop_reason: 'end_turn' } },
  { type: 'message_stop' },
]

test('a refusal names its wait, and is not tried again', async () => {
  const headers = { 'Retry-After': '3', 'request-id': 'r1' }
  const { own, requests } = services(() => new Response('slow down', { status: 429, headers }))
  // Retry-After counts in seconds and the error in milliseconds: “3” becomes 3000.
  await expect(callsWith(own).providerDeepSeek(user, {}, undefined)).rejects.toMatchObject({
    message: 'DeepSeek answered 429 (RATE_LIMIT).',
    code: 'RATE_LIMIT',
    status: 429,
    providerRetryAfterMs: 3000,
    requestId: 'r1',
  })
  expect(requests).toHaveLength(1)
  const refused = callsWith(own).providerAnthropicChat({}, user, {}, undefined)
  await expect(refused).rejects.toThrow('The provider answered 429 (RATE_LIMIT).')
})

test('without a key, or with a wrong wish, nothing is sent', async () => {
  const { own, requests } = services(() => new Response(lines(...start, ...end)), { keyConfigured: false })
  // The key is missing here too, yet the complaint is about the effort, so that check has to come
  // first.
  await expect(callsWith(own).providerDeepSeek(user, { effort: 'medium' }, null)).rejects.toThrow('Unknown reasoning')
  await expect(callsWith(own).providerDeepSeek(user, {}, null)).rejects.toMatchObject({ code: 'MISSING_CREDENTIAL' })
  await expect(callsWith(own).providerOpenAIChat({ name: 'mine' }, user, {}, null)).rejects.toThrow(
    'Add a key for route mine to the Worker to use it.',
  )
  expect(requests).toEqual([])
})

test('a route says what it is asked for, how long, and by whom', async () => {
  const { own, requests } = services(() => new Response(lines(...start, delta('Hi'), ...end)))
  const route = { name: 'anthropic', api: 'anthropic' } as const
  await callsWith(own).providerAnthropicChat(route, user, { maxTokens: 100_000, purpose: 'summary' }, null)
  await callsWith(own).providerDeepSeekStream(user, undefined, { purpose: 'title' }, null)
  // 100,000 tokens are cut to the 64,000 of the default model, and the purpose “summary” goes out
  // as “chat”, while “title” is kept. Without a wish, the DeepSeek request carries 256,000.
  expect(requests).toMatchObject([
    {
      path: '/anthropic/v1/messages',
      body: { purpose: 'chat', route: 'anthropic', model: 'claude-sonnet-4-5', max_tokens: 64_000 },
    },
    { path: '/deepseek/messages', body: { purpose: 'title', model: 'deepseek-flash', max_tokens: 256_000 } },
  ])
  // toMatchObject ignores the order of keys, so the place of the purpose at the front of the body
  // is checked separately.
  expect(Object.keys(requests[1]!.body)[0]).toBe('purpose')
})

const read = (body: string, onText?: (text: string) => void) => readDeepSeekStream(new Response(body), {}, onText)

test('the text grows, also when its listener fails', async () => {
  const heard = vi.fn(() => {
    throw new Error('no screen')
  })
  // The event name, the comment line and the early “[DONE]” must all be passed over without ending
  // the answer.
  const body = lines('event: x', ': wait', ...start, delta('assistant:   Grü'), delta('ße'), 'data: [DONE]', ...end)
  expect(await read(body, heard)).toMatchObject({ text: 'Grüße', stopReason: 'stop' })
  // The listener gets the whole text so far, not the new piece, and still with the speaker's label
  // that the final text has lost.
  expect(heard.mock.calls).toEqual([['assistant:   Grü'], ['assistant:   Grüße']])
})

// The cases are a line cut off within its JSON, a finished answer of nothing but a space, an error
// event, and a last line without its newline, which therefore never counts as received.
test.each([
  [lines(...start, 'data: {"type":'), 'The provider stream sent a line that is not JSON.'],
  [lines(...start, delta(' '), ...end), 'DeepSeek stopped with no content.'],
  [lines(...start, delta('a'), { type: 'error' }), 'The provider stream ended before it finished.'],
  [lines(...start, delta('a'), ...end).trimEnd(), 'The provider stream ended before it finished.'],
])('%j fails', async (body, message) => {
  await expect(read(body)).rejects.toThrow(message)
})

test('a silent provider is given up after five minutes, one that is at work is not', async () => {
  vi.useFakeTimers()
  let write!: ReadableStreamDefaultController<Uint8Array>
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      write = controller
    },
  })
  const settled = vi.fn()
  // The catch is attached before the clock moves, so the later rejection is already handled when
  // it happens.
  const answer = readDeepSeekStream(new Response(body), {}).catch((error) => settled(error.code))
  await vi.advanceTimersByTimeAsync(299_000)
  // A bare comment line is enough to start the wait afresh. 598 seconds pass in all without a
  // timeout; it comes one second later, 300 seconds after this line.
  write.enqueue(new TextEncoder().encode(': at work\n'))
  await vi.advanceTimersByTimeAsync(299_000)
  expect(settled).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  await answer
  expect(settled).toHaveBeenCalledWith('TIMEOUT')
})

const chunk = (more: object, finish_reason?: string) => ({ choices: [{ delta: more, finish_reason }] })
const done = 'data: [DONE]'

// A finish reason alone doesn't complete a stream without “[DONE]”, and “[DONE]” doesn't save one
// that reported an error. The last case is complete, but holds neither text nor a tool call.
test.each([
  [lines(chunk({ content: 'a' }, 'stop')), 'The provider stream closed before it finished.'],
  [
    lines(chunk({ content: 'a' }), { vexora_stream_error: true }, done),
    'The provider stream closed before it finished.',
  ],
  [lines(chunk({}, 'stop'), done), 'The provider stopped with no content.'],
])('the chunks %j are no answer', async (body, message) => {
  const { own } = services(() => new Response(body))
  await expect(callsWith(own).providerOpenAIChat({}, user, {}, null)).rejects.toThrow(message)
})

test('chunks become an answer with whole tool calls, asked for on the route’s own way', async () => {
  // Pieces with the same index belong to one call, so “{"a"” and “:1}” join to “{"a":1}”. JSON
  // drops an undefined index, and the piece “y” then becomes a call of its own with empty
  // arguments.
  const piece = (more: object, index?: number) => chunk({ tool_calls: [{ index, ...more }] })
  const body = lines(
    'data: no JSON',
    piece({ id: 'x', function: { name: 'find', arguments: '{"a"' } }, 0),
    piece({ function: { arguments: ':1}' } }, 0),
    piece({ id: 'y' }),
    chunk({}, 'length'),
    done,
  )
  const tools = { tools: [{}], tool_choice: 'auto' }
  const { own, requests } = services(() => new Response(body), { toolsBody48: () => tools })
  const route = { name: 'mine', api: 'openai-compatible', basePath: '/mine/chat', model: 'm' } as const
  const answer = await callsWith(own).providerOpenAIChat(route, user, {}, null)
  expect(answer).toMatchObject({ text: '', stopReason: 'length', usage: null })
  expect(answer.toolCalls.map(({ id, function: { arguments: given } }) => [id, given])).toEqual([
    ['x', '{"a":1}'],
    ['y', ''],
  ])
  // toEqual pins the whole body: without a token limit there must be no max_tokens key.
  expect(requests).toEqual([
    {
      path: '/mine/chat',
      body: { purpose: 'chat', route: 'mine', model: 'm', messages: user, stream: true, ...tools },
    },
  ])
})
