/*
 * Drives the API key screen as a user would: it opens the screen through the settings, presses
 * buttons and reads the text on the page. Only the relay's three key calls are mocked, so the
 * screen's own state, painting and notices run for real. `open` sets the answer for the list first
 * and then waits until the page shows it. The last test opens no screen and checks only the
 * example snippets.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#assistant/screens'
import { examples } from '#assistant/api-examples'
import { forgetKnownModels } from '#assistant/known-models'
import { closed } from '#assistant/public-keys'
import { writeDevice } from '#core/device-store'
import { paintNow } from '#core/shows'
import { byId, findId } from '#kit/page'
import { useDeployment } from '#relay/deployment'
import { pubApiKeysCreate162, pubApiKeysList162, pubApiKeysRevoke162 } from '#relay/public-keys'
import { closeSettingsScreen76, openSettingsScreen76, wireSettings } from '#settings/open-and-close'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

// Vitest lifts this above the imports, so the screen gets these three functions wherever it
// imports them. Each one answers undefined until a test gives it a value.
vi.mock('#relay/public-keys', () => ({
  pubApiKeysCreate162: vi.fn(),
  pubApiKeysList162: vi.fn(),
  pubApiKeysRevoke162: vi.fn(),
}))

const list = (...keys: object[]) => ({ ok: true, status: 200, keys: keys as never }) as const
/**
 * Neighbouring elements have no space between their texts, which is why the expected strings run
 * together, as in “callsRevokeOld”.
 */
const listed = () => byId('apiKeysList162').textContent!.replace(/\s+/g, ' ').trim()
const press = (name: string) => byId('apiKeysList162').querySelector<HTMLElement>(`[data-press="${name}"]`)!

async function open(answer: Awaited<ReturnType<typeof pubApiKeysList162>>): Promise<void> {
  vi.mocked(pubApiKeysList162).mockResolvedValue(answer)
  openSettingsScreen76('settings-apipublic162')
  // Empty text and the “Looking for your keys…” line both mean that no answer has been drawn yet.
  await vi.waitFor(() => expect(listed()).not.toMatch(/^(Looking.*)?$/))
  paintNow()
}

beforeEach(() => {
  // A request that goes round the mocks is refused as if the device were offline.
  vi.stubGlobal('fetch', vi.fn().mockRejectedValue(new TypeError()))
  useDeployment({ relay: 'https://relay.example', token: '', origin: '', liveView: '' })
  freshState()
  openPage()
  deviceWith()
  wireSettings()
})

afterEach(() => {
  // The screen's state belongs to its module and outlives the page, so a whole key or an armed
  // button would carry over into the next test.
  closed()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  ['auth', 'Your sign-in for the API keys did not work — reconnect and try again.'],
  ['http', 'Could not reach the keys service — check your connection and try again.'],
] as const)('a list that fails with "%s" says so, and can be asked for again', async (kind, words) => {
  // “http” has no sentence of its own and gets the general one about the connection; “auth” has
  // one.
  await open({ ok: false, kind, status: 0 })
  expect(listed()).toBe(`${words}Try again`)
  vi.mocked(pubApiKeysList162).mockResolvedValue(list())
  press('refresh').click()
  await vi.waitFor(() => expect(listed()).toMatch(/^No keys yet/))
})

test('a key shows what is known of it, and two taps take it back', async () => {
  // The second key is revoked and so has no button, which leaves the button of “a” as the only one
  // that `press` can find. The date is matched by its year alone, since its form follows the
  // machine's locale.
  await open(
    list({ id: 'a', calls: 0 }, { id: 'b', name: 'Old', prefix: 'vxk_1', calls: 1, createdAt: 1e12, revoked: true }),
  )
  expect(listed()).toMatch(
    /^Unnamed key vxk_… · Unknown date · Never used · 0 callsRevokeOld vxk_1 · Made .*2001 · Never used · 1 call · Revoked$/,
  )
  // The clock is replaced before the first tap, so that the timer which disarms the button runs on
  // it.
  vi.useFakeTimers()
  press('revoke').click()
  await vi.advanceTimersByTimeAsync(20)
  expect(press('revoke').textContent).toBe('Tap again to revoke')
  // Together with the 20 ms before, this is 4040 ms after the tap and past the 4000 that it counts
  // for.
  await vi.advanceTimersByTimeAsync(4020)
  expect([press('revoke').textContent, vi.mocked(pubApiKeysRevoke162).mock.calls]).toEqual(['Revoke', []])
  vi.mocked(pubApiKeysRevoke162).mockResolvedValue({ revoked: true })
  // Nothing is painted between these two taps: the second counts because of the armed id, not
  // because of the label.
  press('revoke').click()
  press('revoke').click()
  await vi.advanceTimersByTimeAsync(20)
  expect(pubApiKeysRevoke162).toHaveBeenCalledWith('a')
  expect(byId('notify20').textContent).toContain('Key revoked.')
})

test('a new key is shown until the screen is left', async () => {
  await open(list())
  byId('apiKeyCreate162').click()
  expect(byId('notify20').textContent).toContain('Give the key a name first.')
  vi.mocked(pubApiKeysCreate162).mockResolvedValue({ key: 'vxk_whole' })
  byId<HTMLInputElement>('apiKeyName162').value = ' Laptop '
  byId('apiKeyCreate162').click()
  await vi.waitFor(() => expect(byId('apiKeyOnceValue162').textContent).toBe('vxk_whole'))
  expect(pubApiKeysCreate162).toHaveBeenCalledWith('Laptop')
  closeSettingsScreen76('settings-apipublic162')
  // Leaving paints at once, so this needs no wait. The key must be gone from the whole page, not
  // just from its own box.
  expect([findId('apiKeyOnceValue162'), document.body.innerHTML.includes('vxk_whole')]).toEqual([null, false])
})

test('the examples name the models that are there', () => {
  // Written before the known models are forgotten, so that the examples are built from this list.
  writeDevice('vexora_models_known', { services: { local: true }, names: ['home-model'] })
  forgetKnownModels()
  const { chat, openCode } = examples()
  expect(chat).toBe(
    `curl https://relay.example/v1/chat/completions \\
  -H "Authorization: Bearer $VEXORA_API_KEY" \\
  -H "Content-Type: application/json" \\
  -d '{"model": "home-model", "messages": [{"role": "user", "content": "Hello"}]}'`,
  )
  expect(JSON.parse(openCode).provider.vexora).toMatchObject({
    options: { baseURL: 'https://relay.example/v1' },
    models: { 'home-model': { name: 'home-model', effort: ['off', 'low', 'high', 'max'] } },
  })
})
