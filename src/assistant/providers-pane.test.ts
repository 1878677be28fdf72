/*
 * Opens the providers screen with a relay that holds only the DeepSeek key, then presses rows and
 * compares the drawn text and the settings. It goes from DeepSeek, which has a list of models and
 * a key, to OpenAI, which has neither.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#assistant/screens'
import { providersSettings20 } from '#assistant/provider-settings'
import { byId } from '#kit/page'
import { useDeployment } from '#relay/deployment'
import { openSettingsScreen76, wireSettings } from '#settings/open-and-close'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

/**
 * White space is reduced to single blanks, so the layout of the markup does not matter.
 * Neighbouring elements without any between them run together, as in 'relayin use'.
 */
const rows = (id: string) =>
  Array.from(byId(id).querySelectorAll('.row'), (row) => row.textContent!.replace(/\s+/g, ' ').trim())
const press = (id: string, name: string) => byId(id).querySelector<HTMLElement>(`[data-id="${name}"]`)!.click()

beforeEach(async () => {
  const providers = { deepseek: true, openai: false, anthropic: false, gemini: false }
  // The same answer goes to every address.
  vi.stubGlobal('fetch', async () => Response.json({ ok: true, providers }))
  useDeployment({ relay: 'https://relay.example', token: '', origin: '', liveView: '' })
  freshState()
  openPage()
  deviceWith()
  wireSettings()
  openSettingsScreen76('settings-providers')
  // Until the relay's answer is drawn, the rows would say that its status is unknown.
  await vi.waitFor(() => expect(byId('provKeys20').textContent).toContain('DeepSeek: set on the relay'))
})

test('each provider says whether it can answer, and the chosen one what it has', async () => {
  expect(rows('provRoutes20')).toEqual([
    '✓ DeepSeek deepseek-flash — key set on the relayin use',
    'OpenAI gpt-4o-mini — no key on the relay yet›',
    'Anthropic claude-sonnet-4-5 — no key on the relay yet›',
  ])
  expect(rows('provModels20')).toEqual([
    '✓ DeepSeek-V4.1-Flash text + image · 1M contextin use',
    'DeepSeek-V4-Pro text · 1M context›',
  ])
  // Both presses act on the route in use, and for DeepSeek each is written to the route and to the
  // `deepseek` settings.
  press('provModels20', 'deepseek-v4-pro')
  press('provEffort20', 'high')
  expect(providersSettings20()).toMatchObject({
    routes: { 'deepseek-official': { model: 'deepseek-v4-pro', reasoningEffort: 'high' } },
    deepseek: { model: 'deepseek-v4-pro', effort: 'high' },
  })
  press('provRoutes20', 'openai')
  // OpenAI has no catalogue here, so its own model is the single row.
  await vi.waitFor(() => expect(rows('provModels20')).toEqual(['✓ gpt-4o-mini textin use']))
  expect(byId('provModels20').textContent).toContain('the model stays dormant until one is added')
  // The effort goes to the OpenAI route and to `deepseek`, while the DeepSeek route keeps its
  // 'high'.
  press('provEffort20', 'low')
  expect(providersSettings20()).toMatchObject({
    routes: { openai: { reasoningEffort: 'low' }, 'deepseek-official': { reasoningEffort: 'high' } },
    deepseek: { effort: 'low' },
  })
})
