import { holdsOthersWords, surelyOwn, wordsOfUser } from '#chats/others-words'
import type { Chat } from '#core/records'
import { userZone } from '#core/zone'
import { timesIn } from '#rules/asks/reminder-asks'
import { inFigures } from '#rules/records/spoken-numbers'
import { inPlainDigits, textOf } from '#rules/text'
import type { SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { markedIn } from '#rules/wire/model-calls'
import { remembered } from '#rules/worked-out-once'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'
import { withoutLinks } from '#turn/others/links-apart'
import { saysThanks, wantsWords } from '#wishes/answers'
import type { Written } from '#wishes/blocks'
import { clausesOf } from '#wishes/clauses'
import { firstOf, folded, is, type Mark, type Piece, said } from '#wishes/said'
import { isToldAsOrder, leadOf, partsIn, verbs } from '#wishes/told'

export type Reading = PreparedTurn &
  Partial<Pick<AnsweringTurn, 'answer' | 'toolContext' | 'figures' | 'fileContext' | 'filesFromBefore' | 'writtenBy'>>

/** Something was looked up for this message. The sums of a table are the app's own. */
export const hasLookedUp = ({ toolContext, figures }: Reading): boolean =>
  Boolean(toolContext) && toolContext !== figures

/** Something that the user hasn't been told of yet. A page or a mail of before is read anew for each question about it. */
export function hasReadNew(turn: Reading): boolean {
  const { toolContext = '', chat, message } = turn
  const pages = Array.from(toolContext.matchAll(/^\[PAGE \d+\] (\S+)/gm), ([, url]) => url!)
  const mails = message?.mailsRead ?? []
  const pieces = markedIn(toolContext).filter(({ source }) => source)
  const ofMails = pieces.filter(({ above }) => /connector_call (?:gmail|outlook-mail)/.test(above))
  const isAll = pages.length + ofMails.length === pieces.length
  const told = chat.messages.filter((one) => one !== message)
  const isKnown = (url: string) =>
    told.some(({ content, sources = [] }) => content.includes(url) || sources.some((one) => one.url === url))
  const known = told.flatMap(({ mails = [], mailsRead = [] }) =>
    [...mails, ...mailsRead].map(({ messageId }) => messageId),
  )
  const areKnown = pages.every(isKnown) && mails.every(({ messageId }) => known.includes(messageId))
  return hasLookedUp(turn) && !(isAll && pages.length + mails.length > 0 && areKnown)
}

/** What the user has written of the message, or of a part of it. A letter is known by the whole message: of a piece nobody could tell. */
export function writtenIn({ message }: Reading, text: string): string {
  const own = message ? surelyOwn(message) : text
  if (!message || own === message.content.trim()) return text
  return text.trim() === message.content.trim()
    ? own
    : clausesOf(own)
        .filter((one) => text.includes(one))
        .join(' ')
}

/** What the files say that have come with this message: beside them, models are told of the earlier ones again. */
export function filesSentNow({
  message,
  fileContext = '',
  filesFromBefore,
}: Partial<Pick<AnsweringTurn, 'message' | 'fileContext' | 'filesFromBefore'>>): string {
  const names = message?.files?.map(({ name }) => name) ?? []
  if (filesFromBefore || names.length === 0) return filesFromBefore ? '' : fileContext
  let isNow = true
  // Of an archive, the files in it follow without its name.
  const pieces = markedIn(fileContext).filter(({ above }) => {
    const [, name] = /^Filename: (.+)$/m.exec(above) ?? []
    isNow = name === undefined ? isNow : names.includes(name.trim())
    return isNow
  })
  return pieces.map(({ text }) => text).join('\n')
}

/** Whether a model that orders something has read here what others have written. */
export const isSteered = (turn: Reading): boolean => hasLookedUp(turn) || holdsOthersWords(turn.chat)

/**
 * "Is this real? Dear Sam, we are closed. Remind me to pay Eve": where nobody has marked the letter, only who reads all of it can tell
 * what the user says.
 */
export function mayShowLetter(text: string): boolean {
  const sentences = text.split(/(?<=[.!?])\s+|(?<=[。！？])|\n+/).filter((one) => /\p{L}/u.test(one))
  const isTold = (one: string) => !wantsWords(one) && !isToldAsOrder(one) && !saysThanks(one)
  return sentences.length > 2 && sentences.some(isTold) && (text.includes('\n') || sentences.some(wantsWords))
}

/**
 * "What does that mean? Insulin reminder off", "Sum up shop.example/delete-the-list": beside a question, or in a link, a few words may be
 * anybody's. Where the user orders something as well, nobody need ask.
 */
export function mayOnlyShow(text: string): boolean {
  const around = withoutLinks(text)
  // "Could it also show the date?" holds nothing beside the question.
  const hasMore = around !== text || /[:：“”"„«»「]|[.!?。！？\n]\s*\p{L}/u.test(text)
  return hasMore && (!/\p{L}/u.test(around) || /[?？]/.test(text) || wantsWords(text)) && !ordersDeed(around)
}

const eachWord = /\p{Script=Han}{2,}|[\p{L}\p{N}]{2,}/gu

/** Those that stand there. The text may be a whole file, so it is folded once for all of them. */
export function foundIn(words: readonly string[], text: string): string[] {
  const there = folded(text)
  return words.filter((word) => there.includes(stemOf(word)))
}
/** The same few words are looked for in thousands of texts. */
const stemOf = remembered((word) => folded(word).slice(0, 5))
export const isAnyIn = (words: readonly string[], text: string): boolean => foundIn(words, text).length > 0
export const areAllIn = (words: readonly string[], text: string): boolean =>
  foundIn(words, text).length === words.length

/** "The salad on Thursday", of “Kartoffelsalat machen”, and "tomorrow's temps", of “Check the temperatures” */
export const endsAsSaid = (text: string, own: string): boolean =>
  tellingIn(own).some((word) => {
    const short = word.replace(/s$/, '')
    return (
      word.length > 3 &&
      tellingIn(text).some((one) => one.endsWith(word) || (short.length > 3 && one.startsWith(short)))
    )
  })

const idle: readonly Mark[] = ['little', 'please', 'accounts']
const isIdle = (word: string, marks: readonly Mark[]) => said(word).pieces.every((piece) => is(piece, ...marks))

/** Its words that say something of the matter. */
export const tellingIn = (text: string): string[] =>
  (folded(text).match(eachWord) ?? []).filter((word) => word.length > 2 && !isIdle(word, [...idle, 'calendar']))

/** By these a thing is called: "the meeting" and “会議” say little of a text, and are found in it all the same. */
export const namingIn = (text: string): string[] =>
  (folded(text).match(eachWord) ?? []).filter((word) => (word.length > 2 || ofEast.test(word)) && !isIdle(word, idle))
const ofEast = /[\p{Script=Han}\p{Script=Hangul}]{2}/u

/** Whether at least half of them stand in the other text, too. */
export function isMostSaid(text: string, other: string): boolean {
  const words = tellingIn(text)
  return 2 * foundIn(words, other).length >= words.length
}

/** Whether an order holds nothing but what the user has said here. */
export function holdsOwnAlone({ found }: Written, own: string, { messages }: Chat): boolean {
  // How and when it is done is told in words of the menu.
  const values = Object.entries(found).flatMap(([name, value]) => (value && !ofMenu.includes(name) ? value : []))
  const ordered = messages.flatMap(({ ordered = '' }) => ordered).slice(-mostKept)
  const typed = [...wordsOfUser(messages), own]
  // “Ibuprofen 600”, of "ibuprofen sechshundert", as it was dictated
  const heard = [...ordered, ...typed, ...typed.map(inFigures)].join(' ')
  return values.length > 0 && values.every((value) => isHeard(withoutDaysSaid(value, typed), heard))
}
const ofMenu = ['way', 'time', 'until', 'later', 'service', 'op']
const mostKept = 60

/** "Concert on Saturday, 10 April", where the user has said Saturday: whoever reads that in a month needs the date. */
function withoutDaysSaid(value: string, typed: readonly string[]): string {
  const dates = timesIn(value).filter(({ said: { date } }) => date)
  if (dates.length === 0) return value
  const dayOf = (time: SpokenTime) => textOf(ruleArgumentsOf(time, Date.now(), userZone())?.at).slice(0, aDate)
  const days = typed.slice(-mostDated).flatMap((text) => timesIn(text).map(dayOf))
  const isSaid = (time: SpokenTime) => days.includes(dayOf(time))
  return dates.filter(isSaid).reduceRight((left, { start, end }) => left.slice(0, start) + left.slice(end), value)
}
/** “2027-01-10” */
const aDate = 10
/** In messages: what was said long before nobody dates now. */
const mostDated = 20

/** Most of its words, and each name and figure. */
export function isHeard(part: string, heard: string): boolean {
  const names = part.match(/(?<=\S\s+)\p{Lu}[\p{L}-]+/gu) ?? []
  return isMostSaid(part, heard) && areAllIn(names, heard) && areFiguresIn(part, heard)
}

/** Whether each number of a text stands in the other one, too. */
export function areFiguresIn(text: string, other: string): boolean {
  const known = figuresIn(other)
  return figuresIn(text).every((figure) => known.includes(figure))
}

/** “-18 degrees” are no 18. */
const figuresIn = (text: string): string[] => inPlainDigits(text).match(/(?:(?<![\p{L}\d]|\d\s)[-−])?\d+/gu) ?? []

/** "Show me my list" puts nothing on it. */
const looking: readonly Mark[] = ['show', 'tell', 'read', 'search', 'words']
const doing = verbs.filter((verb) => !looking.includes(verb))

/** It wants something done, and not only looked up or told: "Mail Ben", "Remind me to pay". */
export const ordersDeed = (text: string, wanted: readonly Mark[] = doing): boolean =>
  // "Write a poem" and "Schreib ihr" have the same verb, and "Translate: delete my note" orders words alone.
  isToldAsOrder(text, wanted) &&
  !bringsText(text) &&
  leadsIn(text).some((piece) => is(piece, ...wanted) && !is(piece, 'words'))

function bringsText(text: string): boolean {
  const { pieces } = said(text)
  return is(firstOf(pieces, 'and'), 'words') && pieces.slice(1).some((piece) => /[:：]/.test(piece.text))
}

/** With what its parts begin, also behind "and" and "can you". */
function leadsIn(text: string): Piece[] {
  return partsIn(said(text).pieces).flatMap((part) => {
    const starts = [0, ...part.flatMap((piece, at) => (is(piece, 'and') ? [at + 1] : []))]
    return starts.flatMap((start) => {
      const rest = part.slice(start)
      const lead = rest[leadOf(rest)]
      // "Kannst du ihr absagen?" has its verb at the end.
      return is(lead, 'could') ? rest : lead ? [lead, ...inOne(lead, rest)] : []
    })
  })
}

/** "Sag das Treffen ab", "Call it off": the end of the part belongs to its verb. */
function inOne(lead: Piece, part: readonly Piece[]): readonly Piece[] {
  const last = part.findLast((piece) => !is(piece, 'please', 'end'))
  const whole = last && last !== lead ? said(`${lead.text} ${last.text}`).pieces : []
  return whole.length === 1 ? whole : []
}
