/*
 * Checks that names in formulas give way to plain cells, and that unknown ones, calls and quoted
 * texts stay.
 */
import { expect, test } from 'vitest'
import { type NamedAreas, withAreas } from '#files/office/named-areas'

const areas: NamedAreas = {
  names: new Map([['costs', "'My list'!$B$2:$B$9"]]),
  tables: [
    { name: 'Sales', sheet: 'Shop', first: 1, head: 3, total: 8, rows: [4, 7], columns: ['Item', 'Jan', 'Feb', 'All'] },
  ],
}

test.each([
  ['SUM(Costs)*VAT', "SUM('My list'!$B$2:$B$9)*VAT"],
  ['SUM(Sales[Jan])/Sales[[#Totals],[All]]', "SUM('Shop'!$C$4:$C$7)/'Shop'!$E$8"],
  ['SUM(Sales[[#This Row],[Jan]:[Feb]])', "SUM('Shop'!$C$5:$D$5)"],
  ['[[#This Row],[Jan]]*2', "'Shop'!$C$5*2"],
  ['Sales[Mar]+Other[Jan]+Costs!A1+COSTS(1)', 'Sales[Mar]+Other[Jan]+Costs!A1+COSTS(1)'],
  ['"Costs Sales[Jan]"&\'Costs\'!A1', '"Costs Sales[Jan]"&\'Costs\'!A1'],
])('%s reads %s', (formula, plain) => {
  // Row 5 lies between head 3 and total 8, so a nameless reference finds Sales; Jan is column 1 +
  // 1, hence C.
  expect(withAreas(formula, areas, 'Shop', 5)).toBe(plain)
})
