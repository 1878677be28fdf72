/*
 * Checks that a time which the speaker takes back gives way to the one that follows, with the rest
 * of the message in its place. Rows whose two texts are equal matter as much: there a "no" or a
 * number corrects nothing, and the message must come back as it was.
 */
import { expect, test } from 'vitest'
import { withMendedTime } from '#wishes/mended-time'
import { expectLittleWork } from '../../tests/support/hostile'

// Small differences decide. "At 6 no 5 to feed the cat" has the number right behind the time, and
// "at 7, no 8, to feed" has a comma after it, so both are mended; "at 7, no 8 year olds" has
// neither. A bare number keeps the word before the old one: "at 7" and "8" make "at 8".
test.each([
  ['tomorrow at 9 to call the dentist, no, at 10', 'tomorrow at 10 to call the dentist'],
  ['domani alle 9 di chiamare il dentista, anzi alle 10', 'domani alle 10 di chiamare il dentista'],
  ['Wake me at 7, no, at half past 7', 'Wake me at half past 7'],
  ['mañana a las 9 llamar a Eva, perdón, a las 10', 'mañana a las 10 llamar a Eva'],
  ['um 9 Anna anrufen, nein, morgen um 10', 'morgen um 10 Anna anrufen'],
  ['Remind me at 6, no wait, at 7 to call mum', 'Remind me at 7 to call mum'],
  ['Remind me at 6 to call mum, actually 7.', 'Remind me at 7 to call mum.'],
  ['Remind me at 7, no 8, to feed the cat', 'Remind me at 8 to feed the cat'],
  ['erinner mich um drei, äh vier, an den Zahnarzt', 'erinner mich um vier an den Zahnarzt'],
  ['remind me at four, uh five, to eat', 'remind me at five to eat'],
  ['at 7, no 8 year olds', 'at 7, no 8 year olds'],
  ['at 6 to bring it to flat no 5', 'at 6 to bring it to flat no 5'],
  ['at 6 no 5 to feed the cat', 'at 5 to feed the cat'],
  ['at 9 to say no to Tom', 'at 9 to say no to Tom'],
  ['at 9 to call Tom, no later', 'at 9 to call Tom, no later'],
  ['to feed the cat, no, at 10', 'to feed the cat, no, at 10'],
  ['on Friday, no sorry Thursday, at 3pm to fetch the coat', 'Thursday, at 3pm to fetch the coat'],
  ['Wake me at 7, make it 8', 'Wake me at 8'],
  ['the one at 6, make it 8', 'the one at 6, make it 8'],
  ['réveille-moi à 6h45 demain.. non 7h en fait', 'réveille-moi à 7h demain'],
  ['I work Monday to Friday, no weekends', 'I work Monday to Friday, no weekends'],
  ['mejor el miércoles a las 8 no a las 9', 'mejor el miércoles a las 8 no a las 9'],
  ['mañana a las 8, no, a las 9', 'mañana a las 9'],
  ['amanhã às 8 não às 9', 'amanhã às 8 não às 9'],
  ['domani alle 8 non alle 9', 'domani alle 8 non alle 9'],
  ['demain à 8h pas à 9h', 'demain à 8h pas à 9h'],
  ['erinner mich um 10 nicht um 9', 'erinner mich um 10 nicht um 9'],
  ['remind me at 10 not 9', 'remind me at 10 not 9'],
])('“%s” means “%s”', (text, meant) => {
  expect(withMendedTime(text)).toBe(meant)
})

// Nothing is taken back here, so the work lies in splitting the text and looking for a slip. A
// pattern that began anew at each blank would need steps by the square of 50,000.
test('a long row of blanks is read at once', () => {
  expectLittleWork(() => withMendedTime(`Remind me at 4${' '.repeat(50_000)}to eat`))
})
