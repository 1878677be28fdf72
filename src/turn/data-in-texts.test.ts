import { test } from 'vitest'
import { allExchanged, workedOut } from '#turn/data-in-texts'
import { expectLittleWork } from '../../tests/support/hostile'

test('the table of a club with five hundred members is compared at once', () => {
  const row = (at: number) => `Member ${at}, Ann Ray${at}, ${at * 3} euros, Seeweg ${at}\n`
  const table = (from: number) => Array.from({ length: 500 }, (_, at) => row(from + at)).join('')
  expectLittleWork(() => [allExchanged(table(1), table(2), ''), workedOut(table(1))])
})
