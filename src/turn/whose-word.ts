import { surelyOwn, vouchedFor } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { ownRecords, tellingWords } from '#memory/records-for-question'
import { sentencesOf } from '#rules/answers/deed-claims'
import { toldTongue } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { wordsOf103 } from '#rules/language/words'
import { peopleIn } from '#rules/records/mails'
import { sitesIn } from '#rules/safety/reach'
import { serviceName } from '#rules/services'
import { inPlainDigits } from '#rules/text'
import { timeWords } from '#rules/time/time-words'
import { remembered } from '#rules/worked-out-once'
import type { AnsweringTurn } from '#talk/turn-record'
import type { Sent } from '#tools/native'
import type { TurnSays } from '#turn/says'
import { placeOf } from '#understand/place-read'
import { folded, isFiller } from '#wishes/said'

// A model tells what stands in a mail like anything that it knows. So below its answer stands whose word that is, whatever was asked and whatever it
// tells, as the sources stand below an answer from the web.

/** Who has written a mail, a service or a file by its name, or a whole sentence for what has none. */
export type Origin = ({ name: string; line?: undefined } | { name?: undefined; line: string }) & {
  /** What the answer has from there. */
  words?: string
}

interface Passage {
  of: Origin
  text: string
}

export type Read = Pick<AnsweringTurn, 'chat' | 'answer' | 'message' | 'text' | 'toolContext' | 'fileContext'> &
  Partial<Pick<AnsweringTurn, 'filesFromBefore' | 'writtenBy' | 'recalled' | 'answered' | 'isOfOther'>>

/** "From the mail of …", and of several their names. */
export function originsInWords(origins: readonly Origin[], says: TurnSays, about: readonly string[] = []): string {
  const names = [...new Set(origins.flatMap(({ name }) => name ?? []))]
  const lines = [...new Set(origins.flatMap(({ line }) => line ?? []))]
  const [first = ''] = names
  // "And 1 more" would take the place of its name.
  const isMany = names.length > mostNamed + 1
  const shown = (isMany ? names.slice(0, mostNamed) : names).map(literal).join(', ')
  const place = isMany ? says('data.more', { places: shown, count: names.length - mostNamed }) : shown
  const named =
    names.length === 1 && isAddress(first) ? says('data.mail', { from: shown }) : says('data.from', { place })
  const places = [...(first ? [named] : []), ...lines]
  if (about.length > 0) return `${places.join(' ')} ${about.map(literal).join(', ')}`
  return [...new Set(places.map(asSentence))].join(' ')
}
const mostNamed = 3
const isAddress = (name: string): boolean => /^\S+@\S+$/.test(name)

/** What stands in the user's own calendar, they may have changed themselves. */
export const isOfStranger = ({ name, line }: Origin): boolean => line !== undefined || isAddress(name)

export const asSentence = (place: string): string =>
  place.replace(/\s*([:：])$/, (_, end) => (end === '：' ? '。' : '.'))

/** Whose words an answer was made of. Empty where the user sees that anyway, and for what a model knows by itself. */
export function originsOf(turn: Read, reply: string, says: TurnSays): Origin[] {
  const { answer, message, text, fileContext, filesFromBefore, answered, isOfOther } = turn
  const asked = message ? surelyOwn(message) : text
  // Those that were listed have their senders there.
  if (answer.mails?.length || (answered && !isOfOther)) return []
  const own = new Set(ownTexts(turn, asked).flatMap(signsOf))
  const question = signsOf(asked)
  const all = signsOf(reply).filter((sign) => !question.includes(sign))
  const signs = all.filter((sign) => !own.has(sign))
  const now = readNow(turn, says)
  const told = tellingMost(signs, now)
  const shared = told.flatMap((one) => one.shared)
  const isOwn = signs.length * 2 < all.length
  if (shared.length > 0 && (shared.some(isRare) || (!isOwn && shared.length * 3 >= signs.length))) {
    // A list of mails has their senders, while one address in an answer may only be whom to write to.
    const isShown = ({ of: { name = '' } }: Telling) => reply.includes(`(${name})`) || reply.includes(`<${name}>`)
    if (told.length > 1 && told.every(isShown)) return []
    const wordsWith = (signs: readonly string[]) =>
      reply.split(/\s+/).filter((word) => signsIn(word).some((sign) => signs.includes(sign)))
    return told.map(({ of, shared }) => ({ ...of, words: wordsWith(shared).join(' ') }))
  }
  // "Yes, it is ready", and "You owe them money" for what a mail calls an open amount: what was read for the question has told that.
  const isElsewhere = signs.length < all.length || signs.some(isRare)
  if (now.length > 0 && !isElsewhere) {
    const [meant] = tellingMost(question, now)
    return meant && meant.shared.length * 2 >= question.length ? [meant.of] : services(turn)
  }
  const isEvident = message?.pasted || (fileContext && !filesFromBefore)
  const isOfWeb = answer.sources?.some(({ isWritten }) => !isWritten)
  return isEvident || isOfWeb ? [] : originBefore(turn, { reply, question, signs }, says)
}

/** What the user has said here, whom they know, and what they keep that a model may have been told of with the question. */
function ownTexts(turn: Read, asked: string): string[] {
  const { chat, message } = turn
  const words = tellingWords(asked)
  const kept = ownRecords().filter(
    (text) => text.length < 200 || words.some((word) => text.toLowerCase().includes(word)),
  )
  const said = chat.messages.filter((one) => one.role === 'user' && one !== message).map(vouchedFor)
  return [...kept.slice(-200), ...said, contactsRead(turn)]
}

/** By these a text is known again: its telling words without their endings, its numbers and its sites. */
function signsIn(text: string): readonly string[] {
  // The numbers of a list count nothing.
  const plain = inPlainDigits(text).replace(/^\s*\d+[.)](?=\s|$)/gm, '')
  const numbers = plain.match(/(?<![\p{L}\d.-])\d+(?:[.,:]\d+)*(?![\p{L}\d])/gu) ?? []
  const bare = plain.replace(/\S*\p{L}\.\p{L}\S*/gu, ' ')
  const days = wordsOf103(bare).filter((word) => timeWords.get(word)?.some(({ sense }) => isDay.test(sense)))
  const short = wordsOf103(bare).filter((word) => /^\p{Script=Latin}{3}$/u.test(word) && !isFiller(word))
  const words = [...tellingWords(bare), ...short, ...days].filter((word) => !/^\d+$/.test(word))
  const all = [
    ...words.map((word) =>
      folded(word)
        .replace(/(?:es|en|s|n|e)$/, '')
        .slice(0, 5),
    ),
    ...numbers.map((number) =>
      number
        .replace(/[.,](?=\d{3}(?!\d))/g, '')
        .replace(/[.,:]/g, '.')
        .replace(/\.00?$/, ''),
    ),
    ...sitesIn(text),
  ]
  return [...new Set(all)]
}
export const signsOf = remembered(signsIn, 300)
const isDay = /^(?:weekday|month|day|part)$/

/** A site or a long number is nowhere by chance. */
const isRare = (sign: string): boolean => /\p{L}\.\p{L}|\d\D?\d\D?\d/u.test(sign)

interface Telling {
  of: Origin
  shared: string[]
}

/** Each mail that tells something of it which none of the others does. */
function tellingMost(signs: readonly string[], passages: readonly Passage[]): Telling[] {
  const found = new Map<Passage, Telling>()
  for (let [left, least] = [signs, 1]; ; least = 2) {
    const counted = passages.map((one) => {
      const there = signsOf(one.text)
      return { one, shared: left.filter((sign) => there.includes(sign)) }
    })
    const best = counted.toSorted((one, other) => other.shared.length - one.shared.length)[0]
    if (!best || best.shared.length < least) break
    found.set(best.one, { of: best.one.of, shared: best.shared })
    left = left.filter((sign) => !best.shared.includes(sign))
  }
  return passages.flatMap((one) => found.get(one) ?? [])
}

/** Mails by who has sent them, and all else that services have told. */
export function readNow(turn: Read, says: TurnSays): Passage[] {
  const { writtenBy = [] } = turn
  const mails = writtenBy.map((one) => ({ of: originOf(one, says), text: `${one.from}\n${one.text}` }))
  const others = servicesRead(turn).flatMap(({ service, text }): Passage[] => {
    const isOfMails = writtenBy.some(({ from }) => text.includes(from))
    return service === 'gcontacts' || isOfMails ? [] : [{ of: { name: serviceName(service) }, text }]
  })
  return [...mails, ...others]
}

const servicesRead = ({ toolContext, answer }: Read): { service: string; text: string }[] =>
  toolContext.split('<<<END UNTRUSTED>>>').flatMap((piece) => {
    const [head = '', text] = piece.split('<<<UNTRUSTED source=connector>>>')
    const service = /connector_call (\w[\w-]*)/.exec(head)?.[1] ?? answer.readFrom?.[0]
    return text && service ? { service, text } : []
  })

/** The user knows them. */
export const contactsRead = (turn: Read): string =>
  servicesRead(turn)
    .flatMap(({ service, text }) => (service === 'gcontacts' ? text : []))
    .join('\n')

const services = ({ answer }: Read): Origin[] =>
  (answer.readFrom ?? []).flatMap((id) => (id === 'gcontacts' ? [] : { name: serviceName(id) }))

const originOf = ({ from, isInvitation }: Sent, says: TurnSays): Origin =>
  isInvitation
    ? { line: says('data.invitation', { from: literal(from) }) }
    : { name: peopleIn(from)[0]?.address ?? from }

interface Made {
  reply: string
  question: readonly string[]
  signs: readonly string[]
}

/** Of what was read before, that which has most of the answer. Beside a letter people ask many another thing. */
function originBefore(turn: Read, made: Made, says: TurnSays): Origin[] {
  const { chat, message, recalled = [] } = turn
  const at = message ? chat.messages.indexOf(message) : -1
  const before = chat.messages.slice(0, at < 0 ? undefined : at)
  const told = [...recalled, ...before].flatMap((one) => passagesOf(one, chat, says))
  const passages = [...told, ...filesBefore(turn)]
  const counted = passages.map(({ of, text }) => ({ of, weight: weightIn(text, made) }))
  const most = Math.max(0, ...counted.map(({ weight }) => weight))
  const best = counted.findLast(({ weight }) => weight > 0 && weight === most)
  return best ? [best.of] : []
}

/** What files say that were sent before. Each has its name above it. */
export function filesBefore({ chat, fileContext }: Read): Passage[] {
  const names = chat.messages.flatMap(({ files = [] }) => files.map(({ name }) => name))
  return fileContext.split('<<<END UNTRUSTED>>>').flatMap((piece) => {
    const [head = ''] = piece.split('<<<UNTRUSTED')
    const name = names.length === 1 ? names[0] : names.findLast((one) => head.includes(one))
    return name ? { of: { name }, text: piece } : []
  })
}

/** What others have told in a message before. */
export function passagesOf(message: Message, chat: Chat, says: TurnSays): Passage[] {
  const { content, whence, whenceEach, mails = [], readFrom = [], sources = [] } = message
  if (message.role === 'user') {
    const { pasted = [], given = [], reported = [] } = message
    const brought = [...pasted, ...given].map((text) => ({ of: { line: says('data.pasted') }, text }))
    return [...brought, ...reported.map((text) => ({ of: { line: says('data.told') }, text }))]
  }
  if (whenceEach) return whenceEach.map(({ name, text }) => ({ of: { name }, text }))
  if (whence) return [{ of: { line: whence }, text: content }]
  const place = placeOf({ mails, readFrom, sources }, chat) || readFrom.map(serviceName).join(', ')
  const isOfSeveral = mails.length > 0 && readFrom.length === 0 && !isAddress(place)
  return place ? [{ of: isOfSeveral ? { line: says('data.mails') } : { name: place }, text: content }] : []
}

/** A long text has nearly each word somewhere: what an answer is made of stands there together, in a few sentences. */
const piecesOf = remembered(
  (text) =>
    text.match(/[\s\S]{1,500}(?:[.!?]\s|[。！？\n]|$)|[\s\S]{1,500}/g)?.map((piece) => new Set(signsIn(piece))) ?? [],
  100,
)

/** How much of an answer stands in such a text: none where it may be so by chance. */
function weightIn(text: string, { reply, question, signs }: Made): number {
  const [tongue, other] = [toldTongue(reply), toldTongue(text)]
  const isOtherTongue = tongue && other && tongue !== other
  const sought = isOtherTongue ? signs.filter(isRare) : signs
  const weights = sentencesOf(reply).map((sentence) => {
    const said = signsOf(sentence).filter((sign) => sought.includes(sign))
    const shared = piecesOf(text).map((piece) => {
      const count = said.filter((sign) => piece.has(sign)).length
      const isAsked = question.length === 0 || isOtherTongue || question.some((sign) => piece.has(sign))
      return count * 3 >= said.length && count >= (isAsked ? Math.min(2, said.length) : 2) ? count : 0
    })
    return { all: said.length, shared: Math.max(0, ...shared) }
  })
  const [all, shared] = (['all', 'shared'] as const).map((part) => weights.reduce((sum, one) => sum + one[part], 0))
  return shared! * 3 >= all! ? shared! : 0
}
