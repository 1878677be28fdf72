/*
 * Checks what the chat answers to questions about saved logins, and the list of logins given as
 * context, down to the exact wording. The relay is replaced by a mock that serves whatever
 * `entries` holds at that moment, so a test sets the vault first and asks afterwards. Before each
 * test the state, the local storage and the vault are set anew, since some answers depend on
 * sign-ins recorded earlier.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { answerVaultQuery20, vaultHostsContext74 } from '#browser/logins/by-talking'
import { createChat } from '#chats/chat'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import type { VaultQuestion } from '#rules/pages/saved-logins'
import { recordVaultAudit57 } from '#tools/login-rules'
import { permsLoad6 } from '#tools/permission-store'
import { freshState } from '../../../tests/support/fresh-state'

// Vitest lifts this above the imports, so the code under test gets the mock too. It has no
// behaviour until `beforeEach` gives it one.
vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn() }))

/**
 * Null stands for a vault that can't be reached, an empty array for one without logins.
 */
let entries: object[] | null

beforeEach(() => {
  freshState()
  localStorage.clear()
  // A vault that would tell too much changes nothing.
  entries = [
    { host: 'www.Shop.example', username: 'ann', password: 'hunter2' },
    { host: 'müller.example', username: '' },
    { username: 'nobody' },
  ]
  // The token is granted even when `entries` is null, so the failure comes only with the request
  // for the logins.
  vi.mocked(lvPost5).mockImplementation((async (path: string) => {
    if (path === '/vault/token') return { ok: true, token: 't', expiresAt: 0 }
    if (!entries) throw new Error('timeout')
    return { ok: true, entries }
  }) as never)
})

const ask = (operation: VaultQuestion['operation'], host: string | null = null, asks_for_secret = false) =>
  answerVaultQuery20(state.chats[createChat()]!, { operation, host, asks_for_secret })

test.each<[Parameters<typeof ask>, string]>([
  [
    ['CHECK_HOST', 'https://shop.example:443'],
    'Yes - you have a saved login for www.Shop.example · ann. Passwords are never shown.',
  ],
  [
    ['CHECK_ACCOUNT', 'xn--mller-kva.example'],
    'Yes - you have a saved login for müller.example. Passwords are never shown.',
  ],
  [['CHECK_HOST', 'WWW.Other.example'], 'No - there is no saved login for other.example in your vault.'],
  [['CHECK_HOST'], 'No - there is no saved login for that site in your vault.'],
  [
    ['CHECK_HOST', 'shop.example', true],
    'Yes - there is a saved login for www.Shop.example (ann). I can sign you in on the site itself, but I never show passwords in chat.',
  ],
  [
    ['CHECK_ACCOUNT', null, true],
    'There is no saved login for that site in your vault, so there is no password I could show.',
  ],
  [
    ['LIST', null, true],
    'I never show passwords in chat. Your vault holds 2 saved logins - I only use them to sign you in on the site itself.',
  ],
  [
    ['AUDIT'],
    'I have not signed you into any site with a saved login yet. When I do, I record it here — ask me any time.',
  ],
  [
    ['LIST'],
    'Here are the logins saved in your vault:\n\n- www.Shop.example · ann\n- müller.example\n\nPasswords are never shown - I only use them to sign you in on the site itself.',
  ],
])('%j is answered from the vault', async (asked, answer) => {
  expect(await ask(...asked)).toBe(answer)
})

test('who writes German is answered in German', async () => {
  // The question itself carries no language; the German message in the chat decides it.
  const chat = state.chats[createChat()]!
  chat.messages.push({ role: 'user', content: 'Welche Anmeldungen hast du für mich gespeichert?', ts: 1 })
  const answer = await answerVaultQuery20(chat, { operation: 'LIST', host: null, asks_for_secret: false })
  expect(answer).toBe(
    'Diese Anmeldungen sind gespeichert:\n\n- www.Shop.example · ann\n- müller.example\n\nPasswörter zeige ich nie, ich melde dich damit nur auf der Seite selbst an.',
  )
})

test('where it has signed in is told with the time, also for a login that is gone', async () => {
  recordVaultAudit57(permsLoad6(), 'gone.example')
  recordVaultAudit57(permsLoad6(), 'shop.example', 'always')
  const answer = await ask('AUDIT')
  // The latest sign-in comes first, though it was recorded last. The name "ann" is looked up in
  // the vault, so gone.example, which has no entry there, shows only its time.
  expect(answer).toMatch(/- shop\.example · ann · .*\d.* \(always for this site\)\n- gone\.example · [^·]*\d[^·]*\n/)
})

test('whoever asks for weak passwords hears that nobody rates them, and what can be checked', async () => {
  expect(await ask('STRENGTH')).toMatch(
    /^I can’t tell how strong your passwords are[\s\S]*where I have used your logins:\n\nI have not signed you into any site/,
  )
})

test('an empty vault is told from one that nobody reaches', async () => {
  expect(await vaultHostsContext74()).toMatch(
    /\n- www\.Shop\.example · ann\n- müller\.example\nAnswer from this list only/,
  )
  // The mocked entry does carry this password, so the check proves that it is dropped on the way.
  expect(await vaultHostsContext74()).not.toContain('hunter2')
  entries = []
  // Empty text means no logins and null means no answer. Both are falsy, so a caller has to
  // compare with null to tell them apart.
  expect([await vaultHostsContext74(), await ask('LIST')]).toEqual([
    '',
    expect.stringMatching(/^Your saved-login vault is empty/),
  ])
  entries = null
  expect([await vaultHostsContext74(), await ask('LIST')]).toEqual([null, expect.stringMatching(/^I could not reach/)])
})
