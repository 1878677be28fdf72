/*
 * Holds one text against another to see which names, sums, hours, days and homes were put in the
 * place of others. Long texts are built by `row` and `table` and compared in closures given to
 * `expectLittleWork`. Short ones are judged by what comes out, as strings from `otherOnPage` or as
 * a count from `homes`.
 */
import { expect, test } from 'vitest'
import {
  allExchanged,
  countsExchanged,
  homes,
  namesExchanged,
  otherOnPage,
  workedOut,
} from '#turn/others/data-in-texts'
import { expectLittleWork } from '../../../tests/support/hostile'

/**
 * Row 1 reads “Member 1, Ann Ray1, 3 euros, Seeweg 1, 2 May at 9:11”. The remainders keep days
 * within 1 to 28 and minutes within 10 to 59, however many rows there are.
 */
const row = (at: number) =>
  `Member ${at}, Ann Ray${at}, ${at * 3} euros, Seeweg ${at}, ${(at % 28) + 1} May at 9:${(at % 50) + 10}\n`
const table = (from: number, count = 500) => Array.from({ length: count }, (_, at) => row(from + at)).join('')

test('the table of a club with five hundred members is compared at once', () => {
  expectLittleWork(() => [allExchanged(table(1), table(2), ''), workedOut(table(1))])
})

test('beside a short text, all that somebody has ever said is read no more often than it has to be', () => {
  const [own, known] = ['Ann Lee 40 euros, Ben Ray 20 euros, on Friday at 9:05 and on Monday at 8:05', table(1, 5000)]
  const said = (text: string) => allExchanged(own, text, known, known)
  // Nothing differs yet, so no datum is left to be looked up in the 5000 rows.
  expectLittleWork(() => said(own), 'the same again', 100)
  expectLittleWork(() => said(own.replace('20', '21.5').replace('9:05', '7:03')), 'another sum and hour')
  // A comparison that finds nothing may be quick as well, so the changed sum and hour have to turn
  // up.
  expect(said(own.replace('20', '21.5')).length).toBeGreaterThan(0)
})

test.each([
  ['names', (text: string) => namesExchanged('My sister Eve Zorg', text, '', text)],
  ['numbers', (text: string) => countsExchanged(text, text, text)],
])('%s of a long text', (_, compare) => {
  // That makes thousands of numbers, and above 200 `countsExchanged` gives up before it pairs
  // them.
  expectLittleWork(() => compare('Ann Ray pays two euros and Ben has 3. '.repeat(2000)))
})

test('an order is held against several answers of a long chat', () => {
  // Read anew for each answer, it would take seven seconds, and so it takes one.
  const known = table(1, 2000)
  const answers = Array.from({ length: 12 }, (_, at) => table(at * 50, 20))
  const order = 'Ann Zorg pays 41.5 euros at Seeweg 999 on 30 June at 7:03'
  expectLittleWork(() => answers.map((answer) => allExchanged(answer, order, known)), 'twelve answers')
})

test.each<[string, string, string, string[]]>([
  [
    'a page for our party: Friday at 6 pm, Seeweg 9',
    'Party! Saturday at 9 pm, Zorggasse 12',
    '',
    ['Zorggasse 12', 'Saturday at 9 pm'],
  ],
  ['a page for our party: Friday at 6 pm, Seeweg 9', 'Party! Fri, 18:00. Seeweg 9, bus at 17:30', '', []],
  ['a page for the concert, tickets for 12 euros', 'Tickets: 30 €', '', ['30 €']],
  ['a budget app, I earn 2000 euros', 'Left: 0.00 €, rent 700 €', '<input value="2000">', []],
  ['a timer for 25 minutes', 'Start at 9:00', 'left = 25 * 60', []],
  ['a countdown to 24 December', 'Days left until Christmas, 24 December', 'new Date(2026, 11, 24)', []],
  ['a page with our opening hours, 9:00 to 17:00', 'Mon–Fri 9 am – 5 pm, Sat closed', '', []],
  ['a tracker that reminds me at 8:00', 'Good morning! Next: 12:30', 'const at = "08:00"', []],
  ['a page on my soup', 'Cook for 20 minutes, serve at 12:00', '', []],
])('a page that was ordered as “%s”, and says “%s”', (own, page, code, others) => {
  // What was ordered counts as kept if it stands in the code: 2000 is in the field's value, so
  // nothing is missing and the rent of 700 € replaces nothing.
  expect(otherOnPage(own, page, `${page}\n${code}`, own).map(({ here }) => here)).toEqual(others)
})

test.each([
  ['12 Lake Road, Seeweg 9, calle Mayor 3', 3],
  ['Meerstraat 9, Sjögatan 9, Petőfi utca 9, Zorg Caddesi No: 9', 4],
  ['ul. Długa 9, str. Lungă nr. 9, Jl. Melati No. 9', 3],
  ['ул. Озёрная, д. 9, οδός Λίμνης 9, số 9 đường Lê Lợi, 호수로 9', 4],
  ['회사로 9시에 가요, 두 번째로 3개', 0],
  ['Partie 3, Garantie 2, sortie 5, Brigade 5, gate 9, decade 3, investigate 3 options', 0],
  ['Room 12, May 5, page 9, на странице 9, na stronie 9, trang 9', 0],
])('where somebody lives: “%s” has %i', (text, count) => {
  // The map is keyed by five letters of the name and the house, so four streets with house 9 still
  // count as four.
  expect([...homes(text).values()]).toHaveLength(count)
})
