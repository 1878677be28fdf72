import { expect, test } from 'vitest'
import { jobUndoRecord } from '#rules/builds/undo-records'

test('an undo record holds what was there before', () => {
  const record = jobUndoRecord({ a: 1, b: 2 }, { a: 3, c: 4, constructor: 5 } as Record<string, number>)
  expect(record).toEqual({ kind: 'job', files: { a: 1, c: null, constructor: null, b: 2 }, removed: ['b'] })
  expect(jobUndoRecord(null, { a: '' }).files).toEqual({ a: null })
})
