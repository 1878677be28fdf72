/*
 * Plays whole chat turns with scripted model answers, to see which words said after a shopping
 * list order may alter the saved notes.
 */
import { expect, test } from 'vitest'
import { openChat, state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Asked, isAnswering } from '../../../tests/support/model-server'

const around = wholeTurns()

test.each([
  ...['Put it into French', 'put it in plain English', 'put it differently', 'ponlo en palabras sencillas'],
  ...['mets-le en français', 'Schreib das auf Englisch', 'schreib das auf deutsch'],
])('“%s” wants other words, and puts nothing on the list or into a note', async (text) => {
  around.models.when(isAnswering, ({ question }: Asked) => (question.includes('yes or no') ? 'No.' : 'Heat widens it.'))
  await around.say('Put bread on the shopping list')
  const there = () => state.notes74.map((note) => note.text)
  const before = there()
  await around.say(text, openChat()!.id)
  await around.say('Why do bridges have gaps?', openChat()!.id)
  // The same words come twice, once right after the list order and once after an ordinary answer,
  // and neither time may a note change.
  await around.say(text, openChat()!.id)
  expect(there()).toEqual(before)
})

test.each(['add eggs', 'and put butter on', 'pon huevos'])('“%s” adds to the list right after it', async (text) => {
  around.models.when(isAnswering, 'OK')
  await around.say('Put bread on the shopping list')
  await around.say(text, openChat()!.id)
  // Bread and the new thing make two lines; had the words not been taken as an order, bread would
  // stand alone.
  expect(state.notes74[0]!.text.split('\n')).toHaveLength(2)
})
