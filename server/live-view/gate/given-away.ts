import { md5, sha1 } from '@noble/hashes/legacy.js'
import { sha256, sha384, sha512 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { folded } from '#rules/asks/order-words'
import { base64Of } from '#rules/media/base64'
import { newRoom } from '#rules/media/unpacked'
import { namesDay } from '#rules/pages/calendar-days'
import { has } from '#rules/pages/deed-facts'
import { fromHex, fromLetters } from '#rules/pages/however-written'
import type { Press } from '#rules/pages/press'
import { isIn } from '#rules/pages/question-before-sending'
import { letters, type Sending, withPlainLetters } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { isAccount, named, plain, says, wordsIn } from '#rules/pages/site-words'
import { oneLine, safely } from '#rules/text'
import { once, remembered } from '#rules/worked-out-once'

/**
 * What was typed for one site, and says who somebody is or where they live, is none of another one's business. Advertisers get it all the time: in the
 * address of the page that they are told, or as a print by which they know everybody again.
 */
export interface Strangers {
  /** All that the assistant has typed for its task. */
  learn(filled: Press['filled'], elements?: Press['page']['elements']): void
  /**
   * Whether another site would get to know it. “counted”: nothing else comes of that, since the page hears no answer, or only tells at which address it is. So
   * nobody has to be asked, and it isn't sent.
   */
  hear(it: Sending, page: string): 'told' | 'counted' | null
  /**
   * Nobody needs it: the page tells its own site the same, and this is a copy, or it only wants to suggest something as one types. Most forms go on without
   * that, and where the same is typed once more, the user is asked.
   */
  isNeedless(typed?: string): boolean
  /** Only the form of it speaks for that: “iPhone 15” is written as a street with its number is. */
  isGuess(): boolean
  /** Something of it has gone to that site: the user has said yes. */
  meet(url: string): void
}

/** What a text is known by, in letters and digits alone. */
interface Traces {
  text: string
  /** Its words may go one by one. */
  words: readonly string[]
  /** So may the parts of a number, as that of its town and the rest. Empty for all else. */
  digits: string
  prints: readonly string[]
  /** Of a day, such as that of a birth, as programs write it. */
  days: readonly string[]
  /** Of a number with any country before it: so advertisers want it, and there are too many to look for each. */
  abroad: () => ReadonlySet<string>
}

/** What goes along, read in one way. */
interface Said {
  text: string
  /** All that stand there, in a row. */
  digits: string
  words: ReadonlySet<string>
  prints: readonly string[]
  /** All that is long enough for a print. */
  parts: ReadonlySet<string>
}

const most = { letters: 1_000_000, words: 8, times: 3, shown: 10, printed: 5000 }
/** In letters: fewer are left of no print. */
const leastPrint = 16

export function openStrangers(): Strangers {
  let from = ''
  let known: Traces[] = []
  let isGuess = false
  const met = new Set<string>()
  /** How often somebody has done something here, and what was typed when for which nothing was suggested. */
  let turn = 0
  const unsuggested = new Map<string, number>()
  let toldOwnIn = -1
  /** By the site, which of the words that make up an address or a name it has heard one by one. */
  const heard = new Map<string, Set<string>>()
  const isInParts = (it: Sending) => {
    const site = siteOf(it.url)
    // Its own name says nothing of anybody.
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
      // Whoever tells it may go on with the same list, or bring a new one each time.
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
        // An address with something in it only leads to a page, which may have to ask others for what it shows.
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
 * Something goes along that stands there, such as a name, a mail address or a number. Whoever counts visits hears what the page is called, and now and then
 * what was pressed.
 */
export function tellsWhoIsShown(it: Sending, { url, title = '', text, headings = [] }: Press['page']): boolean {
  const names = [title, ...headings].join('\n')
  if (phrasesIn(it).some((one) => isIn(text, one) && !isIn(names, one))) return true
  // “K-448122” is a customer, and stands there for them alone.
  const numbers = it.values.flatMap(([, value]) => (/^(?=(?:.*\d){5})[\p{L}\d./-]+$/u.test(value) ? value : []))
  if (numbers.some((one) => isIn(text, one) && !isIn(`${names}\n${url}`, one))) return true
  const shown = [...new Set(text.match(/[^\s<>()[\]"':;,|]+@\S+\.\p{L}{2,}|\+?\d[\d ()/-]{8,}\d/gu))]
  const whole = saidIn(it, url)
  if (shown.slice(0, most.shown).some((one) => isTracedIn(tracesOf(one), whole))) return true
  const rest = shown.slice(most.shown)
  if (rest.some((one) => one.includes('@') && whole.text.includes(letters(one)))) return true
  // Their own may stand below a hundred others, or be a mere name.
  const isPrinted = (one: string) => plainPrintsOf(one).some((print) => whole.parts.has(print))
  return (
    whole.parts.size > 0 &&
    [...rest, ...new Set(text.match(/\p{Lu}[\p{L}'’-]+/gu))].slice(0, most.printed).some(isPrinted)
  )
}

/** Only the page can tell whose name that is, once it has come. */
export const saysPhrase = (it: Sending): boolean =>
  phrasesIn(it).length > 0 || it.values.some(([, value]) => /^(?:[\da-f]{32}|[\da-f]{40}|[\da-f]{64})$/i.test(value))

/** What a page can't be drawn without doesn't wait for it. A name beside an address with its number may be theirs. */
export function maySayWho(it: Sending): boolean {
  const phrases = phrasesIn(it)
  return phrases.length > 1 && phrases.some((one) => /\p{L}{3}.*\s\p{Nd}|^\p{Nd}.*\p{L}{3}/u.test(one))
}

/** “Ann Lee, Elm Street 4” may stand in one line, and there as well. */
function phrasesIn({ url, values }: Sending): string[] {
  const said = [...values.flat(), ...new URL(url).pathname.split('/').map(decoded)]
  const parts = said.flatMap((value) => value.split(/[,;|·\n]/))
  return [...new Set(parts.filter((part) => /\p{L}\S*\s+\S/u.test(part)))]
}

/** Alone, a name may as well be that of a song. Beside an address of theirs, whatever was typed is theirs, however its field is called, but for what they search for. */
function personalIn(
  filled: Press['filled'],
  elements: NonNullable<Press['page']['elements']>,
): { texts: string[]; isGuess: boolean } {
  const isNumber = (text: string) => /^\+?[\d\s()/.-]{9,}$/.test(text)
  const isSearch = ([field]: Press['filled'][number]) =>
    has(wordsIn(field), named.search, says.searches) ||
    elements.some(({ text, type, role }) => text === field && (type === 'search' || role === 'searchbox'))
  const isSure = ([field, text]: Press['filled'][number]) =>
    /\S@\S/.test(text) ||
    isAccount(text) ||
    named.home.test(plain(field)) ||
    (named.person.test(plain(field)) && isNumber(text))
  // However its field is called.
  const isHome = (pair: Press['filled'][number]) =>
    isSure(pair) || (isStreet.test(pair[1]) && !namesDay(pair[1]) && !isSearch(pair))
  const isOwn = (pair: Press['filled'][number]) => {
    const [field, text] = pair
    const isSaid = /\p{L}.*\s.*\S/u.test(text) && !isSearch(pair)
    return isHome(pair) || isSaid || named.person.test(plain(field))
  }
  const texts = filled.some(isHome) ? filled.filter(isOwn).map(([, text]) => text) : []
  return { texts: texts.filter((text) => letters(text).length > 3), isGuess: !filled.some(isSure) }
}

/** “Лесная улица, 4”, “Mannerheimintie 5 A” and “4 Quay Street”. */
const isStreet =
  /^(?=.*\p{L}{4})\p{L}[^\p{Nd}]*[\s,]\p{Nd}{1,4}(?: ?\p{L})?(?:[\s,/-].*)?$|^\p{Nd}{1,4}\p{L}?,? (?:\P{Nd}*\p{L}{3}){2}\P{Nd}*$/u

/** Each word of a name or an address has a print of its own, as a rule in small letters. */
function tracesOf(text: string): Traces {
  const whole = oneLine(text)
  const digits = whole.replace(/\D/g, '')
  const isNumber = digits.length > 8 && !/\p{L}/u.test(whole)
  const long = whole.split(/[\s,]+/).filter((word) => /\p{L}{3}/u.test(word))
  const [name = '', host] = whole.replace(/\+[^@]*(?=@)/, '').split('@')
  const days = daysIn(whole)
  const forms = [
    whole,
    // Some hosts of mail take no notice of dots, and whoever makes prints leaves them out.
    ...(host ? [`${name.replaceAll('.', '')}@${host}`] : []),
    whole.replace(/\s/g, ''),
    ...long.slice(0, most.words),
    ...(isNumber ? [digits, `+${digits}`] : []),
    ...days,
  ]
  const all = new Set(forms.flatMap((form) => [form, form.toLowerCase()]))
  // It may have the number of its country, or not.
  return {
    text: isNumber ? digits.slice(-8) : letters(whole),
    words: wordsOf(whole),
    digits: isNumber || isAccount(whole) ? digits.slice(-9) : '',
    prints: [...all].flatMap(printsOf),
    days,
    abroad: once(() => new Set(isNumber ? withCountry(digits).flatMap(hexPrintsOf) : [])),
  }
}

/** “3.4.1990” and “1990-04-03”: whether the month or the day comes first nobody knows. */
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
/** Some want a print of a print. */
const printsOf = (text: string) => {
  const prints = [...bytesOfPrints(text), ...[sha384, sha512].map((print) => print(new TextEncoder().encode(text)))]
  return prints.flatMap((print) => [bytesToHex(print), letters(base64Of(print)), ...hexPrintsOf(bytesToHex(print))])
}

/** The usual ones alone: a page may have thousands of names. */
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

/** However it is written: an address within an address, or letters and digits that stand for others. Where the page is may be left out. */
function saidIn({ url, mark = '', values, besides = '', files = '' }: Sending, page = ''): Said {
  // At which address a page is many sites tell each part of it, which comes from others as well.
  const headers = besides.replace(/^referer: .*$/m, '')
  const whole = decoded([url, mark, ...values.flat(), headers, files].join('\n').slice(0, most.letters))
  const places = page ? placesOf(page) : []
  const plainly = places.reduce((left, place) => left.replaceAll(place, ''), whole)
  // A “/” is one of those letters, and stands between the parts of an address as well.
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
