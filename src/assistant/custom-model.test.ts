/*
 * Drives the real settings screen for the user's own model through its fields and buttons, with
 * only askVault replaced, so that no request leaves the test. Each test fills the form with
 * save(), answers the dialog where one shows, and then reads the status line, the state and the
 * calls that askVault got.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#assistant/screens'
import { closed } from '#assistant/custom-model'
import { askVault } from '#browser/logins/identity'
import { newChat } from '#chats/new-chat'
import { paintNow } from '#core/shows'
import { state } from '#core/state'
import { byId } from '#kit/page'
import { openSettingsScreen76, wireSettings } from '#settings/open-and-close'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

// The mock stands in for the whole module, so a test sees exactly which path and body would have
// been sent.
vi.mock('#browser/logins/identity', () => ({ askVault: vi.fn() }))

const field = (id: string) => byId<HTMLInputElement>(id)
const isAsked = () => !byId('confirmModal132').classList.contains('hidden')
const status = () => byId('customStatus85').textContent?.trim()

/**
 * The button is pressed twice in a row, after which the dialog has to be gone and stay gone.
 */
async function answer(button: string): Promise<void> {
  byId(button).click()
  byId(button).click()
  expect(isAsked()).toBe(false)
  // What waits for the answer goes on.
  await new Promise((resolve) => setTimeout(resolve))
  paintNow()
}

/**
 * Fills the form, submits it and agrees if the app asks about the host. The last wait ends once
 * Save is enabled again; after a refused input it was never disabled, so callers wait for the
 * status text themselves.
 */
async function save(endpoint: string, key: string, name = ''): Promise<void> {
  field('customEndpoint85').value = endpoint
  field('customKey85').value = key
  field('customModelName85').value = name
  byId('customSave85').click()
  paintNow()
  if (isAsked()) await answer('confirmOk132')
  await vi.waitFor(() => expect(byId<HTMLButtonElement>('customSave85').disabled).toBe(false))
}

beforeEach(async () => {
  // The reset also drops calls and one-time answers left by the test before; then every request
  // succeeds unless a test says otherwise.
  vi.mocked(askVault).mockReset().mockResolvedValue({ ok: true })
  freshState()
  openPage()
  deviceWith()
  wireSettings()
  openSettingsScreen76('settings-custom-model')
  await vi.waitFor(() => byId('customSave85'))
})

// The status lives in a variable of the module, outside the state, and would otherwise show up in
// the next test.
afterEach(closed)

// The cases follow the order of the checks. The long address has 23 + 200 = 223 characters, over
// the limit of 200.
test.each([
  ['', 'k', 'That endpoint does not look like a web address — it must start with https://'],
  ['models.example', 'k', 'That endpoint does not look like a web address — it must start with https://'],
  ['http://models.example/v1', 'k', 'The endpoint must start with https://'],
  [`https://models.example/${'a'.repeat(200)}`, 'k', 'That endpoint is too long.'],
  ['https://models.example/v1', '', 'A key is needed — the endpoint will not answer without one.'],
])('the endpoint "%s" with the key "%s" is refused before anything is sent', async (endpoint, key, words) => {
  await save(endpoint, key)
  await vi.waitFor(() => expect(status()).toBe(words))
  expect(askVault).not.toHaveBeenCalled()
})

test('the key goes to the server as it was typed, and nowhere else', async () => {
  expect(status()).toBe('No custom model saved yet.')
  // Login, query and '/chat/completions/' fall away from the address, while the port stays.
  // Without a typed name the host name is used, here without the port. The spaces around the key
  // must survive.
  await save('https://me:pw@host.example:8443/v1/chat/completions/?x=1', ' abc ')
  await vi.waitFor(() => expect(status()).toBe('Saved — your custom model is ready to pick.'))
  expect(askVault).toHaveBeenCalledExactlyOnceWith('/custom/key/save', { key: ' abc ' })
  expect(state).toMatchObject({
    customEndpoint85: 'https://host.example:8443/v1',
    customModelName85: 'host.example',
    customKeySaved85: true,
  })
  expect(field('customKey85').value).toBe('')
  // Spreading localStorage turns all its entries into one text to search.
  expect(JSON.stringify({ ...localStorage })).not.toContain(' abc ')
})

// The second address only begins with a well-known name; its host is another one, so the question
// has to come. An address in the home network passes without it.
test.each([
  ['https://vexora-cloud.example/v1', true],
  ['https://api.openai.com.zorg.example/v1', true],
  ['https://api.openai.com/v1', false],
  ['https://api.together.xyz/v1', false],
  ['https://192.168.1.7/v1', false],
])('before %s gets all that is written, the app asks who runs it: %s', async (endpoint, isStrange) => {
  // The empty key is refused before the question about the host, so this first try sends nothing
  // and asks nothing.
  await save(endpoint, '')
  await vi.waitFor(() => expect(status()).toContain('A key is needed'))
  // Not through save(), which would agree to the question by itself.
  field('customKey85').value = 'free-2026'
  byId('customSave85').click()
  await vi.waitFor(() => expect(state.customKeySaved85 || isAsked()).toBe(true))
  expect(isAsked()).toBe(isStrange)
  // The old problem has to vanish even while the question is still open.
  await vi.waitFor(() => expect(status()).not.toContain('A key is needed'))
  if (!isStrange) return
  expect(byId('confirmTitle132').textContent).toBe(`Do you know who runs ${new URL(endpoint).hostname}?`)
  await answer('confirmCancel132')
  expect(askVault).not.toHaveBeenCalled()
  expect(state.customEndpoint85).toBe('')
})

test('a failure keeps the typed key and the model of before, and a removal takes everything back', async () => {
  await save('https://one.example/v1', 'k', 'One')
  state.chats = { a: newChat('A', { id: 'a', model76: 'custom' }) }
  Object.assign(state, { currentChatId: 'a', preferredModel76: 'custom' })
  // Queued only after the first model was saved, so it is the second save that fails.
  vi.mocked(askVault).mockRejectedValueOnce(Object.assign(new Error('no'), { code: 'CUSTOM_KEY_NO_ENCRYPTION' }))
  await save('https://two.example/v1', 'second')
  const problem = 'Key storage is not set up on the server yet — the key was not saved.'
  await vi.waitFor(() => expect(status()).toBe(problem))
  // The key stays in its field for another try, and the name is still that of the first model.
  expect([field('customKey85').value, state.customModelName85]).toEqual(['second', 'One'])
  byId('customClear85').click()
  byId('confirmOk132').click()
  byId('confirmOk132').click()
  await vi.waitFor(() => expect(status()).toBe('Removed.'))
  expect([state.customEndpoint85, state.customKeySaved85, state.preferredModel76, state.chats.a!.model76]).toEqual([
    ...['', false, ''],
    null,
  ])
})
