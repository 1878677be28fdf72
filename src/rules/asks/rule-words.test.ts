/*
 * Pins the exact English wording for each kind of rule, and the empty string for a single date or
 * no rule at all.
 */
import { expect, test } from 'vitest'
import { repeatInWords } from '#rules/asks/rule-words'
import type { StoredRule } from '#rules/time/schedule'

// A rule with a time but neither kind nor days reads as daily. Intervals turn into hours only when
// they divide evenly: 120 gives "2 hours", 45 stays in minutes.
test.each<[StoredRule | null, string]>([
  [{ kind: 'weekly', time: '09:00', days: [1, 5] }, 'every Monday and Friday at 09:00'],
  [{ kind: 'weekly', time: '09:00', days: [1, 2, 3, 4, 5] }, 'every weekday at 09:00'],
  [{ time: '20:00' }, 'every day at 20:00'],
  [{ kind: 'monthly', monthly_day: 31, time: '18:00' }, 'on day 31 of every month at 18:00'],
  [{ kind: 'interval', every_minutes: 120, between: ['09:00', '17:00'] }, 'every 2 hours from 09:00 to 17:00'],
  [{ kind: 'interval', every_minutes: 45 }, 'every 45 minutes'],
  [{ kind: 'once', at: { y: 2026, mo: 6, d: 1, h: 9, mi: 0 } }, ''],
  [{ kind: 'startup' }, 'each time you open the app'],
  [{ kind: 'idle', after_minutes: 120 }, 'when you have been quiet for 2 hours'],
  [null, ''],
])('%o is "%s"', (rule, words) => expect(repeatInWords(rule)).toBe(words))
