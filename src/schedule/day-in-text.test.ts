/*
 * Checks when a reminder's text follows its move to another day and when it must stay as written.
 * Each case hands withDayMoved the text, the old and new moments of the reminder and the message
 * that moved it. The first table expects a new day in the text, the second the very same text.
 * Both read weekdays against one frozen date and zone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { withDayMoved } from '#schedule/day-in-text'

beforeEach(() => {
  // A Wednesday, so "Monday" in the cases is 1 February and "Thursday" the 4th. Only Date is
  // faked; real timers keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2027-01-27T12:00:00Z') })
  state.longTerm.tz = 'Europe/Paris'
})
afterEach(() => void vi.useRealTimers())

/**
 * 18:00 UTC is 19:00 in Paris in winter, so the moment falls on the written day in both zones.
 */
const at = (day: string) => Date.parse(`${day}T18:00:00Z`)

// The reminder mostly comes the day before the event: moved from the 8th to the 10th, its text
// goes from the 9th to the 11th. toContain checks just the changed words.
test.each([
  ['Ben has his test on 9 February at 8', '2027-02-08', '2027-02-10', "no it's the 11th", '11 February at 8'],
  ['Il passe son permis le 9 février à 8h', '2027-02-08', '2027-02-10', 'ah non c le 11', 'le 11 février à 8h'],
  ['Sortie de Leo lundi 8 février', '2027-02-07', '2027-02-08', 'la sortie c mardi 9', 'mardi 9 février'],
  ['Ausflug am Montag', '2027-01-31', '2027-02-01', 'der Ausflug ist jetzt am Dienstag', 'Ausflug am Dienstag'],
  ['Dentist on Thursday', '2027-02-03', '2027-02-02', "it's on Wednesday now, tell me on Tuesday", 'on Wednesday'],
  [
    'Dentist on Thursday',
    '2027-02-03',
    '2027-02-02',
    'the dentist is on Wednesday, tell me on Tuesday',
    'on Wednesday',
  ],
  ['Monteur komt dinsdag om 8 uur', '2027-02-01', '2027-02-02', 'hij komt woensdag pas', 'komt woensdag om 8'],
  ['Hydraulik przychodzi we wtorek o 8', '2027-02-01', '2027-02-02', 'jednak w srode', 'srode o 8'],
  ['Trip on 28 February', '2027-02-27', '2027-02-28', 'the trip is on 1 March', 'Trip on 1 March'],
])('“%s”, moved from %s to %s by “%s”, says “%s”', (text, old, now, message, wanted) =>
  expect(withDayMoved(text, at(old), at(now), message)).toContain(wanted),
)

// Here the message names the reminder's own day, a day of something else or, in "at 9", an hour.
test.each([
  ['The shop closes on Monday', '2027-02-01', '2027-01-31', 'remind me on Sunday instead'],
  ['Pay the rent, due on 5 February', '2027-02-04', '2027-02-03', 'remind me on the 3rd'],
  ['Dentist on Thursday', '2027-02-03', '2027-02-02', 'bitte schon am Dienstag, Mittwoch bin ich in London'],
  ['Dentist on Thursday', '2027-02-03', '2027-02-02', 'move the dentist reminder from Wednesday to Tuesday'],
  ['Dinsdag vuilnis buiten', '2027-02-01', '2027-01-31', 'maandag ben ik weg, doe maar zondag'],
  ['Buy 9 eggs', '2027-02-08', '2027-02-10', 'on the 10th'],
  ['Bins go out every Monday', '2027-01-31', '2027-02-01', 'tuesday this week'],
  ['Concert on 9 February', '2027-02-08', '2027-02-08', 'the concert is at 9'],
])('“%s”, moved from %s to %s by “%s”, stays', (text, old, now, message) =>
  expect(withDayMoved(text, at(old), at(now), message)).toBe(text),
)
