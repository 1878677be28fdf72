/*
 * Checks which day a message names, in several languages, against one fixed moment in December
 * 2026. A date alone is certain. A month with a colon and a date is a guess still to be confirmed,
 * and an empty text means that no day was found.
 */
import { expect, test } from 'vitest'
import { dayAheadIn } from '#understand/days-ahead'

// A Wednesday, late in the evening.
const now = Date.UTC(2026, 11, 23, 21)

// A month without a year is the next to come: June gives 2027, December still 2026. "Before
// October" ends on 30 September, but "before October 5" gives that day itself. A number behind a
// month is a day only if it counts nothing: "by April 10 finish" names the 10th, "Bis April 10
// Bücher" just April.
test.each([
  ['Verfolge meinen Flug am Freitag', '2026-12-25'],
  ['Schwedisch lernen bis 30. Juni', '2027-06-30'],
  ['Neues Ziel: bis Ende Juni Schwedisch lernen', '2027-06-30'],
  ['extend the Swahili goal to 30 July', '2027-07-30'],
  ['done by the end of the month', '2026-12-31'],
  ['renovar a carteira até o fim do mês', '2026-12-31'],
  ['pagare il bollo entro la fine del mese', '2026-12-31'],
  ['imparare a nuotare entro fine anno', '2026-12-31'],
  ['poupar mil euros até ao final do ano', '2026-12-31'],
  ['Das Zimmer streichen, Ende Februar 2028', '2028-02-29'],
  ['antes de finales de marzo', '2027-03-31'],
  ['周五之前交报告', '2026-12-25'],
  ['六月底前学会游泳', '2027-06-30'],
  ['年底前存一千块', '2026-12-31'],
  ['I want to learn Swahili by June, make it a goal', 'June: 2027-06-30'],
  ['Schwedisch lernen bis Juni', 'Juni: 2027-06-30'],
  ['12月前交税', '12月: 2026-12-31'],
  ['correr una media maratón antes de octubre', '2027-09-30'],
  ['run a half marathon before October', '2027-09-30'],
  ['vor Juni 5 kg abnehmen', '2027-05-31'],
  ['courir dix kilomètres avant mars', '2027-02-28'],
  ['imparare lo svedese prima di aprile', '2027-03-31'],
  ['aprender sueco antes de janeiro', '2026-12-31'],
  ['十月之前学会游泳', '2027-09-30'],
  ['before January 2028', '2027-12-31'],
  ['before the end of October', '2027-10-31'],
  ['before October 5', '2027-10-05'],
  ['vor Weihnachten', ''],
  ['Ich will bis Juni 10 km laufen', 'Juni: 2027-06-30'],
  ['Bis April 10 km am Stück laufen', 'April: 2027-04-30'],
  ['Bis April 10 Bücher lesen', 'April: 2027-04-30'],
  ['bis Juni 10 Bücher lesen, mach es zum Ziel', 'Juni: 2027-06-30'],
  ['entro aprile 10 libri', 'aprile: 2027-04-30'],
  ['Read 10 books in April', 'April: 2027-04-30'],
  ['In April 10 Bücher lesen', 'April: 2027-04-30'],
  ['Bis 10. April 3 Bücher lesen', '2027-04-10'],
  ['by April 10 finish the report', '2027-04-10'],
  ['I want to run by June 10 km', 'June: 2027-06-30'],
  ['run by June 10', '2027-06-10'],
  ['run 10 km at 7', ''],
  ['Read 20 books', ''],
  ['A trip in a camper van, maybe', ''],
  ['Im Garten helfen', ''],
  ['quero correr uma maratona em outubro', 'outubro: 2027-10-31'],
  ['voglio correre una maratona a ottobre', 'ottobre: 2027-10-31'],
  ['join a march for the forest', ''],
  ['bake a mars bar cake', ''],
])('"%s" names %j', (message, named) => {
  // Moment and zone are both given, so the result doesn't hang on the machine. In Vienna it is
  // 22:00, still the 23rd.
  const { date, ambiguous } = dayAheadIn(message, now, 'Europe/Vienna')
  expect(date || (ambiguous ? `${ambiguous.month}: ${ambiguous.candidate}` : '')).toBe(named)
})
