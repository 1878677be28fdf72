import { safely, textOf } from '#rules/text'

/** Most significant byte first. */
export type IPv4 = [number, number, number, number]

export type UrlCheck =
  | { ok: true; reason: ''; code: 'ok' /** The host is a public address and no name. */; ipLiteral: boolean }
  | { ok: false; reason: string; code: 'bad-url' | 'bad-scheme' | 'userinfo' | 'private' | 'encoded-ip' }

/** They hand out the keys of the machine they are asked from. */
const metadataHosts = ['metadata.google.internal', 'metadata.google']

const localNames = /(?:^|\.)localhost$|\.local$/

/** Private, special and multicast networks: nothing on the public web answers there. */
const closedNetworks = [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.0.0.0/24',
  '192.0.2.0/24',
  '192.168.0.0/16',
  '198.18.0.0/15',
  '198.51.100.0/24',
  '203.0.113.0/24',
  '224.0.0.0/3',
].map((network) => {
  const [start, bits] = network.split('/')
  const size = 2 ** (32 - Number(bits))
  return { size, block: asNumber(decodeIPv4(start!)!) / size }
})

/** IPv6 addresses that begin like this lead to the IPv4 address in their last two groups. */
const carriersOfIPv4 = ['0,0,0,0,0,0', '0,0,0,0,0,ffff', '0,0,0,0,ffff,0', '64,ff9b,0,0,0,0']

/**
 * Whether a host is this machine, a neighbour of it, or an address that cannot be read for certain. Takes names and
 * addresses in every spelling that some program still understands. It looks at the text alone: whoever connects to a
 * name also asks for each address that the name leads to.
 */
export function isPrivateHost(host: string): boolean {
  const written = textOf(host)
  // Parsers also take digits and full stops of other scripts, and "%6c" for a letter.
  const parsed = /[^ -~]|%/.test(written) ? safely(() => new URL(`http://${written}`).hostname, '') : ''
  return [written, parsed].map(bareHost).some(isPrivateName)
}

function isPrivateName(name: string): boolean {
  if (localNames.test(name) || metadataHosts.includes(name)) return true
  if (name.includes(':')) return isPrivateIPv6(name)
  const address = decodeIPv4(name)
  return address ? isPrivateIPv4(address) : /^(?:[\d.]+|0x[\da-f.]*)$/.test(name)
}

/** Lower case, without the brackets and the zone of IPv6 and the full stop that may end any name. */
function bareHost(host: string): string {
  const [name = ''] = textOf(host).trim().toLowerCase().split('%', 1)
  return name.replace(/^\[/, '').replace(/\]$/, '').replace(/\.$/, '')
}

/** The address behind "127.0.0.1", "127.1", "2130706433", "0x7f.1" and "017700000001"; null for anything else. */
export function decodeIPv4(host: string): IPv4 | null {
  const parts = textOf(host).trim().split('.').map(numberIn)
  const last = parts.pop()!
  // The last number fills all the bytes that are left.
  if (parts.length > 3 || !parts.every((part) => part < 256) || !(last < 256 ** (4 - parts.length))) return null
  const value = parts.reduce((sum, part, index) => sum + part * 256 ** (3 - index), last)
  return [value >>> 24, (value >>> 16) & 255, (value >>> 8) & 255, value & 255]
}

function numberIn(part: string): number {
  if (/^0x[\da-f]+$/i.test(part)) return Number.parseInt(part, 16)
  if (/^0[0-7]+$/.test(part)) return Number.parseInt(part, 8)
  return /^\d+$/.test(part) ? Number(part) : Number.NaN
}

function asNumber([a, b, c, d]: IPv4): number {
  return ((a * 256 + b) * 256 + c) * 256 + d
}

function isPrivateIPv4(address: IPv4): boolean {
  const value = asNumber(address)
  return closedNetworks.some(({ size, block }) => Math.floor(value / size) === block)
}

function isPrivateIPv6(address: string): boolean {
  const ending = address.slice(address.lastIndexOf(':') + 1)
  const dotted = ending.includes('.') ? decodeIPv4(ending) : null
  if (dotted && isPrivateIPv4(dotted)) return true
  const groups = groupsIn(dotted ? `${address.slice(0, -ending.length)}${asGroups(dotted)}` : address)
  if (!groups) return true
  const first = groups[0]!
  if ((first & 0xffc0) === 0xfe80 || (first & 0xfe00) === 0xfc00 || (first & 0xff00) === 0xff00) return true
  const [high, low] = groups.slice(6)
  const start = groups.slice(0, 6).map((group) => group.toString(16))
  return carriersOfIPv4.includes(start.join()) && isPrivateIPv4([high! >> 8, high! & 255, low! >> 8, low! & 255])
}

function asGroups([a, b, c, d]: IPv4): string {
  return `${(a * 256 + b).toString(16)}:${(c * 256 + d).toString(16)}`
}

/** The eight groups of an IPv6 address; null when it is none. */
function groupsIn(address: string): number[] | null {
  const [start, end, ...more] = address.split('::').map((half) => (half ? half.split(':') : []))
  const left = 8 - start!.length - (end?.length ?? 0)
  if (more.length || (end ? left < 1 : left !== 0)) return null
  const groups = [...start!, ...Array<string>(left).fill('0'), ...(end ?? [])]
  return groups.every((group) => /^[\da-f]{1,4}$/.test(group))
    ? groups.map((group) => Number.parseInt(group, 16))
    : null
}

/** The host as it was written, before a parser puts it into its usual form. */
export function rawHost(address: string): string {
  const [host = ''] = textOf(address)
    .replace(/^[a-z][a-z\d+.-]*:\/\//i, '')
    .split(/[/?#]/, 1)
  if (host.startsWith('[')) return host.slice(0, host.indexOf(']') + 1 || undefined)
  return host.slice(host.lastIndexOf('@') + 1).split(':', 1)[0]!
}

/** Whether an address leads to the public web. Says why not in a few words that users may read. */
export function checkUrl(address: string): UrlCheck {
  // Parsers refuse zones, and "[fe80::1%eth0]" should be told what it is.
  const text = textOf(address)
    .trim()
    .replace(/\[([^[\]%]*)%[^[\]]*\]/g, '[$1]')
  const written = URL.canParse(text) || !isBareDomain(text) ? text : `https://${text}`
  const url = safely(() => new URL(written), null)
  if (!url) return { ok: false, reason: 'bad url', code: 'bad-url' }
  if (!/^https?:$/.test(url.protocol))
    return { ok: false, reason: 'only http and https addresses are allowed', code: 'bad-scheme' }
  if (url.username || url.password) return { ok: false, reason: 'urls with userinfo are not allowed', code: 'userinfo' }
  // Both spellings, since the next program may read the host in another way than our parser.
  const hosts = [rawHost(written), url.hostname].map(bareHost).filter(Boolean)
  return hosts.map(hostTrouble).find(Boolean) ?? { ok: true, reason: '', code: 'ok', ipLiteral: hosts.some(isLiteral) }
}

function hostTrouble(host: string): UrlCheck | null {
  if (/(?:^|\.)localhost$/.test(host) || metadataHosts.includes(host))
    return { ok: false, reason: `'${host}' is not a public address`, code: 'private' }
  if (isPrivateName(host))
    return { ok: false, reason: `'${host}' points at a local or private network address`, code: 'private' }
  if (host.startsWith('0x') && !isLiteral(host))
    return { ok: false, reason: 'hostname looks like an encoded IP address', code: 'encoded-ip' }
  return null
}

function isLiteral(host: string): boolean {
  return host.includes(':') || decodeIPv4(host) !== null
}

function isBareDomain(text: string): boolean {
  const [host = ''] = text.split('/', 1)
  return !/\s/.test(text) && !host.includes(':') && host.slice(1, -1).includes('.')
}
