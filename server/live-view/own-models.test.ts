/*
 * Runs the vault routes from saving to deleting a model, with a scripted model server standing in
 * for Groq. Each test calls `setUp` for a server, an app and a first user of its own, then speaks
 * to the routes through that user's function. What reached the service is read from
 * `service.asked`, what the user got from the JSON answer.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { standsFor } from '../../tests/support/at-their-place'
import { deviceHeaders, localApp } from '../../tests/support/local-app'
import { startModels } from '../../tests/support/model-server'
import { proofOf } from '../../tests/support/vault'

const groq = 'https://api.groq.com/openai/v1'
const model = { ref: 'groq_gpt', displayName: 'GPT-OSS', modelId: 'openai/gpt-oss-120b', serviceName: 'Groq' }
const question = { ref: model.ref, messages: [{ role: 'user', content: 'Hi' }] }

async function setUp() {
  const service = await startModels()
  onTestFinished(service.close)
  standsFor(groq, service.url)
  const app = localApp()
  // The proof is fetched once for a device and then goes into each body, so two devices are two
  // users to the routes.
  const vaultOf = async (device: string) => {
    const ask = (path: string, body: object) => app.ask(`/live-view${path}`, { body, headers: deviceHeaders(device) })
    const proof = await proofOf(ask)
    return async (path: string, body: object) => (await ask(`/vault/${path}`, { ...proof, ...body })).json()
  }
  const ann = await vaultOf('ann')
  // The blank and the line break around the key are meant: the service has to see `Bearer sk-1`.
  // `more` comes last, so a test can replace one good field by a wrong one.
  const save = (more = {}) => ann('model/save', { ...model, baseUrl: groq, key: ' sk-1\n', ...more })
  return { service, vaultOf, ann, save }
}

afterEach(() => vi.unstubAllGlobals())

test('a saved key answers for its owner alone, and is gone when it is deleted', async () => {
  const { service, vaultOf, ann, save } = await setUp()
  expect(await ann('chat', question)).toMatchObject({ ok: false, code: 'VAULT_401' })
  expect(await save()).toEqual({ ok: true })
  expect(await ann('model/verify', { ref: model.ref })).toEqual({ ok: true, verified: true })
  expect(await ann('chat', question)).toMatchObject({ ok: true, text: 'This is the scripted model.' })
  expect(service.asked.at(-1)).toMatchObject({
    model: model.modelId,
    headers: { authorization: 'Bearer sk-1' },
  })
  expect(JSON.stringify(await ann('model/list', {}))).not.toContain('sk-1')

  const ben = await vaultOf('ben')
  expect(await ben('chat', question)).toMatchObject({ ok: false, code: 'VAULT_401' })
  // Deleting what one doesn't have still succeeds with `deleted: false`, and Ann's own model has
  // to survive it.
  expect(await ben('model/delete', { ref: model.ref })).toEqual({ ok: true, deleted: false })
  expect(await ann('model/delete', { ref: model.ref })).toEqual({ ok: true, deleted: true })
  expect(await ann('model/verify', { ref: model.ref })).toEqual({ ok: true, verified: false, code: 'VAULT_401' })
})

test.each([
  ['an address that is none of ours', { baseUrl: 'https://stranger.example/v1' }, 'VAULT_BLOCKED_HOST'],
  ['no key', { key: ' ' }, 'VAULT_400'],
  ['no name', { ref: '__proto__' }, 'VAULT_400'],
])('nothing is saved with %s', async (_, wrong, code) => {
  const { ann, save } = await setUp()
  expect(await save(wrong)).toMatchObject({ ok: false, code })
  // A refusal alone isn't enough: the list shows that nothing was written before it.
  expect(await ann('model/list', {})).toEqual({ ok: true, models: [] })
})

test.each([
  [400, 'VAULT_400'],
  [401, 'VAULT_401'],
  [402, 'VAULT_402'],
  [403, 'VAULT_403'],
  [404, 'VAULT_404'],
  [429, 'VAULT_429'],
  [500, 'VAULT_5XX'],
])('a service that says %i gives %s, as a check and as an answer', async (status, code) => {
  const { service, ann, save } = await setUp()
  await save()
  // Saving doesn't depend on this status. Verifying reports it inside a successful answer, the
  // chat as a failure, both with the same code.
  service.when(() => true, { status })
  expect(await ann('model/verify', { ref: model.ref })).toEqual({ ok: true, verified: false, code })
  expect(await ann('chat', question)).toMatchObject({ ok: false, code })
})
