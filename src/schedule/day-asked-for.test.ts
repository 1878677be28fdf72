import { expect, test } from 'vitest'
import { isSpanAlone } from '#schedule/day-asked-for'

test.each([
  ['tomorrow', true],
  ['vandaag', true],
  ['내일', true],
  ['next week', true],
  // A model that is to show all reminders writes this where others have a name.
  ['all', false],
  ['dentist', false],
])('whether “%s” is a stretch of days: %s', (name, isSpan) => expect(isSpanAlone(name)).toBe(isSpan))
