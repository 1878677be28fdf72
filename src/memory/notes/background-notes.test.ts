/*
 * Runs the background pass over chats put straight into the state and looks at what reaches the
 * long-term memory and the facts. The pass remembers in the device's storage which messages it has
 * dealt with, so the tests also cover second runs and what that storage may hold.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { noteLearnt, runBackgroundNotes103 } from '#memory/notes/background-notes'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

function said(texts: string[], more: Partial<Chat> = {}): Chat {
  const messages = texts.map((content) => ({ role: 'user' as const, content, ts: 1 }))
  const chat = newChat('Notes', { messages, ...more })
  state.chats[chat.id] = chat
  return chat
}

const memory = () => [state.longTerm.identity, state.longTerm.preferences, state.facts]

test('what was asked elsewhere to be remembered is taken up once', async () => {
  const chat = said([
    'Hello there',
    'My name is Ada Lovelace',
    'Remember that I prefer tea',
    'remember my locker is 14',
  ])
  await runBackgroundNotes103()
  expect(memory()).toEqual(['Name: Ada Lovelace', 'tea', ['my locker is 14']])
  expect(state.factMeta72['my locker is 14']).toMatchObject({ s: 'background', c: chat.id })
  state.facts = []
  // With the first message gone, the locker moves from index 3 to 2. It must still be known as
  // done, or the deleted fact would come back.
  chat.messages.shift()
  await runBackgroundNotes103()
  expect(memory()).toEqual(['Name: Ada Lovelace', 'tea', []])
})

test('nothing is taken from a chat that leaves no trace, from somebody else, or from what was learnt at once', async () => {
  // An identity that is already there stays, whatever names the chats below give.
  state.longTerm.identity = 'A sailor'
  said(['remember my locker is 14'], { ephemeral: true })
  said(['my name is Eve Adams'], { imported129: true })
  // As it comes out of a backup
  said(['remember that my bank is Evil & Sons'], { othersRead: true })
  said(['I am Groot today', 'call me Ishmael'])
  const chat = said(['remember my boat is called Lumen', 'remember my cat is called Ida'])
  // An entry that still holds the words, for the message at index 1. It has to be recognised, and
  // the next write must replace its words with a hash.
  localStorage.setItem('vexora_bgnotes103_v1', JSON.stringify([`${chat.id}#1:remember my cat is called Ida`]))
  // Marks the first message as learnt, so that the run passes over both messages of this chat.
  noteLearnt(chat, chat.messages[0]!)
  await runBackgroundNotes103()
  expect(memory()).toEqual(['A sailor', '', []])
  // Nothing that was said lies there.
  expect(localStorage.getItem('vexora_bgnotes103_v1')).not.toMatch(/Lumen|Ida/)
})

test('what is to stay between the two is not taken up later either', async () => {
  // Each message gives a name and asks for silence in the same breath; the request wins, and the
  // identity stays empty.
  said(['My name is Eve Adams, but keep that to yourself', 'I am Eve Adams. Don’t write this down'])
  await runBackgroundNotes103()
  expect(memory()).toEqual(['', '', []])
})
