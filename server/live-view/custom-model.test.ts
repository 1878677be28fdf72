/*
 * Runs the custom chat routes of a local app against two scripted model servers, one meant to get
 * the key and one that must not. `setUp` builds both servers, the app and the proof of a device
 * anew for each test, so no saved key carries over. The tests then save a key, chat, and look at
 * the codes that come back and at what the servers were asked.
 */
import { expect, onTestFinished, test } from 'vitest'
import { localApp } from '../../tests/support/local-app'
import { startModels } from '../../tests/support/model-server'
import { proofOf } from '../../tests/support/vault'

async function setUp() {
  const [own, stranger] = [await startModels(), await startModels()]
  onTestFinished(() => Promise.all([own.close(), stranger.close()]).then(() => undefined))
  const { ask } = localApp()
  // The device name serves as both install id and secret, so "one" and "two" count as separate
  // devices.
  const askAs = (device: string) => (path: string, body: object) =>
    ask(`/live-view${path}`, { body, headers: { 'X-Vexo-Install': device, 'X-Vexo-Secret': device } })
  const proof = await proofOf(askAs('one'))
  // `body` is spread after the proof, so a test can replace a part of it, such as `vaultId`.
  const post = async (path: string, body: object) =>
    (await askAs('one')(`/custom/${path}`, { ...proof, ...body })).json()
  const chat = (endpoint: string, more = {}) =>
    post('chat', { endpoint, model: 'mine', messages: [{ role: 'user', content: 'Hi' }], ...more })
  return { own, stranger, post, chat, askAs }
}

test('the saved key goes to the endpoint that it was first used with, and to no other', async () => {
  const { own, stranger, post, chat, askAs } = await setUp()
  expect(await chat(own.url)).toMatchObject({ ok: false, code: 'CUSTOM_KEY_MISSING' })
  expect(await post('key/save', { key: ' sk-1 ' })).toEqual({ ok: true })
  expect(await chat(own.url)).toEqual({ ok: true, text: 'This is the scripted model.' })
  expect(own.asked[0]).toMatchObject({ model: 'mine', headers: { authorization: expect.stringContaining('sk-1') } })
  // The chat before has bound the key to `own.url`, so this one is refused before anything is
  // sent.
  expect(await chat(stranger.url)).toMatchObject({ ok: false, code: 'CUSTOM_ENDPOINT_BAD' })
  expect(await chat(own.url, { vaultId: 'vault-of-another-device' })).toMatchObject({ code: 'VAULT_PROOF' })
  const request = { endpoint: own.url, model: 'mine', messages: [{ role: 'user', content: 'Hi' }] }
  const other = await askAs('two')('/custom/chat', { ...(await proofOf(askAs('two'))), ...request })
  expect(await other.json()).toMatchObject({ code: 'CUSTOM_KEY_MISSING' })
  expect(stranger.asked).toEqual([])

  // Saving again clears the binding, and the next chat may bind the key to the other server.
  await post('key/save', { key: 'sk-2' })
  expect(await chat(stranger.url)).toMatchObject({ ok: true })
  expect(await post('key/delete', {})).toEqual({ ok: true })
  expect(await chat(stranger.url)).toMatchObject({ code: 'CUSTOM_KEY_MISSING' })
})

// A 500 has no entry of its own among the refusals and comes back with an empty code.
test.each([
  [401, 'CUSTOM_KEY_REFUSED'],
  [404, 'CUSTOM_MODEL_BAD'],
  [400, 'CUSTOM_MESSAGES_BAD'],
  [429, 'VAULT_429'],
  [500, ''],
])('an endpoint that says %i gives %j', async (status, code) => {
  const { own, post, chat } = await setUp()
  await post('key/save', { key: 'sk-1' })
  own.when(() => true, { status })
  expect(await chat(own.url)).toMatchObject({ ok: false, code })
})

test.each(['http://models.example/v1', 'ftp://a', '', 7])('%j gets no key', async (endpoint) => {
  const { post, chat } = await setUp()
  await post('key/save', { key: 'sk-1' })
  expect(await chat(endpoint as string)).toMatchObject({ code: 'CUSTOM_ENDPOINT_BAD' })
})
