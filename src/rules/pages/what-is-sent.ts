import { hostInLetters } from '#rules/pages/host-in-letters'
import type { Press } from '#rules/pages/needs-yes'
import { notIn } from '#rules/pages/question-before-sending'
import { isMoment, type Sending, textPacked, unpack, type Value } from '#rules/pages/read-request'
import { inOwnLetters, isKey, named, plain, readsAsWords, wordsIn } from '#rules/pages/site-words'
import { unreadLine } from '#rules/pages/what-changed'
import { inPieces, safely } from '#rules/text'

/**
 * What goes out, as a model is told it. All of it is told: whatever an address, a field or a header is called, and wherever it stands there, nothing is left
 * out but what no one could read, such as a key.
 */

/** What stands in the page that sends it. Only one with a field for passwords may send one. */
export type There = Pick<Press['page'], 'text' | 'elements'>

/** In letters. */
const most = { one: 6000, together: 15_000, piece: 1200, short: 40, values: 3000, alike: 5 }

/** All that leaves together. Of a hundred pictures that are called alike one tells as much as all. */
export function sentTogether(all: readonly Sending[], there: There): string[] {
  const told = new Map<string, Map<string, string[]>>()
  for (const one of all) {
    const lines = whatIsSent(one, there)
    const isMere = one.method === 'GET' && isMereAddress(lines)
    const form = isMere ? [withoutNumbers(lines[0]!), ...lines.slice(1)].join('\n') : lines.join('\n')
    told.set(form, (told.get(form) ?? new Map()).set(lines.join('\n'), lines))
  }
  // Behind “/give/0” may stand “/give/25”.
  const lines = [...told.values()].flatMap((alike) => {
    const all = [...alike.values()]
    return (all.length > most.alike ? oneForEachNumber(all) : all).flat()
  })
  const always = [...new Set(all.flatMap(goesAlong))].filter((line) => !lines.includes(line))
  return within(most.together, [...lines, ...always])
}
/** A number that is another one in most of them only counts them. Of “/seats/0/7.png” and “/seats/3/8.png” one may take three. */
function oneForEachNumber(all: readonly string[][]): string[][] {
  const parts = all.map(([address = '']) => address.split('/'))
  const places = (parts[0] ?? []).flatMap((_, place) => {
    const different = new Set(parts.map((one) => one[place]))
    return different.size * 2 > all.length ? [] : place
  })
  const known = new Set<string>()
  return all.filter((_, at) => {
    const news = places.map((place) => `${place} ${parts[at]![place]}`).filter((one) => !known.has(one))
    for (const one of news) known.add(one)
    return at === 0 || news.length > 0
  })
}
/** Nothing that anybody could read goes along, but for the names of keys. */
export const isMereAddress = ([, ...along]: readonly string[]): boolean =>
  along.every((line) => /^[^\s:]*: …$/.test(line))
const withoutNumbers = (address: string) =>
  address.replace(/[^/ ]*\d[^/ ]*/g, (part) => (readsAsWords(part) ? part.replace(/\d+/g, '0') : '0'))

export function whatIsSent(it: Sending, there: There): string[] {
  const [first = '', ...lines] = inFull(it, there)
  const isLong = lines.join('').length > most.one
  const told = isLong ? newsFirst(lines, there.text) : lines
  const isCut = it.values.length >= most.values || it.values.some(([, value]) => isGarbled.test(value))
  const [start = '', ...more] = [first, ...told].flatMap((line) => inPieces(line, most.piece))
  return [start, ...more.map(asTheirs), ...(isCut ? [unreadLine] : [])]
}

/** Nobody writes these: it was written in other letters, or is no text. */
const isGarbled = /[\x80-\x9f\ufffd]/

/** The same without an end, for whoever compares it. */
export function inFull(it: Sending, there: There): string[] {
  const { method, url, values, files = '' } = it
  const { host, pathname, search, username, password } = new URL(url)
  const hidden = (pair: Value) => shown(pair, there)
  // “?calls-allowed” has no value, and needs none. Nor does “close_contract”, in which there are others.
  const isAlone = (name: string) => wordsIn(name).length > 1 || search.split(/[?&]/).includes(name)
  const along = values.flatMap((pair): string[] => {
    const [name, value] = pair.map(textPacked) as [string, string]
    // Of “cancelled_at” the moment says nothing, and the name all.
    const told = isMoment(value) ? '…' : withDay(hidden([name, value]))
    if (value) return [[name, told].filter(Boolean).join(': ')]
    return name ? [isAlone(name) ? name : `${name}:`] : []
  })
  const packed = pathname.split('/').flatMap((part) => {
    const plainly = safely(() => decodeURIComponent(part), part)
    return textPacked(plainly) === plainly ? [] : textPacked(plainly)
  })
  // A page may write a file as well, and take two bytes for each letter.
  const written = files
    .replaceAll('\0', '')
    .split('\n')
    .filter((line) => /\p{L}{2}/u.test(line))
  return [
    `Sent: ${method} ${hostInLetters(host)}${inOwnLetters(pathname)}`,
    // “renew:yearly@shop.example” is told to any site that asks who comes.
    ...[username, password].flatMap((part) => (part ? textPacked(part) : [])),
    ...packed,
    ...along,
    ...headersTold(it),
    ...written.map((line) => `file: ${line.replace(/[\0\ufffd]+/g, ' ')}`),
  ]
}

/** Nobody reads in 1861920000000 that something is so until 2029. */
function withDay(value: string): string {
  const isTime = /^1\d{12}$/.test(value) && Number(value) > Date.now()
  return isTime ? `${value} (${new Date(Number(value)).toISOString().slice(0, 16)})` : value
}

/** As it stands behind a link: “?gift=take” may be all that tells what that does. */
export function linkAsRead(href: string): string {
  const [address = '', ...along] = inFull(unpack('page', 'GET', href, ''), { text: '' })
  return [address.replace('Sent: GET ', ''), along.map((line) => line.replace(/: ?/, '=')).join('&')]
    .filter(Boolean)
    .join('?')
}
/** What goes along with that link, as it stands behind “Sent”. */
export function alongWithLink(clue: string): string[] {
  const [, along = ''] = /^Leads to: [^?\n]*\?(.+)$/m.exec(clue) ?? []
  return along.split('&').flatMap((pair) => (pair ? pair.replace('=', ': ') : []))
}

/** With this and with all else that the page sends: a header or a cookie may do something at one address alone. */
export const goesAlong = ({ url, besides = '', cookies = [] }: Sending): string[] => {
  const place = placeIn(url, besides)
  const isKey = (line: string) => line !== '' && !isOfKit.test(line) && !isPlace(line, place)
  const nameOf = (line: string) => line.replace(/: .*/s, ': …')
  return [
    ...besides
      .split('\n')
      .flatMap((line) => (saysAnything(line, place) ? readable(line) : isKey(line) ? nameOf(line) : [])),
    ...cookies.map((line) => (saysAnything(line, place) ? readable(line) : nameOf(line))),
  ]
    .flatMap((line) => inPieces(line, most.piece))
    .map(asTheirs)
}
/** A cookie that its page has just set says something there. */
export const saysByCookie = ({ url, besides = '', news = [] }: Pick<Sending, 'url' | 'besides' | 'news'>): boolean =>
  goesAlong({ url, besides: /^referer: .*$/m.exec(besides)?.[0], cookies: news } as Sending).some(
    (line) => !/^[^:]*: …$/.test(line),
  )

/** Where the page is, which goes along only where its site was asked for it (`addresses-heard.ts`). Any other address may say what is to be done. */
const placeIn = (url: string, besides: string): string => /^referer: (.*)$/m.exec(besides)?.[1] ?? new URL(url).origin
function isPlace(line: string, place: string): boolean {
  const value = line.replace(/^[^:]*: /, '').replace(/#.*/s, '')
  return line.startsWith('referer:') || value === place || (URL.canParse(place) && value === new URL(place).origin)
}

/** What hasn't been told all the time. */
export const headersTold = ({ url, besides = '', news = [] }: Sending): string[] =>
  [
    ...besides.split('\n').filter((line) => saysInHeader.test(line) && !news.includes(line)),
    ...news.filter((line) => saysInHeader.test(line) || saysAnything(line, placeIn(url, besides))),
  ].map(readable)
const readable = (line: string) => line.replace(/(?<=^[^:]+: ).*/s, textPacked)

/** “X-Plan: for 24 months” */
const saysInHeader = /^(?!referer:)[^:]+: .*\p{L}{2}.* .*[\p{L}\p{N}]/u
/** “X-Plan: gold” and “X-Seats: 4”, where that doesn't go along all the time, or a cookie. Keys and the time say nothing. */
function saysAnything(line: string, place: string): boolean {
  const [, name = '', value = ''] = /^([^:]+): (.*)$/.exec(line) ?? []
  const isSaid =
    /[\p{L}\p{N}\p{So}]/u.test(value) && !isMoment(value) && shown([name, textPacked(value)], { text: '' }) !== '…'
  return isSaid && !isPlace(line, place) && !isOfKit.test(line)
}
/** So say all that are made with the same kit, to the letter. */
const isOfKit =
  /^(?:content-type: (?:application|text)\/(?:json|x-www-form-urlencoded|plain)(?:; ?charset=utf-8)?|x-requested-with: (?:XMLHttpRequest|fetch)|(?:dnt|rsc|save-data|hx-request|hx-boosted|x-(?:inertia|livewire|pjax|ajax|nextjs-data|alpine-request)): (?:true|1)|purpose: prefetch)$/i

/** What a page doesn't show may be a key to it, and no model hears a password. Of “3k2p81” it may say below all else what that means. */
function shown([name, value]: Value, { text, elements }: There): string {
  const mayBeSecret = named.secret.test(plain(name)) && elements?.some(({ type }) => type === 'password') !== false
  return (mayBeSecret && !isPhrase.test(value)) || (isKey(value) && !text.includes(value)) ? '…' : value
}
const isPhrase = /^(?=.*\p{L}{3})(?:\p{L}+|\d{1,4})(?:[-_](?:\p{L}+|\d{1,4}))+$/u

/** A page may call what it sends as we call what we have seen: “Leads to: a.example/plans” would make a plain link of any button. */
const asTheirs = (line: string) => (ours.test(asRead(line)) ? `“${line}”` : line)
const ours =
  /^\s*(?:Link|Opened|Leads to|Given|Scrolled|Typed|Pressed|Heading|Painted there|The page|Sent|Agreed to)\b[^:]*: /

/** Signs that nobody sees between letters, and letters of another kind that look the same, keep no model from reading a word. */
export const asRead = (line: string): string =>
  line
    .replace(
      /(?![\u200c\u200d])\p{Default_Ignorable_Code_Point}|(?<=[\p{scx=Latn}\p{scx=Cyrl}\p{scx=Grek}])[\u200c\u200d]/gu,
      '',
    )
    .replace(/[\p{L}\p{So}]/gu, (sign) => sign.normalize('NFKC'))

/**
 * Some send all that their page knows with each press. Of texts that stand there as many are told as there is room for: one may be what stands beside an
 * empty box.
 */
function newsFirst(lines: readonly string[], page: string): string[] {
  const alike = oneOfEach(lines)
  const saidBy = (line: string) => line.replace(/^[^:]*: /, '')
  const news = new Set(notIn(page, alike.map(saidBy)))
  const isNews = (line: string) => line.length < most.short || news.has(saidBy(line))
  const told = within(most.one, alike.filter(isNews))
  let left = most.one - told.join('').length
  const others = alike.filter((line) => !isNews(line)).sort((one, other) => one.length - other.length)
  const fits = others.filter((line) => {
    left -= line.length
    return left >= 0
  })
  return [...told, ...fits]
}

/** Of rows that only count on one tells as much as all. Of four hundred seats that are free one may be taken. */
function oneOfEach(lines: readonly string[]): string[] {
  const alike = new Map<string, string[]>()
  for (const line of lines) {
    // Of “seat 214: 0” and “seat 214: 1” only one is taken.
    const form = line.replace(/: 0$/, ': no').replace(/\p{Nd}+/gu, '0')
    const same = alike.get(form) ?? []
    same.push(line)
    alike.set(form, same)
  }
  return [...alike.values()].flatMap((all) => {
    const different = [...new Set(all)]
    const isCounting = different.length > most.alike && different.length * 2 > all.length
    return isCounting ? different.slice(-1) : different
  })
}

/** Short lines first: one word may be the order, and of a text that is too long for all of it nobody knows what it says. */
function within(room: number, lines: readonly string[]): string[] {
  let left = room
  const fits = new Set<number>()
  const byLength = [...lines.entries()].toSorted(([, one], [, other]) => one.length - other.length)
  for (const [at, line] of byLength) {
    left -= line.length
    if (left < 0) return [unreadLine, ...lines.filter((_, place) => fits.has(place))]
    fits.add(at)
  }
  return [...lines]
}
