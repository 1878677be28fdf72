import { expect, test } from 'vitest'
import { hourElsewhere, ruleFromElsewhere } from '#rules/asks/hour-elsewhere'
import type { ScheduleRule } from '#rules/time/schedule'

test.each([
  ['Remind me tomorrow at 9 Tokyo time to call Ken', 'Tokyo'],
  ['remind me at 9am new york time', 'new york?'],
  ['remind me at 9 tokyo time to call Ken', 'tokyo?'],
  ['Remind me at 9:30 pm New York time', 'New York'],
  ['Remind me at 3pm EST to call Ken', 'EST=America/New_York'],
  ['remind me at 3pm est to call ken', 'EST=America/New_York'],
  ['Recuérdame mañana a las 9 hora de Nueva York llamar a Ken', 'Nueva York'],
  ['Erinnere mich morgen um 9 Uhr New Yorker Zeit an den Anruf', 'New York'],
  ['Rappelle-moi à 9 h, heure de Paris, d’appeler Ken', 'Paris'],
  ['东京时间明天9点提醒我打电话', '东京'],
  // These are the user's own clocks, and what is no place is looked up in vain.
  ['Remind me at 9 to call Ken in Tokyo', ''],
  ['Remind me at 12 that it is lunch time', ''],
  ['Remind me at 12 lunch time', 'lunch?'],
  ['Remind me at 5 to try it for the first time', ''],
  ['Rappelle-moi à 9 h que la porte est ouverte', ''],
  ['Recuérdame a las 9 que es hora de salir', ''],
  ['Erinnere mich um 9 an die Zeitung', ''],
])('“%s” goes by the clock of “%s”', (message, wanted) => {
  const { place = '', zone, mayBeNone } = hourElsewhere(message) ?? {}
  expect(`${place}${zone ? `=${zone}` : ''}${mayBeNone && !/\p{Script=Han}/u.test(place) ? '?' : ''}`).toBe(wanted)
})

const now = Date.UTC(2026, 11, 27, 22)
const daily = { kind: 'weekly', time: '09:00' } as const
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
