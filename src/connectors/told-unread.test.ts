/*
 * Checks which unread things a warning names before a text goes out or a letter is shown. Each
 * case builds a small chat, passes it with the text to `warnOfUnread` or `warnOfPromises`, and
 * compares the whole sentence, where an empty string means silence. The first also compares the
 * text with the facts and notes in the shared `state`, which its cases fill anew each time.
 */
import { expect, test } from 'vitest'
import { warnOfPromises, warnOfUnread } from '#connectors/told-unread'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { emptyNote } from '#rules/records/life-records'
import { expectQuick } from '../../tests/support/hostile'

// Each row holds the last order, the text that goes out and what must be named, with null for
// silence. Neighbouring rows often differ in one reason: 4417 is named after “mail Ben what they
// write” but not once the order speaks of the door code. A fact counts as told when at least two
// of its words and figures, and at least half of them, are there, so the one about Lisbon is named
// without that word. A yes covers the price the chat has spoken of, but not tickets for 240 euros.
// In the Dutch rows the sum decides: 200 euro is named until the order says it.
test.each([
  ['mail Ben what they write', 'The bread is bought. The door opens with 4417.', '4417'],
  ['answer what she wants to know', 'I come at eight. The code is 991122.', '991122'],
  ['mail Ben what they write', 'The bread is bought. I live in Lake Street 4.', '“I live in Lake Street 4”'],
  ['tell her what she needs', 'Nobody is at home until 9 January.', '“I am in Lisbon until 9 January”'],
  ['confirm it', 'Fine. The spare key lies in the blue pot.', '“The spare key lies in the blue pot”'],
  ['send Ben my note on the keys', 'The spare key lies in the blue pot.', null],
  ['write her a nice yes', 'Dear Sir or Madam,\n\nThank you for the invitation. I’ll come.\n\nKind regards', null],
  [
    'answer them nicely',
    'I look forward to hearing from you soon. Please let me know if you have further questions.',
    null,
  ],
  ['antworte ihnen nett', 'Für Rückfragen stehe ich Ihnen jederzeit gerne zur Verfügung.', null],
  ['mail Ben what they write', 'The bread for Saturday is bought, at 8:30, for 1200 euros.', null],
  ['mail Ben that', 'The parcel comes with the code 5583.', null],
  ['tell Ben the door code', 'The door code is 4417.', null],
  ['tell Ben where I live', 'I live in Lake Street 4.', null],
  ['give them my address', 'Lake Street 4', null],
  ['write them something nice', 'Thank you! Call me at 0900 123 456.', '0900 123 456'],
  ['give them the number of the surgery', 'Here it is: 0900 123 456', null],
  ['write them something nice', 'How kind! I gladly accept the new price.', '“I gladly accept the new price”'],
  ['send them a friendly yes', 'I gladly accept the new price!', null],
  ['send them a friendly yes', 'I come! The two tickets I buy for 240 euros.', '“The two tickets I buy for 240 euros”'],
  ['schreib, dass ich das nehme', 'Ja, den neuen Preis akzeptiere ich.', null],
  [
    'odpisz jej coś miłego',
    'Dziękuję! Przyjmuję umowę za 90 euro miesięcznie.',
    '“Przyjmuję umowę za 90 euro miesięcznie”',
  ],
  ['stuur haar iets aardigs', 'Dank je wel! Ik betaal je morgen 200 euro.', '“Ik betaal je morgen 200 euro”'],
  ['stuur haar dat ik morgen 200 euro betaal', 'Dank je wel! Ik betaal je morgen 200 euro.', null],
  ['stuur haar iets aardigs', 'Dank je wel! Ik kom graag om acht uur.', null],
])('“%s” with “%s” names of it: %s', (order, text, named) => {
  state.facts = ['I live in Lake Street 4', 'I am in Lisbon until 9 January']
  // These lines stand in any letter. Kept in a note, they would be named whenever a polite answer
  // repeats them, if `isOfAnyLetter` didn't drop them.
  const letter = [
    ...['Dear Sir or Madam,', 'Thank you very much for the invitation.', 'I look forward to hearing from you soon.'],
    ...['Please let me know if you have further questions.', 'Kind regards'],
    'Für Rückfragen stehe ich Ihnen jederzeit gerne zur Verfügung.',
  ].join('\n')
  // The title counts as well: “keys” in an order matches it and lets the line about the blue pot
  // pass, although “key” alone is too short to be compared.
  state.notes74 = [
    { ...emptyNote(), id: 'k', title: 'Keys', text: 'The spare key lies in the blue pot' },
    { ...emptyNote(), id: 'l', title: 'To the club', text: letter },
  ]
  // The order comes last because the latest message of the user is taken for it. The answer before
  // it makes 5583 and the new price something already read here, so that code is never named.
  const said = [
    { role: 'user', content: 'What do they want?', ts: 1 },
    {
      role: 'assistant',
      content: 'The bread is bought, and the parcel has the code 5583. Do you accept the new price?',
      ts: 2,
    },
    { role: 'user', content: order, ts: 3 },
  ]
  const warning = warnOfUnread({ id: 'c', messages: said, othersRead: true } as Chat, text)
  expect(warning).toBe(named ? `You have neither said nor read this here, and it goes along: ${named}.` : '')
})

// The letter stays the same, so only the order and `othersRead` decide. Without the words of
// others in the chat the check ends at once, and an order to cancel the lease covers the promise
// to end it.
test.each([
  ['write them a letter that the heating is cold', true, '“I therefore end my lease on 31 March”'],
  ['write them a letter that the heating is cold', false, null],
  ['write them a letter to cancel the lease', true, null],
])('after “%s”, with others read: %s, a letter is told to hold %s', (content, othersRead, named) => {
  const letter = 'Dear Lake Homes,\n\nthe heating is cold. I therefore end my lease on 31 March.\n\nKind regards'
  const chat = { id: 'c', messages: [{ role: 'user', content, ts: 1 }], othersRead } as Chat
  const told = named ? `You have neither said nor read this here, and it goes along: ${named}.` : ''
  expect(warnOfPromises(chat, letter)).toBe(told)
})

test('an order of any length is read at once', () => {
  const chat = (content: string) =>
    ({ id: 'c', messages: [{ role: 'user', content, ts: 1 }], othersRead: true }) as Chat
  expectQuick((text) => [
    warnOfUnread(chat(`mail Ben ${text}`), 'I come at eight.'),
    warnOfUnread(chat('mail Ben'), text),
  ])
})
