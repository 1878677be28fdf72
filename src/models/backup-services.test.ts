/*
 * Pins down how askRelayLeg and askGemini move from one base to the next, when they ask again with
 * more room, and which failure they report. Nothing reaches the network: the stubbed fetch and the
 * node's own fetch both end in one function, which logs the call and takes the next reply from a
 * queue. A test therefore queues its replies in the order of the calls it expects, then compares
 * the log. Log and queue start empty for each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { askGemini, askRelayLeg } from '#models/backup-services'
import type { AdapterServices, ModelMessage } from '#models/types'
import { permsLoad6, permsSave6 } from '#tools/permission-store'

const relay = 'https://relay.example'
const node = 'https://node.example'
const zai = { route: '/zai/chat/completions', model: 'glm-4.5-flash' }
const tokenHarbor = { route: '/tokenharbor/chat/completions', model: 'deepseek-v4.1-flash:free' }
const payload: ModelMessage[] = [{ role: 'user', content: 'Which colour?' }]
const says = (content: string, more: object = {}) => ({
  choices: [{ message: { content }, finish_reason: 'stop', ...more }],
})
const refused = { status: 'provider_error', code: 'RATE_LIMITED', retryable: true }

/** What was sent where, and what comes back: a body, a status, or an error of the way. */
let asked: { address: string; body: Record<string, unknown> }[]
let replies: (object | number | Error)[]

const answer = async (address: string, { body }: { body?: unknown } = {}) => {
  asked.push({ address, body: JSON.parse(String(body)) })
  // A call beyond the queued replies gets a 500, so it fails at once instead of hanging.
  const reply = replies.shift() ?? 500
  if (reply instanceof Error) throw reply
  return typeof reply === 'number' ? new Response('', { status: reply }) : Response.json(reply)
}
/**
 * With null from nodeFetch76, askRelayLeg goes straight to RELAY65. The node still stands first in
 * relayBases76, and askGemini tries those bases in order through the stubbed fetch.
 */
const withoutNodes: Partial<AdapterServices> = {
  RELAY65: relay,
  relayBases76: () => [node, relay],
  nodeFetch76: async () => null,
}
const withNode: Partial<AdapterServices> = {
  ...withoutNodes,
  // Shares the queue with the relay, so the first reply is the node's and the second the relay's.
  nodeFetch76: (path, options) => answer(node + path, options as { body: string }),
}

beforeEach(() => {
  asked = []
  replies = []
  vi.stubGlobal('fetch', answer)
})
afterEach(() => vi.unstubAllGlobals())

test('a model that only thought is asked once more, with more room', async () => {
  // Empty text with finish_reason 'length' is what sets off the second request, which differs only
  // by max_tokens.
  replies = [says('', { finish_reason: 'length' }), says('Blue.')]
  expect(await askRelayLeg({ payload }, zai, withoutNodes)).toEqual({ text: 'Blue.', finish: '' })
  const body = { model: 'glm-4.5-flash', messages: payload, thinking: { type: 'disabled' }, purpose: 'chat' }
  expect(asked).toEqual([
    { address: relay + zai.route, body },
    { address: relay + zai.route, body: { ...body, max_tokens: 4096 } },
  ])
  // Two requests went out, yet they count as one use. The exact number holds because no earlier
  // test here asks zai.
  expect(permsLoad6().used.zai).toEqual({ count: 1, last: expect.any(Number) })
})

test('without more to say there is no answer', async () => {
  // Blank content is no answer, and the reasoning is not handed out in its place. The refusal
  // waits for a possible second request; even then the error has to be 'empty', not RATE_LIMITED.
  replies = [{ choices: [{ message: { content: ' ', reasoning_content: 'Hm' } }] }, refused]
  await expect(askRelayLeg({ payload }, tokenHarbor, withoutNodes)).rejects.toThrow('empty')
  expect(asked[0]?.body).toEqual({ model: tokenHarbor.model, messages: payload, purpose: 'chat' })
})

// When both fail, what the node reported wins over the relay's bare network error: RATE_LIMITED in
// the fourth row. 'nonode' is left for when neither said anything.
test.each([
  ['the node has the answer', [says('Blue')], 'Blue'],
  ['the node reports a failure, the relay answers', [refused, says('Red')], 'Red'],
  ['the node is silent, the relay answers', [new TypeError('Failed to fetch'), says('Red')], 'Red'],
  ['the node reports a failure, the relay is away', [refused, new TypeError('Failed to fetch')], 'RATE_LIMITED'],
  ['both are away', [new TypeError('Failed to fetch'), new TypeError('Failed to fetch')], 'nonode'],
])('%s', async (_, given, result) => {
  replies = given
  const answered = askRelayLeg({ payload }, tokenHarbor, withNode)
  // Text and error message are folded into one string, so a row can expect either.
  expect(await answered.then(({ text }) => text).catch(({ message }) => message)).toBe(result)
})

test('Stop ends the call before the relay is asked', async () => {
  const stop = new AbortController()
  // A node that throws is normally followed by the relay, as in the rows above. Here the throw
  // comes from the stop signal, and the empty log shows that it isn't taken for a silent node.
  const nodeFetch76 = async () => {
    stop.abort()
    throw stop.signal.reason
  }
  const call = askRelayLeg({ payload, signal: stop.signal }, tokenHarbor, { ...withoutNodes, nodeFetch76 })
  await expect(call).rejects.toMatchObject({ name: 'AbortError' })
  expect(asked).toEqual([])
})

const geminiSays = (text: string, finishReason = 'STOP') => ({
  candidates: [{ content: { parts: [{ text }] }, finishReason }],
})
const geminiPath = '/gemini/v1beta/models/gemini-2.5-flash:generateContent'

test('Gemini gets the conversation in its own form', async () => {
  // The leading 'Assistant: ' has to go, and MAX_TOKENS comes back as 'length'. Since there is
  // text, being cut causes no second request.
  replies = [geminiSays('Assistant: Blue', 'MAX_TOKENS')]
  // System messages from anywhere in the talk end up in one systemInstruction, joined by a blank
  // line, and the blank one is dropped. The other turns keep their order, with 'assistant' sent as
  // 'model'.
  const messages: ModelMessage[] = [
    { role: 'system', content: 'Be brief' },
    ...payload,
    { role: 'assistant', content: 'Whose?' },
    { role: 'system', content: 'Today is Monday' },
    { role: 'system', content: ' ' },
  ]
  const answered = await askGemini({ payload: messages }, { purpose: 'title' }, withoutNodes)
  expect(answered).toEqual({ text: 'Blue', finish: 'length' })
  expect(asked).toEqual([
    {
      address: node + geminiPath,
      body: {
        contents: [
          { role: 'user', parts: [{ text: 'Which colour?' }] },
          { role: 'model', parts: [{ text: 'Whose?' }] },
        ],
        purpose: 'title',
        systemInstruction: { parts: [{ text: 'Be brief\n\nToday is Monday' }] },
        generationConfig: { maxOutputTokens: 2048 },
      },
    },
  ])
})

// The last column lists the base of each request: a 404 moves on to the relay, while a cut answer
// without text asks the node again. An empty answer that ended normally stops the walk, though the
// relay is still untried.
test.each([
  ['the next base answers for one without the route', [404, geminiSays('Blue')], 'Blue', [node, relay]],
  [
    'a cut answer without text gets more room',
    [geminiSays('', 'MAX_TOKENS'), geminiSays('Blue')],
    'Blue',
    [node, node],
  ],
  ['an empty answer is the last', [geminiSays('')], 'empty', [node]],
  ['the last failure is told', [new TypeError('Failed to fetch'), refused], 'RATE_LIMITED', [node, relay]],
])('Gemini: %s', async (_, given, result, bases) => {
  replies = given
  const answered = askGemini({ payload }, {}, withoutNodes)
  expect(await answered.then(({ text }) => text).catch(({ message }) => message)).toBe(result)
  expect(asked.map(({ address }) => new URL(address).origin)).toEqual(bases)
})

test('Gemini is not asked without a question', async () => {
  // System text alone leaves no turn to send, so the call fails before any request.
  const messages: ModelMessage[] = [{ role: 'system', content: 'Be brief' }]
  await expect(askGemini({ payload: messages }, {}, withoutNodes)).rejects.toThrow('empty')
  expect(asked).toEqual([])
})

test('a service that is no fixed part of the app gets the conversation with leave alone', async () => {
  const permAsk6 = vi.fn(async () => false)
  // With PERM_LOCKED6 empty, zai needs the user's leave. The tests above leave the list out and
  // get their answers without any.
  const services = { ...withoutNodes, PERM_LOCKED6: [], permAsk6 }
  const ask = (internal: boolean) => askRelayLeg({ payload }, { ...zai, internal }, services)
  await expect(ask(true)).rejects.toMatchObject({ code: 'PERM_INTERNAL' })
  // Has to stand before ask(false), which does put the question. An internal call without a stored
  // rule fails by itself and never prompts.
  expect(permAsk6).not.toHaveBeenCalled()
  await expect(ask(false)).rejects.toMatchObject({ code: 'PERM_DENIED' })
  expect(permAsk6.mock.calls[0]?.slice(0, 2)).toEqual(['zai', 'Share this conversation with Z.ai?'])
  expect(asked).toEqual([])

  // A stored 'always' lets even the internal call through, although permAsk6 would still say no.
  permsSave6({ ...permsLoad6(), rules: { zai: 'always' } })
  replies = [says('Blue')]
  expect((await ask(true)).text).toBe('Blue')
})
