import { expect, test } from 'vitest'
import { docxError } from '#rules/media/word-file-errors'

test('a document that cannot be opened has a sentence of its own', () => {
  expect(docxError('encrypted')).toBe('That Word file is protected with a password, so I cannot read it.')
  expect(docxError('constructor')).toBe('I could not read that Word file just now — please try again in a moment.')
})
