/*
 * Checks how the address of a model service is brought to one form or refused with a reason, how
 * long a caller waits before another attempt, and when a name picks out a single model.
 */
import { expect, test } from 'vitest'
import { Providers } from '#operations/services/providers'

const { normalizeVaultBase87: normalize } = Providers

test.each([
  ['https://Models.Example:443/v1/chat/completions/', 'https://models.example/v1'],
  ['https://models.example.', 'https://models.example'],
  ['https://models.example/openai/v1?', 'https://models.example/openai/v1'],
])('%s is the service at %s', (typed, base) => {
  expect(normalize(typed)).toEqual({ ok: true, base, completion: `${base}/chat/completions`, reason: '' })
})

// The last row loses one `/chat/completions` but still ends in another, and what is left is no
// known path.
test.each([
  [7, 'not-a-url'],
  ['https://models.example/v1 x', 'not-a-url'],
  ['http://models.example/v1', 'https-only'],
  ['https://ann@models.example/v1', 'embedded-credentials'],
  ['https://models.example/v1?key=1', 'query-or-fragment'],
  ['https://models.example:8443/v1', 'port-not-allowed'],
  ['https://box.internal/v1', 'private-host'],
  ['https://models.example/v1//x', 'ambiguous-path'],
  ['https://models.example/v1/chat/completions/chat/completions', 'unsupported-path'],
])('%s is refused: %s', (typed, reason) => {
  expect(normalize(typed)).toEqual({ ok: false, base: '', completion: '', reason })
})

test('whoever is told to wait does so, and not for ever', () => {
  const waits = [undefined, 1, 3, 10].map((attempt) => Providers.vaultBackoffMs87(attempt))
  // The wait has a random part of up to a quarter, so only its range can be checked. It starts at
  // 1000 ms and doubles: attempt 3 gives 4000, and attempt 10 would give 512,000 but is cut to
  // 30,000.
  for (const [place, least] of [1000, 1000, 4000, 30_000].entries()) {
    expect(waits[place]).toBeGreaterThanOrEqual(least)
    expect(waits[place]).toBeLessThan(least * 1.25)
  }
  expect(['1500.7', 90_000, -1, 'soon'].map(Providers.vaultRetryAfterMs87)).toEqual([1500, 30_000, 0, 0])
})

test('a service is known by its host, and a model of ours by a name that means one alone', () => {
  expect(Providers.vaultProviderForHost87('API.Groq.com.')?.service).toBe('groq')
  // The whole host has to match; the bare domain isn't enough.
  expect(Providers.vaultProviderForHost87('groq.com')).toBeNull()
  expect(Providers.resolveBuiltinModel87('gp', '')).toBeNull()
  const [first] = Providers.resolveBuiltinCandidates87('gpt-oss-120b', 'groq')
  expect(Providers.resolveBuiltinModel87('gpt-oss-120b', 'groq', { groq: false })).toBeNull()
  expect(Providers.resolveBuiltinModel87('gpt-oss-120b', 'groq')).toEqual(first)
})
