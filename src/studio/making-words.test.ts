/*
 * Checks which language the words around a picture order come out in, and how a failure reason is
 * retold in German and in English.
 */
import { expect, test } from 'vitest'
import { makingWords, tongueOfOrder, whyInWords } from '#studio/making-words'
import { says } from '../../tests/support/conversation'

// Each row gives what the user said, the prompt left over from it, and the expected label. The
// last row says nothing, so the language has to come from the prompt.
test.each([
  ['Mach mir ein Bild von einem Fuchs', 'einem Fuchs', 'Noch einmal'],
  ['/image un zorro en la nieve', 'un zorro en la nieve', 'Intentar de nuevo'],
  ['Draw a fox in the snow', 'a fox in the snow', 'Try again'],
  ['', 'einen Fuchs im Schnee', 'Noch einmal'],
])('below “%s” one reads about “%s”: “%s”', (said, prompt, again) => {
  const order = says('user', said)
  const card = says('assistant', '')
  // The French question comes after the card, so it must not sway the card's language; cutting the
  // list at the card leaves it out.
  const messages = [order, card, says('user', 'Et maintenant ?')]
  expect(makingWords(tongueOfOrder(prompt, { messages }, card)).again).toBe(again)
  expect(makingWords(tongueOfOrder(prompt, { messages: [order] })).again).toBe(again)
})

test.each([
  [
    'Your picture server could not make the picture: out of memory (09:30)',
    'Dein Bildserver konnte das Bild nicht machen: out of memory',
  ],
  [
    'pictures.example wants a pause. Try again in a minute. (09:30)',
    'pictures.example braucht eine Pause. Versuch es in einer Minute noch einmal.',
  ],
  ['Your picture server has no model named flux for pictures.', 'Dein Bildserver hat kein Modell namens flux.'],
  ['The image provider took too long to answer. (23:05)', 'Der Bilddienst hat zu lange gebraucht.'],
  ['Something new', 'Something new'],
  ['', ''],
])('“%s” is told in German', (reason, told) => {
  expect(whyInWords('de', reason)).toBe(told)
  // English keeps the sentence and loses only the time at its end.
  expect(whyInWords('en', reason)).toBe(reason.replace(/ \(.*\)$/, ''))
})
