/*
 * Pins down how sizes, labels, groups, limits and the short list are worked out from a model's id,
 * the built-in table and what the relay reports. The relay's word lives in the shared
 * `fleet.health`, which is emptied before each test, so a test starts from the table's own values
 * until it calls `relaySays`. Many expectations name real catalogue entries and have to move with
 * the catalogue.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import type { Chat } from '#core/records'
import { UNIFIED_CATALOG76 } from '#models/catalogue'
import {
  internalModelCapabilities164,
  maxTokensFor156,
  modelCapacity156,
  modelCtxLabel156,
  modelGroup156,
  modelMemoryLabel156,
  modelMeta156,
  modelOpenness156,
  modelParamsB156,
  modelPickable156,
  modelPickBlocked156,
  modelRetention156,
  modelSizeLabel156,
  shortListState156,
} from '#models/model-facts'
import { RELAY65 } from '#relay/deployment'
import type { Health } from '#relay/health'
import { state as fleet } from '#relay/nodes'

/**
 * Replaces the relay's whole entry, so a second call in one test drops what the first one
 * reported.
 */
const relaySays = (health: Partial<Health>) => {
  fleet.health[RELAY65] = { ok: true, ...health }
}
beforeEach(() => {
  fleet.health = {}
})

const kimi = 'moonshotai/kimi-k3.1-pro'
/**
 * Ten replies is exactly `MODEL_CAP156_N`, the first count that blocks a capped model.
 */
const usedUp = (id: string) => ({ capCount156: { [id]: 10 } }) as unknown as Chat

// The upper bounds belong to the smaller size: 10 is still Small, 500 still Large. A "t"
// multiplies by 1000, so 2.8 gives 2800. Parsing stops at a second dot, hence 1.5 from "1.5.9B",
// while "..5B" yields no number at all.
test.each([
  ['25.2B', 25.2, 'Medium'],
  [' 2.8 t ', 2800, 'Very large'],
  ['10B', 10, 'Small'],
  ['500B', 500, 'Large'],
  ['1.5.9B', 1.5, 'Small'],
  ['B', null, null],
  ['..5B', null, null],
  ['about 7B', null, null],
  [7, null, null],
])('%s are %s billion parameters: %s', (params, billions, size) => {
  expect([modelParamsB156(params), modelSizeLabel156(params)]).toEqual([billions, size])
})

// Rounding alone makes "1000k" of 999,999, since "1M" starts at a full million; 1500 rounds up to
// 2k.
test.each([
  [1_024_000, '1M context', 'Handles very long documents'],
  [999_999, '1000k context', 'Handles long documents'],
  [128_000, '128k context', 'Best for short chats'],
  [1500, '2k context', 'Best for short messages'],
  [500, '500 context', 'Best for short messages'],
  [null, null, null],
])('%s tokens are "%s": %s', (tokens, context, memory) => {
  expect([modelCtxLabel156(tokens), modelMemoryLabel156(tokens)]).toEqual([context, memory])
})

test('what is not known of a model is null, and it can be asked all the same', () => {
  expect(modelMeta156('nobody/knows')).toMatchObject({
    leg: null,
    params: null,
    supportsTools: null,
    announcement: null,
  })
  expect([modelGroup156('nobody/knows'), maxTokensFor156('nobody/knows'), maxTokensFor156('')]).toEqual([
    'powerful',
    8192,
    8192,
  ])
})

test('a routed model has all its facts', () => {
  expect(modelMeta156('z-ai/glm-5.3')).toMatchObject({
    leg: 'openrouter',
    maker: 'z-ai',
    params: '753B',
    sizeLabel: 'Very large',
    memoryLabel: 'Handles very long documents',
    supportsTools: true,
    supportsImages: false,
    openWeights: 'open',
    maxOutputTokens: 16_000,
  })
  // Routed models whose maker has no entry in the news table get no announcement; here these are
  // the two of "meta".
  const routed = UNIFIED_CATALOG76.find(({ leg }) => leg === 'openrouter')!.models
  expect(routed.filter((id) => !modelMeta156(id).announcement)).toEqual([
    'meta/muse-glimmer-30b',
    'meta/muse-spark-open',
  ])
  // The total counts just the routed models whose openness is known: 30 less 1 closed leaves 29
  // open.
  expect(modelOpenness156()).toEqual({ open: 29, total: 30, closed: ['particle-1'] })
})

test('the groups go by size, except for the first picks', () => {
  const models = [kimi, 'openai/gpt-oss-20b', 'liquid/lfm-3-1.7b:free', 'openai', 'particle-ai/particle-1:free']
  expect(models.map(modelGroup156)).toEqual(['start', 'quick', 'quick', 'powerful', 'powerful'])
})

describe('what the relay says', () => {
  test('of room counts for every model, also for those that it leaves out', () => {
    // With no word from the relay, the table's own capacity holds. Once the relay sends a capacity
    // record, a model missing from it counts as free.
    expect(modelPickBlocked156('z-ai/glm-5.2')).toEqual({ blocked: true, reason: 'capacity', text: 'Adding capacity' })
    relaySays({ capacity: { openai: 'soon' } })
    expect(modelPickBlocked156('z-ai/glm-5.2')).toEqual({ blocked: false })
    expect(modelPickBlocked156('openai')).toMatchObject({ reason: 'capacity', text: 'Coming soon' })
    // An inherited property name must not pass for a model in the relay's record.
    expect(modelCapacity156('constructor')).toBeNull()
  })

  test('of keeping what is sent does too', () => {
    expect(['groq', 'toptools', 'custom', null].map(modelRetention156)).toEqual(['zero', null, null, null])
    // The relay's record replaces the built-in promises as a whole, so groq loses its "zero" here.
    relaySays({ retention: { zai: 'may-log' } })
    expect(['groq', 'zai'].map(modelRetention156)).toEqual([null, 'may-log'])
  })
})

test('a leg that is down comes before the limit of a chat, and blocks no choice', () => {
  const down = { openrouter: false }
  expect(modelPickable156(kimi, usedUp(kimi), down)).toEqual({ ok: false, reason: 'leg', text: 'no key yet' })
  expect(modelPickable156(kimi, usedUp(kimi))).toMatchObject({ reason: 'cap', text: 'Limit reached in this chat' })
  expect(modelPickable156(kimi)).toEqual({ ok: true })
  // This model is both full and used up, and capacity is looked at first.
  expect(modelPickable156('z-ai/glm-5.2', usedUp('z-ai/glm-5.2'))).toMatchObject({ reason: 'capacity' })
  // Replies count only against models on the capped list.
  expect(modelPickBlocked156('openai', usedUp('openai'))).toEqual({ blocked: false })
})

describe('the short list', () => {
  // Called with no models it still sends an empty record, which puts the table's own capacities
  // out of force.
  const full = (...models: string[]) => relaySays({ capacity: Object.fromEntries(models.map((id) => [id, 'adding'])) })
  // Five is the fewest full models that switch the list on.
  const five = ['openai', 'gemini-2.5-flash', 'big-pickle', 'beam-free', 'glm-4.5-flash']

  test('is off while most things work', () => {
    expect(shortListState156({ groq: false, zai: false })).toEqual({ active: false, models: [], reason: '' })
  })

  // With openrouter down, both first picks drop out and the catalogue's order decides. That leg
  // also gives the reason when five models are full as well.
  test.each([
    [{ openrouter: false }, [], ['openai', 'openai-fast'], 'the OpenRouter leg is down'],
    [{ groq: false, zai: false, gemini: false }, [], [kimi, 'deepseek/deepseek-v4.1-flash-1017'], '3 legs are down'],
    [{}, five, [kimi, 'deepseek/deepseek-v4.1-flash-1017'], '5 models are at capacity'],
    [{ openrouter: false }, five, ['openai-fast', 'openai/gpt-oss-120b'], 'the OpenRouter leg is down'],
  ])('with %o, and %o full, offers what works', (health, busy, models, reason) => {
    full(...busy)
    expect(shortListState156(health)).toEqual({ active: true, models, reason })
  })
})

// Unknown abilities come out as false, but an unknown context length stays null.
test.each([
  ['google/gemma-4-31b-it:free', { images: true, tools: true, contextTokens: 262_144 }],
  ['unheard/of', { images: false, tools: false, contextTokens: null }],
])('%s can do %o', (id, abilities) => {
  expect(internalModelCapabilities164(id)).toMatchObject({ id, text: true, enabled: true, ...abilities })
})
