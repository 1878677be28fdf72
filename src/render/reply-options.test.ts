/*
 * Checks what `createOptions104` makes of raw input: which entries drop out, when label and text
 * stand in for each other, where both are cut, and what is returned when nothing usable is left.
 */
import { expect, test } from 'vitest'
import { createOptions104 } from '#render/reply-options'

const texts = (raw: unknown) => createOptions104(raw).options104?.options.map(({ label, text }) => [label, text])

test.each([
  ['a label alone is also what is sent', [{ label: ' Go ' }], [['Go', 'Go']]],
  ['an empty text drops the option', [{ label: 'Go', text: '' }, { label: 'Stay' }], [['Stay', 'Stay']]],
  ['a blank label takes the text', [{ label: ' ', text: 'x'.repeat(80) }], [['x'.repeat(80), 'x'.repeat(80)]]],
  ['long ones are cut', [{ label: 'a'.repeat(70), text: 'b'.repeat(600) }], [['a'.repeat(60), 'b'.repeat(500)]]],
  ['entries of another kind take no place', [null, 'Go', [], {}, { label: 'Go' }], [['Go', 'Go']]],
])('%s', (_name, raw, options) => {
  expect(texts(raw)).toEqual(options)
})

test('at most five options are kept, and none is an error', () => {
  const seven = Array.from({ length: 7 }, (_, index) => ({ label: String(index) }))
  // Each label is its own text too, so five options give ten strings; "5" and "6" are past the
  // limit.
  expect(texts(seven)?.flat()).toEqual(['0', '0', '1', '1', '2', '2', '3', '3', '4', '4'])
  for (const nothing of [[], [{}], 'Yes', null]) expect(createOptions104(nothing)).toEqual({ error: 'no-options' })
})
