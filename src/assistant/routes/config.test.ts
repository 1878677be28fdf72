/*
 * Checks what the model is told of the provider route, how long the relay's word on its keys is
 * good, and when a route answers at all. The module under test keeps that word in its own
 * variables, so each test loads a new copy after the reset. The clock is fake, which lets a test
 * step right up to the age limit and over it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { validateProvidersConfig20 } from '#rules/provider-routes'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(() => {
  vi.useFakeTimers()
  // Without it the next test would begin with the relay's answer from the one before.
  vi.resetModules()
  freshState()
})

/**
 * Imported inside the tests, since an import at the top would stay bound to a single copy.
 */
const config = () => import('#assistant/routes/config')

function relaySays(providers: unknown): void {
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => Response.json({ ok: true, providers })),
  )
}

test('the model is told of the route that is set up, and of the model that the chat has picked', async () => {
  const { providerContextLine20 } = await config()
  expect(providerContextLine20()).toBe(
    '[ACTIVE PROVIDER] Answering through route deepseek-official (DeepSeek), model deepseek-flash, reasoning effort off.',
  )
  // Has to come after the reset as well, to be the same state that the fresh config module reads.
  const { state } = await import('#core/state')
  // The badly named route is dropped although it was the active one, and `my-gateway` takes its
  // place. It has no display name, so its own name is shown twice, and its effort of “medium”
  // comes out as “off”.
  state.providersConfig20 = validateProvidersConfig20({
    activeRoute: 'Bad_Name',
    routes: {
      Bad_Name: { api: 'openai', model: 'x' },
      'my-gateway': { api: 'openai-compatible', model: 'm', reasoningEffort: 'medium' },
    },
  })
  expect(providerContextLine20('gemma')).toBe(
    '[ACTIVE PROVIDER] Answering through route my-gateway (my-gateway), model m, reasoning effort off. This chat picked model gemma for the free walk.',
  )
})

test('the relay is asked for its keys once in five minutes, and nobody waits for its word', async () => {
  relaySays({ deepseek: true, openai: false, gemini: true })
  const { dsKeyConfigured20, refreshProviderHealth20 } = await config()
  // Both calls and the refresh below share one request, which is why `fetch` is counted once
  // further down.
  expect(['deepseek-official', 'openai'].map(dsKeyConfigured20)).toEqual([undefined, undefined])
  await refreshProviderHealth20()
  // “deepseek-eu” is matched by how it begins, the others by their whole name. “gemini” stays
  // unknown although the relay has named it, because no route is tied to that key.
  expect(['deepseek-eu', 'openai', 'anthropic', 'my-gateway', 'gemini'].map(dsKeyConfigured20)).toEqual([
    true,
    false,
    undefined,
    undefined,
    undefined,
  ])
  vi.advanceTimersByTime(300_000)
  expect(dsKeyConfigured20('openai')).toBe(false)
  expect(fetch).toHaveBeenCalledTimes(1)
  // At exactly 300,000 ms the answer still holds; one more makes it too old, and the same call
  // that finds this asks again.
  vi.advanceTimersByTime(1)
  expect(dsKeyConfigured20('openai')).toBeUndefined()
  expect(fetch).toHaveBeenCalledTimes(2)
})

test('a route answers when it is chosen, or when there is no other model', async () => {
  relaySays({ deepseek: false, openai: true, anthropic: true })
  const { activeProviderLine, answeringRoute, chooseRoute, noteModel, refreshProviderHealth20 } = await config()
  await refreshProviderHealth20()
  expect([answeringRoute(), activeProviderLine()]).toEqual([null, ''])

  chooseRoute('anthropic')
  expect(answeringRoute()).toMatchObject({ name: 'anthropic', model: 'claude-sonnet-4-5' })
  expect(activeProviderLine()).toContain('through route anthropic (Anthropic)')
  // A model picked in the chat goes before the chosen route. After `noteModel(false)` below, the
  // same pick no longer keeps the route from answering.
  expect(answeringRoute('glm-4.5-flash')).toBeNull()
  const { state } = await import('#core/state')
  expect(validateProvidersConfig20(state.providersConfig20)).toMatchObject({ activeRoute: 'anthropic', isChosen: true })

  chooseRoute(null)
  expect(answeringRoute()).toBeNull()
  noteModel(false)
  expect(answeringRoute()?.name).toBe('anthropic')
  chooseRoute('deepseek-official')
  expect(answeringRoute('glm-4.5-flash')?.name).toBe('deepseek-official')
})
