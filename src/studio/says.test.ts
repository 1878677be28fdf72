/*
 * Checks the language of the studio's words: first the one found from a conversation, then the
 * German retelling of reasons for a failed row.
 */
import { expect, test } from 'vitest'
import { notMade, studioSays } from '#studio/says'
import { says } from '../../tests/support/conversation'

test.each([
  ['Mach mir ein Bild von einem Fuchs', 'Noch einmal'],
  ['/image un zorro en la nieve', 'Intentar de nuevo'],
  ['Draw a fox in the snow', 'Try again'],
])('below “%s” one reads “%s”', (said, again) => {
  // The empty answer stands between two user messages in different languages. The expected words
  // follow the message before it, not the French one after it.
  const card = says('assistant', '')
  const messages = [says('user', said), card, says('user', 'Et maintenant ?')]
  expect(studioSays({ messages }, card)('again')).toBe(again)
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
  ['', 'Das ließ sich nicht machen.'],
])('“%s” is told in German', (error, told) => {
  const row = { status: 'failed', error } as const
  // The time in brackets is gone in both languages. Without a German wording the error stays as it
  // was, and an empty one gets the general sentence.
  expect(notMade(studioSays({ tongue: 'de' }), row)).toBe(told)
  expect(notMade(studioSays(null), row)).toBe(error.replace(/ \(.*\)$/, '') || 'It could not be made.')
})
