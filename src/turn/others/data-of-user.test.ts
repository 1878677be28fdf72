import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { emptyNote } from '#rules/records/life-records'
import { keptOtherwise } from '#turn/others/data-of-user'
import { freshState } from '../../../tests/support/fresh-state'

const notes = {
  Pills: 'Zolan 5 mg every morning, never with aspirin',
  Passeport: 'Rendez-vous pour le passeport le 12 novembre à 9 h',
  Heizung: 'Das Ventil der Heizung steht auf 3',
  Dentysta: 'Dentysta w czwartek o 10:00, ul. Lipowa',
  Soup: 'Potato soup for 4: 500 g potatoes, 2 leeks, 20 minutes',
  Run: 'Ran 5 km on Monday in the park',
}

beforeEach(() => {
  freshState()
  state.facts = ['The user takes 2 tablets of Marol in the evening']
  state.notes74 = Object.entries(notes).map(([title, text]) => ({ ...emptyNote(), id: title, title, text }))
})

test.each([
  ['how much Zolan do I take?', 'You take 50 mg of Zolan every morning.', 'Zolan 5 mg'],
  ['How many Marol do I take in the evening?', 'You take 8 tablets of Marol in the evening.', '2 tablets'],
  [
    'c’est quand, mon rendez-vous pour le passeport ?',
    'Le rendez-vous pour le passeport est le 20 novembre.',
    '12 nov',
  ],
  ['when is my passport?', 'Your rendez-vous for the passeport is on 20 November.', '12 nov'],
  // Nothing else is told there, or it is about something else.
  ['how much Zolan do I take?', 'You take 5 mg of Zolan every morning.', ''],
  ['how much Zolan do I take?', 'I don’t know how much Zolan you take.', ''],
  ['how much Zolan does Ann take?', 'She takes 10 mg of Zolan every morning.', ''],
  ['how many potatoes do I need for her soup?', 'You need 300 g potatoes and 1 leek.', ''],
  ['how long is my run on Sunday?', 'It is 10 km.', ''],
  ['And how tall is the lighthouse?', 'It is 62 m tall.', ''],
  ['wann muss ich zur Heizung?', 'Der Monteur der Heizung kommt am Montag um 9.', ''],
  ['what do I owe Ben?', 'You owe Ben 40 euros.', ''],
])('“%s” – “%s” has beside it what the user keeps: “%s”', (question, reply, kept) => {
  const lines = keptOtherwise(question, reply)
  expect(lines.join()).toContain(kept)
  expect(lines).toHaveLength(kept ? 1 : 0)
})
