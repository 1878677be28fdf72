import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { whatIsKnown } from '#memory/facts/tell-what-is-known'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

test('of a long chat its points are told, without the headings that are meant for models', () => {
  const summary67 =
    'NAMED THINGS & PEOPLE:\nCarla (work)\nFACTS & NUMBERS: Budget 2027\n- 42,000 € for Marketing\nDECISIONS:\nnone\nOPEN THREADS / UNFINISHED TASKS: none'
  const chat = newChat('Work', { id: 'a', summary67 })
  state.chats = { a: chat }
  state.currentChatId = 'a'
  const told = whatIsKnown('What do you know about me?').split('\n')
  expect(told.filter((line) => line.startsWith('- '))).toEqual([
    '- Carla (work)',
    '- Budget 2027',
    '- 42,000 € for Marketing',
  ])
  chat.summary67 = 'DECISIONS:\nnone'
  expect(whatIsKnown('What do you know about me?')).toContain("don't have anything stored")
})
