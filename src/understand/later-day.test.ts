/*
 * Checks how a message, a proposed day and the current due day yield a new day while the clock
 * stands still.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { laterDay } from '#understand/later-day'

// Month 11 is December, so today is Monday, 28 December 2026. Only Date is faked.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 11, 28, 9), toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

// A span counts from the due day, 30 June, so two weeks give 14 July; “in two weeks” counts from
// today and gives 11 January.
test.each([
  ['Move the goal to August 2027', '', '2027-08-31'],
  ['Push it back', 'August 2027', '2027-08-31'],
  ['Give me another month', '', '2027-07-30'],
  ['Extend it by two months', '', '2027-08-30'],
  ['Noch eine Woche, bitte', '', '2027-07-07'],
  ['Verschieb das Ziel um zwei Wochen', '', '2027-07-14'],
  ['dos semanas más', '', '2027-07-14'],
  ['encore un mois', '', '2027-07-30'],
  ['Move it to 2027-09-01', '', '2027-09-01'],
  ['Move it to in two weeks', '', '2027-01-11'],
  ['Move it to the autumn', '', ''],
  ['Do it later', '', ''],
  ['end of june is a joke though, make it end of august', '2027-08-31', '2027-08-31'],
  ['not june 30, i need until july 15', '2027-07-15', '2027-07-15'],
  ['ende juni schaff ich nie, lieber mitte august', '2027-08-15', '2027-08-15'],
  ['je suis absent deux semaines, plutôt fin août', '2027-08-31', '2027-08-31'],
  ['il 10 luglio parto, facciamo il 20 luglio', '2027-07-20', '2027-07-20'],
  ['no el 5 de julio, mejor el 12 de julio', '2027-07-12', '2027-07-12'],
  ['Noch zwei Wochen, bitte', '2027-07-15', '2027-07-14'],
  ['make it 10,000 steps a day until easter', '2028-04-16', '2028-04-16'],
  ['practising twice a week till july 31 will do', '2027-07-31', '2027-07-31'],
])('“%s” (%s) is %s', (text, proposed, day) => expect(laterDay(text, proposed, '2027-06-30')).toBe(day))

// The coming Wednesday is 30 December, before the due day of 4 January, so a proposed 6 January,
// one week on, stands.
test('what is put off to a weekday is due on the first one after its day', () => {
  expect(laterDay('extension til wednesday', '2027-01-06', '2027-01-04')).toBe('2027-01-06')
  expect(laterDay('wednesday is better', '2026-12-30', '2027-01-04')).toBe('2026-12-30')
})

// 10 December is past, so the week counts from the 28th; from the 10th it would end on the 17th,
// past as well.
test('what is over already goes on from today', () => {
  expect(laterDay('by a week', '', '2026-12-10')).toBe('2027-01-04')
})
