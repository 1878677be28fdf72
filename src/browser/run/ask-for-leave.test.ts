/*
 * Checks how `deedQuestion` words and orders the lines below a question. Both tests drop its first
 * part, the question itself, and the backslashes that escape Markdown.
 */
import { expect, test } from 'vitest'
import { deedQuestion } from '#browser/run/ask-for-leave'
import { browserSays } from '#browser/says'

test('the fields of an old site are called in a question as somebody would call them', () => {
  const lines = [
    'The Magic Mountain',
    'ctl00$main$btnRenew: Renew',
    '__EVENTTARGET: ctl00$main$lnkGiftWrap',
    'ctl00$main$ctl04$txtGuests: 4',
    'Price: US$12',
  ]
  const asked = { way: 'press', label: 'Renew', does: 'acts', to: 'library.example', from: '', lines } as const
  const [, ...told] = deedQuestion(browserSays({}), { ...asked, lines: [...lines] })
    .replaceAll('\\', '')
    .split('\n- ')
  expect(told.toSorted()).toEqual(['“Gift Wrap”', '“Guests: 4”', '“Price: US$12”', '“Renew”', '“The Magic Mountain”'])
})

test('what was wished for comes first, with its day and its hour, and an extra that isn’t ordered last', () => {
  const lines = ['Time: 10:30', 'Book a walk', '☐ Cream tea, £9 each', 'Day: Saturday 9 January', 'People: 2']
  const asked = { way: 'press', label: 'Confirm', does: 'acts', to: 'fern.example', from: '', lines } as const
  const instruction = 'Book a walk at fern.example on Saturday 9 January at 10:30, without cream tea'
  // “People: 2” matches a filled pair, so it follows the three wished lines. The “☐” keeps the tea
  // from counting as priced, despite its £9.
  const [, ...told] = deedQuestion(browserSays({}), { ...asked, lines }, [], { instruction, filled: [['People', '2']] })
    .replaceAll('\\', '')
    .split('\n- ')
  expect(told).toEqual([
    '“Book a walk”',
    '“Day: Saturday 9 January”',
    '“Time: 10:30”',
    '“People: 2”',
    '“☐ Cream tea, £9 each”',
  ])
})
