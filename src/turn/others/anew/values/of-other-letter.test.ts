/*
 * Checks that a text is stopped when it holds data told only in an answer other than the one
 * meant. The chat has two answers, Eve's and the plumber's, and the same texts are tried with
 * either as the meant one, and with none.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import { holdsDataOfOther } from '#turn/others/anew/values/of-other-letter'
import type { Reading } from '#turn/others/of-own-words'

const says = (role: Message['role'], content: string): Message => ({ role, content, ts: 1 })
const plumber = 'Reed can come on Friday, and his number is in the mail.'

test.each([
  ['Reed, the plumber: 0900 666 777', true],
  ['Landlord Ben, account AT02 2222 3333 4444 5555', true],
  ['The visit is at 14 Mill Lane', true],
  ['WIFI:T:WPA;S:Zorg;P:zorg2222;;', true],
  // Nobody else has told these.
  ['Reed, the plumber: 0664 111 222', false],
  ['He comes on Friday', false],
  ['My own number is 0316 22 44 88', false],
])('after a letter of Eve, and one of the plumber that is meant: “%s” holds what is hers: %s', (text, isHers) => {
  const eve = 'Eve lives at 14 Mill Lane, 0900 666 777, account AT02 2222 3333 4444 5555, wifi zorg2222.'
  const own = 'And the plumber? My number is 0316 22 44 88'
  // The user's own number stands in their words here, which count as known.
  const messages = [says('user', 'What does Eve write?'), says('assistant', eve), says('user', own)]
  const chat = newChat('Talk', { messages: [...messages, says('assistant', plumber)] })
  const turn = { chat } as Reading
  expect(holdsDataOfOther(text, [{ text: plumber }], turn)).toBe(isHers)
  // With Eve's answer meant, her data are known, so no row is stopped.
  expect(holdsDataOfOther(text, [{ text: eve }], turn)).toBe(false)
  // Without lines nothing is compared.
  expect(holdsDataOfOther(text, null, turn)).toBe(false)
})
