import { expect, test } from 'vitest'
import { readRuns } from '#studio/read-runs'

const row = (fields: object) => ({ id: 'r', ...fields })
const run = (rows: unknown, fields: object = {}) => readRuns({ list: [{ id: 'g', rows, ...fields }] }, 1000).list[0]

test.each([
  [[row({ status: 'completed', url: 'u' }), row({ status: 'completed' })], 'completed'],
  [[row({ status: 'failed' }), row({ status: 'canceled' })], 'failed'],
  [[row({ status: 'completed', url: 'u' }), row({ status: 'waiting' })], 'running'],
])('a run is what its rows are: %j', (rows, status) => {
  expect(run(rows, { status: 'completed' })?.status).toBe(status)
})

test('no run out of a file lies over the app', () => {
  const [ratio, art] = ['16/9', 'linear-gradient(135deg, hsl(3 45% 22%), hsl(50 50% 14%))']
  expect(run([row({})], { ratio, art })).toMatchObject({ ratio, art })
  const over = '1;position:fixed;inset:0'
  expect(run([row({})], { ratio: over, art: over })).toMatchObject({ ratio: '', art: '' })
})

test('runs with too many rows or rows without an id are dropped', () => {
  expect(run(Array.from({ length: 5 }, () => row({})))).toBeUndefined()
  expect(run([{ url: 'u' }])).toBeUndefined()
  expect(readRuns('nonsense', 0)).toEqual({ list: [] })
})

test('a run without times ends ten minutes after it is read', () => {
  expect(run([row({ url: 'u'.repeat(5000), status: 'completed' })])).toMatchObject({
    createdAt: 1000,
    deadline: 601_000,
    requestId: 'g',
    count: 1,
    rows: [{ url: 'u'.repeat(5000) }],
  })
})
