import { expect, test } from 'vitest'
import { readChannels, readChats, readFactSources, readRuns, readTextSize } from '#core/stored-forms'

const row = (fields: object) => ({ id: 'r', ...fields })
const run = (rows: unknown, fields: object = {}) => readRuns({ list: [{ id: 'g', rows, ...fields }] }, 1000).list[0]

test.each([
  [[row({ status: 'completed', url: 'u' }), row({ status: 'completed' })], 'completed'],
  [[row({ status: 'failed' }), row({ status: 'canceled' })], 'failed'],
  [[row({ status: 'completed', url: 'u' }), row({ status: 'waiting' })], 'running'],
])('a run is what its rows are: %j', (rows, status) => {
  expect(run(rows, { status: 'completed' })?.status).toBe(status)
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

test('channels keep what other rooms added', () => {
  const routine = { name: 'Tidy', paused: true }
  const work = { instructions: 'x'.repeat(3000), members: ['Ann', ' ', 7], routines: [routine, 1], more: 2 }
  expect(readChannels({ work, personal: [] })).toEqual({
    work: { instructions: 'x'.repeat(2000), members: ['Ann'], routines: [routine], more: 2 },
    personal: { instructions: '', members: [] },
  })
})

test('a damaged chat becomes one that every screen can show', () => {
  const chats = readChats({ a: { messages: [null, { content: 'hi' }], conv20: { stage: 'HOLD' } }, b: 'nonsense' })
  expect(Object.keys(chats!)).toEqual(['a'])
  expect(chats?.a).toMatchObject({
    id: 'a',
    title: 'New Chat',
    messages: [{ content: 'hi' }],
    conv20: { stage: 'HOLD' },
  })
})

test('a fact’s source needs a name, and no text finds one that was never stored', () => {
  const sources = readFactSources({ a: { s: 'user', c: 7, last: 2 }, b: { c: 'x' }, c: null })
  expect(sources).toEqual({ a: { s: 'user', c: null, t: 0, last: 2 } })
  expect(sources.constructor).toBeUndefined()
})

test.each([
  ['xs', 11],
  ['constructor', undefined],
  [70, 70],
])('text size %s', (value, size) => {
  expect(readTextSize(value)).toBe(size)
})
