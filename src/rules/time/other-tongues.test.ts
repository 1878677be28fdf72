/*
 * Pins how times in languages other than English are read. `wholeTime` must take the full text as
 * one time or give null, `saysEachElsewhere` tells whether something repeats, `aheadElsewhere`
 * reads how long before an event, and `withTimesOfEast` rewrites Korean and Japanese times inside
 * a sentence. Each has rows that must be refused, since the same short words also occur in plain
 * speech.
 */
import { expect, test } from 'vitest'
import { wholeTime } from '#rules/asks/reminder-asks'
import { aheadElsewhere, saysEachElsewhere, withTimesOfEast } from '#rules/time/other-tongues'

// Only the fields named here are compared, but arrays must match in full. Weekdays run from 1 for
// Monday to 7 for Sunday, `fromNow` is in minutes, and `moreClocks` holds the hours after the
// first: "8:00 en 22:00" lists just 22.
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
  ['elke dag 8:00 en 22:00', { every: 'day', moreClocks: [{ h: 22 }] }],
  ['codziennie o 8:00 i o 22:00', { every: 'day', moreClocks: [{ h: 22 }] }],
  ['varje dag 8:00 och 22:00', { every: 'day', moreClocks: [{ h: 22 }] }],
  ['elke maandag en donderdag 19:00', { every: 'week', weekdays: [1, 4] }],
  ['w pon i wt 18:00', { weekdays: [1, 2] }],
  ['dziś 15:00', { plusDays: 0 }],
  ['jutro rano 8:00', { plusDays: 1 }],
  ['vanavond 20:00', { clock: { h: 20 } }],
  ['morgenochtend 9:15', { plusDays: 1 }],
  ['donderdagavond 8:00', { weekdays: [4], part: 19 }],
  ['elke ochtend 8:00', { every: 'day' }],
  ['co wieczór 20:00', { every: 'day' }],
  ['w dni robocze 7:00', { every: 'week', weekdays: [1, 2, 3, 4, 5] }],
  ['elke maand op de 1e 9:00', { every: 'month', date: { d: 1 } }],
  ['overmorgen 9:00', { plusDays: 2 }],
  ['za tydzień 9:00', { plusDays: 7 }],
  ['over een uur', { fromNow: 60 }],
  ['za pół godziny', { fromNow: 30 }],
  ['om en timme', { fromNow: 60 }],
  ['через час', { fromNow: 60 }],
  ['3 ocak 9:00', { date: { d: 3, mo: 1 } }],
  ['každý všední den 7:00', { every: 'week', weekdays: [1, 2, 3, 4, 5] }],
  ['每周二、周四 17:40', { every: 'week', weekdays: [2, 4] }],
  ['毎日 20:00', { every: 'day' }],
  ['木曜 20:00', { weekdays: [4] }],
  ['毎週火曜と木曜 18:00', { every: 'week', weekdays: [2, 4] }],
  ['明日の朝7時半', { plusDays: 1, clock: { h: 7, mi: 30 } }],
  ['12月16日 20:00', { date: { d: 16, mo: 12 } }],
  ['20分後', { fromNow: 20 }],
  ['매일 7:00', { every: 'day' }],
  ['월요일 13:00', { weekdays: [1] }],
  ['매주 월요일 18:00', { every: 'week', weekdays: [1] }],
  ['내일 오후 3:00', { plusDays: 1, clock: { h: 15 } }],
  ['평일 12:30', { every: 'week', weekdays: [1, 2, 3, 4, 5] }],
  ['15분 후', { fromNow: 15 }],
])('“%s” is a time', (text, said) => expect(wholeTime(text)?.said).toMatchObject(said))

// A day name alone isn't enough: "segunda 6:00" is Monday, but "a segunda temporada" is a second
// season, and "월요일 회의" has a word left over. Lengths such as "10時間" name no moment.
test.each([
  'call mum',
  'the second one',
  'her',
  'toda',
  'Minden',
  'a segunda temporada',
  '3日間',
  '월요일 회의',
  '10時間',
])('“%s” is none', (text) => expect(wholeTime(text)).toBeNull())

// Polish "co" stands on both sides: "co 2 godziny" repeats, while "co to jest" merely asks
// something.
test.each([
  ['Herinnert u mij telkens de avond tevoren?', true],
  ['a co 2 godziny obrócić pana', true],
  ['codziennie o 20', true],
  ['co to jest', false],
  ['przypomnij mi jutro, co oni chcą', false],
])('“%s” says that it comes again and again: %s', (text, isEach) => expect(saysEachElsewhere(text)).toBe(isEach))

// `event` is what remains once the length and its "before" are taken out, and an empty string when
// nothing remains. "за два часа до этого" gives 2 * 60 = 120 and "этого".
test.each([
  ['за час', 60, ''],
  ['за два часа до этого', 120, 'этого'],
  ['за полчаса', 30, ''],
  ['за годину до', 60, ''],
  ['toplantıdan yarım saat önce', 30, 'toplantıdan'],
  ['会議の一時間前に', 60, '会議の'],
  ['30분 전에', 30, ''],
  ['egy órával előtte', 60, ''],
  ['tunti ennen', 60, ''],
])('“%s” is %d minutes before “%s”', (text, minutes, event) => expect(aheadElsewhere(text)).toEqual({ minutes, event }))

// "через час" is an hour from now, which `wholeTime` reads as `fromNow` 60, so it must not count
// as an hour ahead of something. "за" also means "for", as in paying for an hour of work.
test.each(['через час', 'заплатить за час работы', 'за молоком', 'bir saat sonra', '3時間かかります', '한 시간 후'])(
  '“%s” is before nothing',
  (text) => expect(aheadElsewhere(text)).toBeNull(),
)

// Afternoon hours go to the 24-hour clock: "午後3時半" is 3 + 12 with half an hour, so 15:30. Chinese
// weekdays stay as they are, and so does the length "3時間". Blanks are collapsed before comparing,
// so extra ones around a swapped time don't matter.
test.each([
  ['토요일 오후 3시에 만나요', 'Saturday 15:00 만나요'],
  ['11월 5일 14시 30분에 출발합니다', '5 november 14:30 출발합니다'],
  ['木曜日の午後3時半です', 'Thursday 15:30 です'],
  ['3時間かかります', '3時間かかります'],
  ['会議は星期四', '会議は星期四'],
  ['星期四上午9点', '星期四上午9点'],
])('“%s” is at “%s”', (text, told) => expect(withTimesOfEast(text).replace(/\s+/g, ' ').trim()).toBe(told))
