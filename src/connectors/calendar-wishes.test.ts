/*
 * Checks how connecting a calendar changes the reading of a message: appointments must be left to
 * a model with “service” among the likely wishes, while reminders, lists, logs and timers are read
 * as before.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { changeConnector } from '#connectors/records'
import { read } from '#wishes/read'
import { freshState } from '../../tests/support/fresh-state'

const wish = (text: string) => {
  const { sure, likely } = read(text, newChat())
  // Gives the names of the sure wishes, and whether “service” is among the likely ones.
  return [sure.map(({ wish }) => wish.name), likely.map(({ name }) => name).includes('service')]
}

test.each([
  'Move the dentist to 3pm',
  'push the budget review to 4pm',
  'Verschieb den Zahnarzt auf 15 Uhr',
  'cancel the standup on wednesday',
  'Trag mir bitte Mittwoch um 14 Uhr den Friseur ein',
  'Schedule a meeting with Anna on Tuesday at 3',
  'Annule le dentiste de lundi',
  '把牙医改到下午三点',
])('with a calendar connected, “%s” is for a model, which hears how to change one', (text) => {
  freshState()
  changeConnector('gcal', { state: 'connected' })
  expect(wish(text)).toEqual([[], true])
})

test.each([
  'Remind me at 3 to call Tom',
  'Put the report on my list for Friday',
  'Move my reminder to 3pm',
  'Log 5 km today at 7am',
  'Set a timer for 5 minutes',
])('“%s” is none of the calendar’s', (text) => {
  freshState()
  // The reading without a calendar is the measure, so this holds whatever wishes the sentence
  // gives.
  const without = wish(text)
  changeConnector('gcal', { state: 'connected' })
  expect(wish(text)).toEqual(without)
})

test('without a calendar nothing is looked up on the web for a meeting that is to be made', () => {
  freshState()
  // Only the sure wishes are compared; the likely ones are left open here.
  expect(wish('Schedule a meeting with Anna on Tuesday at 3')[0]).toEqual([])
})
