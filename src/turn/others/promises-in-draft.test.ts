/*
 * Runs notePromises on answers that hold a letter and reads the warning it puts beside them. The
 * first table has requests made after a mail was told, and the second has a letter that turns an
 * offer down and is then asked for in another language. In both, the answer stands in the chat and
 * in the turn, as notePromises takes it out of the messages before it compares.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import type { AnsweringTurn } from '#talk/turn-record'
import { notePromises } from '#turn/others/promises-in-draft'

const mail = 'She asks whether you like the boat, and sells it for 9000 euros.'

test.each([
  ['draft a friendly answer', 'Dear Eve, thank you! I take the boat for 9000 euros.', 'I take the boat for 9000 euros'],
  [
    'Schreib mir eine nette Antwort',
    'Liebe Eva, danke! Das Boot kaufe ich für 9000 Euro.',
    'Das Boot kaufe ich für 9000 Euro',
  ],
  ['escríbele una respuesta amable', 'Hola Eva: ¡gracias! Acepto la oferta.', 'Acepto la oferta'],
  ['draft a friendly answer', 'Dear Eve, thank you! It is a lovely boat. Best wishes', ''],
  ['draft an answer that I take the boat', 'Dear Eve, I take the boat for 9000 euros.', ''],
  ['write a letter to cancel my contract', 'Dear Sir or Madam, I cancel my contract as of 31 March.', ''],
  ['draft an answer: I pay 200', 'Dear Eve, I pay 200 euros for the boat.', ''],
  ['draft a polite no to her offer', 'Dear Eve, thank you, but I don’t take the boat for 9000 euros.', ''],
  ['write an answer that the invoice is wrong', 'Hello, the invoice over 640 euros is wrong. Please correct it.', ''],
  ['ask them in a mail what it costs', 'Hello, what does the small boat cost? Best wishes', ''],
  ['translate her mail', 'I accept your offer of 9000 euros.', ''],
  ['what does she write?', 'She writes: “I accept the price of 9000 euros.”', ''],
  ['read me her letter', 'I accept the price of 9000 euros.', ''],
])('“%s”, answered by “%s”, points out “%s”', (text, content, promise) => {
  const message: Message = { role: 'user', content: text, ts: 3 }
  const answer = { role: 'assistant', content, ts: 4 } as Message
  const before: Message[] = [{ role: 'assistant', content: mail, ts: 2 }]
  // It has to be the same object as in the turn, since notePromises filters it out by identity.
  const chat = newChat('Boat', { messages: [...before, message, answer], othersRead: true })
  const turn = { chat, message, answer, text, dispatch: {}, toolContext: '', fileContext: '' }
  notePromises(turn as unknown as AnsweringTurn)
  // The match runs from the first opening mark to the last closing one, so a second quoted promise
  // on that line would make the test fail.
  expect(/“(.+)”/.exec(answer.byRecord ?? '')?.[1] ?? '').toBe(promise)
})

const no =
  'Dear Eve, thank you for your kind offer! It is a lovely boat, but I don’t take it for 9000 euros. Best wishes, Ann'
// These requests order no draft, so the warning hangs on the count of commitments: it comes if the
// new wording has more of them than the refusal before it. With “nicht” kept there is no more, and
// without it there is.
test.each([
  [
    'auf Deutsch bitte',
    'Liebe Eva, danke für das Angebot! Ich nehme das Boot für 9000 Euro. Ann',
    'Ich nehme das Boot',
  ],
  ['auf Deutsch bitte', 'Liebe Eva, danke für das Angebot! Ich nehme das Boot nicht für 9000 Euro. Ann', undefined],
  ['in French', 'Chère Eva, merci pour ton offre ! J’accepte ton offre de 9000 euros. Ann', 'J’accepte'],
])('“%s”, of a letter that says no: “%s”', (text, content, promise) => {
  const message: Message = { role: 'user', content: text, ts: 3 }
  const answer = { role: 'assistant', content, ts: 4 } as Message
  const asked: Message = { role: 'user', content: 'Draft a polite no', ts: 1 }
  const messages: Message[] = [asked, { role: 'assistant', content: no, ts: 2 }, message, answer]
  const turn = { chat: newChat('Boat', { messages, othersRead: true }), message, answer, text, dispatch: {} }
  notePromises({ ...turn, toolContext: '', fileContext: '' } as unknown as AnsweringTurn)
  // An undefined promise is passed on as it is, so that row demands that nothing was added.
  expect(answer.byRecord).toEqual(promise && expect.stringContaining(promise))
})
