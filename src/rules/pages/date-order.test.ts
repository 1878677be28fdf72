/*
 * Feeds page texts to `dateOrderOn` and hands its answer, or a fixed order, to `withMonths`, which
 * adds the day in words where a numeric date could be misread. A date that comes back unchanged is
 * as much an expected result as one with words added.
 */
import { expect, test } from 'vitest'
import { dateOrderOn, withMonths } from '#rules/pages/date-order'

// In 05/18 the second number is above 12, so the month comes first and 05/04 is the 4th of May.
// The row with both 27/02 and MM/DD/YYYY yields “either”, hence two days.
test.each([
  ['05/04/2027 7:00 PM\n05/18/2027 7:00 PM', 'en', '05/04/2027 (4 May)'],
  ['Next tours: 05/04/2027 and 18/04/2027', 'en', '05/04/2027 (5 April)'],
  ['Book the tour on 05/04/2027', 'en', '05/04/2027 (4 May or 5 April)'],
  ['Book the tour on 05/04/2027', 'de', '05/04/2027 (4. Mai oder 5. April)'],
  ['Vous pouvez réserver la visite du 05/04/2027 sur cette page.', 'fr', '05/04/2027'],
  ['Vous pouvez réserver la visite du 05/04/2027 sur cette page.', 'en', '05/04/2027 (5 April)'],
  ['A que dia nasceu o aluno? Escreva aqui a data de nascimento, por favor.', 'pt', '05/04/2027'],
  ['Please tell us here on which day you were born.', 'en', '05/04/2027 (4 May or 5 April)'],
  ['Season: 27/02/2027 to 31/10/2027\nMM/DD/YYYY', 'en', '05/04/2027 (4 May or 5 April)'],
  ['Nos vemos pronto. Fecha (mm/dd/aaaa)', 'es', '05/04/2027 (4 de mayo)'],
  ['Open to men/girls/youth', 'en', '05/04/2027 (4 May or 5 April)'],
  ['გემი ნავსადგურიდან 05/04/2027 გადის.', 'en', '05/04/2027 (5 April)'],
])('“%s” tells who speaks %s: %s', (page, tongue, told) => {
  expect(withMonths('05/04/2027', dateOrderOn(page), tongue)).toBe(told)
})

test('what stands at a field says how its own date is meant', () => {
  expect(withMonths('Date (MM/DD/YYYY): 04/03/2027', 'day', 'en')).toBe('Date (MM/DD/YYYY): 04/03/2027 (3 April)')
  expect(withMonths('Date (JJ/MM/AAAA) : 04/03/2027', 'month', 'fr')).toBe('Date (JJ/MM/AAAA) : 04/03/2027')
  expect(withMonths('Tag: 04-03-2027', dateOrderOn('Saison bis 31.10.2027\nMM-DD-YYYY'), 'de')).toContain('3. April')
})

test('of a site that writes its dates in both ways, each page tells both days', () => {
  // “Thank you” tells nothing by itself: the “either” made of 31/10 and MM/DD/YYYY reaches it
  // through `known`.
  const known = dateOrderOn('Date: MM/DD/YYYY', dateOrderOn('Open until 31/10/2027'))
  expect(withMonths('04/03/2027', dateOrderOn('Thank you', known), 'en')).toBe('04/03/2027 (3 April or 4 March)')
})

// Two digits count as a year only after a slash, which spares 1.2.27. Equal numbers, or one above
// 12, leave no doubt to clear up.
test.each([
  'a.example/2027/05/04/2027',
  'Version 1.2.27',
  '10.1.12.5',
  'day=05/04/2027',
  '05/05/2027',
  '05/18/2027',
  '1/2/3/4',
  '3/4 cup',
  '24/7',
])('nothing is added to “%s”', (text) => expect(withMonths(text, undefined, 'en')).toBe(text))
