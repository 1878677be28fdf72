/*
 * Checks how addresses are cut out of running text and completed. Tables pin single cases of
 * normalizeUrl and extractUrls, a property test feeds generated addresses through extractUrls, and
 * the last test runs both in a row on hostile text. Where an address ends is the question in most
 * of them.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { extractUrls, normalizeUrl } from '#rules/pages/urls'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  ['youtube', 'https://youtube.com'],
  ['example.org).', 'https://example.org'],
  ['  ', 'about:blank'],
  ['?!', 'about:blank'],
  ['ftp://files.example.org/a,', 'ftp://files.example.org/a'],
  ['HTTPS://Example.org', 'HTTPS://Example.org'],
  ['en.wikipedia.org/wiki/Mercury_(planet)', 'https://en.wikipedia.org/wiki/Mercury_(planet)'],
  ['https://a.org/x_(y)).', 'https://a.org/x_(y)'],
  ['https://a.org/list[0]', 'https://a.org/list[0]'],
])('"%s" means %s', (raw, url) => {
  expect(normalizeUrl(raw)).toBe(url)
})

test.each([
  ['See (https://a.org/x), then HTTP://b.org!', ['https://a.org/x', 'HTTP://b.org']],
  ['https://a.org/Mercury_(planet). And https://a.org/Mercury_(planet)', ['https://a.org/Mercury_(planet)']],
  ["https://a.org/Gilligan's_Island", ["https://a.org/Gilligan's_Island"]],
  ['[one](https://a.org/1),[two](https://a.org/2)', ['https://a.org/1', 'https://a.org/2']],
  ['http://[::1]:3000/x', ['http://[::1]:3000/x']],
  ['打开https://a.org/日本。谢谢', ['https://a.org/日本']],
  ['<a href="https://a.org">', ['https://a.org']],
  ['https://a.org/x,https://b.org;HTTPS://c.org', ['https://a.org/x', 'https://b.org', 'HTTPS://c.org']],
  ['**https://a.org/x**, *https://a.org/a*b*', ['https://a.org/x', 'https://a.org/a*b']],
  ['\u2068https://a.org/x\u2069 https://b.org\u200B', ['https://a.org/x', 'https://b.org']],
  ['asp.net, example.org and https:// alone', []],
])('addresses in "%s"', (text, urls) => {
  expect(extractUrls(text)).toEqual(urls)
})

test('every written address is found as it was written', () => {
  // An address that ended in punctuation would rightly lose it, and then differ from what was
  // written.
  const address = fc.webUrl({ withQueryParameters: true, withFragments: true }).filter((url) => /[\w/]$/.test(url))
  // Brackets are left out because one without its partner ends an address. The addresses are
  // unique since extractUrls drops repeats.
  fc.assert(
    fc.property(
      fc.uniqueArray(
        address.filter((url) => !/[()[\]]/.test(url)),
        { maxLength: 4 },
      ),
      (urls) => {
        expect(extractUrls(urls.map((url) => `see ${url}, `).join(''))).toEqual(urls)
      },
    ),
  )
})

test('hostile text takes no time', () => {
  // Where no address is found, the whole text goes to normalizeUrl, so that one is tried on long
  // input too.
  expectQuick((text) => normalizeUrl(extractUrls(text)[0] ?? text), ['http://a', 'https://a.org/('])
})
