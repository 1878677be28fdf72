/*
 * Checks that a password handed to `openUnsaid` is struck out in each written form tried here,
 * while text that only resembles a weak one stays. Each test opens instances of its own, gives
 * them secrets through `add` or `follow`, and looks at what `strike` leaves.
 */
import { expect, test } from 'vitest'
import { openUnsaid, struck } from './unsaid'

const strong = 'Grün & "rot" 4+2%'

test.each([
  ['the page', `Your password ${strong} is wrong`],
  ['an address', `https://a.example/?word=${encodeURIComponent(strong)}&b=1`],
  ['a form', `name=ann&${new URLSearchParams({ word: strong })}`],
  ['JSON', JSON.stringify({ word: strong })],
  ['markup', '<input value="Grün &amp; &quot;rot&quot; 4+2%">'],
  ['a header', `Basic ${Buffer.from(strong).toString('base64')}`],
])('a password is struck out of %s', (_, text) => {
  const unsaid = openUnsaid()
  unsaid.add(strong)
  const left = unsaid.strike({ list: [{ text }] }).list[0]!.text
  expect(left).toContain(struck)
  expect(left).not.toMatch(/rot/)
  expect([unsaid.isIn(text), unsaid.isIn('Green and red')]).toEqual([true, false])
})

test('what merely holds the letters of a weak one stays', () => {
  const unsaid = openUnsaid()
  // Both are weak: `sun` has nothing but letters and `1234` nothing but digits. So they are struck
  // out only where no letter or digit touches them.
  for (const weak of ['sun', '1234']) unsaid.add(weak)
  const page = { text: 'Sunday sunny 12345 units, 1 of 2', count: 1234, ok: true, none: null }
  expect(unsaid.strike(page)).toEqual(page)
  expect(unsaid.strike('sun, 1234!')).toBe(`${struck}, ${struck}!`)
})

test('a password that is typed letter by letter is one, and each that may have been sent stays secret', () => {
  const unsaid = openUnsaid()
  const type = (text: string, from = 0) => {
    for (let length = from; length <= text.length; length += 1) unsaid.follow('f', text.slice(0, length))
  }
  type('Lark7ferries')
  // The field is emptied first, and an empty text does not begin with `Lark7ferries`, so that one
  // stays known beside the new one.
  type('Owl and 8 mice')
  expect(unsaid.strike('Lark7ferries, Lark7, Owl and 8 mice, owl and lark')).toBe(
    `${struck}, Lark7, ${struck}, owl and lark`,
  )
})

test('any sign may stand in a password', () => {
  for (const sign of '!"#$%&\'()*+,-./:;<=>?@[\\]^_`{|}~§€') {
    for (const secret of [`Lark${sign}7${sign}ferries`, `${sign}a`]) {
      const unsaid = openUnsaid()
      unsaid.add(secret)
      expect(unsaid.strike(`It is ${secret} now`)).toBe(`It is ${struck} now`)
    }
  }
})
