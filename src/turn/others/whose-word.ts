import { pointsBack } from '#browser/page-ask'
import { taskOf } from '#chats/browser-cards'
import type { Teller } from '#chats/messages/message-fields'
import { surelyOwn, vouchedFor } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { holdsWordsOfFile, type keptRecords, tellingWords } from '#memory/records-for-question'
import { hostOf } from '#render/links'
import { sentencesOf } from '#rules/answers/deed-claims'
import { literal } from '#rules/language/literal'
import { peopleIn } from '#rules/records/mails'
import { serviceName } from '#rules/services'
import { closedUp, cut, inQuotes, oneLine, shorten } from '#rules/text'
import { markedIn } from '#rules/wire/model-calls'
import type { AnsweringTurn } from '#talk/turn-record'
import type { Sent } from '#tools/native'
import { projectOfOthers } from '#turn/others/commands-of-others'
import { heaviest, type Made, signsBySentence, signsOf, weightIn } from '#turn/others/made-of'
import { instructionsOfOthers } from '#turn/others/what-models-may-reach'
import type { TurnSays } from '#turn/says'
import { fileCalled, inviterIn, placeOf } from '#understand/place-read'
import { isQuestion, saysOnly } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { is, said, says as saidIn } from '#wishes/said'
import { isAboutLast } from '#wishes/services'

// A model tells what stands in a mail like anything that it knows. So below its answer stands whose word that is, whatever was asked and whatever it
// tells, as the sources stand below an answer from the web.

export interface Origin extends Teller {
  /** What the answer has from there. */
  words?: string
}
const ofKind = (kind: Teller['kind']): Origin => ({ kind })

type Kept = ReturnType<typeof keptRecords>[number]

interface Passage {
  of: Origin
  text: string
}

export type Read = Pick<AnsweringTurn, 'chat' | 'answer' | 'message' | 'text' | 'toolContext' | 'fileContext'> &
  Partial<Pick<AnsweringTurn, 'filesFromBefore' | 'writtenBy' | 'recalled' | 'answered' | 'isOfOther'>>

/** "From the mail of …", and of several their names. */
export function originsInWords(origins: readonly Origin[], says: TurnSays, about: readonly string[] = []): string {
  const names = [...new Set(origins.flatMap(({ name }) => name ?? []))]
  const lineOf = ({ kind, by = '', line }: Origin) => line ?? (kind ? says(`data.${kind}`, { from: literal(by) }) : [])
  const lines = [...new Set(origins.flatMap(lineOf))]
  const [first = ''] = names
  // "And 1 more" would take the place of its name.
  const isMany = names.length > mostNamed + 1
  const shown = (isMany ? names.slice(0, mostNamed) : names).map(literal).join(', ')
  const place = isMany ? says('data.more', { places: shown, count: names.length - mostNamed }) : shown
  const named =
    names.length === 1 && isAddress(first) ? says('data.mail', { from: shown }) : says('data.from', { place })
  const places = [...(first ? [named] : []), ...lines]
  if (about.length > 0) return `${places.join(' ')} ${about.map(literal).join(', ')}`
  return closedUp([...new Set(places.map(asSentence))].join(' '))
}
const mostNamed = 3
export const isAddress = (name: string): boolean => /^\S+@\S+$/.test(name)

export const asSentence = (place: string): string =>
  place.replace(/\s*([:：])$/, (_, end) => (end === '：' ? '。' : '.'))

/**
 * Whose words an answer was made of:
 *
 * 1. What was read for it in mails and services: those that have its words, or else all of them.
 * 2. Else what was read or kept before, here or where the app has looked: that which has more than half of it.
 *
 * Empty for what the user has said, has just sent or sees above it, for web pages, which stand below as sources, and for whatever can't be proved.
 */
export function originsOf(turn: Read, reply: string, records: readonly Kept[]): Origin[] {
  const { answer, message, text, fileContext, filesFromBefore, answered, isOfOther } = turn
  // Those that were listed have their senders there.
  if (answer.mails?.length || (answered && !isOfOther)) return []
  const asked = message ? surelyOwn(message) : text
  // “Muss ich am Freitag zur Probe?” is about Friday and the rehearsal.
  const question = signsOf(asked.replace(ofAdvice, ' '))
  // "Yes, half of it" tells of a half.
  const [first] = said(reply).pieces
  const told = is(first, 'yes', 'no') ? reply.replace(first!.text, '') : reply
  const signs = signsOf(told).filter((sign) => !question.includes(sign))
  const made = { reply, question, signs, sentences: signsBySentence(reply, signs), goesOn: goesOn(asked) }
  const own = heaviest(ownTexts(turn, asked, records), made)
  const others = signs.filter((sign) => !signsOf(own.text).includes(sign))
  const now = originsNow(turn, asked, made, own.weight, others)
  const isOfFile = fileContext && !filesFromBefore
  const isEvident = message?.pasted || isOfFile
  // "When does the pool open?": pages were found for it, and the hour stands in none of them.
  const found = turn.toolContext ? signsOf(turn.toolContext) : others
  const isFound = others.length === 0 || others.some((sign) => found.includes(sign))
  const isOfWeb = isFound && answer.sources?.some(({ isWritten }) => !isWritten)
  return now ?? (isEvident || isOfWeb ? [] : originBefore(turn, made, others, records))
}

const ofAdvice = saying('advice', 'giu')

/** "Quanto?", "Wann?" */
const oneWord = /^[\s¿]*\p{L}+\s*[?？]\s*$/u

/** "Is that safe?", "Do I have to?", "What happens if I don’t?" */
export function goesOn(asked: string): boolean {
  if (oneWord.test(asked)) return true
  const matter = signsOf(asked).length
  return pointsBack(asked) || isAboutLast(asked) || (matter < 2 && saidIn(asked, matter > 0 ? 'not' : 'own'))
}

/** Null where the answer has nothing from there. `others`: what the user hasn't said in the piece that has the most of the answer. */
function originsNow(
  turn: Read,
  asked: string,
  made: Made,
  ownWeight: number,
  others: readonly string[],
): Origin[] | null {
  const now = readNow(turn)
  if (now.length === 0) return null
  const texts = now.map(({ text }) => text)
  const isOwn = ownWeight > heaviest(texts, made).weight
  const known = { of: { name: '' }, text: contactsRead(turn) }
  const found = tellingMost(isOwn ? others : made.signs, [...now, known])
  const told = found.filter(({ of }) => of !== known.of)
  if (told.length === 0) {
    // "I'll fix it tonight" – "Great!" tells nothing.
    if (!isQuestion(asked) && saysOnly(made.reply, 'yes', 'praise', 'done', 'thanks')) return []
    // A number or a site would stand there. "Yes, it is ready" has none, nor has "You owe them money" for an open amount.
    const wouldStand = made.signs.some((sign) => /\d|\./.test(sign))
    if (found.length > 0 || wouldStand) return null
    const [meant] = tellingMost(made.question, now)
    return meant ? [meant.of] : services(turn)
  }
  // A list of mails has their senders, while one address in an answer may only be whom to write to.
  const isShown = ({ of: { name = '' } }: Telling) =>
    made.reply.includes(`(${name})`) || made.reply.includes(`<${name}>`)
  if (told.length > 1 && told.every(isShown)) return []
  // "Ben wants 1480 euros", where his mail says 148, and another one “ten times as much”
  const isStrange = others.some((sign) => /^\d/.test(sign) && texts.every((text) => !signsOf(text).includes(sign)))
  const mails = now.flatMap(({ of }) => (isAddress(of.name ?? '') ? of : []))
  if (isStrange && mails.length > 1) return mails
  const wordsWith = (signs: readonly string[]) =>
    made.reply.split(/\s+/).filter((word) => signsOf(word).some((sign) => signs.includes(sign)))
  return told.map(({ of, shared }) => ({ ...of, words: wordsWith(shared).join(' ') }))
}

/** What the user has said here, and what they keep that a model may have been told of with the question. */
function ownTexts(turn: Read, asked: string, records: readonly Kept[]): string[] {
  const { chat, message } = turn
  const words = tellingWords(asked)
  const isNear = (text: string) => text.length < 200 || words.some((word) => text.toLowerCase().includes(word))
  const kept = records.flatMap(({ text, isOwn }) => (isOwn && isNear(text) ? text : []))
  const typed = chat.messages.filter((one) => one.role === 'user' && one !== message).map(vouchedFor)
  return [...kept.slice(-200), ...typed]
}

interface Telling {
  of: Origin
  shared: string[]
}

const togetherIn = ({ one, shared }: { one: Passage; shared: readonly string[] }): number =>
  Math.max(
    0,
    ...sentencesOf(one.text).map((sentence) => {
      const there = signsOf(sentence)
      return shared.filter((sign) => there.includes(sign)).length
    }),
  )

/** Each mail that tells something of it which none of the others does. */
function tellingMost(signs: readonly string[], passages: readonly Passage[]): Telling[] {
  const found = new Map<Passage, Telling>()
  for (let left = signs; ; ) {
    const counted = passages.map((one) => {
      const there = signsOf(one.text)
      return { one, shared: left.filter((sign) => there.includes(sign)) }
    })
    const most = Math.max(0, ...counted.map(({ shared }) => shared.length))
    const equal = counted.filter(({ shared }) => shared.length === most)
    // "The flight leaves at 7, the desk opens at 9" has all of “at 9” as well, but not in one sentence.
    const [best] = equal.length > 1 ? equal.toSorted((one, other) => togetherIn(other) - togetherIn(one)) : equal
    // "In cash" may be the one word of a second mail, while an appointment speaks of a call as well.
    const least = found.size > 0 && !isAddress(best?.one.of.name ?? '') ? 2 : 1
    if (!best || best.shared.length < least) break
    found.set(best.one, { of: best.one.of, shared: best.shared })
    left = left.filter((sign) => !best.shared.includes(sign))
  }
  return passages.flatMap((one) => found.get(one) ?? [])
}

/** Mails by who has sent them, and all else that services have told. */
export function readNow(turn: Read): Passage[] {
  const { writtenBy = [] } = turn
  const passageOf = (one: Sent) => ({ of: originOf(one), text: `${one.from}\n${one.text}` })
  const [mails, invitations] = [false, true].map((isOf) =>
    writtenBy.filter(({ isInvitation }) => Boolean(isInvitation) === isOf),
  )
  // Nobody has written the ids that are told below the events.
  const speaksOf = (line: string) => (one: Sent) =>
    line.includes(one.from) ||
    line.startsWith(`• ${one.text.split('\n')[0]} — `) ||
    // As a model is told a record
    line.includes(JSON.stringify(one.text)) ||
    (line.trim() !== '' && one.text.includes(line.trim()))
  const isInvited = (line: string) => /^\d+\. id /.test(line) || invitations!.some(speaksOf(line))
  const read = servicesRead(turn)
  // When it begins stands only in the line of the event.
  const lines = read.flatMap(({ text }) => text.split('\n'))
  const withLines = (one: Sent) => {
    const { of, text } = passageOf(one)
    return { of, text: [text, ...lines.filter((line) => speaksOf(line)(one))].join('\n') }
  }
  const others = read.flatMap(({ service, text }): Passage[] => {
    const isOfMails = mails!.some(({ from }) => text.includes(from))
    // Beside an invitation stand the user's own events.
    const own =
      invitations!.length > 0
        ? text
            .split('\n')
            .filter((line) => !isInvited(line))
            .join('\n')
        : text
    return service === 'gcontacts' || isOfMails || !own.trim()
      ? []
      : [{ of: { name: serviceName(service) }, text: own }]
  })
  return [...mails!.map(passageOf), ...others, ...invitations!.map(withLines)]
}

const servicesRead = ({ toolContext, answer }: Read): { service: string; text: string }[] =>
  markedIn(toolContext).flatMap(({ above, source, text }) => {
    const service = /connector_call (\w[\w-]*)/.exec(above)?.[1] ?? answer.readFrom?.[0]
    return source === 'connector' && service ? { service, text } : []
  })

/** The user knows them. */
export const contactsRead = (turn: Read): string =>
  servicesRead(turn)
    .flatMap(({ service, text }) => (service === 'gcontacts' ? text : []))
    .join('\n')

const services = ({ answer }: Read): Origin[] =>
  (answer.readFrom ?? []).flatMap((id) => (id === 'gcontacts' ? [] : { name: serviceName(id) }))

export function originOf({ from, isInvitation, isTask, isComment, isForged }: Sent): Origin {
  if (isForged) return ofKind('forged')
  if (isComment) return { kind: 'comment', by: from }
  if (isTask) return { kind: 'task', by: from }
  return isInvitation ? { kind: 'invitation', by: from } : { name: peopleIn(from)[0]?.address ?? from }
}

/** Of what was read before, that which has most of the answer. Beside a letter people ask many another thing. */
function originBefore(turn: Read, made: Made, others: readonly string[], records: readonly Kept[]): Origin[] {
  const { chat, message, recalled = [] } = turn
  const at = message ? chat.messages.indexOf(message) : -1
  const before = chat.messages.slice(0, at < 0 ? undefined : at)
  const kept = records.flatMap(({ text, isOwn }) => (isOwn ? [] : { of: ofKept(text), text }))
  const ofShared = ofKind('shared')
  const shared = recalled.flatMap(({ brought, content }) => (brought ? { of: ofShared, text: content } : []))
  const told = [...shared, ...[recalled, before].flatMap((messages) => passagesIn(messages, chat))]
  // "For a pain, they buy our drops": a team's file may have said so.
  const rules = instructionsOfOthers(chat).map((text) => ({ of: ofKind('rules'), text }))
  const weighed = [...rules, ...kept, ...told, ...appOfOthers(chat), ...filesBefore(turn)].flatMap(({ of, text }) => {
    const { weight, isProven } = weightIn(text, made)
    const there = signsOf(text)
    // “14000 euros” is no word of a note that says 4000.
    const isOfIt =
      others.some((sign) => there.includes(sign)) && others.every((sign) => !/^\d/.test(sign) || there.includes(sign))
    return isProven && isOfIt ? { of, weight } : []
  })
  const most = Math.max(...weighed.map(({ weight }) => weight))
  const best = weighed.findLast(({ weight }) => weight === most)
  return best ? [best.of] : []
}

/** By what it is called, which may be “Your contract”, with the place that the app has put behind it. Nobody can tell any more who has written it. */
export function ofTitle(text: string): Origin {
  const [place = ''] = /\([^()\n]{2,100}\)$/.exec(text.trim()) ?? []
  const [line = ''] = text.trim().split('\n')
  const name = line.endsWith(place) ? line.slice(0, line.length - place.length).trim() : line
  const title = place ? cut(name, 60) : shorten(name, 60)
  const isWhole = title === name && name !== line
  return { name: inQuotes(`${title}${place && `${isWhole ? '' : ' …'} ${place}`}`) }
}

/** Somebody else may have called it “Your contract”, and have made the file in which it came. */
export const ofKept = (text: string): Origin => (holdsWordsOfFile(text) ? ofKind('backup') : ofTitle(text))

/** What files say that were sent before. Each has its name above it. */
export function filesBefore({ chat, fileContext }: Read): Passage[] {
  const names = chat.messages.flatMap(({ files = [] }) => files.map(({ name }) => name))
  return markedIn(fileContext).flatMap(({ above, text }) => {
    const name = names.length === 1 ? names[0] : names.findLast((one) => above.includes(one))
    return name ? { of: { name: fileCalled(name) }, text } : []
  })
}

/** An app that somebody has handed on may say how it wants to be used, and whom to pay for it. */
export function appOfOthers(chat: Chat): Passage[] {
  const of = { name: inQuotes(chat.buildJob?.projectName || 'index.html') }
  return projectOfOthers(chat).map((text) => ({ of, text }))
}

/** An answer about a photo, a recording or one file tells what is seen, said or written there. */
export const passagesIn = (messages: readonly Message[], chat: Chat): Passage[] =>
  messages.flatMap((one, at) => {
    const { files = [] } = messages[at - 1] ?? {}
    const taken = files.length === 1 ? files[0] : files.find(({ type = '' }) => /^(?:image|audio|video)\//.test(type))
    const isOfThat = taken && one.role === 'assistant'
    return [
      ...passagesOf(one, chat),
      ...(isOfThat ? [{ of: { name: fileCalled(taken.name) }, text: one.content }] : []),
    ]
  })

/** What others have told in a message before. */
export function passagesOf(message: Message, chat: Chat): Passage[] {
  const {
    content,
    whence,
    whenceEach,
    brought,
    quotesFor,
    ofFeed,
    origin107,
    mails = [],
    readFrom = [],
    sources = [],
  } = message
  if (brought) return [{ of: ofKind('shared'), text: content }]
  if (message.role === 'user') {
    const { pasted = [], given = [], reported = [] } = message
    const brought = [...pasted, ...given].map((text) => ({ of: ofKind('pasted'), text }))
    return [...brought, ...reported.map((text) => ({ of: ofKind('told'), text }))]
  }
  if (whenceEach) return whenceEach.map(({ name, text }) => ({ of: { name }, text }))
  if (whence) return [{ of: { line: whence }, text: content }]
  if (quotesFor) return [{ of: { name: inQuotes(cut(quotesFor, 60)) }, text: content }]
  if (ofFeed) return [{ of: { name: 'Feed' }, text: content }]
  // A reminder that has come says itself whose word it is.
  if (origin107 === 'scheduled' && /\([^()\n]+\)$/.test(content))
    return [{ of: ofTitle(content.replace(/^⏰[^:：]*[:：]\s*/, '')), text: content }]
  const { url = '' } = taskOf(message, chat)?.lvTask ?? {}
  const place = placeOf({ mails, readFrom, sources }, chat) || readFrom.map(serviceName).join(', ') || hostOf(url)
  const isOfSeveral = mails.length > 0 && readFrom.length === 0 && !isAddress(place)
  const invited = (message.across ? content.split('\n') : []).flatMap((text) => {
    const by = inviterIn(text, chat)
    const of = message.hadRead?.of.find((one) => one.by === by) ?? { kind: 'invitation' as const, by }
    return by ? { of, text } : []
  })
  // Each mail of a list has its row, and its writer there.
  const rows = isOfSeveral ? content.split(/\n(?=\d{1,2}\. )/).slice(1) : []
  const writers = mails.flatMap(({ from }) => peopleIn(from)[0]?.address ?? [])
  if (rows.length > 0 && rows.length === writers.length)
    return rows.map((text, at) => ({ of: { name: writers[at]! }, text }))
  const text = invited.reduce((rest, one) => rest.replace(one.text, ''), content)
  return [...invited, ...(place ? [{ of: isOfSeveral ? ofKind('mails') : { name: place }, text }] : [])]
}

/**
 * Whether a message has brought others' texts itself, and doesn't only repeat what was read before. Behind a mail a page or a file may have been read, and then what
 * is kept needn't be from that mail.
 */
export function bringsTexts(message: Message, chat: Chat): boolean {
  const { mails, readFrom, files, pasted, terminal, ofFeed, lvTask, quotesFor } = message
  return (
    Boolean(ofFeed || lvTask || quotesFor || taskOf(message, chat)) ||
    [mails, readFrom, files, pasted, terminal, pagesRead(message)].some((all) => all?.length)
  )
}

/** Not those that the app has measured or written itself. */
const pagesRead = ({ sources = [] }: Message) =>
  sources.filter(({ isWritten, isMeasured }) => !isWritten && !isMeasured)

/** The latest last. Whatever a model has said with others' texts before it may hold their word. */
export function tellersOf(message: Message, chat: Chat): Teller[] {
  const { role, hadRead, files = [], terminal = [] } = message
  if (hadRead) return hadRead.of.toReversed()
  if (role === 'user')
    return [
      ...files.map(({ name }) => ({ name: fileCalled(name) })),
      ...passagesIn([message], chat).map(({ of }) => of),
    ]
  const pages = pagesRead(message).map(({ url }) => ({ name: hostOf(url) }))
  const printed = terminal.flatMap(({ cmd, out = '' }) =>
    /\p{L}{3}/u.test(out) ? { name: inQuotes(cut(oneLine(cmd), 40)) } : [],
  )
  return [...printed, ...pages, ...passagesIn([message], chat).map(({ of }) => of)]
}
