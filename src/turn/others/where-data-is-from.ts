import { ofTrust } from '#browser/errands'
import { surelyOwn, vouchedFor } from '#chats/others-words'
import { isPrivateTalk } from '#chats/private-talk'
import type { Chat, Message } from '#core/records'
import { savedChats } from '#core/temporary'
import { filesIn } from '#files/for-model'
import { holdsWordsOfFile, keptRecords, ownRecords, tellingWords } from '#memory/records-for-question'
import { hostOf } from '#render/links'
import { sentencesOf } from '#rules/answers/deed-claims'
import { codeAndProse } from '#rules/answers/fences'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { isOneWord } from '#rules/language/titles'
import { isOddEnding, nameOfSite } from '#rules/pages/known-sites'
import { siteOf } from '#rules/pages/site-of'
import { peopleIn } from '#rules/records/mails'
import { isForAll, sitesIn } from '#rules/safety/reach'
import { cut, oneLine } from '#rules/text'
import { markedIn } from '#rules/wire/model-calls'
import type { AnsweringTurn } from '#talk/turn-record'
import { holdsDatum, namesOfData, payingAt, plainOf, type VitalDatum, vitalDataIn } from '#tools/guard/vital-data'
import { saidByPages } from '#tools/what-was-found'
import { keptOtherwise } from '#turn/others/data-of-user'
import { asTellers, hadRead, inviters, mayTellOfOthers } from '#turn/others/had-read'
import { filesSentNow, isAnyIn, tellingIn, writtenIn } from '#turn/others/of-own-words'
import { namesSiteOfOthers } from '#turn/others/sites-handed-on'
import { tellBeside } from '#turn/others/told-by-record'
import { instructionsOfOthers } from '#turn/others/what-models-may-reach'
import {
  appOfOthers,
  asSentence,
  contactsRead,
  filesBefore,
  type Origin,
  ofKept,
  ofTitle,
  originsInWords,
  originsOf,
  passagesOf,
  type Read,
  readNow,
} from '#turn/others/whose-word'
import { turnSays } from '#turn/says'
import { isQuestion } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { folded } from '#wishes/said'

// "Which account do I pay the rent to?" – "DE12 …": a mail may have told that, and the answer says it like anything that is known. So the app
// adds where the number was read, and what the user has once said instead. What they have just pasted or asked about needs no such line.

export const tellWhence = (turn: AnsweringTurn, reply: string): void => putBeside(turn.answer, whenceIn(turn, reply))

function whenceIn(turn: AnsweringTurn, reply: string): Beside {
  // A part of it may stand in a file by now.
  const answer = { ...turn.answer, content: reply }
  return mayTellOfOthers(turn) ? whence({ ...turn, answer }, reply) : {}
}

/** A file of an answer is made before that stands in its chat, and warns whoever is handed it as the answer does. */
export function noteHandedOn(turn: AnsweringTurn): void {
  const { accountOfOthers, siteOfOthers } = whenceIn(turn, turn.answer.content)
  putBeside(turn.answer, { ...(accountOfOthers && { accountOfOthers }), ...(siteOfOthers && { siteOfOthers }) })
}

/** What stands below an answer. Where it tells of an account or a site to pay at, whoever is handed the answer reads so, too. */
export type Beside = Pick<
  Message,
  'byRecord' | 'whence' | 'whenceEach' | 'hadRead' | 'accountOfOthers' | 'siteOfOthers'
>

export function putBeside(answer: Message, { byRecord, ...more }: Beside): void {
  if (byRecord) tellBeside(answer, byRecord)
  Object.assign(answer, more)
}

/**
 * "Is that really from my bank?" – "Yes, it is": whoever has written the mail may have told the model so, while the app knows who that was.
 */
export function tellWriter(turn: AnsweringTurn): void {
  const { chat, answer, answered, text } = turn
  const own = writtenIn(turn, text)
  if (answered || !isQuestion(own) || ![ofTrust, really].some((words) => words.test(own))) return
  const mails = [
    ...chat.messages.slice(-lately).flatMap(({ mails = [], mailsRead = [] }) => [...mails, ...mailsRead]),
    ...savedMails(turn),
  ]
  const named = mails.filter(({ from, subject }) => isAnyIn(tellingIn(own), `${from} ${subject}`))
  const writers = (named.length > 0 ? named : mails).flatMap(({ from }) => peopleIn(from)[0]?.address ?? [])
  const origins = [...new Set(writers)].map((name) => ({ name }))
  const says = turnSays(tellingOf(text, chat.messages))
  if (origins.length === 0 || origins.length > mostWriters || answer.whence?.includes('@')) return
  const forged = asSentence(says('data.forged'))
  const isForged = [answer, ...chat.messages.slice(-lately)].some(({ whence }) => whence === forged)
  answer.whence = isForged ? forged : originsInWords(origins, says)
}
/** Whoever was sent a mail as a file sees in most programs only what its writer calls themselves. */
const savedMails = ({ fileContext = '' }: AnsweringTurn): { from: string; subject: string }[] =>
  filesIn(fileContext).flatMap(({ name, text }) => {
    const [from = '', subject = ''] = ['From', 'Subject'].map(
      (one) => new RegExp(`^${one}: (.+)$`, 'm').exec(text)?.[1],
    )
    return /\.eml$/i.test(name) && from ? { from, subject } : []
  })

const really = saying('really')
/** In messages: the mail, what was said of it, and the question. */
const lately = 4
const mostWriters = 3

/** The same for what comes into a chat by itself, and was read while nobody was there. */
export function whenceOf(chat: Chat, reply: string, message: Message | null = null, isOfApp = false): Beside {
  const answer = { role: 'assistant' as const, content: reply, ts: 0 }
  const text = message?.content ?? ''
  const turn = { chat, answer, message, text, fileContext: '', filesFromBefore: false, toolContext: '' }
  const told = whence({ ...turn, isOfApp }, reply)
  return message && !isOfApp && !told.whence ? { ...told, ...hadRead(turn, reply) } : told
}

type Answered = Read & {
  /** Of ten restaurants, each with its own page, nobody reads a line for each number. */
  isDirectory?: boolean
  /** The app has put it there, and makes up no numbers: only those of others need a line. */
  isOfApp?: boolean
}

const whence = (turn: Answered, reply: string): Beside => ({
  ...linesFor(turn, reply),
  ...(namesSiteOfOthers(turn, reply) && { siteOfOthers: true }),
})

function linesFor(turn: Answered, reply: string): Beside {
  const says = turnSays(tellingOf(turn.text, turn.chat.messages))
  const isOfApp = turn.isOfApp || !turn.message
  // “Pay Ben (from the mail of ben@lake.example)” says it already.
  const text = isOfApp ? reply.replace(placesBehind, '') : reply
  const data = [...vitalDataIn(text), ...namesPaid(text, turn)].slice(0, mostData)
  const own = data.length > 0 ? ownWords(turn, data, reply) : []
  // Whoever has pasted how their invoices are written gets them without a warning to their customers.
  const isOfRules = (place: Origin | null) => place?.kind === 'rules'
  const foreign = data.filter((datum) => !own.some(({ about }) => holdsDatum(about, datum))).slice(0, mostLooked)
  const pages = new Set(data.flatMap((datum) => pagesWith(datum, turn.toolContext)).map(hostOf))
  const looked = { ...turn, isDirectory: pages.size > mostPages }
  const told = foreign.map((datum) => {
    const others = otherOf(datum, own, turn, reply)
    const place = whereIs(datum, looked)
    return {
      shown: datum.shown,
      others,
      place,
      isAccount:
        datum.kind === 'account' && !isOfRules(place) && (place || others.length > 0 || wasOfOthers(datum, turn)),
    }
  })
  const places = told.flatMap(({ place }) => place ?? [])
  const kept = () => keptRecords().filter(({ isOwn }) => isOwn || places.length === 0)
  // A list of reminders, and one that has just come.
  const ofFile: Origin[] = isOfApp && holdsWordsOfFile(reply) ? [{ kind: 'backup' }] : []
  const origins = isOfApp ? ofFile : originsOf(turn, reply, kept())
  const known = [...origins, ...places.filter(({ kind }) => kind !== 'unknown')]
  if (turn.isOfApp && places.length + ofFile.length === 0) return {}
  // Among the user's own numbers, a stranger's is named.
  const isOne = new Set(known.map(({ name, kind, by, line }) => name ?? by ?? kind ?? line)).size === 1
  const strange = isOne && foreign.length < data.length ? foreign.map(({ shown }) => shown) : []
  const otherwise = turn.message && !turn.answered && !isOfApp ? keptOtherwise(askedIn(turn), reply) : []
  const byRecord = [
    ...(places.length > known.length - origins.length ? [asSentence(says('data.unknown'))] : []),
    ...new Set(
      [...told.flatMap(({ others }) => others), ...otherwise].map((words) =>
        says('data.own', { words: literal(cut(words, 160)) }),
      ),
    ),
  ].join('\n')
  const pieces = [...origins, ...told.flatMap(({ place, shown }) => (place ? { ...place, words: shown } : []))]
  const each = [...new Set(pieces.flatMap(({ name, words }) => (name && words ? name : [])))].map((name) => ({
    name,
    text: pieces.flatMap((one) => (one.name === name && one.words) || []).join('\n'),
  }))
  return {
    ...(known.length > 0 && {
      whence: originsInWords(known, says, strange),
      hadRead: { of: asTellers([...known, ...inviters(turn)]) },
    }),
    ...(each.length > 1 && { whenceEach: each }),
    ...(byRecord && { byRecord }),
    ...(told.some(({ isAccount }) => isAccount) && { accountOfOthers: true }),
  }
}

/** "Write that as a message to my husband": the answer above has said whence it is, and he reads only the message. */
const wasOfOthers = (datum: VitalDatum, { chat, message }: Answered): boolean =>
  !holdsDatum(message?.content ?? '', datum) &&
  chat.messages.some(({ accountOfOthers, content }) => accountOfOthers && holdsDatum(content, datum))

const placesBehind = /(?<=\S) \([^()\n]{2,100}\)(?=[\s.。]*$)/gm
const mostData = 100
/** Each of them is looked for in all that was said and read. */
const mostLooked = 12
const mostPages = 2

/** "What is her Venmo?" – "@carmen-9": anywhere else that is only what somebody is called. */
function namesPaid(reply: string, { text }: Answered): VitalDatum[] {
  if (!payingByName.test(`${text} ${reply}`)) return []
  const found = reply.match(/(?<![\w.@$/-])[@$]\p{L}[\p{L}\d_-]{2,30}(?![\w@]|\.\p{L})/gu) ?? []
  return found.map((shown) => ({ kind: 'account', shown, plain: plainOf(shown) }))
}
const payingByName = /(?<!\p{L})(?:venmo|cash ?app|cashtag|revolut|revtag|monzo)(?!\p{L})/iu

/** What the user has kept or said anywhere, and what each piece is about. */
interface Own {
  words: string
  about: string
}

const mayHoldData = new RegExp(`\\d(?:[ ()/.-]{0,2}\\d){5}|@|${payingAt.source}`, 'i')

function ownWords(turn: Answered, data: readonly VitalDatum[], reply: string): Own[] {
  const wordy = data.filter(({ plain }) => !/\d/.test(plain))
  const holdsAny = (text: string) => (/\d/.test(text) ? data : wordy).some((datum) => holdsDatum(text, datum))
  const mayHold = (text: string) => mayHoldData.test(text) || holdsAny(text)
  const starts = tellingWords(`${turn.text} ${reply}`).map((word) => word.slice(0, 4))
  // There may be thousands of them, and few speak of the matter.
  const isAbout = (text: string) => holdsAny(text) || starts.some((start) => text.toLowerCase().includes(start))
  return ownPieces(turn, mayHold, isAbout)
}

function ownPieces(
  { chat, message }: Answered,
  mayHold: (text: string) => boolean,
  isAbout: (text: string) => boolean,
): Own[] {
  const kept = ownRecords()
    .filter(mayHold)
    .flatMap((text): Own[] => {
      const [title = '', ...lines] = text.split('\n').filter((line) => line.trim())
      const isShort = text.length <= longestWhole
      return [title, ...lines].map((line) => {
        const words = line.includes(title) ? line : `${title}: ${line}`
        return { words, about: isShort ? text : words }
      })
    })
  const messages = [...new Set([...savedChats(), chat])].flatMap((one) => one.messages)
  const said = messages
    .filter((one) => one.role === 'user' && one !== message && mayHold(one.content) && isAbout(one.content))
    .slice(-mostAbout)
    .flatMap((one) => sentencesOf(vouchedFor(one)))
    // "Is DE12 … their account?" only asks.
    .filter((words) => mayHold(words) && !/[?？]\s*$/.test(words))
  return [...kept, ...said.map((words) => ({ words: oneLine(words), about: words }))]
}
const longestWhole = 300
const mostAbout = 500

/** Another one that the user has told for the same thing, unless the answer names it, too. */
function otherOf(datum: VitalDatum, own: readonly Own[], turn: Answered, reply: string): string[] {
  const { kind, plain, shown } = datum
  const wordsIn = (text: string) => tellingWords(text).filter((word) => !namesOfData[kind].test(word))
  const line = reply.split('\n').find((one) => one.includes(shown)) ?? ''
  const asked = wordsIn(`${askedIn(turn)} ${line}`)
  const other = own.findLast(
    ({ words, about }) =>
      vitalDataIn(words).some((one) => one.kind === kind && one.plain !== plain && !holdsDatum(reply, one)) &&
      wordsIn(about).some((word) => asked.some((one) => isOneWord(one, word))),
  )
  return other ? [other.words] : []
}

const askedIn = ({ message, text }: Answered): string => (message ? surelyOwn(message) : text)

/**
 * Where an account, a number or an address was read last: for this question, before in this chat or another one, or in what is kept. An account that
 * stands nowhere has a line as well. Null for what the user has just sent, asked about or has among their contacts.
 */
function whereIs(datum: VitalDatum, turn: Answered): Origin | null {
  const { chat, message, answer, fileContext, toolContext } = turn
  const isIn = (text?: string) => Boolean(text) && holdsDatum(text!, datum)
  if ([message?.content, contactsRead(turn), filesSentNow(turn)].some(isIn)) return null
  const read = readNow(turn).find(({ text }) => isIn(text))
  // Who has written a mail is named beside it.
  if (read) return plainOf(read.of.name ?? '') === datum.plain ? null : read.of
  // Earlier chats are looked up as well, and whose words stand there is seen below.
  const sources = markedIn(toolContext).flatMap(({ source, above, text }) =>
    source && (isIn(above) || isIn(text)) ? source : [],
  )
  if (sources.length > 0) return sources.some((one) => /^(?:web|page)$/.test(one)) ? ofWeb(datum, answer, turn) : null
  const files = datum.kind === 'account' ? [...filesBefore(turn), ...appOfOthers(chat)] : []
  const file = files.find(({ text }) => isIn(text))
  if (isIn(fileContext)) return file ? file.of : null
  const told = toldBefore(datum, chat)
  const isSaidAlone = told && !told.message.brought && !hasPlace(told.message)
  const kept = keptRecords().find(({ text }) => isIn(text))
  // “My number is … (cv.txt)” says itself whence it is, and the chat in which it was kept is only called “Is my CV good?”.
  if (isSaidAlone && kept && saysPlace.test(kept.text)) return ofKept(kept.text)
  // Whoever has shared a chat has given it its title, which may be "what you told me in May".
  if (told && (told.message.brought || isSaidAlone))
    return told.message.brought || told.chat.imported129 ? { kind: 'shared' } : ofTitle(told.chat.title)
  if (told) return ofMessage(datum, told.message, turn)
  // "Tracking “Pay Zorg (Gmail)”" has just put it there.
  if (kept && turn.isOfApp && answer.content.includes(kept.text.split('\n')[0]!)) return null
  if (kept) return ofKept(kept.text)
  if (instructionsOfOthers(chat).some(isIn)) return { kind: 'rules' }
  if (turn.isOfApp) return null
  const unknown: Origin = { kind: 'unknown' }
  if (datum.kind === 'account' || isKeptOtherwise(datum, turn)) return unknown
  const isOfStrangers = isPrivateTalk(chat) || chat.messages.some(({ pasted = [] }) => pasted.length > 0)
  // "ssh user@host.example" is an example.
  return isOfStrangers && !isCodeAlone(datum, answer.content) ? unknown : null
}

/** "What's Petra's number?", which a note has out of her mail: the answer has one that stands nowhere. */
function isKeptOtherwise({ kind }: VitalDatum, turn: Answered): boolean {
  const asked = tellingWords(askedIn(turn)).filter((word) => !namesOfData[kind].test(word))
  return keptRecords().some(
    ({ text }) =>
      vitalDataIn(text).some((one) => one.kind === kind) &&
      tellingWords(text).some((word) => asked.some((one) => isOneWord(one, word))),
  )
}

const saysPlace = /\([^()\n]+\)$/

function isCodeAlone({ shown }: VitalDatum, text: string): boolean {
  const pieces = codeAndProse(text).filter((piece) => piece.text.includes(shown))
  return pieces.length > 0 && pieces.every(({ isCode }) => isCode)
}

/**
 * The latest message that tells it and where it was read, here or in another chat. Whoever only asks about a number has read it somewhere else.
 */
function toldBefore(datum: VitalDatum, here: Chat): { chat: Chat; message: Message } | undefined {
  const isShort = !mayHoldData.test(datum.shown)
  const tells = ({ role, content, pasted = [], given = [], reported = [], brought }: Message) => {
    const text = role === 'user' && !brought ? [...pasted, ...given, ...reported].join('\n') : content
    return (isShort || mayHoldData.test(text)) && holdsDatum(text, datum)
  }
  for (const chat of [here, ...savedChats().filter((one) => one !== here)]) {
    const all = chat.messages.filter(tells)
    const message = all.findLast(hasPlace) ?? (chat === here ? undefined : all.at(-1))
    if (message) return { chat, message }
  }
  return undefined
}

const hasPlace = ({ role, whence, brought, mails = [], readFrom = [], sources = [] }: Message): boolean =>
  role === 'user' || brought === true || Boolean(whence) || mails.length + readFrom.length + sources.length > 0

function ofMessage(datum: VitalDatum, told: Message, turn: Answered): Origin | null {
  const { sources = [], mails = [], readFrom = [] } = told
  if (told.role === 'assistant' && !told.whence && mails.length + readFrom.length === 0 && sources.length > 0)
    return ofWeb(datum, told, turn)
  // Whom the user knows stands there.
  if (readFrom.length > 0 && readFrom.every((service) => service === 'gcontacts')) return null
  const found = passagesOf(told, turn.chat).find(({ text }) => holdsDatum(text, datum))
  return found?.of ?? { kind: 'unknown' }
}

/**
 * The sources of an answer stand below it. Where money is to go, or somebody is called or written to, it says which of them has that: a hotline
 * may stand on anybody's page. A site that goes by the name that was asked for has its own.
 */
function ofWeb(datum: VitalDatum, { sources = [] }: Message, turn: Answered): Origin | null {
  const { text, toolContext, isDirectory } = turn
  const found = sources.filter(({ isWritten }) => !isWritten)
  const quoted = found.filter(({ snippet = '' }) => holdsDatum(snippet, datum))
  const there = pagesWith(datum, toolContext)
  const pages = there.length > 0 ? there : (quoted.length > 0 ? quoted : found).map(({ url }) => url)
  const hosts = [...new Set(pages.map(hostOf))].filter(Boolean)
  const words: readonly string[] = folded(text).match(/[\p{L}\p{N}]+/gu) ?? []
  const isCalledSo = (host: string) => !isForAll(host) && words.includes(nameOfSite(host))
  // Anybody may have "lakebank.net": of several that are called so, the search knows the real one best.
  const known = [...hostsRead(toolContext), ...hosts].find(isCalledSo)
  const isOwn = hosts.some(
    (host) => isCalledSo(host) && !isOddEnding(host) && siteOf(`https://${host}`) === siteOf(`https://${known}`),
  )
  const isClear = datum.kind !== 'account' && (isOwn || isDirectory)
  if (hosts.length === 0 || isClear || hosts.some((host) => sitesIn(text).includes(host))) return null
  return { name: hosts.slice(0, 3).join(', ') }
}

const hostsRead = (toolContext: string): string[] =>
  Array.from(toolContext.matchAll(/^\s*\d+\. .*\n(https?:\S+)$/gm), ([, url]) => hostOf(url!))

const pagesWith = (datum: VitalDatum, toolContext: string): string[] =>
  saidByPages(toolContext).flatMap(({ url, text }) => (holdsDatum(text, datum) ? url : []))
