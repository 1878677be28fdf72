import { expect, test } from 'vitest'
import { allExchanged, countsExchanged, namesExchanged, timesExchanged, workedOut } from '#turn/data-in-texts'
import { expectLittleWork } from '../../tests/support/hostile'

const row = (at: number) =>
  `Member ${at}, Ann Ray${at}, ${at * 3} euros, Seeweg ${at}, ${(at % 28) + 1} May at 9:${(at % 50) + 10}\n`
const table = (from: number, count = 500) => Array.from({ length: count }, (_, at) => row(from + at)).join('')

test('the table of a club with five hundred members is compared at once', () => {
  expectLittleWork(() => [allExchanged(table(1), table(2), ''), workedOut(table(1))])
})

test('beside a short text, all that somebody has ever said is read no more often than it has to be', () => {
  const [own, known] = ['Ann Lee 40 euros, Ben Ray 20 euros, on Friday at 9:05 and on Monday at 8:05', table(1, 5000)]
  const said = (text: string) => [
    ...timesExchanged(own, text, known),
    countsExchanged(own, text, known),
    namesExchanged(own, text, known, known),
  ]
  expectLittleWork(() => said(own), 'the same again', 100)
  expectLittleWork(() => said(own.replace('20', '21.5').replace('9:05', '7:03')), 'another sum and hour')
  expect(said(own.replace('20', '21.5')).filter(Boolean)).toHaveLength(1)
})

test.each([
  ['names', (text: string) => namesExchanged('My sister Eve Zorg', text, '', text)],
  ['numbers', (text: string) => countsExchanged(text, text, text)],
])('%s of a long text', (_, compare) => {
  expectLittleWork(() => compare('Ann Ray pays two euros and Ben has 3. '.repeat(2000)))
})

test('an order is held against several answers of a long chat', () => {
  const known = table(1, 5000)
  const answers = Array.from({ length: 12 }, (_, at) => table(at * 50, 20))
  const order = 'Ann Zorg pays 41.5 euros at Seeweg 999 on 30 June at 7:03'
  expectLittleWork(() => answers.map((answer) => allExchanged(answer, order, known)), 'twelve answers')
})
