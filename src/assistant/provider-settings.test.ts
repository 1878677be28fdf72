/*
 * Tests how long the relay's word on its keys holds and how it decides which provider answers. The
 * module under test keeps that word in variables of its own, so the modules are reset before each
 * test and `config` imports a new copy. The clock is faked and moves only when a test moves it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { providerModelId } from '#rules/wire/models-by-service'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  vi.useFakeTimers()
  vi.resetModules()
  freshState()
})

const config = () => import('#assistant/provider-settings')

function relaySays(providers: unknown): void {
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => Response.json({ ok: true, providers })),
  )
}

test('the relay is asked for its keys once in five minutes, and nobody waits for its word', async () => {
  relaySays({ deepseek: true, openai: false, gemini: true })
  const { dsKeyConfigured20, refreshProviderHealth20 } = await config()
  // The first look starts the request and returns at once, and the second shares it.
  expect(['deepseek-official', 'openai'].map(dsKeyConfigured20)).toEqual([undefined, undefined])
  await refreshProviderHealth20()
  // 'deepseek-eu' is matched by its beginning, the others by the whole name. 'gemini' stays
  // undefined although the relay reports that key, as no route is matched to it.
  expect(['deepseek-eu', 'openai', 'anthropic', 'my-gateway', 'gemini'].map(dsKeyConfigured20)).toEqual([
    true,
    false,
    undefined,
    undefined,
    undefined,
  ])
  // At exactly 300,000 ms the answer still holds; one more makes it old and starts a second
  // request.
  vi.advanceTimersByTime(300_000)
  expect(dsKeyConfigured20('openai')).toBe(false)
  expect(fetch).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1)
  expect(dsKeyConfigured20('openai')).toBeUndefined()
  expect(fetch).toHaveBeenCalledTimes(2)
})

test('a provider answers when its model is chosen, or when there is no other', async () => {
  relaySays({ deepseek: false, openai: true, anthropic: true })
  const { activeProviderLine, answeringRoute, noteModel, refreshProviderHealth20 } = await config()
  await refreshProviderHealth20()
  // The slash inside the model's name has to survive the reading of the id.
  const chosen = providerModelId('anthropic', 'claude/new')
  const gone = providerModelId('gone', 'm')
  expect([answeringRoute(), answeringRoute(gone), activeProviderLine()]).toEqual([null, null, ''])
  expect(answeringRoute(chosen)).toMatchObject({ name: 'anthropic', model: 'claude/new' })
  expect(activeProviderLine(chosen)).toContain('through route anthropic (Anthropic), model claude/new')

  // Now the relay lacks a model. DeepSeek has no key, so the first route with one stands in.
  noteModel(false)
  expect(answeringRoute()).toMatchObject({ name: 'openai', standsIn: true })
  expect(answeringRoute(chosen)).not.toHaveProperty('standsIn')
})
