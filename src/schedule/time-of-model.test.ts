/*
 * Checks that the time a model writes down ends up as the time the message meant, in several
 * languages. Most cases send both through the order of newReminder and compare the rule arguments
 * that come out: an hour with weekdays for what goes on for good, or dates for what ends. The last
 * test calls argumentsOf directly, with words the app itself has shown. All expected dates hang on
 * the faked Saturday, 12 December 2026.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userZone } from '#core/zone'
import { nowDoes } from '#models/abilities'
import { sayTimeIn } from '#rules/says.fixture'
import { momentInWords } from '#rules/time/when-words'
import { newReminder } from '#schedule/set-wishes'
import { argumentsOf } from '#schedule/time-of-model'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  // A Saturday, ten past two in the afternoon.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 12, 14, 10) })
  freshState()
  nowDoes('reminders')
})
afterEach(() => void vi.useRealTimers())

/**
 * An order without a schedule throws here, so a message that is not understood fails its case too.
 */
const whenOf = (message: string, written: string) =>
  newReminder.order!({ time: written, what: 'Any' }, message)!.schedule!.args

/**
 * Monday to Friday right after the faked Saturday.
 */
const nextWeek = [14, 15, 16, 17, 18].map((day) => `2026-12-${day} 07:00`)

test.each([
  ['von montag bis freitag muss ich um 7 die kleine in die kita bringen, erinner mich', 'Montag bis Freitag 7:00'],
  ['mon to fri at 7 remind me to let the dog out', 'every day 7:00 until Friday'],
  ['monday to friday at 7 remind me to let the dog out', 'Monday, Tuesday, Wednesday, Thursday, Friday 7:00'],
  ['de lunes a viernes a las 7 recuérdame la pastilla', 'de lunes a viernes 7:00'],
])('“%s” is each weekday, for good, though a model writes “%s”', (message, written) => {
  expect(whenOf(message, written)).toEqual({ time: '07:00', days: [1, 2, 3, 4, 5] })
})

// "Diese Woche" gives the same five days, because on a Saturday the coming Friday is (5 - 6 + 7) %
// 7 = 6 days off, the 18th. The last row names no weekday: its two dates and one hour are read as
// every day between them.
test.each([
  ['nächste Woche von Montag bis Freitag um 7 erinner mich an die Blumen', 'Montag bis Freitag 7:00'],
  ['feeding the neighbours cat this coming week, monday to friday at 7, remind me', 'Monday to Friday 7:00'],
  ['diese Woche von Montag bis Freitag um 7 erinner mich', 'Montag bis Freitag 7:00'],
  ["la semaine prochaine du lundi au vendredi à 7h rappelle-moi d'arroser", 'du lundi au vendredi 7:00'],
  ['la prossima settimana dal lunedì al venerdì alle 7 ricordami', 'dal lunedì al venerdì 7:00'],
  ['vom 14. bis 18. Dezember um 7 erinner mich an die Blumen', '14. bis 18. Dezember 7:00'],
])('“%s” is one week, though a model writes “%s”', (message, written) => {
  expect(whenOf(message, written)).toEqual({ at: nextWeek })
})

// The messages hold a stretch of days, or something that looks like one, but the model wrote a
// single day. onDaysSaid replaces only what covers more than one day.
test.each([
  ['the shop is open monday to friday, remind me on friday at 9 to ring them', 'Friday 9:00', '2026-12-18 09:00'],
  ['move the dentist from monday to friday at 9', 'Friday 9:00', '2026-12-18 09:00'],
  ['the shop is open monday to friday, remind me tomorrow at 9', 'tomorrow 9:00', '2026-12-13 09:00'],
])('“%s” stays the one day of “%s”', (message, written, at) => {
  expect(whenOf(message, written)).toEqual({ at })
})

// At 14:10 the nearest quarter past four is 16:15, and that holds for a plain reminder. Being
// woken means 04:15 of the next day, unless the message tells of a nap.
test.each([
  ['wake me quarter past 4', 'quarter past 4', '2026-12-13 04:15'],
  ["can you wake me half four, flight's at 7", 'half four', '2026-12-13 04:30'],
  ["réveille-moi à 5h moins le quart, j'ai un train", '5h moins le quart', '2026-12-13 04:45'],
  ['weck mich um viertel nach 4, frühschicht', 'viertel nach 4', '2026-12-13 04:15'],
  ['despiértame a las 4 y cuarto, tengo vuelo', '4 y cuarto', '2026-12-13 04:15'],
  // Who lies down now, or soon gets up again, sleeps in the afternoon.
  ['having a nap, wake me quarter past 4', 'quarter past 4', '2026-12-12 16:15'],
  ['leg mich kurz hin, weck mich um halb 5', 'halb 5', '2026-12-12 16:30'],
  ['wake me at 3', 'at 3', '2026-12-12 15:00'],
  ['remind me quarter past 4 to get the washing in', 'quarter past 4', '2026-12-12 16:15'],
])('“%s”, copied as “%s”, is %s', (message, written, at) => {
  expect(whenOf(message, written)).toEqual({ at })
})

test.each(['en-GB', 'en-US', 'de', 'es', 'fr', 'it', 'pt', 'nl', 'sv', 'pl', 'zh'])(
  'a day that is shown with its date is read as that day in “%s”, also the next morning',
  (locale) => {
    const told = {
      now: Date.now(),
      zone: userZone(),
      locale,
      say: sayTimeIn(locale.slice(0, 2)),
      isDated: true as const,
    }
    const shown = momentInWords(new Date(2026, 11, 13, 21, 15).getTime(), told)
    // The words were made on Saturday and are read on Sunday at eight. A bare "tomorrow" would now
    // mean the 14th, so the date in them has to win.
    vi.setSystemTime(new Date(2026, 11, 13, 8))
    // The shown words stand on both sides so that a failure prints them. An evening hour also
    // reveals a lost "pm", as 9:15 would still be ahead at eight.
    expect([shown, argumentsOf(shown, '', shown, Date.now())?.at]).toEqual([shown, '2026-12-13 21:15'])
  },
)
