/*
 * Checks paging, queued changes, snapshots and tool-call failures by passing in small plain values
 * and comparing the answers. The queue test alone depends on timing; the others are synchronous.
 * Null, empty text and numbers out of range have to give a usable answer, not an exception.
 */
import { expect, test } from 'vitest'
import { diffLines, turnDiff } from '#agents/runtime/diffs'
import {
  captureSnapshot,
  checkUnfinishedToolCalls,
  createMutationQueue,
  diffSnapshots,
  failureExcerpt,
  readPaged,
  restoreSnapshot,
  revertWithDiff,
  toolFailureMessage,
} from '#agents/runtime/files'

const lines = (count: number) => Array.from({ length: count }, (_, place) => `row ${place + 1}`).join('\n')

// An offset is how many lines to skip, while printed numbers start at 1, so 440 begins at row 441.
// A limit of 0 is raised to 1, an offset of 99 in nine lines drops to 9 and leaves an empty page,
// and 'all' falls back to 200.
test.each([
  ['', undefined, undefined, { text: '1: ', totalLines: 1, nextOffset: null, truncated: false }],
  [lines(450), undefined, 'all', { limit: 200, nextOffset: 200, truncated: true }],
  [lines(450), 440, 0, { text: '441: row 441\n[…truncated — continue reading with offset: 441]', limit: 1 }],
  [lines(9), 99, 5000, { text: '', offset: 9, limit: 2000, truncated: false }],
  ['x'.repeat(5000), 0, 1, { text: `1: ${'x'.repeat(2000)}... (line truncated to 2000 chars)` }],
])('a page of a file', (text, offset, limit, page) => {
  expect(readPaged(text, offset, limit)).toMatchObject(page)
})

test('changes of one file wait for each other, also when one fails', async () => {
  const queue = createMutationQueue()
  const log: string[] = []
  const change = (name: string) => async () => {
    log.push(name)
    // Waits for a timer, so that a second change of the same file would show up in between if it
    // did not queue.
    await new Promise((go) => setTimeout(go))
    log.push(`${name} is done`)
    if (name === 'one') throw new Error(name)
  }
  const all = [queue.run('a', change('one')), queue.run('a', change('two')), queue.run('b', () => log.push('other'))]
  // Still in the caller's own step: no change has run, yet the path already counts as pending.
  expect([log, queue.pending('a'), queue.pending('c')]).toEqual([[], true, false])
  expect((await Promise.allSettled(all)).map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled'])
  expect(log).toEqual(['one', 'other', 'one is done', 'two', 'two is done'])
})

test('a file whose lines only changed places has changed', () => {
  expect(diffLines('a\nb', 'b\na').changed).toBe(0)
  expect(diffLines('a', 'a\na')).toEqual({ added: ['a'], removed: [], changed: 1 })
  // The newline that ends A makes a second, empty line, hence +2. The swapped lines of b add and
  // remove nothing, but it is still listed.
  const diff = turnDiff({ b: 'x\ny', c: 'same', d: 'gone' }, { b: 'y\nx', c: 'same', A: 'new\n' })
  expect(diff.text).toBe('A (added, +2 / -0 lines)\nb (changed, +0 / -0 lines)\nd (deleted, +0 / -1 lines)')
  expect(turnDiff({ a: 'x' }, { a: 'x' })).toEqual({ files: [], changedFiles: 0, text: 'No files changed.' })
})

test('a build goes back to how it was, and what was made since is gone', () => {
  const files = { a: 'one', b: 'two' }
  const before = captureSnapshot(files)
  // The snapshot holds its own copy, so this write must not reach it.
  files.a = 'changed'
  const now = { ...files, c: 'new' }
  expect(revertWithDiff(before, now)).toMatchObject({
    files: { a: 'one', b: 'two' },
    dropped: ['c'],
    revertDiff: { changedFiles: 2 },
  })
  expect(diffSnapshots(before, captureSnapshot(now)).changedFiles).toBe(2)
  expect(restoreSnapshot(null, now)).toEqual({ files: {}, dropped: ['a', 'b', 'c'] })
})

test('a call that began and never ended is named', () => {
  // A result key ends a call even when its value is undefined, so a is left out, and c never
  // began. A missing id is replaced by the name, then by 'unnamed'.
  const calls = [
    { id: 'a', state: 'started', result: undefined },
    { id: 'b', started: true, finished: true },
    { id: 'c' },
    { name: 'write', started: true },
    { state: 'started' },
  ]
  expect(checkUnfinishedToolCalls(calls)).toMatchObject({
    ok: false,
    unfinished: [
      { id: 'write', name: 'write' },
      { id: 'unnamed', name: '' },
    ],
    error: { type: 'tool-call-unfinished', refId: 'write' },
  })
  expect(checkUnfinishedToolCalls(null)).toEqual({ ok: true, unfinished: [], error: null })
  expect([5, 99_999].map((length) => failureExcerpt('x'.repeat(3000), length).excerpt.length)).toEqual([10, 2000])
  expect(toolFailureMessage('', 'abc')).toBe('The tool call failed (unknown). What was attempted (3 chars): abc')
})
