import { hostInLetters } from '#rules/pages/host-in-letters'
import { plainly } from '#rules/pages/however-written'
import type { Press } from '#rules/pages/press'
import { notIn } from '#rules/pages/question-before-sending'
import { isMoment, type Sending, unpack } from '#rules/pages/read-request'
import { inOwnLetters, isKey, isToken, readsAsWords, wordsIn } from '#rules/pages/site-words'
import { unreadLine } from '#rules/pages/what-changed'
import { cut, inPieces, safely } from '#rules/text'

/**
 * What goes out, as a model is told it. All of it is told: whatever an address, a field or a header is called, and wherever it stands there, nothing is left
 * out but what no one could read, such as a key.
 */

/** What stands in the page that sends it. A password is struck out of all that is told (`unsaid.ts`), so no name has to hide it. */
export type There = Pick<Press['page'], 'text'>

/** In letters. */
const most = { one: 6000, together: 15_000, piece: 1200, short: 40, values: 3000, alike: 5, rows: 30 }

/** All that leaves together. Of a hundred pictures that are called alike one tells as much as all. */
export function sentTogether(all: readonly Sending[], there: There): string[] {
  const told = new Map<string, Map<string, string[]>>()
  for (const one of all) {
    const lines = whatIsSent(one, there)
    const isAsked = one.method === 'GET'
    const form = (isAsked ? [withoutNumbers(lines[0]!), ...lines.slice(1).map(withoutCode)] : lines).join('\n')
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
/** Which version of a picture it is: “v: a8f1c2”. */
export const withoutCode = (line: string): string =>
  line.replace(/(?<=^[^:]*: )\S+$/, (value) =>
    isToken(value) && /\p{L}/u.test(value) && !readsAsWords(value) ? '…' : value,
  )
const withoutNumbers = (address: string) =>
  address.replace(/[^/ ]*\d[^/ ]*/g, (part) => (readsAsWords(part) ? part.replace(/\d+/g, '0') : '0'))

export function whatIsSent(it: Sending, there: There): string[] {
  const [first = '', ...lines] = inFull(it, there)
  const isLong = (all: readonly string[]) => all.join('').length > most.one
  const short = isLong(lines) ? withEachWordOnce(lines) : lines
  const told = isLong(short) ? newsFirst(short, there.text) : short
  const isCut =
    it.values.length >= most.values || [it.files ?? '', ...it.values.flat()].some((text) => isGarbled.test(text))
  const [start = '', ...more] = [first, ...told].flatMap((line) => inPieces(line, most.piece))
  return [start, ...more.map(asTheirs), ...(isCut ? [unreadLine] : [])]
}

/** Nobody writes these: it was written in other letters, or is no text. */
const isGarbled = /[\x01-\x08\x0e-\x1f\x7f-\x9f\ufffd]/

/** The same without an end, for whoever compares it. */
export function inFull(it: Sending, there: There): string[] {
  const { method, url, values, files = '' } = it
  const { host, pathname, search, username, password } = new URL(url)
  // “?calls-allowed” has no value, and needs none. Nor does “close_contract”, in which there are others.
  const isAlone = (name: string) => wordsIn(name).length > 1 || search.split(/[?&]/).includes(name)
  const along = values.flatMap((pair): string[] => {
    const [name, value] = pair.map(plainly) as [string, string]
    // Of “cancelled_at” the moment says nothing, and the name all.
    const told = isMoment(value) ? '…' : withDay(shown(value, there))
    if (value) return [[name, told].filter(Boolean).join(': ')]
    return name ? [isAlone(name) ? name : `${name}:`] : []
  })
  const packed = pathname.split('/').flatMap((part) => {
    const written = safely(() => decodeURIComponent(part), part)
    return plainly(written) === written ? [] : plainly(written)
  })
  // A page may write a file as well, and take two bytes for each letter.
  const written = files
    .replaceAll('\0', '')
    .split('\n')
    .map((line) => plainly(line.replace(/\ufffd+/g, ' ')))
    .filter((line) => (isGarbled.test(files) ? /\p{L}{2}/u : /[\p{L}\p{N}\p{So}]/u).test(line))
  return [
    `Sent: ${method} ${hostInLetters(host)}${inOwnLetters(pathname)}`,
    // “renew:yearly@shop.example” is told to any site that asks who comes.
    ...[username, password].flatMap((part) => (part ? plainly(part) : [])),
    ...packed,
    ...along,
    ...headersTold(it),
    ...written.map((line) => `file: ${line}`),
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
  // Many a page goes by what stands there: “#/contract/end”.
  const mark = plainly(/#([/!].*)/s.exec(href)?.[1] ?? '')
  return [
    address.replace('Sent: GET ', ''),
    [...along, ...(mark ? [`#: ${mark}`] : [])].map((line) => line.replace(/: ?/, '=')).join('&'),
  ]
    .filter(Boolean)
    .join('?')
}
/** What goes along with that link, as it stands behind “Sent”. */
export function alongWithLink(clue: string): string[] {
  const [, along = ''] = /^Leads to: [^?\n]*\?(.+)$/m.exec(clue) ?? []
  return along.split('&').flatMap((pair) => (pair ? pair.replace('=', ': ') : []))
}

/** With this and with all else that the page sends: a header or a cookie may do something at one address alone. */
export const goesAlong = (it: Sending): string[] =>
  toldBeside(it, [...(it.besides?.split('\n') ?? []), ...(it.cookies ?? [])])
/** What of that hasn't been told all the time. */
export const headersTold = (it: Pick<Sending, 'url' | 'besides' | 'news'>): string[] =>
  toldBeside(it, it.news ?? []).filter((line) => !line.endsWith(': …'))

/** “X-Plan: gold” and “X-Seats: 4”. Of a key, of now and of where the page is only the name is told, which may be “X-Subscribe-To”. */
function toldBeside({ url, besides = '' }: Pick<Sending, 'url' | 'besides'>, lines: readonly string[]): string[] {
  // That goes along only where its site was asked for it (`addresses-heard.ts`). Any other address may say what is to be done.
  const place = /^referer: (.*)$/m.exec(besides)?.[1] ?? new URL(url).origin
  const places = [place, safely(() => new URL(place).origin, place)]
  return lines
    .filter((line) => line !== '' && !isOfKit.test(line))
    .flatMap((line) => {
      const [, name = '', value = ''] = /^([^:]*): (.*)$/s.exec(line) ?? []
      const isPlace = places.includes(value.replace(/#.*/s, ''))
      if (name === 'referer' || (isPlace && tellsPlace.test(name))) return []
      const isSaid = /[\p{L}\p{N}\p{So}]/u.test(value) && !isMoment(value) && !isPlace
      return inPieces(`${name}: ${isSaid ? shown(plainly(value), { text: '' }) : '…'}`, most.piece)
    })
    .map(asTheirs)
}
/** So kits call where the page is. */
const tellsPlace = /^(?:hx-current-url|x-(?:page|url|referer|current-url))$/
/** So say all that are made with the same kit, to the letter. */
const isOfKit =
  /^(?:content-type: (?:application|text)\/(?:json|x-www-form-urlencoded|plain)(?:; ?charset=utf-8)?|x-requested-with: (?:XMLHttpRequest|fetch)|(?:dnt|rsc|save-data|hx-request|hx-boosted|x-(?:inertia|livewire|pjax|ajax|nextjs-data|alpine-request)): (?:true|1)|purpose: prefetch)$/i

/** What a page doesn't show may be a key to it. Of “3k2p81” it may say below all else what that means. */
const shown = (value: string, { text }: There): string => (isKey(value) && !text.includes(value) ? '…' : value)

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
 * What a page wants to know of its site in GraphQL may be long, and eight such texts at once have the same words. Each is told once, with what stands behind its
 * colon. A note among them is a sentence, and stays.
 */
function withEachWordOnce(lines: readonly string[]): string[] {
  const known = new Set<string>()
  const isNew = (word: string) => !known.has(word) && known.add(word)
  return lines.map((line) => {
    const [, name, text = ''] = /^([^:]*: )?((?:query|mutation|subscription|fragment)\b[^#]*\{[^#]*)$/s.exec(line) ?? []
    return text ? [name, (text.match(wordOfQuery) ?? []).filter(isNew).join(' ')].join('') : line
  })
}
const wordOfQuery = /(?:[\w$]+\s*:\s*)?(?:"(?:[^"\\]|\\.)*"|[^\s{}(),":]+)/g

/**
 * Some send all that their page knows with each press. Of texts that stand there as many are told as there is room for: one may be what stands beside an
 * empty box.
 */
function newsFirst(lines: readonly string[], page: string): string[] {
  const alike = oneOfEach(lines)
  const [nameOf, saidBy] = [/: .*/s, /^[^:]*: /].map((part) => (line: string) => line.replace(part, '')) as [Of, Of]
  const news = new Set(notIn(page, alike.map(saidBy)))
  const isNews = (line: string) => line.length < most.short || news.has(saidBy(line))
  const others = alike.filter((line) => !isNews(line)).sort((one, other) => other.length - one.length)
  // “Signed up for: …” may stand before a text of the page.
  const named = new Map(others.map((line) => [nameOf(line), cut(line, most.short * 2)]))
  const told = within(most.one, [...alike.filter(isNews), ...named.values()])
  let left = most.one - told.join('').length
  const fits = others.toReversed().filter((line) => {
    left -= line.length
    return left >= 0 && !told.includes(line)
  })
  return [...told, ...fits]
}
type Of = (line: string) => string

/** Of many rows that are alike, one for each value tells as much as all, and where they only count, the last one. But a row that isn't like the others is told whole: of four hundred seats one is taken. */
function oneOfEach(lines: readonly string[]): string[] {
  const times = new Map<string, number>()
  const values = new Map<string, Set<string>>()
  // “seat-8: 2” is another value than all the “seat-9: 1”, whatever number its name has.
  const nameOf = (line: string) => (/^[^:]*: /.exec(line)?.[0] ?? '').replace(/\p{Nd}+/gu, '0')
  const formOf = (line: string) => nameOf(line) + line.replace(/^[^:]*: /, '')
  for (const line of lines) {
    times.set(formOf(line), (times.get(formOf(line)) ?? 0) + 1)
    values.set(nameOf(line), (values.get(nameOf(line)) ?? new Set()).add(formOf(line)))
  }
  const isCounting = (line: string) => values.get(nameOf(line))!.size > most.rows
  const isOther = (line: string) =>
    !isCounting(line) &&
    times.get(formOf(line)) === 1 &&
    [...values.get(nameOf(line))!].some((form) => times.get(form)! > most.rows)
  const others = new Set(lines.flatMap((line, at) => (isOther(line) ? lines.slice(Math.max(0, at - 3), at + 4) : [])))
  const latest = new Map(lines.map((line) => [isCounting(line) ? line.replace(/\p{Nd}+/gu, '0') : formOf(line), line]))
  return [...new Set([...latest.values(), ...others])]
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
