/*
 * Pins which short remarks, in several languages, count as asking for the neighbouring mail, and
 * that finding a subject stays quick on hostile text.
 */
import { expect, test } from 'vitest'
import { isNextMail, subjectFor } from '#connectors/mail-wish'
import { expectQuick } from '../../tests/support/hostile'

// The false rows contain "next" or "before" too: they fail because isNextMail wants all the other
// pieces to fit as well.
test.each([
  ['And the one before?', true],
  ['and the next one', true],
  ['Read me the previous mail', true],
  ['Und die davor?', true],
  ['¿Y el anterior?', true],
  ['E quella prima?', true],
  ["Et celui d'avant ?", true],
  ['那前一封呢？', true],
  ['Lies mir die nächste vor', true],
  ['Muéstrame el siguiente correo', true],
  ['Lis-moi la suivante', true],
  ['The next mail to Anna is urgent', false],
  ['What comes next?', false],
  ['And before lunch?', false],
])('%s asks for the next mail: %s', (text, isMeant) => {
  expect(isNextMail(text)).toBe(isMeant)
})

test('a mail of any length gets its subject at once', () => {
  expectQuick((text) => subjectFor(`See ${text}`, { messages: [] }))
})
