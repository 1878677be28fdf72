import { expect, test } from 'vitest'
import { wholeTime } from '#rules/asks/reminder-asks'

test.each([
  ['elke zondag 19:00', { every: 'week', weekdays: [7] }],
  ['vandaag 18:00', { plusDays: 0 }],
  ['over 20 minuten', { fromNow: 20 }],
  ['segunda 6:00', { weekdays: [1] }],
  ['toda quarta 18:00', { every: 'week', weekdays: [3] }],
  ['co niedzielę 19:00', { every: 'week', weekdays: [7] }],
  ['w każdy poniedziałek, wtorek, czwartek 15:45', { every: 'week', weekdays: [1, 2, 4] }],
  ['codziennie 8:00', { every: 'day' }],
  ['varje måndag 18:00', { every: 'week', weekdays: [1] }],
  ['om de dag 8:00', { every: 'day', step: 2 }],
  ['om de week op maandag 8:00', { every: 'week', step: 2, weekdays: [1] }],
  ['varannan dag 8:00', { every: 'day', step: 2 }],
  ['yarın 9:00', { plusDays: 1 }],
  ['каждый день 8:00', { every: 'day' }],
  ['dilluns 10:00', { weekdays: [1] }],
  ['26 stycznia 9:00', { date: { d: 26, mo: 1 } }],
  ['5 mars 18:00', { date: { d: 5, mo: 3 } }],
  ['3 ocak 9:00', { date: { d: 3, mo: 1 } }],
])('“%s” is a time', (text, said) => expect(wholeTime(text)?.said).toMatchObject(said))

test.each(['call mum', 'the second one', 'her', 'toda', 'Minden', 'a segunda temporada'])('“%s” is none', (text) =>
  expect(wholeTime(text)).toBeNull(),
)
