/*
 * Checks how the device's vault id and the vault token are kept and renewed, with the relay mocked
 * and the clock set by hand. Each test loads the module afresh, because its id, session, token and
 * proof live in module variables.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { lvPost5 } from '#relay/live-view'

vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn() }))

const key = 'vexora_vault_id_v1'
let identity: typeof import('#browser/logins/identity')

beforeEach(async () => {
  vi.resetModules()
  // Only Date is faked, so promises and timers run as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: 0 })
  identity = await import('#browser/logins/identity')
})

// The second id is shorter than 16 characters; the third has 24, but dots are not allowed.
test.each([
  ['a'.repeat(20), true],
  ['abc', false],
  ['a.b'.repeat(8), false],
])('a stored id "%s" is kept: %s', (id, isKept) => {
  localStorage.setItem(key, id)
  const found = identity.lvVaultId5()
  expect(found === id).toBe(isKept)
  expect(found).toMatch(isKept ? /^a+$/ : /^qv[0-9a-f]{41}$/)
  expect(localStorage.getItem(key)).toBe(found)
})

test('where nothing can be stored, the id lasts as long as the page', () => {
  const refuse = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full')
  })
  expect(identity.lvVaultId5()).toBe(identity.lvVaultId5())
  refuse.mockRestore()
})

test('a token serves until shortly before its end, and a vault without proof gets none', async () => {
  vi.mocked(lvPost5).mockResolvedValue({ ok: true, token: 'one', expiresAt: 31_000 } as never)
  expect((await identity.vaultAuth76()).vaultToken).toBe('one')
  vi.mocked(lvPost5).mockResolvedValue({ ok: true, token: 'two', expiresAt: 90_000 } as never)
  expect((await identity.vaultAuth76()).vaultToken).toBe('one')
  // A token is renewed 30 seconds before its end: 31000 is later than 0 + 30000, but not than 2000
  // + 30000.
  vi.setSystemTime(2000)
  expect((await identity.vaultAuth76()).vaultToken).toBe('two')
  vi.setSystemTime(80_000)
  vi.mocked(lvPost5).mockRejectedValue(Object.assign(new Error('none'), { code: 'NO_PROOF_SECRET' }))
  expect(await identity.vaultAuth76()).toEqual({ vaultSession: identity.vaultSessionId76() })
  expect(identity.vaultProof76()).toBe(false)
})
