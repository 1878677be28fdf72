/*
 * Runs `webAddress` over a table of typed texts with the address that each must give, then without
 * a search page.
 */
import { expect, test } from 'vitest'
import { webAddress } from './web-address'

/**
 * The words must come encoded as in a form, where a space is `+` and a plus sign is `%2B`.
 */
const found = (words: string) => `https://find.example/?q=${words}`

test.each([
  ['https://lakes.example', 'https://lakes.example/'],
  [' lakes.example/ice?deep=yes ', 'https://lakes.example/ice?deep=yes'],
  ['münchen.example', 'https://xn--mnchen-3ya.example/'],
  ['lakes.example:8443', 'https://lakes.example:8443/'],
  ['192.168.1.20', 'https://192.168.1.20/'],
  ['frozen lakes', found('frozen+lakes')],
  ['C++: how to begin', found('C%2B%2B%3A+how+to+begin')],
  ['3.14', found('3.14')],
  ['湖', found('%E6%B9%96')],
  ['what is lakes.example?', found('what+is+lakes.example%3F')],
  ['file:///etc/passwd', null],
  ['javascript:alert(1)', null],
  ['about:blank', null],
  ['https://', null],
  ['', null],
])('"%s" leads to %s', (typed, address) => {
  expect(webAddress(typed, 'https://find.example')).toBe(address)
})

test('without a search page words lead nowhere', () => {
  expect(webAddress('frozen lakes', 'off')).toBeNull()
  // A host is recognised before the search page matters, so "off" doesn't touch it.
  expect(webAddress('lakes.example', 'off')).toBe('https://lakes.example/')
})
