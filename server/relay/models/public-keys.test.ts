/*
 * Follows a key through the routes from making to revoking, with two owners, to show that neither
 * the list nor the revoking reaches across.
 */
import { expect, test } from 'vitest'
import { localApp } from '../../../tests/support/local-app'

test('keys are made, listed without their secret and revoked, each owner for itself', async () => {
  const { ask } = localApp()
  // One letter repeated 32 times has the form of an owner's id, as long as it is from a to f.
  const as = (owner: string) => ({ headers: { 'X-Vexora-User-Key': owner.repeat(32) } })
  const list = async (owner: string) => (await (await ask('/relay/v1/keys', as(owner))).json()).keys
  const { key } = await (await ask('/relay/v1/keys', { ...as('a'), body: { name: ' My laptop ' } })).json()
  const [made] = await list('a')
  expect(made).toMatchObject({ name: 'My laptop', calls: 0, revoked: false })
  expect(key.startsWith(made.prefix)).toBe(true)
  expect(JSON.stringify(made)).not.toContain(key)
  expect(await list('b')).toEqual([])

  const revoke = async (owner: string) =>
    (await ask(`/relay/v1/keys/${made.id}`, { ...as(owner), method: 'DELETE' })).json()
  // The wrong owner tries first, while the key is still valid.
  expect(await revoke('b')).toMatchObject({ revoked: false })
  expect(await revoke('a')).toMatchObject({ revoked: true })
  expect((await list('a'))[0].revoked).toBe(true)
  // Without the header there is no owner, so even listing is refused.
  expect((await ask('/relay/v1/keys')).status).toBe(401)
})
