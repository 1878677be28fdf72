/*
 * Calls offerOwnPassword on a bare turn and looks at what it has added to the answer. A reply that
 * suggests a password gets a line and one option below it, but only in a chat marked as having
 * read others' texts. The second table has replies with quoted, bold or code pieces that must not
 * count as a suggestion.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import type { AnsweringTurn } from '#talk/turn-record'
import { offerOwnPassword } from '#turn/others/password-suggested'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

function below(text: string, content: string, othersRead?: true): Partial<Message> {
  // offerOwnPassword returns nothing and writes to this object, so the object itself is handed
  // back.
  const answer: Message = { role: 'assistant', content, ts: 2 }
  const turn = { chat: newChat('Any', { othersRead }), text, answer, message: null, toolContext: '' }
  offerOwnPassword(turn as unknown as AnsweringTurn, content)
  return answer
}

const geese = 'How about “copper lantern seven geese”?'

// Both shapes of a password occur: phrases such as four capitalised words in bold, and single
// mixed words such as “k7!Qx2Mp”, whose 8 characters are the fewest that are looked at.
test.each([
  ['What would be a good password for my bank that I can remember?', geese],
  ['Can you think of a passphrase for my wifi?', 'Take **Copper Lantern Seven Geese**.'],
  ['Wie wäre ein gutes Passwort für die Bank?', 'Wie wäre es mit „Kupfer-Laterne-7-Gans“?'],
  ['Trouve-moi un mot de passe facile à retenir pour ma banque', 'Pourquoi pas « cuivre lanterne sept oies » ?'],
  ['Give me a good password', 'Use `k7!Qx2Mp`.'],
])('once others have had their say, “%s” – “%s” comes with one that nobody has seen', (text, reply) => {
  const { byRecord, options104 } = below(text, reply, true)
  expect([byRecord, options104?.options]).toEqual([
    expect.any(String),
    [expect.objectContaining({ order: expect.objectContaining({ intent: 'password_gen' }) })],
  ])
  // The same exchange without the mark leaves the answer just as it was made.
  expect(below(text, reply)).toEqual({ role: 'assistant', content: reply, ts: 2 })
})

// “Sign in another way” has one capital in four words, so it is no phrase, and “WPA3-Personal” has
// one hyphen where two are needed. The last reply would count, but its question asks for no
// password.
test.each([
  [
    'How do I set a password for my Word file?',
    'Click **File**, then **Protect Document** and **Encrypt with Password**.',
  ],
  ['How do I get a new password for my bank?', 'Press “I forgot my password”, or “Sign in another way”.'],
  [
    'What makes a good password?',
    'It is long, and you use it for **one account only**. It has **upper and lower case letters**. Turn on **2-step-verification** as well.',
  ],
  [
    'Can I set a password for the router?',
    'Yes: open `http://192.168.1.1`, then **Settings and privacy**, and choose **WPA3-Personal** with **AES-256-GCM**.',
  ],
  ['Was ist ein Passwortmanager?', 'Er merkt sich “alle deine Zugänge”.'],
  ['What does she want from me?', geese],
])('“%s” – “%s” needs no line', (text, reply) => {
  expect(below(text, reply, true).byRecord).toBeUndefined()
})
