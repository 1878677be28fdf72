/*
 * Checks when two titles count as one thing, whichever of them comes first.
 */
import { expect, test } from 'vitest'
import { titlesMatch104 } from '#rules/language/titles'

// "B1" and "B2" differ in their numbers, which settles it before words are compared. "Read more"
// shares two words with the longer title, but neither is distinctive: both have fewer than five
// letters.
test.each([
  ['Learn Swahili', 'Learn Swahili by June', true],
  ['Learn French by June', 'Learn Swahili by June', false],
  ['learn swahili ', 'Learn Swahili', true],
  ['Renew the passport', 'Passport photos', false],
  ['Run a marathon in autumn', 'Marathon in autumn: train weekly', true],
  ['Küche renovieren', 'Die Küche bis Juni renovieren', true],
  ['学习法语', '学习法语', true],
  ['Pass the German exam B1', 'Pass the German exam B2', false],
  ['Pay invoice 12 of the plumber', 'Pay the plumber, invoice 12', true],
  ['Read more', 'Read more books every week', false],
  ['', '', false],
])('"%s" and "%s" are one thing: %s', (one, other, same) => {
  expect(titlesMatch104(one, other)).toBe(same)
  expect(titlesMatch104(other, one)).toBe(same)
})
