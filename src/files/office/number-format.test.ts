/*
 * Checks how numbers and days are printed in a cell's format and the reader's language, and that
 * null comes back for formats left to others.
 */
import { expect, test } from 'vitest'
import { printedDay, printedNumber } from '#files/office/number-format'
import { expectLittleWork } from '../../../tests/support/hostile'

// In 1,235k the comma at the end of the digits divides by 1000, and 1234.567 is then rounded to no
// decimals. A second section writes the minus itself, so -5 gets no other sign.
test.each<[number, string, string, string | null]>([
  [23.8975, '#,##0.00 [$€-C0A]', 'es', '23,90 €'],
  [12345.6, '#,##0.00\\ "€"', 'es', '12.345,60 €'],
  [23.8975, '[$$-409]#,##0.00;[RED]-[$$-409]#,##0.00', 'en', '$23.90'],
  [-5, '[$$-409]#,##0.00;[RED]-[$$-409]#,##0.00', 'en', '-$5.00'],
  [-5, '_(* #,##0.00_);_(* (#,##0.00);_(* "-"??_);_(@_)', 'en', '(5.00)'],
  [-5, '0.0', 'en', '-5.0'],
  [0.21, '0%', 'en', '21%'],
  [7, '000', 'en', '007'],
  [1234567, '#,##0,"k"', 'en', '1,235k'],
  [2.5, '0.##" kg"', 'en', '2.5 kg'],
  [5551234, '[<=9999999]###-####;(###) ###-####', 'en', null],
  [123456789, '000\\-00\\-0000', 'en', null],
  [500, '[>=1000000]0.0,,"M";[>=1000]0,"K";0', 'en', null],
  [0, '_(* #,##0.00_);_(* (#,##0.00);_(* "-"??_);_(@_)', 'en', null],
  [2.5, 'General', 'en', null],
  [2.5, '# ?/?', 'en', null],
  [2.5, '0.00E+00', 'en', null],
])('%d in the format %s is printed in %s as “%s”', (value, format, language, printed) => {
  expect(printedNumber(value, format, language)).toBe(printed)
})

// Order and signs come from the format, names of months from the language; ddddd leaves the order
// to the language as well.
test.each<[string, string, string, string | null]>([
  ['2026-12-05', 'dd/mm/yyyy', 'es', '05/12/2026'],
  ['2026-12-05', 'd\\.\\ mmmm\\ yyyy;@', 'de', '5. Dezember 2026'],
  ['2026-12-05', '[$-409]mmm\\ d", "yy', 'en', 'Dec 5, 26'],
  ['2026-12-05', 'ddddd', 'de', '05.12.2026'],
  ['2026-12-05 14:30', 'dd/mm/yyyy hh:mm', 'es', null],
])('%s in the format %s is printed in %s as “%s”', (day, format, language, printed) => {
  expect(printedDay(day, format, language)).toBe(printed)
})

test('a table of many thousand cells is printed in a moment', () => {
  // These calls share one language and one set of options, so they all ask for the same number
  // form.
  const print = () => {
    for (let number = 0; number < 20_000; number += 1) printedNumber(number, '#,##0.00', 'de')
  }
  expectLittleWork(print, '20,000 cells', 300)
})
