/*
 * Checks which messages are taken for a sum and how the answer is written: "=" before a result
 * that is complete, "≈" before one that had to be rounded. The first two tables leave the locale
 * at English, where a comma may still be a decimal one if the sum allows it; the third passes the
 * locale, as it changes what "1.250" means.
 */
import { expect, test } from 'vitest'
import { exactSum } from '#rules/answers/sums'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  ['12345 * 6789', '12345 × 6789 = **83810205**'],
  ['What is 12,345 times 6,789?', '12345 × 6789 = **83810205**'],
  ['What is 2 to the power of 50?', '2^50 = **1125899906842624**'],
  ['Was ist 98765 minus 123456?', '98765 − 123456 = **−24691**'],
  ['¿Cuánto es 1234 por 5678?', '1234 × 5678 = **7006652**'],
  ['计算 12345 乘以 6789', '12345 × 6789 = **83810205**'],
  ['calculate (1000 + 250) / 8', '(1000 + 250) ÷ 8 = **156.25**'],
  ['1000 / 7', '1000 ÷ 7 ≈ **142.8571428571**'],
  ['0.1 * 3', '0.1 × 3 = **0.3**'],
  ['What is 15% of 80?', '15% × 80 = **12**'],
  ['Quanto fa 17% di 84,50?', '17% × 84,50 = **14,365**'],
  ['Was ist 0,125 * 8?', '0,125 × 8 = **1**'],
  ['¿Cuánto es 3,5 por 2,25?', '3,5 × 2,25 = **7,875**'],
  ['whats 15% of 240', '15% × 240 = **36**'],
  ['240 / 7', '240 ÷ 7 ≈ **34.2857142857**'],
  ['sqrt(2)', '√(2) ≈ **1.4142135624**'],
  ['wurzel aus 144', '√144 = **12**'],
  ['12% of 80 plus 5', '12% × 80 + 5 = **14.6**'],
  ['cuanto es 7 por 8', '7 × 8 = **56**'],
  ['2+2', '2 + 2 = **4**'],
  ['was kosten 3 mal 17,50?', '3 × 17,50 = **52,5**'],
])('%s', (text, expected) => {
  expect(exactSum(text)).toBe(expected)
})

// Near misses, turned away for different reasons: a date or range without a question, a bare "%",
// a zero to divide by, a power too long to write. "12,5 * 1,125" mixes both uses of the comma in
// English, since 1,125 has the form of a thousand.
test.each([
  '1990 - 2000',
  '10/10',
  '3-4',
  '24/12/2026',
  '2026-12-24',
  '0664-1234567',
  '1990-2000',
  'What is 2024?',
  'How much is 1000 dollars in euros?',
  'What is 1234 * x?',
  'Explain 1234 * 5678',
  '1000 / 0',
  '9^9^9^9',
  'Call 1234',
  '1234 5678',
  'Room 1204 + breakfast',
  'What is 1%?',
  'What is 17 % 5?',
  'What is 100% - 20?',
  'Was ist 12,5 * 1,125?',
  'How much is 20% off 50?',
])('%s is no sum for us', (text) => {
  expect(exactSum(text)).toBeNull()
})

// The same "1.250" is 1250 in German but 1.25 in Mexican Spanish, which writes decimals with a
// point.
test.each([
  ['Wie viel ist 1.250 geteilt durch 5?', 'de', '1250 ÷ 5 = **250**'],
  ['Wie viel ist 1,250 mal 2?', 'de', '1,250 × 2 = **2,5**'],
  ['¿Cuánto es 1.250,50 más 300,25?', 'es', '1250,50 + 300,25 = **1550,75**'],
  ['Wie viel sind 18 Prozent von 245?', 'de', '18% × 245 = **44,1**'],
  ['Was ist 0.125 * 8.5?', 'de', '0,125 × 8,5 = **1,0625**'],
  ['¿Cuánto es 1.250 por 2?', 'es-MX', '1.250 × 2 = **2.5**'],
])('“%s” is read as it is written in %s', (text, locale, expected) => {
  expect(exactSum(text, false, locale)).toBe(expected)
})

test('what may answer a question is no sum', () => {
  expect([exactSum('2 + 1', true), exactSum('what is 2 + 1', true)]).toEqual([null, '2 + 1 = **3**'])
})

// Cut to 160 characters, because longer text is refused before the patterns get to work on it.
test('takes no long time for any text', () => {
  expectQuick((text) => exactSum(text.slice(0, 160)), ['9^', '(', '1234*', '-', 'was ist ', '1,000'])
})
