/*
 * Pins the defaults and limits of a call's options, the faults found in catalogues and route sets,
 * and the snapshot that a call works from. The two tables put one odd value at a time into
 * otherwise acceptable input and name the message that it must lead to. Rows at the very edge of a
 * range show whether the limit itself is allowed.
 */
import { expect, test } from 'vitest'
import { DS_BUILTIN_CATALOG } from '#rules/wire/provider-catalogue'
import { type GivenOptions, resolveDeepSeekOptions, snapshotCall, validateRouteSet } from '#rules/wire/provider-options'

test('without options the usual ones hold', () => {
  const options = resolveDeepSeekOptions()
  expect(options).toEqual({
    baseURL: 'https://api.deepseek.com/anthropic',
    model: 'deepseek-flash',
    effort: 'off',
    maxTokens: 256_000,
    catalog: DS_BUILTIN_CATALOG,
    streamIdleTimeoutMs: 300_000,
    filesApiTimeoutMs: 20_000,
    fileExpiresAfterSeconds: 604_800,
    fileRefreshMarginSeconds: 3600,
    fileQuotaCleanupBatch: 100,
  })
  // The options are frozen, and their catalogue is a copy with equal content, not the built-in
  // array itself.
  expect([Object.isFrozen(options), options.catalog === DS_BUILTIN_CATALOG]).toEqual([true, false])
  expect(resolveDeepSeekOptions({ maxTokens: 999_999 }).maxTokens).toBe(256_000)
})

/**
 * The two differ in what they read: `flash` takes pictures, `pro` takes text alone.
 */
const [flash, pro] = DS_BUILTIN_CATALOG as [object, object]
/**
 * Builds on the text-only model, so a row about image budgets has to add the image modality before
 * its budget is even looked at.
 */
const withEntry = (more: object) => ({ catalog: [{ ...pro, ...more }] })
const address = /^The DeepSeek base URL must be plain/

// Null in the second place means that the options are accepted. The row with effort "medium" has a
// bad cleanup batch as well, which shows that effort is checked first. A margin of 604,800 equals
// the usual expiry and fails, while one second less passes.
test.each<[object, RegExp | null]>([
  [{ baseURL: 'http://127.0.0.1:9/v1' }, null],
  [{ baseURL: '' }, address],
  [{ baseURL: 'https://a.test/?b' }, address],
  [{ baseURL: 'https://a.test/#b' }, address],
  [{ baseURL: 'https://me@a.test/' }, address],
  [{ baseURL: 'ftp://a.test/' }, address],
  [{ effort: 'medium', fileQuotaCleanupBatch: 0 }, /^Unknown reasoning effort: medium\.$/],
  [{ effort: 'max', thinkingDisabled: true }, /^Thinking disabled/],
  [{ effort: 'off', thinkingDisabled: true }, null],
  [{ fileExpiresAfterSeconds: 3599 }, /^File expiry/],
  [{ fileExpiresAfterSeconds: 3600.5 }, /^File expiry/],
  [{ fileExpiresAfterSeconds: 2_592_000 }, null],
  [{ fileRefreshMarginSeconds: 604_800 }, /^The file refresh margin/],
  [{ fileRefreshMarginSeconds: 604_799 }, null],
  [{ fileQuotaCleanupBatch: 1001 }, /^The quota cleanup batch/],
  [{ streamIdleTimeoutMs: 0 }, /^The timeout streamIdleTimeoutMs/],
  [{ filesApiTimeoutMs: 2_147_483_648 }, /^The timeout filesApiTimeoutMs/],
  [{ streamIdleTimeoutMs: 0.5 }, null],
  [{ catalog: [{}] }, /^Every catalog entry needs a non-empty id\.$/],
  [{ catalog: [flash, flash] }, /^Two catalog entries share one id: deepseek-flash\.$/],
  [withEntry({ ctx: 0 }), /^Catalog entry deepseek-v4-pro needs a positive context window\.$/],
  [withEntry({ modalities: ['text', 'smell'] }), /unknown modality: smell\.$/],
  [withEntry({ imagePixelBudget: 'huge' }), /text-only and cannot carry an image budget\.$/],
  [withEntry({ modalities: ['image'], imagePixelBudget: 'huge' }), /bad image pixel budget\.$/],
  [withEntry({ toolUpdate: 'never' }), /unknown tool-update mode\.$/],
  [withEntry({ imageDetail: 'low' }), /uses imageDetail/],
])('%o is refused as %s', (options, message) => {
  const resolve = () => resolveDeepSeekOptions(options as GivenOptions)
  if (message) expect(resolve).toThrow(message)
  else expect(resolve).not.toThrow()
})

/**
 * The query is deliberate: a route's address may have one, though the base URL of a call's options
 * may not.
 */
const route = { api: 'openai', baseURL: 'https://a.test/v1?b' }

// An empty string means that the set is accepted. Empty `models` and `modelOverrides` together
// still count as both given, and only "openai-compatible" may override a model that the built-in
// catalogue lacks.
test.each<[object | undefined, string]>([
  [undefined, ''],
  [{ 'my-route-2': route }, ''],
  [{ '1route': route }, 'Route name 1route is not allowed.'],
  [{ a: null }, 'Route a is not an object.'],
  [{ a: { api: 'gemini' } }, 'Route a has an unknown api: gemini.'],
  [{ a: { ...route, baseURL: 'ftp://a.test' } }, 'Route a has a bad base URL.'],
  [{ a: { ...route, models: [], modelOverrides: {} } }, 'Route a has both models and modelOverrides'],
  [{ a: { ...route, models: [{}] } }, 'Route a has a model without an id.'],
  [{ a: { ...route, models: [{ id: 'm' }, { id: 'm' }] } }, 'Route a lists model m twice.'],
  [{ a: { ...route, modelOverrides: { m: {} } } }, 'Route a overrides an unknown model: m.'],
  [{ a: { api: 'openai-compatible', modelOverrides: { m: {} } } }, ''],
  [{ a: { ...route, reasoningEffort: 'low' } }, 'Route a has a bad reasoningEffort map.'],
])('the routes %o: "%s"', (routes, error) => {
  const result = validateRouteSet(routes)
  expect(result).toMatchObject(error ? { ok: false, error: expect.stringContaining(error) } : { ok: true })
})

// The route is changed after the snapshot, which must still show the old model. "constructor"
// exists on every plain object by inheritance, and must not be found as a route.
test('a call keeps the route that it began with', () => {
  const routes = { mine: { model: 'a' } }
  const call = snapshotCall(routes, 'mine', 'a')
  routes.mine.model = 'b'
  expect(call).toMatchObject({ route: { model: 'a' }, keyRef: 'mine', reasoningEffort: 'off' })
  expect(snapshotCall(routes, 'constructor')).toMatchObject({ route: undefined, keyRef: '' })
})
