/*
 * Checks what is learnt from the words of one message: each row is sent in a new chat, and the
 * facts and the identity in the shared state are compared afterwards.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { maybeLearn } from '#memory/learn'
import { learnFrom } from '#turn/wishes'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  late.maybeLearn = maybeLearn
})

test.each([
  ["Remember that I'm allergic to nuts", ["I'm allergic to nuts"], ''],
  ['Please remember: I am allergic to penicillin', ['I am allergic to penicillin'], ''],
  ['I am Happy', [], ''],
  ['I am Ann', [], 'Name: Ann'],
])('%s', (text, facts, identity) => {
  const message: Message = { role: 'user', content: text, ts: 1 }
  learnFrom(newChat('Any', { messages: [message] }), text, message)
  expect([state.facts, state.longTerm.identity]).toEqual([facts, identity])
})
