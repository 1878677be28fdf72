import { fewerWords } from '#connectors/fewer-words'
import { ordinalIn } from '#rules/asks/follow-ups'
import { numberWords } from '#rules/records/amounts'
import { oneLine, textOf } from '#rules/text'
import { addDays, type Day, dayOf, instantIn } from '#rules/time/calendar'
import { periodIn } from '#rules/time/periods'
import { is, type Mark, type Piece, said } from '#wishes/said'

/** Which mails a message wants to see, where its words leave no doubt. */
export interface MailAsk {
  from?: string
  about?: string
  isUnread?: true
  hasFiles?: true
  /** Both days included. */
  period?: { from: string; to: string }
  /** "The last three"; one is read out whole. */
  most?: number
}

/** They ask for mails, and say nothing of which. */
const asking: readonly Mark[] = [
  'show',
  'find',
  'read',
  'search',
  'check',
  'tell',
  'asks',
  'got',
  'own',
  'little',
  'it',
  'please',
  'aloud',
]
const whens: readonly Mark[] = ['when', 'past', 'time']
/** "…, and tell me when to be there" wants more than a list. */
const others: readonly Mark[] = ['words', 'tell', 'read', 'write', 'search', 'show', 'compose', 'count', 'remind']

/** "The mail from Anna" alone may be said of anything. */
const ordering: readonly Mark[] = [
  ...(['show', 'find', 'search', 'read', 'check', 'tell', 'asks', 'got', 'unread', 'newly', 'last'] as const),
]

export function mailAsk(text: string, today: Day): MailAsk | null {
  const own = oneLine(textOf(text))
  const { pieces, marks } = said(own)
  const mail = pieces.findIndex((piece) => is(piece, 'mail'))
  const isOrder = pieces.some((piece) => is(piece, ...ordering)) && !pieces.some(wantsMore)
  const parts = own.length <= 160 && mail >= 0 && isOrder ? partsOf(pieces, mail) : null
  if (!parts) return null
  const when = parts.days.map((piece) => piece.text).join(' ')
  const period = when ? periodIn(when, today) : null
  if (when && !period) return null
  const [from, about, most] = [wordsOf(own, parts.from), wordsOf(own, parts.about), mostOf(pieces, mail)]
  const found: MailAsk = {
    ...(parts.isUnread && { isUnread: true }),
    ...(parts.hasFiles && { hasFiles: true }),
    ...(from && { from }),
    ...(about && { about }),
    ...(period && { period: { from: period.from, to: period.to } }),
    ...(most && { most }),
  }
  const isNew = pieces.slice(0, mail).some((piece) => is(piece, 'some')) && marks.has('words')
  // "What is an email?" asks for none, and "Open my mail" for the page.
  const isOfNone = (!marks.has('own') && !marks.has('show')) || is(pieces.find(isNotPolite), 'open')
  return isNew || (isOfNone && Object.keys(found).length === 0) ? null : found
}

const isNotPolite = (piece: Piece) => !is(piece, 'please')

/** "…, and did they say when?" asks a model. "Mr. Keller" goes on. */
function wantsMore(piece: Piece, at: number, pieces: readonly Piece[]): boolean {
  const next = pieces[at + 1]
  const isBorder = is(piece, 'end') && piece.text !== '.'
  return (is(piece, 'and') && at > 0 && is(next, ...others)) || (isBorder && next !== undefined && !is(next, 'end'))
}

interface Parts {
  from: Piece[]
  about: Piece[]
  days: Piece[]
  isUnread: boolean
  hasFiles: boolean
}

/** What each word of it tells of the mails. Null where one tells something else. */
function partsOf(pieces: readonly Piece[], mail: number): Parts | null {
  const parts: Parts = { from: [], about: [], days: [], isUnread: false, hasFiles: false }
  const isSought = is(pieces.find(isNotPolite), 'find')
  // "Busca en mi correo la factura"
  const isWithin = pieces.slice(1, mail).some((piece) => is(piece, 'within'))
  let part: 'from' | 'about' | null = null
  for (const [at, piece] of pieces.entries()) {
    const next = pieces[at + 1]
    const isNew = is(piece, 'unread') || (is(piece, 'newly') && !part)
    parts.isUnread ||= isNew
    if (is(piece, 'mail')) part = null
    else if (is(piece, ...whens) && !is(piece, 'last', 'newly')) parts.days.push(piece)
    else if (is(piece, 'attached')) parts.hasFiles = true
    else if (isNew) continue
    else if (is(piece, 'sender')) parts.from = parts.about.splice(0)
    else if (is(piece, 'off') && at > mail && !goesOn(piece, part)) part = 'from'
    else if (is(piece, 'about') && part !== 'about') part = 'about'
    else if (is(piece, 'sought') && isSought && at > mail && !part) part = 'about'
    else if (part) parts[part].push(piece)
    else if (is(piece, 'last') || countIn(piece) > 0 || is(piece, ...asking)) continue
    // "Find the invoice in my mail", and in Chinese who wrote it stands before.
    else if (!is(piece, 'end') && (at < mail ? isSought || is(next, 'sender') : isSought && isWithin)) {
      part = 'about'
      const isArticle = at > 1 && is(pieces[at - 1], 'little') && !is(pieces[at - 1], 'find')
      parts.about.push(...(isArticle ? [pieces[at - 1]!] : []), piece)
    } else if (!is(piece, 'end') || (next && !is(next, 'end'))) return null
  }
  return parts
}

/** "Banco de España" holds such a word itself, and "the day of the trip" too. */
const goesOn = ({ text }: Piece, part: string | null) => part !== null && /^(?:d[aeiou]l?|di|of)$/i.test(text)

/** Without the little words at both ends, but for "the trip". */
function wordsOf(text: string, pieces: readonly Piece[]): string {
  const left = [...pieces]
  const isIdle = (piece: Piece | undefined) =>
    piece !== undefined && is(piece, 'little', 'end', 'please', 'got', 'own', 'aloud')
  while (isIdle(left.at(-1))) left.pop()
  return left.length > 0 ? text.slice(left[0]!.start, left.at(-1)!.end) : ''
}

/** "Three" and "三封", but not "a". */
const countIn = (piece: Piece): number => {
  const text = piece.text.toLowerCase().replace(/封$/, '')
  return is(piece, 'some') ? 0 : Number(/^\d{1,2}$/.exec(text)?.[0] ?? numberWords.get(text) ?? 0)
}

/** "The last three" are three, and "the last mail" is read out whole. */
function mostOf(pieces: readonly Piece[], mail: number): number | undefined {
  const before = pieces.slice(0, mail)
  const count = before.map(countIn).find((count) => count > 0)
  if (count) return count
  const isOne = /(?:mail|correo|courriel|件)$/i.test(pieces[mail]!.text)
  // Italian has no other word for several.
  const isMany = before.some(({ text }) => /^ultim[ei]$/i.test(text))
  return isOne && !isMany && before.some((piece) => is(piece, 'last', 'read')) ? 1 : undefined
}

/** "How many unread mails do I have?" */
export function countsUnread(text: string): boolean {
  const { pieces, marks } = said(text)
  const isAsked = marks.has('many') && marks.has('mail') && (marks.has('unread') || marks.has('newly'))
  return isAsked && pieces.every((piece) => is(piece, 'many', 'mail', 'unread', 'newly', 'end', ...asking))
}

/** "Read the second one": its place in a list that was shown. */
export function mailPlace(text: string): number | null {
  const { pieces, marks } = said(text)
  const [ordinal, count = 0] = [ordinalIn(text), pieces.map(countIn).find((count) => count > 0)]
  // "The last two" are none.
  if (ordinal !== null && ordinal < 0 && count > 1) return null
  const place = ordinal ?? count
  const isPlain = (piece: Piece) =>
    ordinalIn(piece.text) !== null ||
    countIn(piece) > 0 ||
    is(piece, 'mail', 'open', 'read', 'show', 'numbered', 'end', 'little', 'it', 'please', 'aloud')
  const isOrder = marks.has('read') || marks.has('open') || marks.has('show')
  return (isOrder && pieces.every(isPlain) && place) || null
}

/** As Gmail searches. Its days would be those of California, so it is told the moments. */
export function mailQuery({ from, about, isUnread, hasFiles, period }: MailAsk, zone: string): string {
  const start = (day: string, later = 0) => {
    const at = addDays(dayOf(day)!, later)
    return Math.floor(instantIn({ ...at, h: 0, mi: 0 }, zone) / 1000)
  }
  return [
    from ? `from:(${telling(from)})` : !about && 'in:inbox',
    about && telling(about),
    isUnread && 'is:unread',
    hasFiles && 'has:attachment',
    period && `after:${start(period.from)} before:${start(period.to, 1)}`,
  ]
    .filter(Boolean)
    .join(' ')
}

/** What a mailbox's own search field takes besides words: `from:(anna lee)`, `-is:unread`. */
export const mailOperators: RegExp = /(?<!\S)-?\w+:(?:"[^"]*"|\([^)]*\)|\S+)/g

/**
 * The same search with fewer words each time, since a mailbox finds only what holds all of them. Whose mail it is and of
 * when stays as it was.
 */
export function fewerInMail(query: string): { about: string; q: string }[] {
  const [kept, words] = [query.match(mailOperators) ?? [], oneLine(query.replace(mailOperators, ' '))]
  const isPlain = words !== '' && !/[{}]/.test(query)
  return isPlain
    ? fewerWords(words).map((about) => ({ about, q: [...kept, about].join(' ') }))
    : [{ about: '', q: query }]
}

/** A mail need not hold the small words with which people speak of it. */
function telling(words: string): string {
  const all = words
    .replace(/["(){}:]/g, ' ')
    .trim()
    .split(/\s+/)
  const large = all.filter((word) => !small.test(word))
  return (large.length > 0 ? large : all).join(' ')
}

const small =
  /^(?:the|an?|my|our|of|to|for|der|die|das|den|dem|des|eine?[nrms]?|meine?[nrms]?|unsere?[nrms]?|el|la|los|las|una?|mis?|del?|al)$/i
