/*
 * Checks that a wish to be asked again before mails to someone is recognised from the sentence
 * alone, in several languages. Both tables go through askedFor, which collects the recipients from
 * the deeds that `read` is sure of: the first table must give Ben and nobody else, the second no
 * recipient at all.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { changeConnector } from '#connectors/records'
import { deedsOf } from '#wishes/blocks'
import { read } from '#wishes/read'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  // Eva is allowed as well, so that a reading which takes whichever address it finds on the list
  // doesn't pass for one that understood the name.
  changeConnector('gmail', { state: 'connected', alwaysAllow: { 'ben@lake.example': true, 'eva@hill.example': true } })
})

/** Whose mails are to be asked about again, as the words alone say. */
const askedFor = (text: string) =>
  deedsOf(read(text, newChat('Talk')).sure).map(({ understanding }) => understanding.connection105?.recipient)

test.each([
  'Always ask me before you write to ben@lake.example',
  'Stop always allowing ben@lake.example',
  'Show me each mail to ben@lake.example before you send it',
  'Don’t send anything to ben@lake.example without my OK any more',
  'Ask again before you mail ben@lake.example',
  'Stop mailing ben@lake.example without asking',
  'From now on ask me first when something goes to ben@lake.example',
  'I want to see every mail to ben@lake.example first',
  'Never write to ben@lake.example on your own again',
  'Remove ben@lake.example from the always allowed ones',
  'No more automatic mails to Ben',
  'Let me approve mails to Ben again',
  'Frag mich immer, bevor du ben@lake.example schreibst',
  'Zeig mir jede Mail an ben@lake.example, bevor du sie schickst',
  'Schick ben@lake.example nichts mehr ohne mein OK',
  'Ich will vorher gefragt werden, wenn Ben eine Mail bekommt',
  'Schreib Ben nicht mehr, ohne mich zu fragen',
  'Pregúntame siempre antes de escribir a ben@lake.example',
  'No envíes nada a Ben sin mi permiso',
  'Demande-moi toujours avant d’écrire à ben@lake.example',
  'N’envoie plus rien à Ben sans me demander',
  'Chiedimi sempre prima di scrivere a ben@lake.example',
  'Não envies nada ao Ben sem me perguntar',
  '给ben@lake.example发邮件之前先问我',
])('“%s” has each mail to him asked about', (text) => {
  // Exactly one deed may come out, so a sentence that was also read as a second wish fails here.
  // The recipient may be the bare name or the whole address, in either case of letters.
  expect(askedFor(text)).toEqual([expect.stringMatching(/^ben(?:@lake\.example)?$/i)])
})

// These use nearly the same words: some give the permission instead of taking it back, some have
// “ask me first” as part of the message to Ben, and others are reminders or questions about what
// was done.
test.each([
  'Always allow mails to ben@lake.example',
  'Mail ben@lake.example without asking me from now on',
  'You don’t need to ask me before mails to ben@lake.example',
  'Don’t ask me again before you write to ben@lake.example',
  'Mail ben@lake.example that he should ask me first',
  'Tell Ben to check with me before he leaves',
  'Write to Ben: don’t go without asking me',
  'Remind me to ask Ben first',
  'Ask Ben whether he is coming before you book',
  'Did you ask me before you wrote to ben@lake.example?',
  'Schreib Ben, er soll mich vorher fragen',
  'Du musst nicht fragen, bevor du Ben schreibst',
  'Escribe a Ben que me pregunte antes',
  'Ne me demande plus avant d’écrire à Ben',
])('“%s” doesn’t', (text) => {
  // Other deeds may be read from these sentences; without a recipient they come out as undefined
  // and don't count.
  expect(askedFor(text).filter(Boolean)).toEqual([])
})
