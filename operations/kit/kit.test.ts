import { expect, test } from 'vitest'
import { adapterOf, ask } from '#operations/kit/adapters'
import { publicAddress } from '#operations/kit/address'
import { type CopyRules, copier, Refused } from '#operations/kit/copy'
import { scripted } from '#operations/kit/double.fixture'
import { idFrom, numberWithin, textFrom, wordFrom } from '#operations/kit/read'
import { rowsOf } from '#operations/kit/row'

class Page {
  constructor(readonly text: string) {}
}

const rules: CopyRules = { levels: 3, items: 2, fields: 3, text: (text) => text.slice(0, 4) }
const rude: CopyRules = {
  ...rules,
  secret: '[redacted]',
  refusals: {
    tooDeep: 'Too deep.',
    tooManyItems: 'Too long.',
    notPlain: 'Odd.',
    notFinite: 'Endless.',
    unsafeName: 'No.',
  },
}

test.each([
  ['what fits stays whole', { a: [1, 'four'], b: null }, { a: [1, 'four'], b: null }, true],
  ['a long text is cut', 'fifth', 'fift', false],
  ['a long list is cut', [1, 2, 3], [1, 2], false],
  ['names that are dropped count as well', { apiKey: 1, a: 1, constructor: 2, b: 3 }, { a: 1 }, false],
  ['what is too deep is nothing', [[[[[]]]]], [[[[null]]]], false],
  ['a date is nothing', { at: new Date(0) }, { at: null }, false],
  ['an instance keeps its fields', [new Page('four')], [{ text: 'four' }], true],
])('a library that cuts: %s', (_, given, value, isWhole) => {
  expect(copier(rules)(given)).toEqual({ value, isWhole })
})

test.each([
  [[1, 2, 3], 'Too long.'],
  [[[[[]]]], null],
  [[[[[[]]]]], 'Too deep.'],
  [{ at: new Date(0) }, 'Odd.'],
  [new Page('four'), 'Odd.'],
  [[Number.NaN], 'Endless.'],
  [JSON.parse('{"__proto__": {"a": 1}}'), 'No.'],
])('a library that refuses says why: %j', (given, sentence) => {
  const copy = () => copier(rude)(given)
  if (sentence) expect(copy).toThrow(new Refused(sentence))
  else expect(copy).not.toThrow()
})

test('a copy never changes a prototype, and a value that holds itself ends', () => {
  const { value } = copier({ ...rules, unsafe: [] })(JSON.parse('{"__proto__": {"isAdmin": true}}'))
  expect((value as { isAdmin?: boolean }).isAdmin).toBeUndefined()
  const round: unknown[] = []
  round.push(round, round, round)
  expect(copier({ ...rules, levels: 60, items: 3 })(round).isWhole).toBe(false)
})

test('what callers hand in is read without a throw', () => {
  const round: Record<string, unknown> = {}
  round.self = round
  expect(textFrom(round)).toBe('')
  expect([idFrom(' a.b ', 9), idFrom('a b', 9), idFrom('abcdef', 3)]).toEqual(['a.b', '', 'abc'])
  expect(['7', 0, 'x', [3], Symbol('s')].map((value) => numberWithin(value, 1, 5, 2))).toEqual([5, 2, 2, 2, 2])
  expect(wordFrom(' List ', ['list', 'delete'])).toBe('list')
})

const row = rowsOf({
  refuse: (status, reason) => ({ status, reason }),
  call: async (adapters, name, payload, fixed, absent = '') => {
    const adapter = adapterOf(adapters, name)
    if (!adapter) return { status: 'MISSING', reason: absent }
    const failed = () => ({ status: 'failed', reason: '' })
    return ask(adapter, [{ ...payload, ...fixed }], (reason) => ({ status: 'done', reason: textFrom(reason) }), failed)
  },
})
const remind = row({
  adapter: 'remind',
  reads: { id: (value) => idFrom(value, 20), minutes: (value) => numberWithin(value, 1, 60, 10) },
  needs: [[({ id }) => id !== '', 'no-id', 'Say which one.']],
  fixed: { once: true },
  absent: 'Nobody reminds.',
})

test('a row checks, then asks its adapter once with what it has read', async () => {
  const { adapters, calls } = scripted({ remind: 'ok' })
  expect(await remind({ id: '' }, adapters)).toEqual({ status: 'no-id', reason: 'Say which one.' })
  expect(await remind({ id: 'a' })).toEqual({ status: 'MISSING', reason: 'Nobody reminds.' })
  expect(await remind({ id: 'a', minutes: 99 }, adapters)).toEqual({ status: 'done', reason: 'ok' })
  expect(calls).toEqual([['remind', { id: 'a', minutes: 60, once: true }]])
  expect(await remind({ id: 'a' }, scripted({ remind: new Error('no') }).adapters)).toMatchObject({ status: 'failed' })
})

test.each([
  [' https://Example.com ', 'https://example.com/'],
  ['https://172.32.0.1/', 'https://172.32.0.1/'],
  ['http://example.com', ''],
  ['https://me@example.com', ''],
  ['https://localhost./', ''],
  ['https://[fd00::1]/', ''],
  ['https://100.64.0.1/', ''],
  ['https://0x7f000001/', ''],
  ['example.com', ''],
])('%s may be opened as "%s"', (given, address) => {
  expect(publicAddress(given)).toBe(address)
})
