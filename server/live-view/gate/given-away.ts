import { md5, sha1 } from '@noble/hashes/legacy.js'
import { sha256, sha384, sha512 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { folded } from '#rules/asks/order-words'
import { base64Of } from '#rules/media/base64'
import { newRoom } from '#rules/media/unpacked'
import { fromHex, fromLetters } from '#rules/pages/however-written'
import type { Press } from '#rules/pages/press'
import { isIn } from '#rules/pages/question-before-sending'
import { letters, type Sending, withPlainLetters } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { isAccount } from '#rules/pages/site-words'
import { personalIn } from '#rules/pages/who-they-are'
import { oneLine, safely } from '#rules/text'
import { once, remembered } from '#rules/worked-out-once'

/**
 * Finds out whether another site would get what was typed for this one, and says who the user is or where they live. Many pages tell that to advertisers: in
 * the address of the page, or as a print (hash), by which an advertiser knows the same person again on any site.
 */
export interface Strangers {
  /** All that the assistant has typed for its task. */
  learn(filled: Press['filled'], elements?: Press['page']['elements']): void
  /**
   * Null where no other site would get to know it. “counted”: it would, and the page needs no answer, so the request is dropped without a question. “told”: the
   * user has to decide.
   */
  hear(it: Sending, page: string): 'told' | 'counted' | null
  /**
   * It can be dropped without a question: the page tells its own site the same, and this is a copy. Or it only looks for suggestions while something is
   * `typed`. Most forms work without these. If the same is typed once more, this one doesn't, and the user is asked.
   */
  isNeedless(typed?: string): boolean
  /** It only looks like an address: “iPhone 15” is written like a street with its number. */
  isGuess(): boolean
  /** Something of it has gone to that site: the user has said yes. */
  meet(url: string): void
}

/** By what a text is found again in a request, in letters and digits alone. */
interface Traces {
  text: string
  /** Its words may be sent one by one. */
  words: readonly string[]
  /** Of a telephone or account number, which may be sent in parts too. Empty for all else. */
  digits: string
  prints: readonly string[]
  /** If it is a day, such as a birthday: the ways in which programs write it. */
  days: readonly string[]
  /** The prints of a telephone number with the code of any country before it. Made only when they are needed, since there are thousands. */
  abroad: () => ReadonlySet<string>
}

/** What goes along, read in one way. */
interface Said {
  text: string
  /** All that stand there, in a row. */
  digits: string
  words: ReadonlySet<string>
  prints: readonly string[]
  /** All that is long enough to be a print. */
  parts: ReadonlySet<string>
}

const most = { letters: 1_000_000, words: 8, times: 3, shown: 10, printed: 5000 }
/** In letters: no print is shorter. */
const leastPrint = 16

export function openStrangers(): Strangers {
  let from = ''
  let known: Traces[] = []
  let isGuess = false
  const met = new Set<string>()
  /** The number of the latest press or typed text. And for each text whose suggestions were dropped, the number that it had then. */
  let turn = 0
  const unsuggested = new Map<string, number>()
  let toldOwnIn = -1
  /** By the site, which of the words that make up an address or a name it has heard one by one. */
  const heard = new Map<string, Set<string>>()
  const isInParts = (it: Sending) => {
    const site = siteOf(it.url)
    // A word in the name of the site itself says nothing of the user.
    const { words } = saidIn({ ...it, url: it.url.replace(site, '') })
    const before = heard.get(site) ?? new Set()
    const parts = known.flatMap((one) => (one.words.length > 1 ? [one.words] : []))
    const isNow = (word: string) => words.has(word)
    const numbers = known.flatMap(({ digits }) => digits || [])
    const pieces = [...words].filter((word) => /^\d{4,}$/.test(word) && numbers.some((one) => one.includes(word)))
    const toldBy = new Set([...before, ...parts.flat().filter(isNow), ...pieces])
    heard.set(site, toldBy)
    const isLeft = (number: string) => [...toldBy].reduce((left, piece) => left.replace(piece, ''), number).length > 2
    if (pieces.length > 0 && !numbers.every(isLeft)) return true
    return parts.some((all) => all.some(isNow) && all.every((word) => isNow(word) || before.has(word)))
  }
  const isIn = (it: Sending, page?: string) => {
    const said = saidIn(it, page)
    return known.some((one) => isTracedIn(one, said))
  }
  return {
    learn(filled, elements = []) {
      turn += 1
      // Nothing more was typed since the last time.
      const now = JSON.stringify(filled)
      if (now === from) return
      from = now
      const personal = personalIn(filled, elements)
      known = personal.texts.map(tracesOf)
      isGuess = personal.isGuess
    },
    hear(it, page) {
      const site = siteOf(it.url)
      if (known.length === 0 || !siteOf(page) || met.has(site)) return null
      const isWhole = isIn(it)
      if (!isWhole && (site === siteOf(page) || !isInParts(it))) return null
      if (site === siteOf(page)) {
        // The page has told its own site. The address of a next page doesn't count: that page may have to ask others for what it shows.
        if (it.way !== 'page') toldOwnIn = turn
        return null
      }
      const isLeading = it.way === 'page' && !it.isFrame
      const isPlaceAlone = isWhole && it.method === 'GET' && !isLeading && !isIn(it, page)
      return it.isMute || isPlaceAlone ? 'counted' : 'told'
    },
    isNeedless(typed) {
      if (typed === undefined) return toldOwnIn === turn
      const first = unsuggested.get(typed) ?? turn
      unsuggested.set(typed, first)
      return first === turn
    },
    isGuess: () => isGuess,
    meet: (url) => void met.add(siteOf(url)),
  }
}

/**
 * A page greets its user by name, and the request has that name, or a mail address or a number that stands there. The title and the headings don't count:
 * whoever counts visits gets these all the time.
 */
export function tellsWhoIsShown(it: Sending, { url, title = '', text, headings = [] }: Press['page']): boolean {
  const names = [title, ...headings].join('\n')
  if (phrasesIn(it).some((one) => isIn(text, one) && !isIn(names, one))) return true
  // “K-448122” may be the user's own customer number.
  const numbers = it.values.flatMap(([, value]) => (/^(?=(?:.*\d){5})[\p{L}\d./-]+$/u.test(value) ? value : []))
  if (numbers.some((one) => isIn(text, one) && !isIn(`${names}\n${url}`, one))) return true
  const shown = [...new Set(text.match(/[^\s<>()[\]"':;,|]+@\S+\.\p{L}{2,}|\+?\d[\d ()/-]{8,}\d/gu))]
  const whole = saidIn(it, url)
  if (shown.slice(0, most.shown).some((one) => isTracedIn(tracesOf(one), whole))) return true
  const rest = shown.slice(most.shown)
  if (rest.some((one) => one.includes('@') && whole.text.includes(letters(one)))) return true
  // The page may have a hundred such texts, or a mere name. For these only the usual prints are tried, since each takes time.
  const isPrinted = (one: string) => plainPrintsOf(one).some((print) => whole.parts.has(print))
  return (
    whole.parts.size > 0 &&
    [...rest, ...new Set(text.match(/\p{Lu}[\p{L}'’-]+/gu))].slice(0, most.printed).some(isPrinted)
  )
}

/** It has several words in a row, or a print. These may be the name of the user, which shows only once the page has come. */
export const saysPhrase = (it: Sending): boolean =>
  phrasesIn(it).length > 0 || it.values.some(([, value]) => /^(?:[\da-f]{32}|[\da-f]{40}|[\da-f]{64})$/i.test(value))

/** It has a name and an address with a house number, which may be the user's. So it isn't taken for a mere part of the page. */
export function maySayWho(it: Sending): boolean {
  const phrases = phrasesIn(it)
  return phrases.length > 1 && phrases.some((one) => /\p{L}{3}.*\s\p{Nd}|^\p{Nd}.*\p{L}{3}/u.test(one))
}

/** The texts in it that have several words. “Ann Lee, Elm Street 4” are two. */
function phrasesIn({ url, values }: Sending): string[] {
  const said = [...values.flat(), ...new URL(url).pathname.split('/').map(decoded)]
  const parts = said.flatMap((value) => value.split(/[,;|·\n]/))
  return [...new Set(parts.filter((part) => /\p{L}\S*\s+\S/u.test(part)))]
}

/** Advertisers get a print of each word of a name or an address, as a rule in small letters. So each is made here. */
function tracesOf(text: string): Traces {
  const whole = oneLine(text)
  const digits = whole.replace(/\D/g, '')
  const isNumber = digits.length > 8 && !/\p{L}/u.test(whole)
  const long = whole.split(/[\s,]+/).filter((word) => /\p{L}{3}/u.test(word))
  const [name = '', host] = whole.replace(/\+[^@]*(?=@)/, '').split('@')
  const days = daysIn(whole)
  const forms = [
    whole,
    // Dots don't matter in some mail addresses, so many leave them out before they make a print.
    ...(host ? [`${name.replaceAll('.', '')}@${host}`] : []),
    whole.replace(/\s/g, ''),
    ...long.slice(0, most.words),
    ...(isNumber ? [digits, `+${digits}`] : []),
    ...days,
  ]
  const all = new Set(forms.flatMap((form) => [form, form.toLowerCase()]))
  // A telephone number may be sent with the code of its country or without, so only its end is looked for.
  return {
    text: isNumber ? digits.slice(-8) : letters(whole),
    words: wordsOf(whole),
    digits: isNumber || isAccount(whole) ? digits.slice(-9) : '',
    prints: [...all].flatMap(printsOf),
    days,
    abroad: once(() => new Set(isNumber ? withCountry(digits).flatMap(hexPrintsOf) : [])),
  }
}

/** “3.4.1990” as “19900403” and the like. Whether the day or the month comes first can't be known, so both are tried. */
function daysIn(text: string): string[] {
  const parts = text.split(/[./ -]+/)
  const year = parts.find((part) => /^\d{4}$/.test(part))
  const others = parts.filter((part) => /^\d\d?$/.test(part)).map((part) => part.padStart(2, '0'))
  if (!year || parts.length !== 3 || others.length !== 2) return []
  return [others, others.toReversed()].flatMap(([one, other]) => [`${year}${one}${other}`, `${one}${other}${year}`])
}

const withCountry = (digits: string) => {
  const own = digits.replace(/^0+/, '')
  return Array.from({ length: mostCountries }, (_, code) => [`${code + 1}${own}`, `+${code + 1}${own}`]).flat()
}
const mostCountries = 999

const bytesOfPrints = (text: string) => {
  const bytes = new TextEncoder().encode(text)
  return [sha256, sha1, md5].map((print) => print(bytes))
}
const hexPrintsOf = (text: string) => bytesOfPrints(text).map(bytesToHex)
/** Some sites make a print of a print. */
const printsOf = (text: string) => {
  const prints = [...bytesOfPrints(text), ...[sha384, sha512].map((print) => print(new TextEncoder().encode(text)))]
  return prints.flatMap((print) => [bytesToHex(print), letters(base64Of(print)), ...hexPrintsOf(bytesToHex(print))])
}

/** Only the usual prints, since a page may have thousands of names. */
const plainPrintsOf = remembered((text) => {
  const [name = '', host] = text.toLowerCase().split('@')
  const digits = text.replace(/\D/g, '')
  const forms = host
    ? [`${name}@${host}`, `${name.replaceAll('.', '')}@${host}`]
    : digits
      ? [digits, `+${digits}`]
      : [name]
  return forms.flatMap(bytesOfPrints).flatMap((print) => [bytesToHex(print), letters(base64Of(print))])
}, most.printed)

const wordsOf = (text: string) =>
  folded(text)
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)

const isTracedIn = ({ text, words, digits, prints, days, abroad }: Traces, said: Said): boolean =>
  [text, ...days].some((one) => said.text.includes(one)) ||
  (digits !== '' && said.digits.includes(digits)) ||
  (words.length > 1 && words.every((word) => said.words.has(word))) ||
  prints.some((print) => said.text.includes(print)) ||
  said.prints.some((print) => abroad().has(print))

/**
 * All that a request says, also where it is packed: an address within an address, Base64 or hexadecimal digits. Without the address of its `page`, if that is
 * given.
 */
function saidIn({ url, mark = '', values, besides = '', files = '' }: Sending, page = ''): Said {
  // The browser itself tells each site at which address the page is.
  const headers = besides.replace(/^referer: .*$/m, '')
  const whole = decoded([url, mark, ...values.flat(), headers, files].join('\n').slice(0, most.letters))
  const places = page ? placesOf(page) : []
  const plainly = places.reduce((left, place) => left.replaceAll(place, ''), whole)
  // “/” is a sign of Base64, and also stands between the parts of an address. So both ways to cut are tried.
  const parts = (plainly.match(/[\w+/-]{8,}/g) ?? []).flatMap((part) => [...new Set([part, ...part.split('/')])])
  const room = newRoom()
  const packed = parts.flatMap((part) => (part.length < 8 ? [] : [fromLetters(part, room), fromHex(part)]))
  const text = [plainly, ...packed.filter((part) => !part.includes('\ufffd'))].join('\n')
  const prints = text.toLowerCase().match(/\b(?:[\da-f]{64}|[\da-f]{40}|[\da-f]{32})\b/g) ?? []
  return {
    ...{ text: letters(text), digits: text.replace(/\D+/g, ''), words: new Set(wordsOf(text)) },
    ...{ prints, parts: new Set(parts.filter((part) => part.length >= leastPrint).map(letters)) },
  }
}

function placesOf(page: string): string[] {
  const { href, pathname, search, hash } = new URL(page)
  return [href, pathname + search, search, hash].map(decoded).filter((place) => place.length > 1)
}

function decoded(text: string): string {
  let plainly = withPlainLetters(text.replaceAll('+', ' '))
  for (let times = 0; times < most.times && plainly.includes('%'); times += 1)
    plainly = plainly.replace(/(?:%[\da-f]{2})+/gi, (signs) => safely(() => decodeURIComponent(signs), signs))
  return plainly
}
