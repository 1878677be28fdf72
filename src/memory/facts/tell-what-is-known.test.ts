/*
 * Checks what the app can tell of its memory without a model: `whatIsKnown` lists what is stored,
 * `knownFor` answers a single question or stays empty. Both read from `state`, so facts, chats and
 * to-dos are put there before the question is asked.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { knownFor, whatIsKnown } from '#memory/facts/tell-what-is-known'
import { createTracked104 } from '#memory/lists/to-dos'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

test('of a long chat its points are told, without the headings that are meant for models', () => {
  // Covers a heading on its own line, one with text behind it, and "none" in both positions.
  // Points come out with one dash, whether or not they had one.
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

test('the line that the app has written itself is told in the language of the question', async () => {
  state.facts = ['Preferred language: German', 'Isst kein Fleisch']
  const question = 'Was weißt du über mich?'
  // Has to be awaited first, since `whatIsKnown` is synchronous and can't wait for anything
  // itself.
  await readyToSay(question)
  expect(whatIsKnown(question)).toMatch(/- Bevorzugte Sprache: Deutsch.*\n- Isst kein Fleisch/)
})

test.each([
  ['When is the dentist?', 'Dentist, Mill Lane'],
  ['wann ist der zahnarzt', 'Zahnarzt, Herr Fink'],
  ['wanneer is de tandarts', 'Tandarts op de Markt'],
  ['cuándo es el dentista', 'Dentista con Lola'],
  // Only a part of it is kept, or nothing was asked.
  ['What does a dentist earn in Peru?', ''],
  ['The dentist was nice', ''],
])('“%s” without a model tells “%s”', (question, told) => {
  // All five are stored in every case, so the question about Peru meets two titles that each fit
  // it only in part.
  const titles = [
    'Dentist, Mill Lane',
    'Zahnarzt, Herr Fink',
    'Tandarts op de Markt',
    'Dentista con Lola',
    'Trip to Peru',
  ]
  for (const title of titles) createTracked104(state.tracked104, { title, due: '2026-12-17' }, 0)
  // The first line is the heading. An empty answer splits into one empty string, so nothing is
  // left of it here.
  const lines = knownFor(question).split('\n').slice(1)
  if (told) expect(lines.join('\n')).toContain(told)
  else expect(lines).toEqual([])
})
