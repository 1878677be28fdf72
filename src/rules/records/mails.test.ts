/*
 * Checks when two addresses at one host count as one owner, and how that decides whether a shared
 * name is shown with its address.
 */
import { expect, test } from 'vitest'
import { isOfOneOwner, writersAmong } from '#rules/records/mails'

test.each([
  ['gmx.at', false],
  ['otenet.gr', false],
  ['interia.pl', false],
  ['hanmail.net', false],
  ['bk.ru', false],
  ['lake.example', true],
  ['post.at', true],
])('at %s all write for one firm: %s', (host, isFirm) => {
  const [anna, other] = ['anna', 'anna9'].map((name) => ({ name: 'Anna', address: `${name}@${host}` }))
  expect(isOfOneOwner(anna!, other!)).toBe(isFirm)
  const all = [anna!, other!].map(({ name, address }) => `${name} <${address}>`)
  // At a firm the host is the owner, so both Annas count as one.
  expect(writersAmong(all)(all[1]!)).toBe(isFirm ? 'Anna' : `Anna (anna9@${host})`)
})
