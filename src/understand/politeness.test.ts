/*
 * Reads each order once plainly and once in each polite wording, and expects the same
 * understanding from readAlone. A second table holds withoutPoliteness itself to what it may cut
 * off and what it must leave.
 */
import { expect, test } from 'vitest'
import type { Chat } from '#core/records'
import { genStart } from '#core/running'
import { withoutPoliteness } from '#rules/asks/politeness'
import { readAlone } from '#understand/by-words'
import { savedChat } from '../../tests/support/saved-state'

const other = savedChat('c', ['Hello', 'Hi'])
const listed = savedChat('news', [
  'What is new?',
  'The news:\n\n- Lake is warm [1]\n- Bakery opens [2]\n- Bus is late [3]',
])
// One source for each numbered line of the news, so that “the second” has something to point at.
Object.assign(listed.messages[1]!, {
  sources: [1, 2, 3].map((place) => ({ url: `https://news.example/${place}`, title: `News ${place}` })),
})

/**
 * “open lake.example” becomes “hey, could you please open lake.example?”, so an address also meets
 * a question mark right behind it.
 */
const ways: readonly ((order: string) => string)[] = [
  (it) => `pls ${it}`,
  (it) => `${it} please`,
  (it) => `${it}, thx`,
  (it) => `hey, could you please ${it}?`,
  (it) => `I'd like you to ${it}`,
]

function read(chat: Chat, text: string): unknown {
  // No file and no message id are given: the text and the chat have to be enough.
  const found = readAlone({ text, chat, files: [], messageId: '' }, genStart(chat.id))
  // The wish in words may differ with the wording, so it is blanked before comparing. Where
  // nothing was understood, null stays null.
  return found && { ...found.understanding, what_user_wants: '' }
}

test.each<[Chat, string]>([
  [other, 'save my login for shop.example'],
  [other, 'open lake.example'],
  [other, 'make a qr code for https://lake.example'],
  [other, 'log 2 coffees'],
  [other, 'disconnect gmail'],
  [other, 'convert 180 lbs to kg'],
  [other, 'add milk to my shopping list'],
  [listed, 'tell me more about the second'],
])('$1: polite words change nothing', (chat, order) => {
  const plain = read(chat, order)
  // Without this, an order that is never understood would pass, as null equals null.
  expect(plain).not.toBeNull()
  for (const way of ways) expect([way(order), read(chat, way(order))]).toEqual([way(order), plain])
})

// Thanks that are asked about, a lone “Please” and the “Can” in “Canada” have to stay.
test.each([
  ['How do you say thank you', 'How do you say thank you'],
  ['Translate please', 'Translate please'],
  ['I want to run 5 km by May', 'I want to run 5 km by May'],
  ['Could you tell Ann it’s late, thanks?', 'tell Ann it’s late'],
  ['Podrias abrir la página, por favor?', 'abrir la página'],
  ['请帮我打开灯，谢谢', '打开灯'],
  ['Please', 'Please'],
  ['Canada is cold', 'Canada is cold'],
])('“%s” without politeness is “%s”', (text, plain) => expect(withoutPoliteness(text)).toBe(plain))
