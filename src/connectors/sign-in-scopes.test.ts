import { afterEach, expect, test, vi } from 'vitest'
import { ApiVault125 } from './sign-in-scopes'

const { consentText125, isSendClassPerm125, repairText125, revokeAlwaysAllow125, scopeAdd125, scopeCheck125 } =
  ApiVault125

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['Send mail', true],
  ['OVERWRITE files', true],
  ['Read your mail', false],
  [undefined, false],
])('“%s” asks each time: %s', (permission, isAsked) => {
  expect(isSendClassPerm125(permission)).toBe(isAsked)
})

test('only what was allowed for good can be taken back', () => {
  // The 1 is truthy but not `true`, so it must neither count as a lasting permission nor be
  // deleted.
  const gmail = { alwaysAllow: { 'ann@mail.example': true, 'bob@mail.example': 1 as never } } as const
  const connectors = { gmail: { alwaysAllow: { ...gmail.alwaysAllow } } }
  // Capitals in the address don't matter. The same call then gives false, because the first one
  // has removed the entry.
  expect(revokeAlwaysAllow125(connectors, 'gmail', 'Ann@Mail.example')).toBe(true)
  expect(revokeAlwaysAllow125(connectors, 'gmail', 'ann@mail.example')).toBe(false)
  expect(revokeAlwaysAllow125(connectors, 'gmail', 'bob@mail.example')).toBe(false)
  expect(revokeAlwaysAllow125(connectors, 'outlook', 'bob@mail.example')).toBe(false)
  expect(Object.keys(connectors.gmail.alwaysAllow)).toEqual(['bob@mail.example'])
})

test('each sentence fits what is known', () => {
  expect(consentText125('Gmail', ['read your mail', 'see your address'])).toBe(
    'Signing in to Gmail — Google will ask you to allow: read your mail; see your address. Vexora can only read what you allow here.',
  )
  expect(consentText125('Gmail', [])).toBe(
    'Signing in to Gmail — Google will ask what Vexora may do. Vexora can only read what you allow there.',
  )
  // Every plain object inherits `constructor`, so a lookup without `Object.hasOwn` would return a
  // function here instead of the general sentence.
  expect(repairText125('constructor')).toBe('Something went wrong with this connection. Try again, or reconnect it.')
})

test('a question about a permission never fails', async () => {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (address: string) => {
    asked.push(address)
    // This body is no JSON, so `response.json()` rejects and each function's own `catch` has to
    // supply the answer.
    return new Response('<html>')
  })
  expect([await scopeCheck125('gmail', 'send'), await scopeAdd125('gmail', 'gmail.modify')]).toEqual([
    { ok: false, error: 'scope_check_failed' },
    { ok: false, error: 'scope_add_failed' },
  ])
  expect(asked).toEqual(['/api/oauth/scope-check?service=gmail&op=send', '/api/oauth/scope-add'])
})
