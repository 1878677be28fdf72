/*
 * Checks the request that goes to the relay, and how whole and streamed answers are read.
 * `relayFetch76` is replaced in each test, so the replies are real `Response` objects without a
 * network.
 */
import { expect, test, vi } from 'vitest'
import { askPollinations, providerPollinations } from '#models/pollinations'

const answers = (finish_reason: string) =>
  vi.fn(async (..._request: unknown[]) => Response.json({ choices: [{ message: { content: 'Blue' }, finish_reason }] }))

test('the question goes out whole, to the model that fits the effort', async () => {
  const relayFetch76 = answers('stop')
  const services = { relayFetch76, chatModel68: () => 'openai' }
  // The empty list of messages makes the prompt and the system text count. With a filled list both
  // would be ignored.
  expect(await providerPollinations('Which colour?', 'Be brief', [], undefined, services)).toBe('Blue')
  const [path, request] = relayFetch76.mock.calls[0] as [string, { body: string }]
  expect(path).toBe('/pollinations/openai')
  expect(JSON.parse(request.body)).toEqual({
    model: 'openai',
    messages: [
      { role: 'system', content: 'Be brief' },
      { role: 'user', content: 'Which colour?' },
    ],
    purpose: 'chat',
  })
})

// "stop" is the ordinary end and is told as an empty string, while "length" is passed on.
test('only an answer that was cut off says how it ended', async () => {
  const finish = async (reason: string) =>
    (await askPollinations({ payload: 'Hi' }, undefined, { relayFetch76: answers(reason) })).finish
  expect([await finish('stop'), await finish('length')]).toEqual(['', 'length'])
})

// No closing "[DONE]" event is sent here: the `finish_reason` in the second event is enough.
test('a streamed answer without its last line is whole when the model said why it ended', async () => {
  const events = [{ choices: [{ delta: { content: '4' } }] }, { choices: [{ delta: {}, finish_reason: 'stop' }] }]
  const relayFetch76 = async () => new Response(events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join(''))
  const onText = vi.fn()
  expect((await askPollinations({ payload: 'Hi', onText }, undefined, { relayFetch76 })).text).toBe('4')
  expect(onText).toHaveBeenCalledExactlyOnceWith('4', '')
})
