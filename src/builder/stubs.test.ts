import { expect, test } from 'vitest'
import { isStub } from '#builder/stubs'

const long = 'let a = 1\n'.repeat(60)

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
  ['let a = 2', long, 'make it blue', true],
  ['let a = 2', long, 'delete everything in it', false],
  ['let a = 2', 'let a = 1', 'make it 2', false],
])('%#: a part is told from a whole file', (text, before, request, isPart) => {
  expect(isStub(text, before, request)).toBe(isPart)
})
