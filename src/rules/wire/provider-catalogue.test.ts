/*
 * Pins how models are looked up, gated by app version, sorted into lists and described, along with
 * version comparison and badge text. Cases use either the built-in catalogue or a small one made
 * with `entry`, so that a single field or two sets a model apart from a valid one.
 */
import { expect, test } from 'vitest'
import {
  type CatalogueEntry,
  DS_BUILTIN_CATALOG,
  decodeBadge,
  gateModel,
  modalitiesFor,
  resolveCatalog,
  semverGte,
} from '#rules/wire/provider-catalogue'

/**
 * Starts from the first built-in model, deepseek-flash, so whatever a case doesn't name is valid,
 * picture reading included.
 */
const entry = (more: Partial<CatalogueEntry>): CatalogueEntry => ({ ...DS_BUILTIN_CATALOG[0]!, ...more })

test('a model that is not there, or wants a newer app, is refused', () => {
  expect(gateModel('deepseek-v4-pro').name).toBe('DeepSeek-V4-Pro')
  expect(() => gateModel('gpt')).toThrow('This model is not available here: gpt.')
  expect(() => gateModel(undefined)).toThrow('This model is not available here: .')
  const later = [entry({ id: 'a', minAppVersion: '7.1.0' })]
  // The second part decides: 0 is below 1, whatever the 191 behind it says. Without a current
  // version, as further down, the same entry passes.
  expect(() => gateModel('a', later, '7.0.191')).toThrow(
    'This model needs a newer Vexora (7.1.0 or later). This app is 7.0.191.',
  )
  expect(gateModel('a', later).id).toBe('a')
})

// Parts compare as numbers, so 10 beats 9, and "x" counts as 0.
test.each([
  ['7.0.10', '7.0.9', true],
  ['1.2', '1.2.0', true],
  ['7.0.9', '7.0.10', false],
  ['7', '7.0.1', false],
  ['7.x', '7.0', true],
])('%s is at least %s: %s', (version, least, isSo) => {
  expect(semverGte(version, least)).toBe(isSo)
})

test('what is no longer offered can still be used, and what is refused says why', () => {
  const old = entry({ id: 'old', unlisted: true })
  const gone = entry({ id: 'gone', refusal: 'Retired' })
  // An empty id and a null entry drop out silently, without a refusal and without harming the
  // others.
  const catalogue = [entry({}), old, gone, entry({ id: '' }), null as unknown as CatalogueEntry]
  const { offered, resolution, refusals } = resolveCatalog(catalogue)
  expect([offered, resolution].map((list) => list.map(({ id }) => id))).toEqual([
    ['deepseek-flash'],
    ['deepseek-flash', 'old'],
  ])
  expect(refusals).toEqual([{ id: 'gone', reason: 'Retired' }])
})

test('no picture goes to a model that is not known to read them', () => {
  expect(modalitiesFor('deepseek-flash')).toEqual(['text', 'image'])
  expect(modalitiesFor('other')).toEqual(['text'])
  expect(modalitiesFor('a', [entry({ id: 'a', modalities: [] })])).toEqual(['text'])
})

// Twelve signs pass and thirteen don't. Two emoji families are 22 UTF-16 units but only two signs.
test.each([
  [' new ', 'info', 'new'],
  ['123456789012', undefined, '123456789012'],
  ['1234567890123', undefined, undefined],
  ['👨‍👩‍👧‍👦👨‍👩‍👧‍👦', 'warn', '👨‍👩‍👧‍👦👨‍👩‍👧‍👦'],
  ['a\u202Eb', undefined, undefined],
  ['a\nb', undefined, undefined],
  ['new', 'loud', undefined],
  ['  ', undefined, undefined],
])('the badge "%s" (%s) shows as %s', (text, tone, shown) => {
  expect(decodeBadge(text, tone)).toBe(shown)
})
