import { expect, test } from 'vitest'
import { isKnownWith, isReadWith, siteOf } from '#rules/pages/site-of'

test.each([
  ['https://www.lamps.co.uk/a', 'https://api.lamps.co.uk', true],
  ['https://lamps.co.uk', 'https://tea.co.uk', false],
  ['https://ann.github.io', 'https://ben.github.io', false],
  ['https://ann.blogspot.com', 'https://ben.blogspot.com', false],
  ['https://lamps.jouwweb.site', 'https://kites.jouwweb.site', false],
  ['https://www.lamps.example', 'https://pay.lamps.example', true],
  ['https://github.com', 'https://api.github.com', true],
  ['https://web.de', 'https://login.web.de', true],
  ['http://93.184.215.14', 'http://10.7.215.14', false],
])('%s and %s are one site: %s', (one, other, isSame) => {
  expect(siteOf(one) === siteOf(other)).toBe(isSame)
})

test.each([
  ['shop.example', 'https://www.shop.example/', true],
  ['www.shop.example', 'https://account.shop.example/sign-in', true],
  ['account.shop.example', 'https://shop.example/', true],
  ['lamps.co.uk', 'https://login.lamps.co.uk/', true],
  ['gov.uk', 'https://www.gov.uk/sign-in', true],
  ['gov.uk', 'https://lamps.gov.uk/', false],
  ['lamps.maker.example', 'https://kites.maker.example/', false],
  ['github.io', 'https://ann.github.io/', false],
  ['ann.github.io', 'https://github.io/', false],
  ['shop.example', 'https://shop.example.thief.example/', false],
  ['', 'https://shop.example/', false],
  ['card.example/sign-in', 'https://card.example/oauth/authorize?for=quiz', true],
  ['card.example/sign-in', 'https://card.example/join/7Q?by=sign-in', false],
  ['card.example/sign-in', 'https://card.example/account/join', false],
  ['card.example/sign-in', 'https://accounts.card.example/choose', true],
])('who may be known at %s may be so at %s: %s', (host, address, may) => {
  expect(isKnownWith(host, address)).toBe(may)
})

test.each([
  ['market.example', 'https://www.market.example/points', true],
  ['my.market.example', 'https://market.example/', true],
  ['market.example', 'https://login.market.example/?back=7', true],
  ['market.example', 'https://joe.market.example/', false],
  ['market.example', 'https://joe.market.example/sign-in', false],
  ['sso.example', 'https://joe.sso.example/', false],
  ['market.example', 'https://other.example/', false],
])('where a task only reads at %s, it is known at %s: %s', (host, address, is) => {
  expect(isReadWith(host, address)).toBe(is)
})
