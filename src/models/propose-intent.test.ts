/*
 * Checks which replies of the relay pass as a proposal, and what is sent to it. `ask` answers with
 * a given response and catches the message from the request's body.
 */
import { expect, test } from 'vitest'
import { routeFast76 } from '#models/propose-intent'

const ask = (reply: Response, message?: string) => {
  let sent = ''
  const relayFetch76 = async (_path: string, { body }: { body?: unknown } = {}) => {
    sent = JSON.parse(String(body)).message
    return reply
  }
  return routeFast76(message, undefined, { relayFetch76 }).then((proposal) => ({ proposal, sent }))
}

// An unknown name passes, since only the type of `intent` and the word "unsure" are looked at
// here.
test.each([
  ['a proposal', { intent: 'chat', what_user_wants: 'Hi' }, true],
  ['a name that nobody knows', { intent: 'juggle' }, true],
  ['doubt', { intent: 'unsure' }, false],
  ['no name', { intent: 7 }, false],
  ['no record', 'chat', false],
])('%s', async (_, reply, isProposal) => {
  expect((await ask(Response.json(reply))).proposal).toEqual(isProposal ? reply : null)
})

// A page that isn't JSON gives null under a good status, while a 500 is thrown. A missing message
// is sent as an empty string.
test('what it is told is short, and a broken relay is a failure', async () => {
  expect((await ask(new Response('<html>'), 'x'.repeat(2500))).sent).toBe('x'.repeat(2000))
  expect(await ask(new Response('<html>'))).toEqual({ proposal: null, sent: '' })
  await expect(ask(new Response('', { status: 500 }))).rejects.toMatchObject({ message: 'http 500', status: 500 })
})
