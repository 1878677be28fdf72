/*
 * Checks how a reminder's wording is split into the thing itself and the way it is to come: read
 * aloud, in a certain chat, or both. howItComes gets the words behind “remind me” and looks for
 * chat titles in the shared state, so the chats have to stand there before it runs. asksAloud gets
 * a whole message and only tells whether the reminder itself is to be spoken.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { asksAloud, howItComes } from '#schedule/how-it-comes'
import { freshState } from '../../tests/support/fresh-state'

// One title begins with the other on purpose. Longer titles are tried first; were “Garden” tried
// before “Garden party”, “im Chat Garden party morgen um 9 …” would lose only “im Chat Garden” and
// keep “party” in the thing.
beforeEach(() => {
  freshState()
  for (const title of ['Garden', 'Garden party']) {
    const chat = newChat(title)
    state.chats[chat.id] = chat
  }
})

// Each row holds the words, what is left of them, and how it comes, where '' means that nothing
// was cut. The chat is cut before the reading aloud: “to water the roses, in the Garden chat, and
// read it aloud” first becomes “to water the roses, and read it aloud”, and only then does the
// second phrase stand behind the thing. “Holiday” and “Running Club” are no chats in the state:
// the first is taken for its capital letter, the second stays because posting is done there.
test.each([
  ['tomorrow at 9 to call Ben, and read it aloud', 'tomorrow at 9 to call Ben', 'aloud'],
  ['tomorrow at 9 to take the pills, and say it out loud', 'tomorrow at 9 to take the pills', 'aloud'],
  ['to call Ann and read it aloud', 'to call Ann', 'aloud'],
  ['out loud tomorrow at 9 to call Ann', 'tomorrow at 9 to call Ann', 'aloud'],
  ['tomorrow at 9 to call Ann out loud', 'tomorrow at 9 to call Ann', 'aloud'],
  ['morgen um 9 laut an die Tabletten', 'morgen um 9 an die Tabletten', 'aloud'],
  ['laut an die Tabletten', 'an die Tabletten', 'aloud'],
  ['morgen um 9 an die Tabletten und lies es mir vor', 'morgen um 9 an die Tabletten', 'aloud'],
  ['mañana a las 9 llamar a Ana y dímelo en voz alta', 'mañana a las 9 llamar a Ana', 'aloud'],
  ["demain à 9h d'appeler Anne et lis-le à voix haute", "demain à 9h d'appeler Anne", 'aloud'],
  ['明天九点吃药，并大声读出来', '明天九点吃药', 'aloud'],
  ['to water the roses, in the chat Garden', 'to water the roses', 'Garden'],
  ['im Chat Garden party morgen um 9 an die Rosen', 'morgen um 9 an die Rosen', 'Garden party'],
  ['in the chat “Garden” at 9 to water the roses, and read it out', 'at 9 to water the roses', 'aloud Garden'],
  ['to water the roses, in the Garden chat', 'to water the roses', 'Garden'],
  ['to water the roses, in the Garden chat, and read it aloud', 'to water the roses', 'aloud Garden'],
  ['an die Rosen, im Garden-Chat, und lies es mir vor', 'an die Rosen', 'aloud Garden'],
  ['to water the roses, and read it aloud, in the Garden chat', 'to water the roses', 'aloud Garden'],
  ['im Garden-Chat morgen um 9 an die Rosen', 'morgen um 9 an die Rosen', 'Garden'],
  [
    'tomorrow at 9 in the Garden chat to water the roses and read it aloud',
    'tomorrow at 9 to water the roses',
    'aloud Garden',
  ],
  ['morgen um 9 im Garden-Chat an die Rosen', 'morgen um 9 an die Rosen', 'Garden'],
  ['tomorrow at 9 to chat about the garden and have it read aloud', 'tomorrow at 9 to chat about the garden', 'aloud'],
  ['morgen um 9 an die Rosen und lass es mir vorlesen', 'morgen um 9 an die Rosen', 'aloud'],
  ['about the dentist, spoken please', 'about the dentist', 'aloud'],
  ['take my pills, said out loud', 'take my pills', 'aloud'],
  ['to pack, in the chat Holiday', 'to pack', 'Holiday'],
  ['to post the photos, in the chat Running Club', 'to post the photos, in the chat Running Club', ''],
  // These are the thing itself.
  ['to check the offers, in the chat of the club', 'to check the offers, in the chat of the club', ''],
  ['to learn how Latin was spoken', 'to learn how Latin was spoken', ''],
  ['to open the garden chat room', 'to open the garden chat room', ''],
  ['to ask in the Garden chat about the keys', 'to ask in the Garden chat about the keys', ''],
  ['to post in the Garden chat', 'to post in the Garden chat', ''],
  ['to read the story aloud', 'to read the story aloud', ''],
  ['to read it aloud to the kids', 'to read it aloud to the kids', ''],
  ['an das Gedicht laut üben', 'an das Gedicht laut üben', ''],
  ['to ask in the chat about the keys', 'to ask in the chat about the keys', ''],
  ['to meet Ann in the garden', 'to meet Ann in the garden', ''],
  ['to say it to Ann', 'to say it to Ann', ''],
  ['to buy the book, and read it', 'to buy the book, and read it', ''],
  ['to write the speech and have it read to the class', 'to write the speech and have it read to the class', ''],
  ['to get the letter and have it read by Ann', 'to get the letter and have it read by Ann', ''],
])('“remind me %s”', (what, rest, comes) => {
  // The chat comes back as the sentence spells it, not as the state does, since matching ignores
  // case.
  const found = howItComes(what)
  // Where neither was said, both entries are undefined and filtered out, which leaves ''. “aloud”
  // goes first whatever the order in the sentence.
  expect([found.rest, [found.how.aloud && 'aloud', found.how.chat].filter(Boolean).join(' ')]).toEqual([rest, comes])
})

// “Say it out loud” counts only at the start of the message, so “remind me to read it aloud to the
// kids” is false, while a “spoken reminder” may be named anywhere in it.
test.each([
  ["say it out loud when it's time for my pills at 8", true],
  ['sag es mir laut, wenn es acht ist', true],
  ['Set a spoken reminder for 6 pm: feed the cat', true],
  ['Stell mir eine gesprochene Erinnerung um 18 Uhr', true],
  ['remind me to read it aloud to the kids', false],
  ['say hello to Ann at 8', false],
])('“%s” wants the reminder itself spoken: %s', (text, isAloud) => expect(asksAloud(text)).toBe(isAloud))
