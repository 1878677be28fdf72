/*
 * Runs the keyless services against a stubbed fetch, so nothing leaves the machine. Each test
 * queues replies, asks a leg, and then checks the text, the error or the calls that were made. One
 * request takes one reply from the queue, which makes the order of the replies the order of the
 * routes tried.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { askKeyless } from '#models/keyless'
import type { KeylessLeg } from '#models/types'

const bases = {
  OSTREL: 'https://ostrel.example',
  BROKEN: 'https://broken.example',
  CA: 'https://curious.example/api/test',
  PX: 'https://prexzy.example',
}

/**
 * A number becomes an empty response with that status, an object a JSON body, and an Error is
 * thrown. An empty queue acts like a lost connection.
 */
let replies: (object | number | Error)[]
const asked = vi.fn((_address: string, _request: RequestInit) => {
  const reply = replies.shift() ?? new TypeError('Failed to fetch')
  if (reply instanceof Error) throw reply
  return typeof reply === 'number' ? new Response('', { status: reply }) : Response.json(reply)
})

beforeEach(() => {
  replies = []
  asked.mockClear()
  // The async wrapper turns a throw into a rejected promise, which is how the real fetch fails.
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => asked(address, request))
})
afterEach(() => vi.unstubAllGlobals())

const ask = (leg: KeylessLeg, prompt = 'Hi', signal?: AbortSignal) =>
  askKeyless({ payload: prompt, signal }, leg, { ...bases, sanitize: (text) => text }).then(({ text }) => text)

test('the prompt travels in the address', async () => {
  // Two refusals push the request on to the third address, so all of them show up in the calls.
  // The "&" must be encoded, or it would end the parameter early.
  replies = [503, 503, { text: 'Blue' }]
  expect(await ask('ostrel', 'Größe & Farbe?')).toBe('Blue')
  expect(asked.mock.calls.map(([address]) => address)).toEqual([
    'https://ostrel.example/ai/anonymous/chat?prompt=Gr%C3%B6%C3%9Fe+%26+Farbe%3F',
    'https://ostrel.example/ai/nova?prompt=Gr%C3%B6%C3%9Fe+%26+Farbe%3F',
    'https://ostrel.example/ai/unlimited?text=Gr%C3%B6%C3%9Fe+%26+Farbe%3F',
  ])
})

// Null means that the first reply holds nothing usable for that leg, so a second request has to
// follow and brings 'Next'.
test.each<[KeylessLeg, object, string | null]>([
  ['ostrel', { result: { reply: 'One' }, text: 'Two' }, 'One'],
  ['ostrel', { reply: 42 }, '42'],
  ['broken', { data: 'Plain' }, 'Plain'],
  ['broken', { data: { answer: '' }, response: 'Other' }, 'Other'],
  ['curious', { response: '', data: {}, text: 'Too late' }, null],
  ['curious', { data: 'Plain' }, 'Plain'],
  ['prexzy', { data: { response: 'Nested' } }, 'Nested'],
  ['prexzy', { response: 'x' }, null],
])('%s answers with %o: %s', async (leg, reply, answer) => {
  replies = [reply, { response: 'Next', text: 'Next' }]
  expect(await ask(leg)).toBe(answer ?? 'Next')
  expect(asked).toHaveBeenCalledTimes(answer ? 1 : 2)
})

test('a failure tells the last status that came back', async () => {
  // A thrown fetch carries no status, so the 500 outlasts it. The second call meets nothing but
  // lost connections and reports 0.
  replies = [404, new TypeError('Failed to fetch'), 500, new TypeError('Failed to fetch')]
  await expect(ask('broken')).rejects.toMatchObject({ message: 'broken', status: 500 })
  await expect(ask('curious')).rejects.toMatchObject({ message: 'curious', status: 0 })
})

test('what does not fit into an address is declined, and so is everything without a service', async () => {
  replies = [{ response: 'Fits' }]
  expect(await ask('prexzy', 'x'.repeat(12_001))).toBe('')
  expect((await askKeyless({ payload: 'Hi' }, 'prexzy')).text).toBe('')
  // This has to come before the last call, which does ask. The declined prompts left the queued
  // reply untouched for it.
  expect(asked).not.toHaveBeenCalled()
  expect(await ask('prexzy', 'x'.repeat(12_000))).toBe('Fits')
})

test('Stop ends all routes at once, a route that is late only its own', async () => {
  replies = [new DOMException('late', 'TimeoutError'), { response: 'Blue' }]
  expect(await ask('prexzy')).toBe('Blue')
  replies = [new TypeError('stopped'), { response: 'Blue' }]
  await expect(ask('prexzy', 'Hi', AbortSignal.abort())).rejects.toThrow('stopped')
  // The late route cost two requests, as the next one was tried. The stopped call made just one
  // and left 'Blue' in the queue.
  expect(asked).toHaveBeenCalledTimes(3)
})
