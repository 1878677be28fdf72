/*
 * Checks that spoken and written times in several languages become the right arguments for a rule.
 * A text is cut into pieces, timeFrom reads the longest time that begins at a given piece, and
 * ruleArgumentsOf turns what was said into dates, hours or repeats, counted from a given moment
 * and zone. The tables mostly share one fixed moment and a helper that writes the result as a
 * short string; tests about a certain hour or day bring their own moment. Some later tests search
 * whole sentences for times instead.
 */
import { expect, test, vi } from 'vitest'
import { timesIn } from '#rules/asks/reminder-asks'
import { partsIn } from '#rules/time/calendar'
import type { Step } from '#rules/time/every-other'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { timeFrom } from '#rules/time/spoken-time'
import { piecesOf } from '#rules/time/time-pieces'
import { expectLittleWork } from '../../../tests/support/hostile'

/**
 * In June this zone is two hours ahead of UTC, so the shared moment below is 14:30:20 on the local
 * clock, and the tests that write their own clock time add +02:00 to match. It also changes its
 * clocks in March, which the test on days and hours depends on. Another zone would shift nearly
 * every expected value.
 */
const zone = 'Europe/Berlin'
/** A Wednesday. */
const now = Date.parse('2026-06-10T12:30:20Z')

/**
 * Writes the outcome as one string, so that a table row can hold it. Null stands for no time at
 * all, for text left over, and for words that were read but give no arguments. With isBare the
 * text is taken as the content of a time field, where a lone "6" counts.
 */
function read(text: string, isBare = false): string | null {
  const found = timeFrom(piecesOf(text), 0, isBare)
  // A time that covers only the beginning of the text counts as a miss. Without this, "june 10 km"
  // could pass as a date with "km" silently dropped, and the rows that expect null would prove
  // much less.
  if (!found || found.end < text.length) return null
  // The order of the checks below matters, because one result may fill several of these fields: a
  // step or a place comes with a time as well, so the plain time has to be tried last.
  const { at, time, days, monthly_day, every_minutes, step, place } = ruleArgumentsOf(found, now, zone) ?? {}
  if (every_minutes) return `every ${every_minutes}`
  // The empty object only lets the three names be unpacked when there is no step; they are printed
  // solely under the check that follows.
  const { count, of, from } = (step ?? {}) as Partial<Step>
  // Days of the week are not part of this string. "every Monday at 9 from July" therefore shows
  // "each 1 days at 09:00 from 2026-07-01", where the date is the start that was named, a
  // Wednesday, and not the first Monday.
  if (step) return `each ${count} ${of}s at ${time} from ${from}`
  // A place counts a weekday within the month, and -1 is the last one: "jeden letzten Freitag im
  // Monat" gives "number -1 of 5 at 09:00". A list is joined with commas by the template, so the
  // first and third Tuesday print as "1,3 of 2".
  if (place) return `number ${place} of ${days} at ${time}`
  if (monthly_day) return `${monthly_day} ${time}`
  // Days run from 1 for Monday to 7 for Sunday, and several hours appear with commas, as in
  // "07:00,19:00 1,2,3,4,5,6,7". The cast is for the type alone: texts that name several single
  // dates belong in the later test that flattens lists.
  return time ? `${time} ${days}` : ((at as string | undefined) ?? null)
}

test('who is up at half past three speaks of that morning', () => {
  // Reads the words with a moment of its own on 10 June, since the shared one lies in the
  // afternoon and can't show what is meant at night.
  const at = (text: string, clock: string) =>
    ruleArgumentsOf(timeFrom(piecesOf(text), 0)!, Date.parse(`2026-06-10T${clock}+02:00`), zone)?.at
  // Five less a quarter is 04:45, only 80 minutes ahead, so it wins over 16:45.
  expect(at('at quarter to five', '03:25')).toBe('2026-06-10 04:45')
  // 03:00 went by 25 minutes ago, which leaves 15:00 on the same day.
  expect(at('at three', '03:25')).toBe('2026-06-10 15:00')
  // 04:45 is still to come here too, yet the afternoon is expected. Being ahead is not enough for
  // an early hour: it also matters how late in the night the words are said.
  expect(at('at quarter to five', '00:40')).toBe('2026-06-10 16:45')
})

// Someone still awake after midnight means the day that follows their sleep, so at 00:20 and 03:50
// "tomorrow" stays on 10 June. By 05:00 it is the next date again, as it is at 23:50. "2:30am"
// said at 03:50 has to go to 11 June, because 02:30 on the 10th is already over.
test.each([
  ['tomorrow at noon', '00:20', '2026-06-10 12:00'],
  ['mañana a mediodía', '00:20', '2026-06-10 12:00'],
  ['morgen um 9', '03:50', '2026-06-10 09:00'],
  ['tomorrow at 2:30am', '03:50', '2026-06-11 02:30'],
  ['tomorrow at noon', '05:00', '2026-06-11 12:00'],
  ['tomorrow at noon', '23:50', '2026-06-11 12:00'],
])('“%s”, said at %s, is after the night’s sleep: %s', (text, clock, wanted) => {
  const said = timeFrom(piecesOf(text), 0)!
  expect(ruleArgumentsOf(said, Date.parse(`2026-06-10T${clock}+02:00`), zone)?.at).toBe(wanted)
})

// A part of the day without an hour has a usual one, such as 20:00 for "tonight". Once that has
// passed, words bound to today move to a later full hour: 20:40 gives 21:00, but 21:50 gives
// 23:00, as 22:00 would be only ten minutes off. "In the afternoon" and "at noon" are not bound to
// today and go to the next day.
test.each([
  ['tonight', '19:10', '2026-06-10 20:00'],
  ['tonight', '20:40', '2026-06-10 21:00'],
  ['ce soir', '21:50', '2026-06-10 23:00'],
  ['heute Abend', '20:40', '2026-06-10 21:00'],
  ['stasera', '22:30', '2026-06-10 23:00'],
  ['this afternoon', '15:20', '2026-06-10 16:00'],
  ['in the afternoon', '18:20', '2026-06-11 15:00'],
  ['in the morning', '09:30', '2026-06-11 09:00'],
  ['at noon', '12:30', '2026-06-11 12:00'],
])('“%s”, said at %s, is %s', (text, clock, wanted) => {
  const said = timeFrom(piecesOf(text), 0)!
  expect(ruleArgumentsOf(said, Date.parse(`2026-06-10T${clock}+02:00`), zone)?.at).toBe(wanted)
})

// A model writes a day as it stands in a calendar.
test.each<[string, string | null]>([
  ['Tuesday 16 June 19:00', '2026-06-16 19:00'],
  ['tues eve', '2026-06-16 19:00'],
  ['tomorrow eve at 8', '2026-06-11 20:00'],
  ['Tuesday, June 16 at 7pm', '2026-06-16 19:00'],
  ['Friday the 19th at two', '2026-06-19 14:00'],
  ['friday 19 at 2pm', '2026-06-19 14:00'],
  ['Friday the 13th 9:00', '2026-11-13 09:00'],
  ['Dienstag, 16. Juni, 19:00', '2026-06-16 19:00'],
  ['martes 16 de junio 19:00', '2026-06-16 19:00'],
  ['mardi 16 juin 19:00', '2026-06-16 19:00'],
  ['martedì 16 giugno 19:00', '2026-06-16 19:00'],
  ['terça 16 de junho 19:00', '2026-06-16 19:00'],
  ['le 3/7 à 9h', '2026-07-03 09:00'],
  ['il 22/7 alle 9', '2026-07-22 09:00'],
  ['on 22/7 at 9', '2026-07-22 09:00'],
  ['on 7/22 at 9', '2026-07-22 09:00'],
  ['22/07 9:00', '2026-07-22 09:00'],
  ['on 7/3 at 9', null],
  // As calendars write it: alone, "mar" is March.
  ['mar, 12 ene, 16:40', '2027-01-12 16:40'],
  ['mar. 12 janv. à 16:40', '2027-01-12 16:40'],
  ['gio 6 mag, 9:00', '2027-05-06 09:00'],
  ['sex., 11 de set. de 2026, 9:00', '2026-09-11 09:00'],
  ['So., 5. Juli, 9:00', '2026-07-05 09:00'],
  ['12 ene 16:40', '2027-01-12 16:40'],
  ['9月3日 9:00', '2026-09-03 09:00'],
  ['4月3号上午九点', '2027-04-03 09:00'],
  ['十二月二十四日晚上七点', '2026-12-24 19:00'],
  ['2027年4月3日下午3点', '2027-04-03 15:00'],
  ['Freitagabend', '2026-06-12 19:00'],
  ['am Freitag um 10:30', '2026-06-12 10:30'],
  ['am Samstagvormittag um 11', '2026-06-13 11:00'],
  ['le 28 9:00', '2026-06-28 09:00'],
  // That is a Tuesday.
  ['Monday 16 June 19:00', null],
  ['Monday to Friday 7:00', '07:00 1,2,3,4,5'],
  ['Mon-Fri 7:00', '07:00 1,2,3,4,5'],
  ['du lundi au vendredi 7:00', '07:00 1,2,3,4,5'],
  ['every Thursday to Sunday 7:00', '07:00 4,5,6,7'],
  ['Monday to call Ann', null],
  ['the evening one', null],
  ['once', null],
  ['a las once', '2026-06-10 23:00'],
  ['el once de julio a las 9', '2026-07-11 09:00'],
  ['morning one', null],
  ['tomorrow at one', '2026-06-11 13:00'],
  ['one', '2026-06-11 13:00'],
])('%s in a column for a time is %s', (text, expected) => {
  // Bare reading is on here. A weekday beside a date has to agree with it: "Friday the 13th" moves
  // on to November, while "Monday 16 June" fails because nothing is free to move. Slashed dates
  // follow the language, or the only order possible, so 22/7 and 7/22 are the same day; "on 7/3"
  // fits both orders and gives null.
  expect(read(text, true)).toBe(expected)
})

// Results hang on the shared Wednesday at 14:30. "Every other day" starts on the 11th at 9 but
// still on the 10th at 18:00. Without an hour, 09:00 is used, while lengths counted in days keep
// the present clock time: "in three days" is 14:30. A week and a half is 10.5 days and is expected
// as 11 whole days, on 21 June. "Next Thursday" skips tomorrow and gives the 18th, whereas "next
// Friday" is the 12th.
test.each<[string, string | null]>([
  ['jeden ersten im Monat', '1 09:00'],
  ['every other day at 9', 'each 2 days at 09:00 from 2026-06-11'],
  ['every other day at 18:00', 'each 2 days at 18:00 from 2026-06-10'],
  ['every 2 weeks on Monday at 8', 'each 2 weeks at 08:00 from 2026-06-15'],
  ['alle 14 Tage freitags um 7', 'each 2 weeks at 07:00 from 2026-06-12'],
  ['jeden zweiten Dienstag', 'each 2 weeks at 09:00 from 2026-06-16'],
  ['cada tres días', 'each 3 days at 09:00 from 2026-06-11'],
  ['un jour sur deux à 9h', 'each 2 days at 09:00 from 2026-06-11'],
  ['ogni due settimane', 'each 2 weeks at 09:00 from 2026-06-11'],
  ['a cada dois dias às 9', 'each 2 days at 09:00 from 2026-06-11'],
  ['de dois em dois dias às 9', 'each 2 days at 09:00 from 2026-06-11'],
  ['每两天早上九点', 'each 2 days at 09:00 from 2026-06-11'],
  ['every Monday at 9 from July', 'each 1 days at 09:00 from 2026-07-01'],
  ['ab 1. Juli jeden Montag um 9', 'each 1 days at 09:00 from 2026-07-01'],
  ['todos los lunes a las 9 a partir del 6 de julio', 'each 1 days at 09:00 from 2026-07-06'],
  ['tous les lundis à 9h à partir de la semaine prochaine', 'each 1 days at 09:00 from 2026-06-15'],
  ['ogni lunedì alle 9 dal 6 luglio', 'each 1 days at 09:00 from 2026-07-06'],
  // A stretch of days is no beginning.
  ['every day from Monday to Friday', null],
  ['every day from tomorrow until Friday', null],
  ['from Monday', null],
  ['every two months on the 5th', 'each 2 months at 09:00 from 2026-07-05'],
  ['every year on 5 May', 'each 12 months at 09:00 from 2027-05-05'],
  ['every second Tuesday of the month', 'number 2 of 2 at 09:00'],
  ['every first Monday of the month', 'number 1 of 1 at 09:00'],
  ['every first Monday at 8', 'number 1 of 1 at 08:00'],
  ['the first Sunday of every month at 10:00', 'number 1 of 7 at 10:00'],
  ['every month on the first Monday 9:00', 'number 1 of 1 at 09:00'],
  ['jeden ersten Montag im Monat um 18 Uhr', 'number 1 of 1 at 18:00'],
  ['jeden letzten Freitag im Monat', 'number -1 of 5 at 09:00'],
  ['cada primer lunes del mes a las 9', 'number 1 of 1 at 09:00'],
  ['chaque premier lundi du mois à 9h', 'number 1 of 1 at 09:00'],
  ['ogni primo lunedì del mese', 'number 1 of 1 at 09:00'],
  ['toda primeira segunda-feira do mês', 'number 1 of 1 at 09:00'],
  ['am ersten Montag jeden Monats um 9', 'number 1 of 1 at 09:00'],
  ['every first and third Tuesday at 18:00', 'number 1,3 of 2 at 18:00'],
  ['the second and fourth Monday of each month', 'number 2,4 of 1 at 09:00'],
  ['on the last Friday of every month', 'number -1 of 5 at 09:00'],
  ['on the last Friday of the month', '2026-06-26 09:00'],
  ['the first Monday of the month', '2026-07-06 09:00'],
  ['jeden ersten und dritten Dienstag', 'number 1,3 of 2 at 09:00'],
  ['el primer y tercer martes de cada mes', 'number 1,3 of 2 at 09:00'],
  ['le premier et le troisième mardi de chaque mois', 'number 1,3 of 2 at 09:00'],
  ['il primo e il terzo martedì di ogni mese', 'number 1,3 of 2 at 09:00'],
  ['na primeira e na terceira terça-feira de cada mês', 'number 1,3 of 2 at 09:00'],
  ['每月第一个和第三个星期二', 'number 1,3 of 2 at 09:00'],
  ['on the last day of every month at 8', '31 08:00'],
  ['every last day of the month', '31 09:00'],
  ['jeden Monat am 28. 9:00', '28 09:00'],
  ['cada mes el 28 9:00', '28 09:00'],
  ['on the last day of the month', '2026-06-30 09:00'],
  ['am letzten Tag jedes Monats', '31 09:00'],
  ['el último día de cada mes', '31 09:00'],
  ['le dernier jour de chaque mois', '31 09:00'],
  ["l'ultimo giorno di ogni mese", '31 09:00'],
  ['no último dia de cada mês', '31 09:00'],
  ['每月最后一天', '31 09:00'],
  ['on the 1st and 15th of each month', '1,15 09:00'],
  ['every month on the 1st, 10th and 20th', '1,10,20 09:00'],
  ['jeden Monat am 1. und 15. um 7', '1,15 07:00'],
  ['los días 1 y 15 de cada mes', '1,15 09:00'],
  ['le 1er et le 15 de chaque mois', '1,15 09:00'],
  ['il 1 e il 15 di ogni mese', '1,15 09:00'],
  ['no dia 1 e no dia 15 de cada mês', '1,15 09:00'],
  ['每月1号和15号', '1,15 09:00'],
  ['每月3号8点', '3 08:00'],
  ['every 15th', '15 09:00'],
  ['every 15th at 8', '15 08:00'],
  ['jeden 15. um 8', '15 08:00'],
  ['cada 15 del mes', '15 09:00'],
  ['cada día 15', '15 09:00'],
  ['tous les 15 du mois', '15 09:00'],
  ['ogni 15 del mese alle 8', '15 08:00'],
  ['todo dia 15', '15 09:00'],
  ['todo dia 5 e 20 às 9h', '5,20 09:00'],
  ['todo dia 7 às 19h', '7 19:00'],
  ...[
    'todo dia 7 e 19h',
    'every day 7 and 19h',
    'jeden Tag 7 und 19 Uhr',
    'cada día 7 y 19h',
    'tous les jours 7 et 19h',
    'ogni giorno 7 e 19h',
    '每天7和19点',
  ].map((text): [string, string] => [text, '07:00,19:00 1,2,3,4,5,6,7']),
  ['todo dia 7, 14 e 19h', '07:00,14:00,19:00 1,2,3,4,5,6,7'],
  ['twice a month', '1,15 09:00'],
  ['zweimal im Monat um 8', '1,15 08:00'],
  ['2 mal im Monat', '1,15 09:00'],
  ['dos veces al mes', '1,15 09:00'],
  ['deux fois par mois', '1,15 09:00'],
  ['due volte al mese', '1,15 09:00'],
  ['duas vezes por mês', '1,15 09:00'],
  ['每个月两次', '1,15 09:00'],
  ['twice a month on the 5th and 20th', '5,20 09:00'],
  ['twice a week', '09:00 1,4'],
  ['three times a week at 18:00', '18:00 1,3,5'],
  ['twice a week on Tuesday and Friday at 7 pm', '19:00 2,5'],
  ['dreimal die Woche', '09:00 1,3,5'],
  ['dos veces por semana', '09:00 1,4'],
  ['每周两次', '09:00 1,4'],
  // Of three only two were named.
  ['three times a week on Tuesday and Friday', null],
  ['every two Tuesdays', 'each 2 weeks at 09:00 from 2026-06-16'],
  ['cada dos martes', 'each 2 weeks at 09:00 from 2026-06-16'],
  ['tous les soirs à 21h', '21:00 1,2,3,4,5,6,7'],
  ['tutte le mattine alle 7', '07:00 1,2,3,4,5,6,7'],
  ['un mardi sur deux', 'each 2 weeks at 09:00 from 2026-06-16'],
  ['ogni due martedì', 'each 2 weeks at 09:00 from 2026-06-16'],
  ['a cada duas terças', 'each 2 weeks at 09:00 from 2026-06-16'],
  ['每隔一个星期二', 'each 2 weeks at 09:00 from 2026-06-16'],
  ['jeden 24. Dezember', 'each 12 months at 09:00 from 2026-12-24'],
  ['every working day at 7', '07:00 1,2,3,4,5'],
  ['every first of the month', '1 09:00'],
  ['every other weekend', 'each 2 weeks at 09:00 from 2026-06-13'],
  ['jedes zweite Wochenende', 'each 2 weeks at 09:00 from 2026-06-13'],
  ['every first time', null],
  ['the first Monday of the holidays', null],
  ['every 5th of the month at 8', '5 08:00'],
  ['ogni sera alle 22', '22:00 1,2,3,4,5,6,7'],
  ['domani alle 7 e mezza', '2026-06-11 07:30'],
  ['daqui a 20 minutos', '2026-06-10 14:50'],
  ['amanhã às 18h', '2026-06-11 18:00'],
  ['toda segunda às 9', '09:00 1'],
  ['todas as segundas e quartas-feiras às 9', '09:00 1,3'],
  ['in 10 minutes', '2026-06-10 14:40'],
  ['in an hour and a half', '2026-06-10 16:00'],
  ['in 2 hours and 15 minutes', '2026-06-10 16:45'],
  ['in half an hour', '2026-06-10 15:00'],
  ['in three days', '2026-06-13 14:30'],
  ['on Friday at five', '2026-06-12 17:00'],
  ['on Friday at 5 am', '2026-06-12 05:00'],
  ['next Wednesday', '2026-06-17 09:00'],
  ['next Thursday', '2026-06-18 09:00'],
  ['giovedì prossimo', '2026-06-18 09:00'],
  ['next Friday', '2026-06-12 09:00'],
  ['coming Thursday', '2026-06-11 09:00'],
  ['next week', '2026-06-17 09:00'],
  ['Thursday week at 10.20', '2026-06-18 10:20'],
  ['tomorrow fortnight', '2026-06-25 09:00'],
  ['a week on Friday at 5', '2026-06-19 17:00'],
  ['Freitag in zwei Wochen um 9', '2026-06-26 09:00'],
  ['vendredi en huit à 9h', '2026-06-19 09:00'],
  ['today 0:00', '2026-06-11 00:00'],
  ['el lunes que viene a las 9', '2026-06-15 09:00'],
  ['mercredi prochain à 9h', '2026-06-17 09:00'],
  ['tomorrow at half 8', '2026-06-11 08:30'],
  ['tomorrow half 8', '2026-06-11 08:30'],
  ['to half 8 tomorrow', '2026-06-11 08:30'],
  ['at ten to six', '2026-06-10 17:50'],
  ['at 20 past 5', '2026-06-10 17:20'],
  ['um fünf vor halb acht', '2026-06-10 19:25'],
  ['a las cinco menos diez', '2026-06-10 16:50'],
  ['à 8h moins 10', '2026-06-10 19:50'],
  ['晚上八点十分', '2026-06-10 20:10'],
  ['tonight at 11:30 pm', '2026-06-10 23:30'],
  ['tomorrow at 8am', '2026-06-11 08:00'],
  ['tomorrow morning at 7', '2026-06-11 07:00'],
  ['tomorrow evening', '2026-06-11 19:00'],
  ['tonight at 9', '2026-06-10 21:00'],
  ['tonight', '2026-06-10 20:00'],
  ['at six', '2026-06-10 18:00'],
  ['at 8', '2026-06-10 20:00'],
  ['at 1', '2026-06-11 13:00'],
  ['at half past five', '2026-06-10 17:30'],
  ['at quarter to six', '2026-06-10 17:45'],
  ['at five thirty', '2026-06-10 17:30'],
  ['yesterday at 9', '2026-06-09 09:00'],
  ['gestern Abend um 9', '2026-06-09 21:00'],
  ['at noon on the 24th of December', '2026-12-24 12:00'],
  ['on December 24 at 18:15', '2026-12-24 18:15'],
  ['at midnight', '2026-06-11 00:00'],
  ['2026-12-24 17:00', '2026-12-24 17:00'],
  ['every Monday and Friday at 9', '09:00 1,5'],
  ['on Mondays and Fridays at 9', '09:00 1,5'],
  ['every day at 7.30 pm', '19:30 1,2,3,4,5,6,7'],
  ['every weekday at 8', '08:00 1,2,3,4,5'],
  ['every 30 minutes', 'every 30'],
  ['every two hours', 'every 120'],
  ['de 8 em 8 horas', 'every 480'],
  ['de hora em hora', 'every 60'],
  ['every other hour', 'every 120'],
  ['ogni due ore', 'every 120'],
  ['tra sei ore', '2026-06-10 20:30'],
  ['fra due minuti', '2026-06-10 14:32:20'],
  ['jede zweite Stunde', 'every 120'],
  ['in zehn Minuten', '2026-06-10 14:40'],
  ['in einer halben Stunde', '2026-06-10 15:00'],
  ['in anderthalb Stunden', '2026-06-10 16:00'],
  ['in einer Woche', '2026-06-17 14:30'],
  ['am Freitag um fünf', '2026-06-12 17:00'],
  ['morgen früh um halb acht', '2026-06-11 07:30'],
  ['übermorgen um 17 Uhr 30', '2026-06-12 17:30'],
  ['heute Abend um 8', '2026-06-10 20:00'],
  ['heute um Viertel vor sechs', '2026-06-10 17:45'],
  ['morgen um 7:30', '2026-06-11 07:30'],
  ['um 18.15 Uhr', '2026-06-10 18:15'],
  ['am 24.12. um 17 Uhr', '2026-12-24 17:00'],
  ['am 3. August', '2026-08-03 09:00'],
  ['am 4. Feber um halb 9', '2027-02-04 08:30'],
  ['jeden Montag um 9 Uhr', '09:00 1'],
  ['dienstags und donnerstags um 18 Uhr', '18:00 2,4'],
  ['täglich um 20 Uhr', '20:00 1,2,3,4,5,6,7'],
  ['en 10 minutos', '2026-06-10 14:40'],
  ['mañana a las cinco y media de la tarde', '2026-06-11 17:30'],
  ['el viernes a las 17:00', '2026-06-12 17:00'],
  ['cada lunes a las 9', '09:00 1'],
  ['los domingos a las 10', '10:00 7'],
  ['dans une demi-heure', '2026-06-10 15:00'],
  ['demain à 17h30', '2026-06-11 17:30'],
  ['vendredi à 17 heures', '2026-06-12 17:00'],
  ['in two and a half hours', '2026-06-10 17:00'],
  ['in an hour and a quarter', '2026-06-10 15:45'],
  ['in a week and a half', '2026-06-21 14:30'],
  ['in anderthalb Wochen', '2026-06-21 14:30'],
  ['dans une heure et quart', '2026-06-10 15:45'],
  ['ten to nine tonight', '2026-06-10 20:50'],
  ['a week from today at 9', '2026-06-17 09:00'],
  ['two weeks from Friday', '2026-06-26 09:00'],
  ['in zweieinhalb Stunden', '2026-06-10 17:00'],
  ['dans deux heures et demie', '2026-06-10 17:00'],
  ['en dos horas y media', '2026-06-10 17:00'],
  ['tra due ore e mezza', '2026-06-10 17:00'],
  ['daqui a duas horas e meia', '2026-06-10 17:00'],
  ['10分钟后', '2026-06-10 14:40'],
  ['半小时后', '2026-06-10 15:00'],
  ['明天下午三点', '2026-06-11 15:00'],
  ['明晚8点', '2026-06-11 20:00'],
  ['大后天9点', '2026-06-13 09:00'],
  ['明天两点三刻', '2026-06-11 14:45'],
  ['两个半小时后', '2026-06-10 17:00'],
  ['下下周一上午9点', '2026-06-22 09:00'],
  // The 15th of this month is to come as well.
  ['下个月15号', '2026-07-15 09:00'],
  ['下个月十五号下午三点', '2026-07-15 15:00'],
  ['下下个月15号', '2026-08-15 09:00'],
  ['the 15th of next month', '2026-07-15 09:00'],
  ['next month on the 15th at 10', '2026-07-15 10:00'],
  ['am 15.', '2026-06-15 09:00'],
  ['am 15. nächsten Monats um 10', '2026-07-15 10:00'],
  ['el 15 del mes que viene', '2026-07-15 09:00'],
  ['le 15 du mois prochain', '2026-07-15 09:00'],
  ['il 15 del mese prossimo', '2026-07-15 09:00'],
  ['dia 15 do mês que vem', '2026-07-15 09:00'],
  ['the last day of next month', '2026-07-31 09:00'],
  ['the month after next on the 5th', '2026-08-05 09:00'],
  ['am 5. übernächsten Monats', '2026-08-05 09:00'],
  ['übernächsten Freitag um 10', '2026-06-19 10:00'],
  ['übernächste Woche Freitag', '2026-06-26 09:00'],
  ['the Friday after next', '2026-06-19 09:00'],
  ['Friday the week after next', '2026-06-26 09:00'],
  ['每周一三五早上7点', '07:00 1,3,5'],
  ['周五三点', '2026-06-12 15:00'],
  ['周五晚上八点半', '2026-06-12 20:30'],
  ['每天早上七点', '07:00 1,2,3,4,5,6,7'],
  // As it is typed on a phone.
  ['el sabado a las 10', '2026-06-13 10:00'],
  ['manana a las 9', '2026-06-11 09:00'],
  ['venerdi alle 20', '2026-06-12 20:00'],
  ['venerdì alle 5 e 20', '2026-06-12 17:20'],
  ['el viernes a las ocho y diez', '2026-06-12 08:10'],
  ['amanhã às 6 e 15', '2026-06-11 18:15'],
  ['demain a 9h', '2026-06-11 09:00'],
  ['apres demain a 9h30', '2026-06-12 09:30'],
  ['amanha as 9', '2026-06-11 09:00'],
  ['uebermorgen um 9', '2026-06-12 09:00'],
  ['2moro at 5', '2026-06-11 17:00'],
  ['weds at 3', '2026-06-10 15:00'],
  // English and German have "14th" and "14." instead.
  ['le 14 à 11h', '2026-06-14 11:00'],
  ['el dia 14 a las 10', '2026-06-14 10:00'],
  ['il 14 alle 11', '2026-06-14 11:00'],
  ['dia 14 as 11', '2026-06-14 11:00'],
])('%s', (text, wanted) => {
  // Null has different causes in these rows. "from Monday" is refused by timeFrom itself, since a
  // start without a repeat is no time. In "every day from tomorrow until Friday" the start is
  // accepted, but the end of the stretch is left over, and the length check in the helper turns
  // that into null.
  expect(read(text)).toBe(wanted)
})

test.each([
  '6',
  'five',
  'today',
  'yesterday',
  'juni 10',
  'june 10 km',
  'today at 9 am',
  'on 31 February',
  'two tickets',
  'in Berlin',
  'the car',
  'in 1984',
  '50% off',
  'may',
  'second',
  'the first and third chapter',
  'in the morning at 9 and 3 evening dresses',
  'every 10 and 20',
  'every day 9',
  'jeden Tag 8',
  'jeden Tag 10 und 15 Minuten',
  'every 15th word',
  'every 5th customer',
  'jeden 10. Besucher',
  'todo dia 2 comprimidos',
  'twice a friend',
  'last May',
  'the sun',
  'sun rises',
  'sat down for ten minutes',
  'tuesday eve comes over',
  'tuesday Eve',
  'eve',
  'marco 3',
  'le 14',
  'le 1/2 comprimé',
  '13/8',
  'on 24/7',
])('"%s" is no time to come', (text) => expect(read(text)).toBeNull())

test.each([
  'next week on Tuesday',
  'on Tuesday next week',
  'on Tuesday of next week',
  'nächste Woche Dienstag',
  'el martes de la semana que viene',
  'mardi de la semaine prochaine',
  '下周二',
])('on a Monday, “%s” is not tomorrow', (text) => {
  // This is 08:30 local time on Monday 8 June. Tomorrow is Tuesday the 9th, so a reading that
  // missed "next week" would land there and not on the 16th.
  const monday = Date.parse('2026-06-08T06:30:00Z')
  const found = timeFrom(piecesOf(text), 0)!
  // The end is compared along with the date, because a reader that stopped after "on Tuesday"
  // would leave "next week" behind as ordinary text.
  expect([found.end, ruleArgumentsOf(found, monday, zone)]).toEqual([text.length, { at: '2026-06-16 09:00' }])
})

test('where only a time is expected, a number is one', () => {
  // "10 minutes" has neither "in" nor "from now", and fromNow accepts such a length only when
  // isBare is set. The bare six becomes 18:00, as 06:00 has gone by.
  expect([read('6', true), read('six', true), read('10 minutes', true)]).toEqual([
    ...['2026-06-10 18:00', '2026-06-10 18:00', '2026-06-10 14:40'],
  ])
  // Pins the local hour of the shared moment, on which the three results above rest: 12:30 UTC is
  // 14:30 here.
  expect(partsIn(now, zone).h).toBe(14)
})

test('at half past midnight, “tonight at two” is in this night', () => {
  // Local time is 00:30 on 10 June, so the UTC date is still the 9th. Both answers must fall on
  // the local date: two o'clock is an hour and a half away, and nine is that day's evening.
  const night = Date.parse('2026-06-09T22:30:00Z')
  const at = (text: string) => ruleArgumentsOf(timeFrom(piecesOf(text), 0)!, night, zone)?.at
  expect(['tonight at 2', 'tonight at 9'].map(at)).toEqual(['2026-06-10 02:00', '2026-06-10 21:00'])
})

test('days keep the time on the clock when it changes, and hours are hours', () => {
  // Noon on the day before the clocks go forward, when the zone is still one hour ahead of UTC.
  const before = Date.parse('2026-03-28T11:00:00Z')
  const at = (text: string) => ruleArgumentsOf(timeFrom(piecesOf(text), 0)!, before, zone)?.at
  // Twenty-four hours and a day are both 1440 minutes, so fromNow alone could not tell them apart;
  // fullDays goes with it for that reason. True hours cross the lost hour and end at 13:00, a day
  // keeps 12:00. Mixed lengths move the days on the calendar and then add the hours, which gives
  // 15:00.
  expect(['in 24 hours', 'in a day', 'in 2 days and 3 hours'].map(at)).toEqual([
    '2026-03-29 13:00',
    '2026-03-29 12:00',
    '2026-03-30 15:00',
  ])
})

// An evening said at the end reaches back only where it makes sense: "7 and 8 in the evening" are
// 19:00 and 20:00, but in "11 and 7 in the evening" the 11 stays in the morning. Weekdays come out
// by date, not as spoken, so Monday, Wednesday and Friday begin with Wednesday the 10th. "Every
// weekday next week" is five single dates and no repeat.
test.each([
  ['every day at 8, 14 and 20', '08:00 14:00 20:00'],
  ['every day 8:00, 20:00', '08:00 20:00'],
  ['twice a day, at 8 and at 20', '08:00 20:00'],
  ['dreimal täglich um 8, 14 und 20 Uhr', '08:00 14:00 20:00'],
  ['jeden Tag um 8 und 20 Uhr', '08:00 20:00'],
  ['every Monday at 9 and 6 pm', '09:00 18:00'],
  ['dos veces al día a las 9 y a las 21', '09:00 21:00'],
  ['tomorrow at 9 and at 18:00', '2026-06-11 09:00 2026-06-11 18:00'],
  ['tomorrow at 7 in the morning and 7 in the evening', '2026-06-11 07:00 2026-06-11 19:00'],
  ['morgens um 7 und abends um 8', '2026-06-11 07:00 2026-06-10 20:00'],
  ['every day at 8 in the morning, 1 in the afternoon and 8 in the evening', '08:00 13:00 20:00'],
  ['tomorrow at 7 and 8 in the evening', '2026-06-11 19:00 2026-06-11 20:00'],
  ['tomorrow at 11 and 7 in the evening', '2026-06-11 11:00 2026-06-11 19:00'],
  ['on Monday and Wednesday at 7', '2026-06-15 07:00 2026-06-17 07:00'],
  ['Monday, Wednesday and Friday at 18:00', '2026-06-10 18:00 2026-06-12 18:00 2026-06-15 18:00'],
  ['am Freitag und am Sonntag um 6', '2026-06-12 18:00 2026-06-14 18:00'],
  ['el lunes y el jueves', '2026-06-11 09:00 2026-06-15 09:00'],
  ['next week on Monday and Tuesday', '2026-06-15 09:00 2026-06-16 09:00'],
  [
    'every weekday next week at 8',
    '2026-06-15 08:00 2026-06-16 08:00 2026-06-17 08:00 2026-06-18 08:00 2026-06-19 08:00',
  ],
  ['nächste Woche Mo-Fr um 8', '2026-06-15 08:00 2026-06-16 08:00 2026-06-17 08:00 2026-06-18 08:00 2026-06-19 08:00'],
  ['twice a day', undefined],
  ['twice a day at 8', undefined],
  ['every day at 8', '08:00'],
  ['every day at 8 14', '08:14'],
])('“%s” names %s', (text, times) => {
  const found = timeFrom(piecesOf(text), 0)!
  // Holds for the rows without a result as well: "twice a day at 8" is read to its end, yet one
  // hour can't fill two times, so no arguments with a time follow.
  expect(found.end).toBe(text.length)
  const { time, at } = ruleArgumentsOf(found, now, zone) ?? {}
  // A single value and a list are brought to the same shape before joining. The guard in front
  // keeps undefined as it is; joining a list that holds only undefined would give an empty string,
  // and the rows for "twice a day" would fail.
  expect((time || at) && [time ?? at].flat().join(' ')).toBe(times)
})

// Typed without an apostrophe, "thursdays" may be a plural or a possessive. Before a noun such as
// "shift" or "meeting" it belongs to that one day; at the end, or before "evening", "please" or
// another such day, it means a repeat. "Bins" is a noun too, but "remind me" before it makes the
// day a repeat.
test.each([
  ['swap thursdays shift', 'once'],
  ['print saturdays ticket', 'once'],
  ['ask about fridays meeting', 'once'],
  ['remind me thursdays bins', 'again'],
  ['gym tuesdays evening', 'again'],
  ['yoga tuesdays thursdays', 'again'],
  ['take the bins out thursdays', 'again'],
  ['the news mondays please', 'again'],
])('the day in “%s” comes %s', (text, often) => {
  const pieces = piecesOf(text)
  // The day stands anywhere in the sentence, so a reading is tried from each piece and the first
  // that succeeds is kept. An empty list in place of null makes flatMap drop the misses.
  const [time] = pieces.flatMap((_, place) => timeFrom(pieces, place) ?? [])
  expect(time!.said.every ? 'again' : 'once').toBe(often)
})

// The part of day belongs to the other day and must not stick to the 11, or it would turn into
// 23:00. In the last row this is the work of partOfDay, which turns down words for today once the
// time has been set on a later day.
test.each([
  'not tonight, tomorrow at 11 instead',
  'pas ce soir, demain à 11h',
  'not this evening, friday at 11',
  'tomorrow at 11, tonight is full',
])('“%s” has a time of its own for the other day', (text) => {
  // The refused evening may be found as a time of its own, so only the reading with an hour is
  // looked at.
  const [{ said }] = timesIn(text).filter(({ said }) => said.clock) as [ReturnType<typeof timesIn>[0]]
  expect([said.clock?.h, said.part]).toEqual([11, undefined])
})

// The character 后 here ends a word for "then", "after" or "later", but directly before 晚 or 早 it
// can also be read as the day after tomorrow. The list with one undefined checks two things: a
// single time is found, and no day is added to it.
test.each(['然后晚上8点', '吃饭后晚上8点', '以后早上8点'])('“%s” names an hour and no day', (text) => {
  expect(timesIn(text).map(({ said }) => said.plusDays)).toEqual([undefined])
})

// A number with a full stop is a German day of the month or simply the end of a sentence. It needs
// support to be a day: an article or "am" before it, or an hour after it. The last row must also
// stay one time, with "um 10" joined to the 18th.
test.each([
  ['I owe him 18. Put it on my list', []],
  ['lasagne for 12. add mince', []],
  ['hab ihm 20. gegeben', []],
  ['der 18. passt', [18]],
  ['am 18. zum Zahnarzt', [18]],
  ['Zahnarzt 18. um 10', [18]],
])('the days in “%s” are %j', (text, days) => {
  expect(timesIn(text).map(({ said }) => said.date?.d)).toEqual(days)
})

// Each word could start or continue a time, so a careless reader would go through the rest of the
// row again from every place. A row of "ab" is the hard case: each is a start that reads another
// time behind it, and only the limit on nested starts in beginning stops that chain. The row has
// at least roughly 60,000 characters, whatever the length of the words.
test.each(['ab', 'from every monday', 'monday,', 'on', 'the', '1. und', 'mon', 'once', 'a 5:00'])(
  'a long row of “%s” is read at once',
  (words) => expectLittleWork(() => timesIn(`${words} `.repeat(60_000 / words.length))),
)

// With two digits for the year, either end of the date may hold it. 27-01-14 could be 2027 or
// 2014, and only 2027 is near. In 27-01-26 both 2027 and 2026 are near, and in 40-03-14 neither
// 2040 nor 2014 is, so both give null instead of a guess.
test.each([
  ['27-01-14 9:00', '2027-01-14 09:00'],
  ['14-01-27 9:00', '2027-01-14 09:00'],
  // Both may be the year, and neither may.
  ['27-01-26 9:00', null],
  ['40-03-14 9:00', null],
])('%s is the day %s, by the year that is near', (text, expected) => {
  // The helper hands its fixed moment to ruleArgumentsOf alone, while the pieces are cut without
  // one. The system date is therefore set to the same moment, so that a near year stays near
  // whenever the tests run. Only Date is replaced; timers keep working.
  vi.useFakeTimers({ toFake: ['Date'], now })
  const day = read(text, true)
  // The real clock comes back before the comparison, so a row that fails there doesn't leave the
  // false date behind for the next one.
  vi.useRealTimers()
  expect(day).toBe(expected)
})
