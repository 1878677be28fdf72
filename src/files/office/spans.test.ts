/*
 * Checks that a reference across several sheets becomes one reference for each sheet, and that
 * text in quotes, unknown sheets and spans that needn't be parted stay as they are.
 */
import { expect, test } from 'vitest'
import { moved } from '#files/office/cells'
import { Lost, Shift, shiftedFormula } from '#files/office/shift'
import { withSheetsApart } from '#files/office/spans'
import { expectQuick } from '../../../tests/support/hostile'

const sheets = ['Jan', 'Feb 1', 'Mar', 'All']
/**
 * Jan:Mar covers places 0 to 2 and so "Feb 1"; Mar:All covers 2 and 3 and stays whole.
 */
const apart = (formula: string) => withSheetsApart(formula, sheets, (among) => among.includes('Feb 1'))

test.each([
  ['SUM(Jan:Mar!D5,1)', "SUM('Jan'!D5,'Feb 1'!D5,'Mar'!D5,1)"],
  ["MAX('Feb 1:Mar'!$A$1:B2)", "MAX('Feb 1'!$A$1:B2,'Mar'!$A$1:B2)"],
  ['SUM(Mar:All!D5)+Jan!D5&"Jan:Mar!D5"', 'SUM(Mar:All!D5)+Jan!D5&"Jan:Mar!D5"'],
  ['SUM(Jan:Other!D5)', 'SUM(Jan:Other!D5)'],
])('%s reads %s', (formula, own) => expect(apart(formula)).toBe(own))

// RANK takes its cells as one argument, so commas between sheets would change its meaning.
test('what takes one area alone can’t read several', () => {
  expect(() => apart('RANK(1,Jan:Mar!D5)')).toThrow(Lost)
})

test('no formula takes long', () => {
  const shift = new Shift([{ place: 3, kind: 'add' }])
  expectQuick(apart, ["'", "'a", 'a:', 'Jan:Mar', 'SUM('])
  expectQuick((formula) => shiftedFormula(formula, shift, { name: 'Jan', row: 1 }), ["'", 'a:', 'A1:', '1:'])
  expectQuick((formula) => moved(formula, 1, 1), ["'", 'a:', 'A1:', '1:'])
})
