/*
 * Tells shortened answers from whole files, by left-out remarks, missing pieces and sheer length.
 * Ordinary comments with similar words, and requests that ask for removal, must not count as
 * stubs.
 */
import { expect, test } from 'vitest'
import { isStub } from '#builder/write/stubs'

/**
 * 600 characters, enough for the length check, which needs 400.
 */
const long = 'let a = 1\n'.repeat(60)
const rules = Array.from({ length: 12 }, (_, place) => `.row-${place} {\n  top: ${place}px;\n}`)
const sheet = rules.join('\n')
/**
 * The sheet has fewer than 400 characters, so its seven rows of twelve can't be caught by length,
 * only by the missing piece.
 */
const half = rules.slice(0, 7).join('\n')

test.each([
  [`${long}// ... rest stays the same`, long, '', true],
  [`${long}/* Rest of the code unchanged */`, long, '', true],
  [`${long}<!-- ... existing content here ... -->`, '', '', true],
  [`${long}# …`, long, '', true],
  [`${long}// Der Rest bleibt gleich`, long, '', true],
  [`${long}// the remaining time in seconds`, long, '', false],
  [`${long}// Draws the rest of the snake`, long, '', false],
  [`${long}// the same as above, but for keys`, long, '', false],
  [`${long}// rest unchanged`, `// rest unchanged\n${long}`, '', false],
  [half, sheet, 'make it blue', true],
  [half, sheet, 'remove the last five rows', false],
  [rules.toReversed().join('\n'), sheet, 'the other way round', false],
  ['let a = 2', long, 'make it blue', true],
  ['let a = 2', long, 'delete everything in it', false],
  ['let a = 2', 'let a = 1', 'make it 2', false],
])('%#: a part is told from a whole file', (text, before, request, isPart) => {
  expect(isStub(text, before, request)).toBe(isPart)
})
