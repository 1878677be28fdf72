/*
 * Checks how limits on something that repeats are split from the message that orders it.
 * askedHours yields the hours in which it may come, exceptedDays the weekdays it skips and
 * exceptedDates single calendar days, each next to the rest of the message or null. The last two
 * share wording such as "but not", so their tables also hold sentences that belong to the other
 * and must give nothing here.
 */
import { expect, test } from 'vitest'
import { askedHours, exceptedDates, exceptedDays } from '#rules/asks/asked-hours'

// The hours are those in which something may come, so a range of silence is turned round: "not
// between 10:30 pm and 7 am" is read as 22:30 and 07:00 and becomes 07:00-22:30. Bare hours are
// settled by the kind of range. Silence "between 10 and 7" moves the start to 22, while "from 9 to
// 5" moves the end to 17. In "between 1 and 3 pm" the start becomes 13, as two hours are shorter
// than fourteen.
test.each([
  ['Remind me every hour to drink water, but not at night', '07:00-22:00 Remind me every hour to drink water'],
  ['Remind me hourly to stretch except between 10 and 7.', '07:00-22:00 Remind me hourly to stretch.'],
  ['Every 2 hours, not between 10:30 pm and 7 am, remind me to drink', '07:00-22:30 Every 2 hours, remind me to drink'],
  ['Watch x every 30 minutes, but not from 22:00 to 7:00', '07:00-22:00 Watch x every 30 minutes'],
  ['Remind me every hour to write, but not after 10 pm', '07:00-22:00 Remind me every hour to write'],
  ['Remind me every hour to drink during the day', '07:00-22:00 Remind me every hour to drink'],
  ['Remind me hourly to drink, but only from 8am to 8pm', '08:00-20:00 Remind me hourly to drink'],
  ['Remind me every hour from 9 am to 5 to stand up', '09:00-17:00 Remind me every hour to stand up'],
  ['Remind me every hour between 1 and 3 pm to stand up', '13:00-15:00 Remind me every hour to stand up'],
  ['Remind me to drink every 2 hours between 9 and 18', '09:00-18:00 Remind me to drink every 2 hours'],
  ['Remind me to drink every hour from 9 to 5', '09:00-17:00 Remind me to drink every hour'],
  ['Recuérdame beber agua cada 2 horas entre las 9 y las 18', '09:00-18:00 Recuérdame beber agua cada 2 horas'],
  [
    'Erinnere mich alle 2 Stunden zwischen 9 und 18 ans Trinken',
    '09:00-18:00 Erinnere mich alle 2 Stunden ans Trinken',
  ],
  ['Erinnere mich jede Stunde ans Trinken, aber nicht nachts', '07:00-22:00 Erinnere mich jede Stunde ans Trinken'],
  ['Erinnere mich stündlich ans Trinken, nur nicht nachts', '07:00-22:00 Erinnere mich stündlich ans Trinken'],
  ['Erinnere mich stündlich ans Trinken, nachts nicht', '07:00-22:00 Erinnere mich stündlich ans Trinken'],
  ['Erinnere mich stündlich ans Trinken, aber nicht nach 21 Uhr', '07:00-21:00 Erinnere mich stündlich ans Trinken'],
  [
    'Erinnere mich jede Stunde ans Trinken, außer zwischen 22 und 7 Uhr',
    '07:00-22:00 Erinnere mich jede Stunde ans Trinken',
  ],
  ['Erinnere mich jede Stunde von 8 bis 20 Uhr ans Trinken', '08:00-20:00 Erinnere mich jede Stunde ans Trinken'],
  ['Recuérdame cada hora beber agua, pero no entre las 22 y las 7', '07:00-22:00 Recuérdame cada hora beber agua'],
  ['Rappelle-moi chaque heure de boire, mais pas la nuit', '07:00-22:00 Rappelle-moi chaque heure de boire'],
  ['Rappelle-moi de boire chaque heure de 8h30 à 18h', '08:30-18:00 Rappelle-moi de boire chaque heure'],
  ['每小时提醒我喝水，晚上10点到早上7点不要提醒我', '07:00-22:00 每小时提醒我喝水'],
  ['每小时提醒我喝水，但晚上不要', '07:00-22:00 每小时提醒我喝水'],
])('“%s” names hours', (text, wanted) => {
  const found = askedHours(text)
  // A null stays null here, so a message in which no hours are found fails against the wanted
  // string.
  expect(found && `${found.between.join('-')} ${found.rest}`).toBe(wanted)
})

// Bare numbers count as hours only in a range of silence or right behind a span such as "every
// hour". With "to do" in between, "between 10 and 20" would need minutes or a mark like "pm".
test.each([
  'Remind me every hour to do 10 to 20 push-ups',
  'Remind me every hour to do between 10 and 20 push-ups',
  'Remind me every day to read between 10 and 20 pages',
  'Tell me when the price is between 200 and 300',
  'Remind me to buy milk, but not the sweet one',
  'Remind me at 10 to call Ann and at 12 to eat',
  'Wake me at night',
  'Watch https://shop.example/kettle',
])('“%s” names none', (text) => expect(askedHours(text)).toBeNull())

// Days count from 1 for Monday. An hour behind the excepted day goes back to the rest, so "every
// day except Sunday 7:00" leaves "every day 7:00". If a digit already stands before the exception,
// that hour can't be moved and the answer is null. "7 " ends in a space because nothing remains of
// the message.
test.each([
  ['Remind me every day at 9 to write, but not on Sundays', '7 Remind me every day at 9 to write'],
  ['Every day at 7 give me the news, except on weekends.', '6,7 Every day at 7 give me the news'],
  [
    'Erinnere mich täglich um 9 ans Schreiben, aber nicht am Wochenende',
    '6,7 Erinnere mich täglich um 9 ans Schreiben',
  ],
  ['Erinnere mich täglich um 9 ans Schreiben, außer sonntags', '7 Erinnere mich täglich um 9 ans Schreiben'],
  ['Recuérdame cada día a las 9 escribir, excepto los domingos', '7 Recuérdame cada día a las 9 escribir'],
  ['Rappelle-moi chaque jour à 9h de lire, sauf le dimanche', '7 Rappelle-moi chaque jour à 9h de lire'],
  ['every day except Sunday 7:00', '7 every day 7:00'],
  ['Every day but Sunday', '7 Every day'],
  ['ogni giorno tranne la domenica 7:00', '7 ogni giorno 7:00'],
  ['sonntags nicht', ''],
  ['Not on Sundays', '7 '],
  ['Remind me daily to water the roses, but on Sunday at 9:00', ''],
  ['every day at 7:00, but not on Sunday 9:00', ''],
  ['Remind me every day to buy bread, but not the white one', ''],
  ['Remind me on Sunday', ''],
  ['every Tuesday and Thursday 20:00, but not this Thursday', ''],
  ['jeden Dienstag und Donnerstag um 20 Uhr, aber nicht diesen Donnerstag', ''],
])('“%s” leaves out “%s”', (text, wanted) => {
  const found = exceptedDays(text)
  expect(found ? `${found.days} ${found.rest}` : '').toBe(wanted)
})

// A bare day borrows the month of the last one named, so "11 and 18 November" gives both dates. A
// range is counted day by day, even over the new year. If one part can't be read as a day without
// a clock time, the whole answer is null.
test.each([
  ['every Thursday 18:30 except 11 November', '2027-11-11'],
  ['every Thursday 18:30 (not on 11 November)', '2027-11-11'],
  ['every Thursday 18:30, except 2027-11-11', '2027-11-11'],
  ['every Thursday 18:30 except 11 and 18 November', '2027-11-11 2027-11-18'],
  ['every Thursday 18:30 except 30 December to 1 January', '2027-12-30 2027-12-31 2028-01-01'],
  ['every Thursday 18:30, but not this Thursday', '2027-11-04'],
  ['every Thursday 18:30, but not tomorrow', '2027-11-03'],
  ['jeden Donnerstag 18:30 außer am 11. November', '2027-11-11'],
  ['ogni giovedì 18:30 tranne il 11 novembre', '2027-11-11'],
  ['todos los jueves a las 18:30, pero no el 11 de noviembre', '2027-11-11'],
  ['every day at 9 to write, but not on Sundays', ''],
  ['every Thursday 18:30, but not before 18 November', ''],
  ['every Thursday to buy bread, but not the white one', ''],
  ['every day at 9:00, but not 10:00 on 11 November', ''],
])('“%s” leaves out %s', (text, wanted) => {
  // The fixed moment is a Tuesday, which makes "tomorrow" the 3rd and "this Thursday" the 4th.
  const found = exceptedDates(text, Date.parse('2027-11-02T10:00Z'), 'Europe/London')
  expect(found?.skips.join(' ') ?? '').toBe(wanted)
})
