/*
 * Fixes which hosts count as private, how the parts of an address are read, and which code and
 * reason `checkUrl` gives for each refusal. Fixed lists cover the known ranges and odd notations,
 * and random addresses then check that the spelling makes no difference. The helpers for hosts are
 * tested by themselves as well as through whole addresses. The last test feeds all of it with
 * repeated fragments to watch the time it takes.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { checkUrl, decodeIPv4, isPrivateHost, rawHost } from '#rules/pages/addresses'
import { expectQuick } from '../../../tests/support/hostile'

const privateHosts = `
  localhost localhost. LOCALHOST app.localhost printer.local metadata.google metadata.google.internal.
  127.0.0.1 127.0.0.1. 127.1 0x7f.1 0x7F000001 2130706433 017700000001 0177.0.0.01 0 0x
  10.0.0.1 100.64.0.1 100.127.255.255 169.254.169.254 172.16.0.1 172.31.255.255 192.0.0.8 192.0.2.1 192.168.1.1
  198.18.0.1 198.19.0.1 198.51.100.7 203.0.113.7 224.0.0.1 255.255.255.255
  １２７.0.0.1 127。0。0。1 ①⓪.1 ⓛocalhost %6cocalhost 127.0.0.%31
  1.2.3.4.5 256.1.1.1 1..2 99999999999 0xabcdef0123
  :: ::1 0:0:0:0:0:0:0:1 0000:0000:0000:0000:0000:0000:0000:0001 [::1] [fe80::1%eth0] febf::1 fc00::1 fdff::1 ff02::1
  ::ffff:127.0.0.1 ::FFFF:7f00:1 0:0:0:0:0:ffff:7f00:1 ::ffff:0:10.0.0.1 ::ffff:127.1 ::ffff:zz
  ::10.0.0.1 ::a00:1 64:ff9b::10.0.0.1 64:ff9b::a00:1 fd00::8.8.8.8
  1::2::3 1:2:3 12345::1 :::`

const publicHosts = `
  example.com example.com. mylocalhost local.example.com localhost.example.com 5.6.7.8 0x5060708 08.8.8.8
  100.63.0.1 100.128.0.1 172.15.0.1 172.32.0.1 192.0.1.1 192.167.1.1 198.17.0.1 198.20.0.1 223.255.255.255
  2001:db8::1 [2606:4700::1111] 1:2:3:4:5:6:7:8 1:2:3:4:5:6:7:: ::ffff:5.6.7.8 ::ffff:506:708 64:ff9b::808:808 fec0::1
  0xabc.example 3com.example ５.6.7.8 пример.example`

test('private and special addresses are known in every spelling, public ones stay open', () => {
  expect(
    privateHosts
      .trim()
      .split(/\s+/)
      .filter((host) => !isPrivateHost(host)),
  ).toEqual([])
  expect(publicHosts.trim().split(/\s+/).filter(isPrivateHost)).toEqual([])
})

test('an IPv4 address is judged the same however it is written', () => {
  const spelled = fc.property(fc.ipV4(), (address) => {
    const bytes = address.split('.').map(Number)
    const value = bytes.reduce((sum, byte) => sum * 256 + byte, 0)
    const [a, b, c, d] = bytes
    const spellings = [
      `${value}`,
      `0x${value.toString(16)}`,
      `0${value.toString(8)}`,
      bytes.map((byte) => `0${byte.toString(8)}`).join('.'),
      `${a}.${value % 2 ** 24}`,
      `${a}.0x${b?.toString(16)}.${value % 2 ** 16}.`,
      `::ffff:${address}`,
      `[64:ff9b::${(a! * 256 + b!).toString(16)}:${(c! * 256 + d!).toString(16)}]`,
    ]
    // A set drops duplicates, so it equals the set of one only if all spellings agree with the
    // plain form.
    expect(new Set(spellings.map(isPrivateHost))).toEqual(new Set([isPrivateHost(address)]))
  })
  fc.assert(spelled, { numRuns: 1_000 })
})

test('no spelling opens an IPv6 address that is private in its usual form', () => {
  const spelled = fc.property(fc.ipV6(), (address) => {
    const usual = new URL(`http://[${address}]/`).hostname
    // This holds in one direction only: an unusual spelling may be judged more strictly than the
    // usual one, but must not pass where the usual one is private.
    return isPrivateHost(address) || !isPrivateHost(usual)
  })
  fc.assert(spelled, { numRuns: 5_000 })
})

test('no host is no private one', () => {
  expect(isPrivateHost(' ')).toBe(false)
})

// The last part fills all bytes left over, so 65535 in `1.65535` gives 0, 255, 255. Its limit
// shrinks with each part before it: 2^32, 2^24, 2^16 and 256 are the first values too large. A dot
// at the end gives null here, while `isPrivateHost` still knows `127.0.0.1.` as private.
test.each([
  ['0x7f.1', [127, 0, 0, 1]],
  ['1.65535', [1, 0, 255, 255]],
  ['1.2.65535', [1, 2, 255, 255]],
  ['255.255.255.255', [255, 255, 255, 255]],
  ['4294967295', [255, 255, 255, 255]],
  ['4294967296', null],
  ['1.16777216', null],
  ['1.2.65536', null],
  ['1.2.3.256', null],
  ['1.256.3', null],
  ['1.2.3.4.5', null],
  ['1.2.3.4.', null],
  ['0x', null],
  ['', null],
  ['-1', null],
])('%s as an IPv4 address', (host, address) => {
  expect(decodeIPv4(host)).toEqual(address)
})

// The host comes back as written, with its capitals and brackets. An `@` after the first slash
// belongs to the path and must not move where the host begins.
test.each([
  ['https://user:pw@Example.com:8080/a@b?c#d', 'Example.com'],
  ['http://[::1]:80/', '[::1]'],
  ['[::1', '[::1'],
  ['example.com?x=/a', 'example.com'],
  ['example.com#a:b', 'example.com'],
  ['', ''],
])('the host written in %s is "%s"', (address, host) => {
  expect(rawHost(address)).toBe(host)
})

// A missing scheme is allowed, but `localhost:3000` reads as the scheme `localhost`. The doubled
// backslash is a single one in the address, which URL parsers treat as a slash under http: the
// host ends there, and `example.com` is only path.
test.each([
  ['https://example.com/a', 'ok', ''],
  [' example.com/a%20b?x=[1%]:2 ', 'ok', ''],
  ['http://5.6.7.8/', 'ok', ''],
  ['https://[2606:4700::1111]/', 'ok', ''],
  ['http://0x7f000001/', 'private', "'0x7f000001' points at a local or private network address"],
  ['http://[::1]:8080/', 'private', "'::1' points at a local or private network address"],
  ['http://[fe80::1%25eth0]/', 'private', "'fe80::1' points at a local or private network address"],
  ['https://[fd00::1]/', 'private', "'fd00::1' points at a local or private network address"],
  ['http://localhost./', 'private', "'localhost' is not a public address"],
  ['http://metadata.google.internal./', 'private', "'metadata.google.internal' is not a public address"],
  ['http:127.0.0.1', 'private', "'127.0.0.1' points at a local or private network address"],
  ['http://１２７.0.0.1/', 'private', "'127.0.0.1' points at a local or private network address"],
  ['http://127.0.0.1\\@example.com/', 'private', "'127.0.0.1' points at a local or private network address"],
  ['https://0xabc.example/', 'encoded-ip', 'hostname looks like an encoded IP address'],
  ['https://user:pw@example.com/', 'userinfo', 'urls with userinfo are not allowed'],
  ['user@example.com', 'userinfo', 'urls with userinfo are not allowed'],
  ['ftp://example.com/', 'bad-scheme', 'only http and https addresses are allowed'],
  ['localhost:3000', 'bad-scheme', 'only http and https addresses are allowed'],
  ['javascript:alert(1)', 'bad-scheme', 'only http and https addresses are allowed'],
  ['', 'bad-url', 'bad url'],
  ['example', 'bad-url', 'bad url'],
  ['.com', 'bad-url', 'bad url'],
  ['1.2.3.4.5', 'bad-url', 'bad url'],
  ['two words.com', 'bad-url', 'bad url'],
])('the address "%s" is %s', (address, code, reason) => {
  expect(checkUrl(address)).toMatchObject({ ok: code === 'ok', code, reason })
})

test('addresses without a name are marked', () => {
  const marks = ['http://5.6.7.8/', 'http://0x5.6.7.8/', 'https://[2606:4700::1111]/', 'https://example.com/']
  // `ipLiteral` is read only after `ok`, so a refused address would show up as false and fail the
  // first three rows.
  expect(marks.map((address) => checkUrl(address)).map((check) => check.ok && check.ipLiteral)).toEqual([
    true,
    true,
    true,
    false,
  ])
})

test('hostile text takes no time', () => {
  expectQuick(
    (text) => [isPrivateHost(text), rawHost(text), checkUrl(text), checkUrl(`http://${text}`)],
    ['[%', '1.', '0x', 'http://', '::'],
  )
})
