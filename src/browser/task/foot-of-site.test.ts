/*
 * Checks which prices beside an order belong to the part that the pages of a site end with, and
 * that a question loses them only while another price remains. The current page is compared from
 * its last line upwards with the pages pressed on before.
 */
import { expect, test } from 'vitest'
import { pricesInFoot, withoutFoot } from '#browser/task/foot-of-site'
import { pageOf } from '#browser/task/judging.fixture'

const foot = 'Open on Tuesday\nFree drinks from 25 €\nMill Lane 5'
const at = (path: string, text: string) => pageOf(text, { url: `https://cabins.example/${path}` })
const steps = [at('', `Welcome\n${foot}`), at('cabin', `Birch cabin\n160 €\n${foot}`)]

// In the last row the order steps share four closing lines, but the welcome page shares only
// three. The shortest match counts, so the cabin's price stays out of the foot.
test.each([
  ['what stands at the end of each page', steps, `Your stay\n160 €\nBook\n${foot}`, ['Free drinks from 25 €']],
  ['nothing where only one page was seen', [], `Your stay\n160 €\nBook\n${foot}`, []],
  [
    'nothing that only the steps of the order end with',
    [steps[0]!, at('name', `Name\nNext\nBirch cabin 160 €\n${foot}`)],
    `Pay\nBook\nBirch cabin 160 €\n${foot}`,
    ['Free drinks from 25 €'],
  ],
])('of the prices beside an order %s belongs to the foot of the site', (_, before, text, prices) => {
  const seen = { page: at('book', text), deeds: 2, steps: 2 }
  expect(pricesInFoot({ seen, pressedOn: new Map(before.entries()) }, 'Book')).toEqual(prices)
})

// Without the cabin line "Ann Lee" would stand there with no price at all, so the second question
// keeps both lines.
test.each([
  [['Your stay 160 €', 'Birch cabin 90 €'], ['Your stay 160 €']],
  // Each step ends with what is ordered.
  [
    ['Ann Lee', 'Birch cabin 90 €'],
    ['Ann Lee', 'Birch cabin 90 €'],
  ],
])('of %j a question tells %j where each page ends with what a cabin costs', (lines, told) => {
  const ends = 'Next\nBirch cabin 90 €'
  const run = { seen: { page: at('book', ends), deeds: 1, steps: 1 }, pressedOn: new Map([[0, at('', ends)]]) }
  expect(withoutFoot({ lines, label: 'Book' }, run)).toEqual(told)
})
