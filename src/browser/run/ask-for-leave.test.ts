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
