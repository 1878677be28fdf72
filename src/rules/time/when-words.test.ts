/*
 * Checks the words for rules and moments against one fixed clock and zone, so that “today” and
 * “tomorrow” stay the same whenever the tests run. Small builders make the stored rules, and a
 * table pairs lists of them with a locale and the exact sentence expected. The names of days and
 * months come from the platform's Intl data, so these sentences depend on that as well as on the
 * code. The last two tests put single moments into words, past ones and those seen just after
 * midnight.
 */
import { expect, test } from 'vitest'
import { sayTimeIn } from '#rules/says.fixture'
import type { Step } from '#rules/time/every-other'
import type { StoredRule } from '#rules/time/schedule'
import { momentInWords, whenInWords } from '#rules/time/when-words'

// A Wednesday, half past two.
const now = Date.parse('2026-06-10T12:30:00Z')
/**
 * The first two letters of the locale choose the words around the dates, so “de-AT” is given the
 * German ones.
 */
const listener = (locale: string) => ({ now, zone: 'Europe/Vienna', locale, say: sayTimeIn(locale.slice(0, 2)) })
const once = (text: string): StoredRule => {
  // Each separator is a single character, so the split gives exactly five numbers. The month
  // counts from 1, and the time is read on the listener's wall clock, not in UTC.
  const [y, mo, d, h, mi] = text.split(/\D/).map(Number)
  return { kind: 'once', at: { y: y!, mo: mo!, d: d!, h: h!, mi: mi! } }
}
const at = (time: string, days = [1, 2, 3, 4, 5, 6, 7]): StoredRule => ({ kind: 'weekly', time, days })

/**
 * One rule for each day, as they are stored. They become one phrase only because they differ in
 * nothing but monthly_day.
 */
const monthly = (...days: number[]): StoredRule[] =>
  days.map((day) => ({ kind: 'monthly', monthly_day: day, time: '09:00' }))
/**
 * The step begins tomorrow as seen from the fixed now. With a count of 1 it is no more than a
 * first day, and that day is told only while it lies ahead: the same Monday rule from 1 June loses
 * its “(next on Monday)”.
 */
const every = (time: string, count: number, of: Step['of'], days?: number[]): StoredRule => ({
  ...at(time, days),
  step: { count, of, from: '2026-06-11' },
})

// Single moments are folded into a series from three on, so 11 and 18 June stay apart while 11, 18
// and 25 June become every Thursday. A daily series that starts within 24 hours needs no “next”,
// but the one from 15 to 17 June does. In the Spanish row, 10:00 on the 13th breaks the run at
// 9:00: the 11th and 12th are too few and are told singly, and 14 to 16 June form the series. Intl
// may put narrow or unbreakable spaces into its texts, so all whitespace is made plain before
// comparing.
test.each<[StoredRule[], string, string]>([
  [[once('2026-06-10 20:00')], 'en-GB', 'today at 20:00'],
  [[once('2026-06-11 09:00')], 'en-US', 'tomorrow at 9:00 AM'],
  [[once('2026-06-12 17:00')], 'en-GB', 'on Friday at 17:00'],
  [[once('2026-12-25 09:00')], 'en-GB', 'on 25 December at 9:00'],
  [[once('2027-01-02 09:00')], 'en-GB', 'on 2 January 2027 at 9:00'],
  [[once('2026-06-11 08:00'), once('2026-06-10 20:00')], 'en-GB', 'today at 20:00 and tomorrow at 8:00'],
  [
    ['10 20', '11 08', '11 20', '12 08', '12 20', '13 08', '13 20'].map((time) => once(`2026-06-${time}:00`)),
    'en-GB',
    'every day at 8:00 and 20:00 until 13 June',
  ],
  [
    [15, 16, 17].map((day) => once(`2026-06-${day} 09:00`)),
    'en-GB',
    'every day at 9:00 until 17 June (next on Monday)',
  ],
  [
    ['11', '15', '18', '22', '25', '29'].map((day) => once(`2026-06-${day} 19:00`)),
    'en-GB',
    'every Monday and Thursday at 19:00 until 29 June',
  ],
  [['11', '18', '25'].map((day) => once(`2026-06-${day} 19:00`)), 'de', 'jeden Donnerstag um 19:00 bis 25. Juni'],
  [['11', '18'].map((day) => once(`2026-06-${day} 19:00`)), 'en-GB', 'tomorrow at 19:00 and on 18 June at 19:00'],
  // That of Saturday was moved.
  [
    ['11 09', '12 09', '13 10', '14 09', '15 09', '16 09'].map((time) => once(`2026-06-${time}:00`)),
    'es',
    'mañana a las 9:00, el viernes a las 9:00, el sábado a las 10:00 y todos los días a las 9:00 hasta el 16 de junio (próxima vez el domingo)',
  ],
  [[at('20:00'), at('08:00'), at('14:00')], 'en-GB', 'every day at 8:00, 14:00 and 20:00'],
  [
    [at('20:00'), at('08:00')].map((rule) => ({ ...rule, until: '2026-06-17 20:00' })),
    'en-US',
    'every day at 8:00 AM and 8:00 PM until June 17',
  ],
  [[at('09:00', [1, 5])], 'en-GB', 'every Monday and Friday at 9:00'],
  [[at('09:00', [1, 2, 3, 4, 5])], 'en-GB', 'every weekday at 9:00'],
  [[{ kind: 'monthly', monthly_day: 31, time: '18:00' }], 'en-GB', 'on the last day of every month at 18:00'],
  [monthly(1, 15), 'en-GB', 'on days 1 and 15 of every month at 9:00'],
  // The 15th comes next, and the 1st is left out once.
  [
    [...monthly(15), ...monthly(1).map((rule) => ({ ...rule, skips: ['2026-07-01'] }))],
    'en-GB',
    'on days 1 and 15 of every month at 9:00',
  ],
  [monthly(1, 15), 'de', 'jeden Monat am 1. und 15. um 9:00'],
  [monthly(5), 'zh', '每月5日9:00'],
  [
    [1, 3].map((place) => ({ ...at('18:00', [2]), place })),
    'de',
    'jeden ersten und dritten Dienstag im Monat um 18:00',
  ],
  [
    [{ kind: 'interval', every_minutes: 120, between: ['09:00', '17:00'] }],
    'en-GB',
    'every 2 hours from 9:00 to 17:00',
  ],
  [[{ kind: 'interval', every_minutes: 45 }], 'en-GB', 'every 45 minutes'],
  [[{ kind: 'startup' }], 'en-GB', 'each time you open the app'],
  [[{ kind: 'idle', after_minutes: 120 }], 'en-GB', 'when you have been quiet for 2 hours'],
  [[every('08:00', 2, 'day'), every('20:00', 2, 'day')], 'en-GB', 'every 2 days at 8:00 and 20:00 (next tomorrow)'],
  [[every('09:00', 1, 'day', [1])], 'en-GB', 'every Monday at 9:00 (next on Monday)'],
  [
    [{ ...every('09:00', 1, 'day', [1]), step: { count: 1, of: 'day', from: '2026-06-01' } }],
    'en-GB',
    'every Monday at 9:00',
  ],
  [[every('07:00', 2, 'week', [5])], 'de', 'alle 2 Wochen am Freitag um 7:00 (nächstes Mal am Freitag)'],
  [[every('07:00', 2, 'week', [5])], 'fr', 'toutes les 2 semaines le vendredi à 7:00 (prochaine fois vendredi)'],
  [[{ ...every('09:00', 12, 'month'), monthly_day: 11 }], 'es', 'cada año el 11 de junio a las 9:00'],
  [[], 'en-GB', ''],
  [[{ ...at('09:00', [1]), place: 1 }], 'en-GB', 'every first Monday of the month at 9:00'],
  [[{ ...at('09:00', [5]), place: -1 }], 'de', 'jeden letzten Freitag im Monat um 9:00'],
  [[once('2026-06-11 09:00')], 'de-AT', 'morgen um 9:00'],
  [[at('08:00'), at('20:00')], 'de', 'jeden Tag um 8:00 und 20:00'],
  [[once('2026-06-12 17:00')], 'es', 'el viernes a las 17:00'],
  [[at('18:30', [1])], 'fr', 'chaque lundi à 18:30'],
  [[once('2026-06-12 17:00')], 'it', 'venerdì alle 17:00'],
  [[at('08:00'), at('20:00')], 'it', 'ogni giorno alle 8:00 e 20:00'],
  [[once('2026-06-11 09:00')], 'pt', 'amanhã às 9:00'],
  [[once('2026-06-11 09:00')], 'zh', '明天9:00'],
  [[once('2026-06-12 17:00')], 'nl', 'vrijdag om 17:00'],
  [[once('2026-06-11 09:00')], 'ja', '明日 9:00'],
  [[at('18:30', [1, 4])], 'ja', '毎週月曜日、木曜日 18:30'],
  [[once('2026-06-11 09:00')], 'ko', '내일 오전 9:00'],
  [[at('18:30', [1, 4])], 'ko', '매주 월요일, 목요일 오후 6:30'],
  [[once('2026-06-12 17:00')], 'sv', 'på fredag kl. 17:00'],
  [[once('2026-06-14 17:00')], 'pl', 'w niedzielę o 17:00'],
  [[once('2026-06-12 17:00')], 'fi', 'on Friday at 17:00'],
])('%o in %s is "%s"', (rules, locale, words) =>
  expect(whenInWords(rules, listener(locale)).replace(/\s/g, ' ')).toBe(words),
)

// 5 June was a Friday less than a week ago, yet it gets its date, because a weekday would sound
// like the coming one. The year is left out for days of the current year.
test.each([
  ['2026-06-09T15:00:00Z', 'yesterday at 17:00'],
  ['2026-06-05T07:00:00Z', 'on 5 June at 9:00'],
  ['2026-05-20T07:00:00Z', 'on 20 May at 9:00'],
])('%s was %s', (moment, words) => expect(momentInWords(Date.parse(moment), listener('en-GB'))).toBe(words))

test('after midnight, the next day is told by its name', () => {
  // In Vienna this is 00:20 on 10 June, though still the 9th in UTC. Before four in the morning
  // “tomorrow” could mean the day just begun, so the 11th is called Thursday, while the 10th stays
  // “today”.
  const night = { ...listener('es'), now: Date.parse('2026-06-09T22:20:00Z') }
  const days = ['2026-06-10T10:00:00Z', '2026-06-11T10:00:00Z'].map((day) => momentInWords(Date.parse(day), night))
  expect(days).toEqual(['hoy a las 12:00', 'el jueves a las 12:00'])
})
