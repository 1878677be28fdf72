/*
 * Checks how an hour told by the clock of another place becomes one by the user's own. The steps
 * build on each other: hourElsewhere finds the place and where its words stand, withoutPlace uses
 * those positions to leave a plain time, and ruleFromElsewhere moves a finished schedule rule
 * between two zones. Each step is tried by itself here, the last with a fixed "now", so the
 * results don't hang on the day of the run.
 */
import { expect, test } from 'vitest'
import { hourElsewhere, ruleFromElsewhere, withoutPlace } from '#rules/asks/hour-elsewhere'
import type { ScheduleRule } from '#rules/time/schedule'

// The second value is the zone where one is known, else the place as written, with "?" behind it
// where small letters leave open whether it is a place at all. An empty one means that no other
// clock was found. "GMT+1" gives Etc/GMT-1 because the names in Etc count their sign the other way
// round.
test.each([
  ['Remind me tomorrow at 9 Tokyo time to call Ken', 'Asia/Tokyo'],
  ['call with the NY office tomorrow 9am new york time', 'America/New_York'],
  ['move the quarterly call to 11 New York time', 'America/New_York'],
  ['call with Tokyo on january 7 at 9am JST', 'Asia/Tokyo'],
  ['webinar thursday 6pm GMT+1', 'Etc/GMT-1'],
  ['lunch with Bob at noon Pacific on Friday', 'America/Los_Angeles'],
  ['remind me at 5pm eastern to call Ken', 'America/New_York'],
  ['add standup monday 10:00 UTC', 'UTC'],
  ['interview on jan 12 at 2:30pm ET with Acme', 'America/New_York'],
  ['call Priya at 10 in the morning India time', 'Asia/Kolkata'],
  ['final saturday 21:00 (CEST)', 'Europe/Berlin'],
  ['9:00 America/New_York', 'America/New_York'],
  ['the plane lands at 7:45 local time in Lisbon', 'Europe/Lisbon'],
  ['9am tomorrow, New York time', 'America/New_York'],
  ['tomorrow at 9am NYC time', 'America/New_York'],
  ['remind me at 9am Lillehammer time', 'Lillehammer'],
  ['remind me at 9 lillehammer time', 'lillehammer?'],
  ['Remind me at 9:30 pm New York time', 'America/New_York'],
  ['remind me at 3pm est to call ken', 'America/New_York'],
  ['Recuérdame mañana a las 9 hora de Nueva York llamar a Ken', 'America/New_York'],
  ['Llamada mañana a las 9 de la mañana hora de Madrid', 'Europe/Madrid'],
  ['la reunión es el viernes a las 16:00 hora española', 'Europe/Madrid'],
  ['mueve la llamada a las 10, hora de Colombia', 'America/Bogota'],
  ['Erinnere mich morgen um 9 Uhr New Yorker Zeit an den Anruf', 'America/New_York'],
  ['Termin am 7. Januar um 9 Uhr japanischer Zeit', 'Asia/Tokyo'],
  ['Termin um 9 Uhr morgens Londoner Zeit', 'Europe/London'],
  ['Erinnere mich um 18 Uhr MEZ', 'Europe/Berlin'],
  ['Anruf um 15 Uhr Ortszeit Lissabon', 'Europe/Lisbon'],
  ['Termin um 15 Uhr Münchner Zeit', 'Europe/Berlin'],
  ['Termin um 9 Uhr Ostküstenzeit', 'America/New_York'],
  ['Rappelle-moi à 9 h, heure de Paris, d’appeler Ken', 'Europe/Paris'],
  ['Déplace la réunion à 15h heure de Montréal', 'America/Toronto'],
  ['Déplace la réunion à 15h heure de Chicoutimi', 'Chicoutimi'],
  ['un appel demain à 9h heure française', 'Europe/Paris'],
  ['东京时间明天9点提醒我打电话', 'Asia/Tokyo'],
  // These are the user's own clocks, and what is no place is looked up in vain.
  ['Remind me at 9 to call Ken in Tokyo', ''],
  ['Remind me at 12 that it is lunch time', ''],
  ['Remind me at 12 lunch time', 'lunch?'],
  ['Remind me at 5 to try it for the first time', ''],
  ['Remind me at 5 pm to go to the Pacific', ''],
  ['Meet Ann at 5 pm Central Station', ''],
  ['meet ann at 5pm central park', ''],
  ['mountain biking at 5pm Mountain View', ''],
  ['Remind me at 5pm eat dinner', ''],
  ['Remind me at 9 CT scan', ''],
  ['Rappelle-moi à 9 h que la porte est ouverte', ''],
  ['Recuérdame a las 9 que es hora de salir', ''],
  ['Erinnere mich um 9 an die Zeitung', ''],
  ['Erinnere mich um 9, es ist Zeit', ''],
  ['Um 9 Uhr Zeit für Yoga', ''],
  ['Recuérdame a las 9 hora feliz', ''],
  ['dinner at 7 in Rome', ''],
  ['Move the dentist to 3pm', ''],
])('“%s” goes by the clock of “%s”', (message, wanted) => {
  // The defaults turn a null result into the empty string, and a known zone hides the place, so a
  // row with a zone doesn't check how the place is spelled.
  const { place = '', zone, mayBeNone } = hourElsewhere(message) ?? {}
  expect(zone ?? `${place}${mayBeNone ? '?' : ''}`).toBe(wanted)
})

test('without the words for a place, what is left is a time', () => {
  // The positions count only for the very text they were found in, so both calls get the same one.
  // Cutting "UTC+1" out of "11:00 (UTC+1)" leaves "11:00 ()", and the empty brackets go with the
  // trailing spaces and commas.
  const left = [
    'tomorrow 9:00 New York time',
    'January 7 9am JST',
    '11:00 (UTC+1)',
    'mañana a las 9, hora de Madrid',
  ].map((text) => withoutPlace(text, hourElsewhere(text)!))
  expect(left).toEqual(['tomorrow 9:00', 'January 7 9am', '11:00', 'mañana a las 9'])
})

/**
 * Months count from 0, so this is 27 December, 23:00 in Madrid and already the 28th in Tokyo.
 * Rules without a date take their offsets from that day in Madrid: winter time, 8 hours behind
 * Tokyo and 6 ahead of New York.
 */
const now = Date.UTC(2026, 11, 27, 22)
const daily = { kind: 'weekly', time: '09:00' } as const
// 05:00 in Tokyo is 21:00 the day before in Madrid, so Monday and Wednesday (1, 3) become Sunday
// and Tuesday, sorted as 2, 7. The first of a month would fall on the last day of the month
// before, which has no fixed number, hence null.
test.each<[ScheduleRule, string, ScheduleRule | null]>([
  [
    { kind: 'once', at: { y: 2027, mo: 1, d: 1, h: 9, mi: 0 } },
    'Asia/Tokyo',
    { kind: 'once', at: { y: 2027, mo: 1, d: 1, h: 1, mi: 0 } },
  ],
  [
    { kind: 'once', at: { y: 2026, mo: 12, d: 31, h: 21, mi: 30 } },
    'America/New_York',
    { kind: 'once', at: { y: 2027, mo: 1, d: 1, h: 3, mi: 30 } },
  ],
  [{ ...daily, days: [1, 7] }, 'Asia/Tokyo', { ...daily, time: '01:00', days: [1, 7] }],
  [{ ...daily, time: '05:00', days: [1, 3] }, 'Asia/Tokyo', { ...daily, time: '21:00', days: [2, 7] }],
  [{ kind: 'monthly', monthly_day: 1, time: '05:00' }, 'Asia/Tokyo', null],
  [
    { kind: 'interval', every_minutes: 60, between: ['09:00', '17:00'] },
    'America/New_York',
    { kind: 'interval', every_minutes: 60, between: ['15:00', '23:00'] },
  ],
])('%j of %s is %j in Madrid', (rule, there, here) => {
  expect(ruleFromElsewhere(rule, there, 'Europe/Madrid', now)).toEqual(here)
})
