/*
 * Checks what the account and mail functions ask of the relay and what they make of its replies. A
 * stub takes the place of fetch: it logs each request in asked and replies with whatever answer
 * gives at that moment, so a test sets answer before its call. Both are set anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connAccounts74, connStatus74, gmailSearch64, gmailSend74, signedInAccounts } from '#connectors/accounts'
import { changeConnector } from '#connectors/records'
import { useDeployment } from '#relay/deployment'
import { freshState } from '../../tests/support/fresh-state'

let asked: string[]
let answer: () => Response

beforeEach(() => {
  freshState()
  useDeployment({ relay: 'https://relay.example', token: 't', origin: '', liveView: '' })
  asked = []
  answer = () => Response.json({ ok: true, messages: [] })
  vi.stubGlobal('fetch', async (address: string, { body = '' }: { body?: string }) => {
    // The body follows the path without a gap, so a request without one is logged as its path
    // alone.
    asked.push(address.replace('https://relay.example', '') + body)
    return answer()
  })
})

afterEach(() => vi.unstubAllGlobals())

// 0 counts as not given and becomes 5, while -1 is a number like others and is raised to 1.
test.each([
  [undefined, 5],
  [0, 5],
  [25, 10],
  [-1, 1],
])('a search for %s messages asks for %i', async (count, max) => {
  // Only true itself asks for drafts, so 'yes' must leave no trace in the body.
  await gmailSearch64('is:unread', count, { includeDrafts: 'yes' as never })
  expect(asked).toEqual([`/api/gmail/search{"q":"is:unread","max":${max}}`])
})

test('what runs by itself leaves the mail alone when the user says so', async () => {
  changeConnector('gmail', { bgSync: 'deny' })
  expect(await gmailSearch64('', 1, { isBackground: true })).toEqual({ ok: false, error: 'bg_sync_denied' })
  expect(await gmailSend74({}, { isBackground: true })).toEqual({ ok: false, error: 'bg_sync_denied' })
  // The refusal comes before any request is made.
  expect(asked).toEqual([])
  expect(await gmailSend74({ to: 'a@b.example' })).toEqual({ ok: true, messages: [] })
})

// A status is passed on only where a reply came; a fetch that throws leaves just the name.
test.each([
  [
    'a refusal',
    () => Response.json({ ok: false, error: 'scope_missing' }, { status: 403 }),
    { error: 'scope_missing', status: 403 },
  ],
  ['a page', () => new Response('<html>', { status: 502 }), { error: 'request_failed', status: 502 }],
  [
    'silence',
    () => {
      throw new TypeError('down')
    },
    { error: 'network' },
  ],
])('after %s the failure has a name', async (_, reply, failure) => {
  answer = reply
  expect(await gmailSend74({ to: 'a@b.example' })).toEqual({ ok: false, ...failure })
})

test('no account and no answer are told apart by whoever needs to know', async () => {
  answer = () => Response.json({ ok: true, accounts: [{ email: 'ann@mail.example', default: 1 }, { email: '' }] })
  // The entry without an address is dropped, a missing scope reads as 'read', and 1 is not true,
  // so it makes no default.
  expect(await connAccounts74('outlook')).toEqual([{ email: 'ann@mail.example', scopeLevel: 'read', default: false }])
  expect(asked).toEqual(['/api/connectors/accounts?service=outlook-calendar'])
  answer = () => Response.json({ ok: true, accounts: [] })
  expect(await signedInAccounts('gmail')).toEqual([])
  answer = () => new Response('', { status: 500 })
  expect([await signedInAccounts('gmail'), await connAccounts74('gmail')]).toEqual([null, []])
})

// The body decides, not the HTTP status: a 500 with ok true and a boolean valid still counts.
// Without both, valid is null.
test.each([
  [{ ok: true, valid: false, reason: 'token_invalid' }, 500, { valid: false, reason: 'token_invalid' }],
  [{ ok: true }, 200, { valid: null }],
  [{ ok: false, valid: true }, 200, { valid: null }],
  [{ ok: true, valid: true, needs_reauth: 'yes' }, 200, { valid: true, needs_reauth: false, scopeLevel: 'read' }],
])('a status of %j, sent with %i', async (body, status, known) => {
  answer = () => Response.json(body, { status })
  expect(await connStatus74('gmail')).toMatchObject(known)
})
