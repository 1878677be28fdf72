/*
 * Checks which shorter searches fewerWords derives from a text, and in what order.
 */
import { expect, test } from 'vitest'
import { fewerWords } from '#connectors/fewer-words'

// In the first row "Lisbon" and "booking" rank highest but are joined as written; "code" would
// come sixth and is cut.
test.each([
  ['booking code Lisbon flight', ['booking code Lisbon flight', 'booking Lisbon', 'Lisbon', 'booking', 'flight']],
  ['Did Tom agree on a date', ['Did Tom agree on a date', 'Tom agree', 'Tom', 'agree', 'date']],
  ['mail from the bank', ['mail from the bank', 'mail', 'bank']],
  ['das Konzert', ['das Konzert', 'Konzert']],
  ['TP571', ['TP571']],
  ['letzter Zahnarzttermin', ['letzter Zahnarzttermin', 'Zahnarzt', 'letzter']],
  ['牙医 预约', ['牙医 预约', '牙医', '预约']],
  ['', ['']],
])('where “%s” stands nowhere, fewer words are looked for', (words, fewer) => {
  expect(fewerWords(words)).toEqual(fewer)
})
