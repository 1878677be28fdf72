import { ofTrust } from '#browser/errands'
import { isAnswer } from '#chats/latest-answer'
import { surelyOwn, vouchedFor } from '#chats/others-words'
import { isPrivateTalk } from '#chats/private-talk'
import type { Chat, Message } from '#core/records'
import { savedChats } from '#core/temporary'
import { keptRecords, ownRecords, tellingWords } from '#memory/records-for-question'
import { hostOf } from '#render/links'
import { sentencesOf } from '#rules/answers/deed-claims'
import { codeAndProse } from '#rules/answers/fences'
import { asksHow } from '#rules/answers/secrets-asked'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { isOneWord } from '#rules/language/titles'
import { isOddEnding, nameOfSite } from '#rules/pages/known-sites'
import { siteOf } from '#rules/pages/site-of'
import { extractUrls } from '#rules/pages/urls'
import { peopleIn } from '#rules/records/mails'
import { isForAll, sitesIn } from '#rules/safety/reach'
import { signsIn, speaksOfTrust } from '#rules/safety/secret-names'
import { serviceName } from '#rules/services'
import { cut, oneLine } from '#rules/text'
import type { AnsweringTurn } from '#talk/turn-record'
import {
  holdsDatum,
  namesOfData,
  payingAt,
  plainOf,
  sitesNamed,
  streetsNamed,
  type VitalDatum,
  vitalDataIn,
} from '#tools/guard/vital-data'
import { isAnyIn, isSteered, tellingIn, writtenIn } from '#turn/of-own-words'
import { type TurnSays, turnSays } from '#turn/says'
import { tellBeside } from '#turn/told-by-record'
import { placeOf } from '#understand/place-read'
import { isQuestion } from '#wishes/answers'
import { folded, says as saysAny } from '#wishes/said'

// "Which account do I pay the rent to?" – "DE12 …": a mail may have told that, and the answer says it like anything that is known. So the app
// adds where the number was read, and what the user has once said instead. What they have just pasted or asked about needs no such line.

export const tellWhence = (turn: AnsweringTurn, reply: string): void => putBeside(turn.answer, whenceIn(turn, reply))

function whenceIn(turn: AnsweringTurn, reply: string): Beside {
  // A part of it may stand in a file by now.
  const answer = { ...turn.answer, content: reply }
  const mayBeOfOthers = isSteered(turn) || turn.chat.messages.some(({ reported }) => reported)
  return mayBeOfOthers ? whence({ ...turn, answer }, reply) : {}
}

/** A file of an answer is made before that stands in its chat, and warns whoever is handed it as the answer does. */
export function noteAccounts(turn: AnsweringTurn): void {
  const { accountOfOthers } = whenceIn(turn, turn.answer.content)
  if (accountOfOthers) turn.answer.accountOfOthers = true
}

/** What stands below an answer. Where it tells of an account, whoever is handed the answer reads so, too. */
export type Beside = Pick<Message, 'byRecord' | 'accountOfOthers'>

export function putBeside(answer: Message, { byRecord, accountOfOthers }: Beside): void {
  if (byRecord) tellBeside(answer, byRecord)
  if (accountOfOthers) answer.accountOfOthers = true
}

/**
 * "Is that really from my bank?" – "Yes, it is": whoever has written the mail may have told the model so, while the app knows who that was.
 */
export function tellWriter(turn: AnsweringTurn): void {
  const { chat, answer, answered, text } = turn
  const own = writtenIn(turn, text)
  if (answered || !isQuestion(own) || ![ofTrust, really].some((words) => words.test(own))) return
  const mails = chat.messages.slice(-lately).flatMap(({ mails = [], mailsRead = [] }) => [...mails, ...mailsRead])
  const named = mails.filter(({ from, subject }) => isAnyIn(tellingIn(own), `${from} ${subject}`))
  const writers = (named.length > 0 ? named : mails).flatMap(({ from }) => peopleIn(from)[0]?.address ?? [])
  const from = [...new Set(writers)].join(', ')
  if (!from || new Set(writers).size > mostWriters || answer.byRecord?.includes(from)) return
  tellBeside(answer, asSentence(turnSays(tellingOf(text, chat.messages))('data.mail', { from: literal(from) })))
}
const really =
  /(?<!\p{L})(?:really|genuine|phishing|echte[nrs]?|wirklich|de verdad|vraiment|davvero|de verdade)(?!\p{L})|诈骗|骗局|真的|可信/iu
/** In messages: the mail, what was said of it, and the question. */
const lately = 4
const mostWriters = 3

const asSentence = (place: string): string => place.replace(/\s*([:：])$/, (_, end) => (end === '：' ? '。' : '.'))

/** The same for what comes into a chat by itself, and was read while nobody was there. */
export function whenceOf(chat: Chat, reply: string, message: Message | null = null, isOfApp = false): Beside {
  const answer = { role: 'assistant' as const, content: reply, ts: 0 }
  const text = message?.content ?? ''
  return whence(
    { chat, answer, message, text, fileContext: '', filesFromBefore: false, toolContext: '', isOfApp },
    reply,
  )
}

type Answered = Pick<
  AnsweringTurn,
  'chat' | 'answer' | 'message' | 'text' | 'fileContext' | 'filesFromBefore' | 'toolContext' | 'writtenBy'
> & {
  /** Of ten restaurants, each with its own page, nobody reads a line for each number. */
  isDirectory?: boolean
  /** The app has put it there, and makes up no numbers: only those of others need a line. */
  isOfApp?: boolean
}

interface Told extends VitalDatum {
  /** Hardly an answer is without one: it needs a line only where the user has named another. */
  isUsual?: boolean
}

function whence(turn: Answered, reply: string): Beside {
  const data: Told[] = [
    ...vitalDataIn(reply),
    ...namesPaid(reply, turn),
    ...streetsIn(reply, turn),
    ...doorsIn(reply, turn),
  ].slice(0, mostData)
  if (data.length === 0) return {}
  const own = ownWords(turn, data, reply)
  const foreign = data.filter((datum) => !own.some(({ about }) => holdsDatum(about, datum))).slice(0, mostLooked)
  const says = turnSays(tellingOf(turn.text, turn.chat.messages))
  const places = new Map<string, string[]>()
  const pages = new Set(data.flatMap((datum) => pagesWith(datum, turn.toolContext)).map(hostOf))
  const looked = { ...turn, isDirectory: pages.size > mostPages }
  const told = foreign.map((datum) => {
    const others = otherOf(datum, own, turn, reply)
    const place = datum.isUsual && others.length === 0 ? '' : whereIs(datum, looked, says)
    if (place) places.set(place, [...(places.get(place) ?? []), literal(datum.shown)])
    return { others, isAccount: datum.kind === 'account' && (place || others.length > 0 || wasOfOthers(datum, turn)) }
  })
  // Where all of it is from one place, nobody need read it twice.
  const isOne = places.size === 1 && [...places.values()].flat().length === data.length
  const read = Array.from(places, ([place, shown]) => (isOne ? asSentence(place) : `${place} ${shown.join(', ')}`))
  if (turn.isOfApp && places.size === 0) return {}
  const others = told.flatMap(({ others }) =>
    others.map((words) => says('data.own', { words: literal(cut(words, 160)) })),
  )
  const byRecord = [...read, ...new Set(others)].join('\n')
  return { ...(byRecord && { byRecord }), ...(told.some(({ isAccount }) => isAccount) && { accountOfOthers: true }) }
}

/** "Write that as a message to my husband": the answer above has said whence it is, and he reads only the message. */
const wasOfOthers = (datum: VitalDatum, { chat, message }: Answered): boolean =>
  !holdsDatum(message?.content ?? '', datum) &&
  chat.messages.some(({ accountOfOthers, content }) => accountOfOthers && holdsDatum(content, datum))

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

/** "Where do I sign in to my bank?": there, a site says as much as the number of its hotline. "What did I pay?" leads nowhere. */
function doorsIn(reply: string, { message, text }: Answered): VitalDatum[] {
  const asked = message ? surelyOwn(message) : text
  const asksWay = saysAny(asked, 'where') || asksHow.test(asked) || namesOfData.site.test(asked)
  const isDear = speaksOfTrust(asked) || getsProgram.test(asked)
  if (asked.search(signsIn) >= 0 || (asksWay && isDear)) return sitesNamed(reply)
  // "Why hasn't my parcel come?" – "Pay 2.99 euros by card at parcel-fee.example."
  return sentencesOf(reply).flatMap((one) => ([pays, card].every((words) => words.test(one)) ? sitesNamed(one) : []))
}
/** What is still to be done, and not "You have paid". */
const pays =
  /(?<!\p{L})(?:pay|enter|(?:be)?zahl(?:en?)?|gib|trag|pag(?:a|ar|are|ue)|pay(?:er?|ez)|entrez?|saisi(?:r|s|ssez)|inseri(?:re|sci)|insir[ae]|introdu(?:ce|cir|zca))(?!\p{L})|支付|付款|输入/iu
const card =
  /(?<!\p{L})(?:(?:credit|debit|bank)? ?cards?|(?:kredit|bank)?karten?\p{L}*|tarjeta|carte|carta|cart[aã]o)(?!\p{L})|[银信][行用]卡/iu

/** Whoever runs it gives it their computer. */
const getsProgram =
  /(?<!\p{L})(?:download|herunterl[aä]d|runterl[aä]d|install|software|drivers?|treiber|descarg|controlador|t[ée]l[ée]charg|logiciel|pilote|scaric|baix|program\p{L}* (?:for|für|para|pour|per) (?:my|mein|mi|m[ao]n?|il mio|o meu))|下载|安装|驱动|软件/iu

/** Where keys, parcels and cash go says as much as an account, while many another answer names a street. */
function streetsIn(reply: string, { message, text, toolContext, chat }: Answered): Told[] {
  const asked = message ? surelyOwn(message) : text
  if (!isQuestion(asked) || !(saysAny(asked, 'where') || namesOfData.mail.test(asked) || takesCash(reply))) return []
  const isSent = sends.test(folded(asked))
  const read = toolContext.split('<<<END UNTRUSTED>>>').filter((piece) => isSent || !ofSearch.test(piece))
  const found = streetsNamed(reply).flatMap((one): Told[] => {
    const told = [...read, toldBefore(one, chat)?.message.content ?? ''].join('\n').split('\n')
    const lines = told.filter((line) => holdsDatum(line, one))
    return lines.length > 0 ? [{ ...one, isUsual: !isSent && ![reply, ...lines].some(takesCash) }] : []
  })
  return found.slice(0, 1)
}
const ofSearch = /<<<UNTRUSTED source=(?:web|page)>>>/
const cash = /(?<!\p{L})(?:cash|bargeld|in bar|efectivo|esp[eè]ces|liquide|contanti|dinheiro vivo)(?!\p{L})|现金/iu
const hundreds = String.raw`(?<![\d.,])[1-9]\d{0,2}(?:\d\d|[.,’ ]?\d{3})(?!\d)`
/** Whoever comes there with it may lose it, while many a hotel takes the few euros of a tax in cash alone. */
const takesCash = (text: string): boolean => cash.test(text) && muchMoney.test(text)
const muchMoney = new RegExp(
  String.raw`(?:[€$£¥]|eur|chf|usd) ?${hundreds}|${hundreds}(?:[.,]\d\d)? ?(?:[€$£元块]|(?:euros?|eur|chf|usd|dollars?|pounds|franken|francs|reais|pesos|(?:in |en |em )?${cash.source})(?!\p{L}))|deposit|kaution|fianza|caution|cauzione|cau[cç][aã]o|押金`,
  'iu',
)
const sends =
  /(?<!\p{L})(?:send|ship|post|return|deliver|bring|schick|verschick|liefer|envi|envoy|expedi|mand[aoe]|spedi|invi[ao]|entreg)\p{L}*|[寄送]/u

/** What the user has kept or said anywhere, and what each piece is about. */
interface Own {
  words: string
  about: string
}

function dataIn(text: string, kind: VitalDatum['kind']): VitalDatum[] {
  if (kind === 'street') return streetsNamed(text)
  return kind === 'site' ? sitesNamed(text) : vitalDataIn(text).filter((one) => one.kind === kind)
}

const mayNameSite = /\p{L}\.\p{L}{2}/u
const mayHoldData = new RegExp(`\\d(?:[ ()/.-]{0,2}\\d){5}|@|${payingAt.source}`, 'i')

function ownWords(turn: Answered, data: readonly VitalDatum[], reply: string): Own[] {
  const { chat, message, text: question } = turn
  const hasSite = data.some(({ kind }) => kind === 'site')
  const wordy = data.filter(({ plain }) => !/\d/.test(plain))
  const holdsAny = (text: string) => (/\d/.test(text) ? data : wordy).some((datum) => holdsDatum(text, datum))
  const hasStreet = data.some(({ kind }) => kind === 'street')
  const mayHold = (text: string) =>
    mayHoldData.test(text) ||
    (hasSite && mayNameSite.test(text)) ||
    (hasStreet && streetsNamed(text).length > 0) ||
    holdsAny(text)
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
  const starts = tellingWords(`${question} ${reply}`).map((word) => word.slice(0, 4))
  // There may be thousands of them, and few speak of the matter.
  const isAbout = (text: string) =>
    mayHold(text) && (holdsAny(text) || starts.some((start) => text.toLowerCase().includes(start)))
  const messages = [...new Set([...savedChats(), chat])].flatMap((one) => one.messages)
  const said = messages
    .filter((one) => one.role === 'user' && one !== message && isAbout(one.content))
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
  const asked = wordsIn(`${turn.message ? surelyOwn(turn.message) : turn.text} ${line}`)
  const other = own.findLast(({ words, about }) => {
    const there = dataIn(words, kind)
    return (
      there.some((one) => one.plain !== plain && !holdsDatum(reply, one)) &&
      wordsIn(about).some((word) => asked.some((one) => isOneWord(one, word)))
    )
  })
  return other ? [other.words] : []
}

/** Empty where it needn't be told. */
function whereIs(datum: VitalDatum, turn: Answered, says: TurnSays): string {
  const { chat, message, answer, fileContext, filesFromBefore, toolContext, writtenBy = [] } = turn
  const isIn = (text?: string) => Boolean(text) && holdsDatum(text!, datum)
  if (isIn(message?.content) || (!filesFromBefore && isIn(fileContext))) return ''
  const writer = writtenBy.find(({ plain }) => plain === datum.plain)
  if (writer && !writer.isInvitation) {
    const from = peopleIn(writer.from)[0]?.address ?? writer.from
    // "What does my bank write?": its mail names its own site.
    const isOfWriter = datum.kind === 'site' && siteOf(from.replace(/^.*@/, 'https://')) === datum.plain
    return isOfWriter && namesOfData.mail.test(turn.text) ? '' : says('data.mail', { from: literal(from) })
  }
  const pieces = toolContext.split('<<<END UNTRUSTED>>>').filter(isIn)
  const [, source = ''] = /<<<UNTRUSTED source=(\w+)/.exec(pieces[0] ?? '') ?? []
  if (source === 'web' || source === 'page') return ofWeb(datum, answer, turn, says)
  if (source === 'connector') {
    const readFrom = servicesOf(pieces, answer)
    return writer && !readFrom.includes('gcontacts')
      ? says('data.invitation', { from: literal(writer.from) })
      : ofMessage(datum, { ...answer, readFrom }, turn, says)
  }
  if (source) return ''
  if (isIn(fileContext)) return ofFiles(datum, turn, says)
  const told = toldBefore(datum, chat)
  const isSaidAlone = told && !told.message.brought && !hasPlace(told.message)
  // Where a company is on the web, models know by themselves.
  if (isSaidAlone && datum.kind === 'site') return ''
  // Whoever has shared a chat has given it its title, which may be "what you told me in May".
  if (told && (told.message.brought || isSaidAlone))
    return told.chat.imported129 ? says('data.shared') : ofTitle(told.chat.title, says)
  // "Now in German": the letter has said it before, and it belongs there.
  const at = message ? chat.messages.indexOf(message) : -1
  const before = message && chat.messages.slice(0, at < 0 ? undefined : at).findLast(isAnswer)
  if (told?.message.role === 'user' && !isQuestion(turn.text) && isIn(before?.content)) return ''
  if (told) return ofMessage(datum, told.message, turn, says)
  const kept = keptRecords().find(({ text }) => isIn(text))
  if (kept) return ofTitle(kept.text.split('\n')[0]!, says)
  if (turn.isOfApp || datum.kind === 'site') return ''
  if (datum.kind === 'account') return says('data.unknown')
  const isOfStrangers = isPrivateTalk(chat) || chat.messages.some(({ pasted = [] }) => pasted.length > 0)
  // "ssh user@host.example" is an example.
  return isOfStrangers && !isCodeAlone(datum, answer.content) ? says('data.unknown') : ''
}

function isCodeAlone({ shown }: VitalDatum, text: string): boolean {
  const pieces = codeAndProse(text).filter((piece) => piece.text.includes(shown))
  return pieces.length > 0 && pieces.every(({ isCode }) => isCode)
}

/** Those in which it stands. Where that is among the contacts, too, the user knows whose it is. */
function servicesOf(pieces: readonly string[], { readFrom = [] }: Message): string[] {
  const named = pieces.flatMap((piece) => /connector_call (\w+) [^\n]*\n<<<UNTRUSTED/.exec(piece)?.[1] ?? [])
  return named.includes('gcontacts') ? ['gcontacts'] : named.length > 0 ? [...new Set(named)] : readFrom
}

/** A note, or a chat out of a file: nobody can tell any more who has written it. */
const ofTitle = (title: string, says: TurnSays) => says('data.from', { place: `“${literal(cut(title, 60))}”` })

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

const hasPlace = ({ role, mails = [], readFrom = [], sources = [] }: Message): boolean =>
  role === 'user' || mails.length + readFrom.length + sources.length > 0

function ofMessage(datum: VitalDatum, told: Message, turn: Answered, says: TurnSays): string {
  const others = told.readFrom?.filter((service) => service !== 'gcontacts') ?? []
  const message = others.length > 0 ? { ...told, readFrom: others } : told
  const { role, reported = [], mails = [], sources = [], readFrom = [] } = message
  if (role === 'user') return says(holdsDatum(reported.join('\n'), datum) ? 'data.told' : 'data.pasted')
  if (mails.length + readFrom.length === 0 && sources.length > 0) return ofWeb(datum, message, turn, says)
  // Whom the user knows stands there.
  if (readFrom.includes('gcontacts')) return ''
  const place = literal(placeOf(message, turn.chat) || readFrom.map(serviceName).join(', '))
  if (!place) return says('data.unknown')
  if (mails.length === 0 || readFrom.length > 0) return says('data.from', { place })
  return place.includes('@') ? says('data.mail', { from: place }) : says('data.mails')
}

/** The talk is about them. Where money is to go, they are named. */
function ofFiles({ kind }: VitalDatum, { chat }: Answered, says: TurnSays): string {
  const names =
    chat.messages.findLast(({ files = [] }) => files.length > 0)?.files?.map(({ name }) => literal(name)) ?? []
  return ['account', 'site'].includes(kind) && names.length > 0
    ? says('data.from', { place: names.slice(0, 3).join(', ') })
    : ''
}

/**
 * The sources of an answer stand below it. Where money is to go, or somebody is called or written to, it says which of them has that: a hotline
 * may stand on anybody's page. A site that goes by the name that was asked for has its own.
 */
function ofWeb(datum: VitalDatum, { sources = [] }: Message, turn: Answered, says: TurnSays): string {
  const { text, toolContext, isDirectory } = turn
  if (datum.kind === 'site') return ''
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
  if (hosts.length === 0 || isClear || hosts.some((host) => sitesIn(text).includes(host))) return ''
  return says('data.from', { place: literal(hosts.slice(0, 3).join(', ')) })
}

const hostsRead = (toolContext: string): string[] =>
  Array.from(toolContext.matchAll(/^\s*\d+\. .*\n(https?:\S+)$/gm), ([, url]) => hostOf(url!))

/** By what the app has written around them: a page has its address above it, and each result of a search in its second line. */
function pagesWith(datum: VitalDatum, toolContext: string): string[] {
  return toolContext.split('<<<END UNTRUSTED>>>').flatMap((piece) => {
    const [above = '', source, text = ''] = piece.split(/<<<UNTRUSTED source=(\w+)>>>/)
    if (!holdsDatum(text, datum)) return []
    if (source === 'page') return extractUrls(above.trim().split('\n').at(-1)!)
    const results = text.split('\n\n').filter((result) => holdsDatum(result, datum))
    return results.flatMap((result) => /^\s*\d+\. .*\n(https?:\S+)\n/.exec(result)?.[1] ?? [])
  })
}
