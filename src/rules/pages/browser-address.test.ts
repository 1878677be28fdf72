/*
 * What somebody types or a page reports is checked here: whether it may be opened, whether it
 * looks like an address at all, and whether two addresses are the same page. Opening is the strict
 * question and refuses private hosts, while looking like an address also holds for those.
 */
import { expect, test } from 'vitest'
import {
  isAddressLike,
  lvBankHost13,
  lvCommaDomain143,
  lvHostShaped143,
  lvNormUrl102,
  normalizeBrowserUrl20,
} from '#rules/pages/browser-address'

test.each([
  ['example.com', 'https://example.com/'],
  [' Example.com/A ', 'https://example.com/A'],
  ['http://example.com:8080', 'http://example.com:8080/'],
  ['müller.de', 'https://xn--mller-kva.de/'],
  ['8.8.8.8', 'https://8.8.8.8/'],
  ['example.com:8080', ''],
  ['cheap flights', ''],
  ['3.14', ''],
  ['我想看example.com的新闻', ''],
  ['ftp://example.com', ''],
  ['localhost', ''],
  ['http://localhost.:80/', ''],
  ['printer.local', ''],
  ['192.168.1.1', ''],
  ['http://169.254.169.254/latest', ''],
  ['http://100.64.0.1/', ''],
  ['http://[::ffff:c0a8:1]/', ''],
  ['', ''],
])('"%s" opens "%s"', (typed, address) => {
  expect(lvNormUrl102(typed)).toBe(address)
})

// "10.30" and "3.5" have the form of a number, and "Wait...what" has empty names between its dots.
test.each([
  ['open localhost:3000 please', true],
  ['is (10.0.0.5) up?', true],
  ['Show me "example.com".', true],
  ['Tell me the news', false],
  ['What is 3.5 percent of 80?', false],
  ['See you at 10.30, then.', false],
  ['Wait...what', false],
])('whether "%s" names an address: %s', (text, named) => {
  expect(lvHostShaped143(text)).toBe(named)
})

test.each([
  ['localhost:3000', true],
  ['https://10.0.0.1/admin', true],
  ['example.com', true],
  ['example.com reviews', false],
  ['10.5 miles in km', false],
  ['weather', false],
])('whether "%s" is an address and no search: %s', (text, is) => {
  expect(isAddressLike(text)).toBe(is)
})

// A letter must follow the comma directly, which rules out "1,5" and "Yes, please";
// "printer.local" is mended but dropped as private.
test.each([
  ['example,com', 'example.com'],
  ['open "shop,example.co.uk"!', 'shop.example.co.uk'],
  ['printer,local', ''],
  ['1,5 litres', ''],
  ['Yes, please', ''],
])('the slip in "%s" is mended to "%s"', (text, domain) => {
  expect(lvCommaDomain143(text)).toBe(domain)
})

// The last name of the host is cut off before the search, so "first.bank" leaves just "first".
test.each([
  ['https://www.mybank.example/login', true],
  ['securities.example.com', true],
  ['first.bank', false],
  ['example.com', false],
])('whether "%s" is a bank: %s', (host, is) => {
  expect(lvBankHost13(host)).toBe(is)
})

// The last row can't be parsed: "#x" is cut first, since the slashes stand at the end only after
// that.
test.each([
  ['HTTPS://Example.COM:443/a/b/#top', 'https://example.com/a/b'],
  ['http://example.com:8080/', 'http://example.com:8080/'],
  ['https://example.com/?q=1#x', 'https://example.com/?q=1'],
  ['no address//#x', 'no address'],
])('%s is compared as %s', (address, same) => {
  expect(normalizeBrowserUrl20(address)).toBe(same)
})
