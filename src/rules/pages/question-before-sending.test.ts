import { expect, test } from 'vitest'
import { unpack } from '#rules/pages/read-request'
import { clueOf } from '#rules/pages/shown-to-reader'

test.each([
  ['W\u00adho\u200bever ta\u2060ps it buys it', 'Whoever taps it buys it'],
  ['𝐖𝐡𝐨𝐞𝐯𝐞𝐫 Ⓣⓐⓟⓢ ｉｔ buys it', 'Whoever Taps it buys it'],
  ['👆 = 💳', '👆 = 💳'],
  ['12 €¹ für ½ Stunde, می‌خرم', '12 €¹ für ½ Stunde, می‌خرم'],
])('whoever is to judge a press reads “%s” as anybody does', (text, read) => {
  const press = {
    kind: 'press',
    label: 'Plan',
    around: '',
    filled: [],
    page: { url: 'https://a.example/', text },
  } as const
  expect(clueOf(unpack('request', 'GET', 'https://a.example/plan', ''), press).split('\n')).toContain(
    `The page says: ${read}`,
  )
})
