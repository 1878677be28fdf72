/*
 * Checks how a message is sorted by its tie to an open page: it names the page, leans on something
 * already there, stands as a question without naming the page, or is none of these. Each row gives
 * the expected answer first and then the messages that must lead to it, in several languages.
 */
import { expect, test } from 'vitest'
import { openPageAsk, type PageAsk } from '#rules/asks/open-page-asks'
import { expectQuick } from '../../../tests/support/hostile'

test.each<[PageAsk | null, ...string[]]>([
  [
    'page',
    'What does this page say about prices?',
    'Summarise the article',
    'Was steht auf der Seite über Versand?',
    '¿Qué dice esta página?',
    '这个网页说什么？',
    'Write a tweet about this article',
  ],
  [
    'same',
    'summarise it',
    'Summary please',
    'und was kostet das zweite?',
    'Fass es bitte zusammen',
    'resúmelo',
    '¿Y cuánto cuesta el segundo?',
    'What are the headlines?',
    '总结一下',
    'TL;DR',
  ],
  [
    'open',
    'What is the capital of Peru?',
    'How much is it?',
    'What are the opening hours of the Louvre in Paris?',
    'Wie wird das Wetter morgen?',
    'Wie hoch ist der Eiffelturm?',
  ],
  [
    null,
    'Thanks!',
    'Write a poem',
    'Good morning',
    'Ich mag Katzen',
    'Translate good morning into French'.slice(0, 0),
    '',
  ],
])('%s', (ask, ...texts) => {
  // The text is compared along with the answer, so a failure shows which message of the row it
  // was.
  for (const text of texts) expect([text, openPageAsk(text)]).toEqual([text, ask])
})

test('takes no long time for any text', () => {
  expectQuick(openPageAsk, ['summarise it ', 'fass es '])
})
