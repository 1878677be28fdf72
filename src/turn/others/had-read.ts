import { isAnswer } from '#chats/messages/latest-answer'
import type { SentFile, Teller } from '#chats/messages/message-fields'
import { surelyOwn } from '#chats/others-words'
import type { Message } from '#core/records'
import { keptFor, keptRecords } from '#memory/records-for-question'
import { isVisible, summaryOf, summedUp } from '#models/long-talks/summed-up'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { peopleIn } from '#rules/records/mails'
import { servicesWith } from '#rules/services'
import type { AnsweringTurn } from '#talk/turn-record'
import { signsOf } from '#turn/others/made-of'
import { isSteered, ordersDeed, type Reading } from '#turn/others/of-own-words'
import { instructionsOfOthers } from '#turn/others/what-models-may-reach'
import {
  appOfOthers,
  filesBefore,
  isAddress,
  type Origin,
  ofKept,
  originOf,
  originsInWords,
  type Read,
  readNow,
  tellersOf,
} from '#turn/others/whose-word'
import { type TurnSays, turnSays } from '#turn/says'
import { fileCalled, placeTold, withPlace } from '#understand/place-read'
import { answersThanks, isQuestion } from '#wishes/answers'
import { says } from '#wishes/said'

/**
 * "So, one tablet or two?" – "None today": a mail has said so an hour ago, and no word of the answer stands there. Nobody can prove on what an answer
 * rests. So where that isn't told, one quiet line names whoever had a word before the model.
 */
export function tellHadRead(turn: AnsweringTurn, reply: string): void {
  const { answer, answered, isOfOther, understanding, generation, text } = turn
  // The app has answered by itself, or a model that has seen nothing but the picture above.
  const isOfApp =
    (answered && !isOfOther && !understanding?.research) ||
    isSaidByApp(reply) ||
    // "Shall I let him in?" – "All right." is said by a model.
    (!isQuestion(text) && turnSays.heard(reply, 'nod.ok', 'nod.thanks'))
  if (isOfApp || answer.whence || generation.told === undefined || !mayTellOfOthers(turn)) return
  Object.assign(answer, hadRead(turn, reply, generation.told))
}

const ofApp = [
  'denied.deed',
  'denied.look',
  'denied.mute',
  'denied.order',
  'denied.site',
  'denied.which',
  'denied.yes',
] as const

/** “That hasn’t been done yet” is told of an order, and nobody means it by "remind me of it". */
export const isSaidByApp = (reply: string): boolean => turnSays.heard(reply, ...ofApp) !== null

export const mayTellOfOthers = (turn: Reading): boolean =>
  isSteered(turn) || turn.chat.messages.some(({ reported }) => reported) || instructionsOfOthers(turn.chat).length > 0

/** Everybody who had a say in what a model has ordered: “read before: the mail of ben@lake.example”. `text` names some of them already. */
export function allTellers(turn: Reading, text = ''): string {
  const answer = { role: 'assistant' as const, content: '', ts: 0 }
  const read = { answer, toolContext: '', fileContext: '', ...turn }
  const says = turnSays(turn.chat)
  const isNamed = (one: Teller) => text.includes(one.name ?? one.by ?? placeTold(originsInWords([one], says)))
  const all = whoHadASay(read, '', turn.generation.told)
  // “Tour on Sunday (castle.example)” has its word from there, and is no second one.
  const isCopy = ({ name = '' }: Teller) => {
    const [, place = ''] = /\(([^()]+)\)\P{L}?$/u.exec(name) ?? []
    const from = place.match(/[^\s,()]+@[^\s,()]+/g) ?? place.replace(/^[^:]+: /, '').split(', ')
    return place !== '' && from.every((one) => text.includes(one) || all.some((other) => other.name === one))
  }
  const of = all.filter((one) => !isNamed(one) && !isCopy(one))
  return of.length > 0 ? says('read.before', { places: placesOf(of, says, mostInText) }) : ''
}
const mostInText = 4

/** “Get up (read before: the mail of air@lake.example)” */
export function withAllTellers(text: string, turn: Reading): string {
  const [, own = text, place = ''] = /^(.*) \(([^()]+)\)$/s.exec(text) ?? []
  return withPlace(own, [place, allTellers(turn, text)].filter(Boolean).join(', '))
}

/** `told` is all that the model has read: of a long talk it may have got only the end. Without it, the whole chat counts. */
export function hadRead(turn: Read, reply: string, told?: string): Pick<Message, 'hadRead'> {
  const of = whoHadASay(turn, reply, told)
  if (of.length === 0) return {}
  if (answersThanks(reply, turn.text)) return { hadRead: { of } }
  const { messages } = turn.chat
  const before = messages.filter((one) => isAnswer(one) && one !== turn.answer)
  // The user sees them in Settings, and they hold for each answer of each chat.
  const areRules = of.every(({ kind }) => kind === 'rules')
  if (areRules && before.some(({ hadRead }) => hadRead?.line)) return { hadRead: { of } }
  const says = turnSays(tellingOf(turn.text, messages))
  const place = says('read.before', { places: placesOf(of, says) })
  const near = whoHadASay(turn, reply, told, farFrom(turn, reply))
  // Whatever is kept of it says so all the same.
  if (near.length === 0) return { hadRead: { of, place } }
  const line = says('read.line', { places: placesOf(near, says) })
  // Neither thanks nor what the app itself has answered since says whose word it is.
  const isAsBefore = before.findLast(({ whence, hadRead }) => whence ?? hadRead?.line)?.hadRead?.line === line
  return { hadRead: { of, line, place, ...(isAsBefore && { isAsBefore }) } }
}

/**
 * How fractions work is explained in fifty words, and none of them stands on the receipt that was sent before: to name that would only puzzle. “None today” may rest on
 * anything, unless the file that it is about stands right above it.
 */
export function farFrom(turn: Read, reply: string): (text: string, message?: Message) => boolean {
  const matter = new Set(signsOf(`${turn.text}\n${reply}`).filter((sign) => !/^\d$/.test(sign)))
  const isTelling = matter.size >= leastTelling || (turn.message?.files?.length ?? 0) > 0
  // Nobody had a say in the answer before either that names none.
  const isNone = ({ hadRead }: Message) => hadRead !== undefined && !hadRead.line
  return (text, message) =>
    isTelling && ((message && isNone(message)) || !signsOf(text).some((sign) => matter.has(sign)))
}
const leastTelling = 15

/** First those that speak of the same, and of all the latest. Whoever has written a text that `isFar` is left out. */
function whoHadASay(
  turn: Read,
  reply: string,
  told?: string,
  isFar: ReturnType<typeof farFrom> = () => false,
): Teller[] {
  const { chat, message, answer, text, recalled = [] } = turn
  const isTold = told === undefined ? () => true : finderOf(told)
  const at = message ? chat.messages.indexOf(message) : -1
  const before = chat.messages.slice(0, at < 0 ? undefined : at).filter(isVisible)
  const first = Math.max(0, before.length - mostLookedAt)
  const summary = summaryOf(chat)
  const isSummedUp = summary !== '' && isTold(summary)
  const matter = signsOf(`${text}\n${reply}`)
  const isNear = (one: Message) => !one.hadRead?.line && signsOf(one.content).some((sign) => matter.includes(sign))
  const heard = [
    ...recalled,
    ...before.slice(first).filter((one, at) => (isSummedUp && first + at < summedUp(chat)) || isTold(one.content)),
  ]
    .map((one) => ({ one, of: tellersOf(one, turn.chat) }))
    .filter(({ one, of }) => of.length > 0 && !isFar(one.content, one))
    .sort((one, other) => Number(isNear(one.one)) - Number(isNear(other.one)))
  const sent = (message?.files ?? []).map(({ name }): string | undefined => fileCalled(name))
  const isKeptTold = finderOf(told ?? keptFor(text).join('\n'))
  const kept = keptRecords().filter((one) => !one.isOwn && isKeptTold(one.text))
  const all: Teller[] = [
    ...instructionsOfOthers(chat).map((): Teller => ({ kind: 'rules' })),
    ...kept.flatMap(({ text }) => (isFar(text) ? [] : ofKept(text))),
    ...appOfOthers(chat).flatMap(({ of, text }) => (isTold(text) && !isFar(text) ? of : [])),
    // Those of now stand right above.
    ...filesBefore(turn).flatMap(({ of, text }) => (sent.includes(of.name) || isFar(text) ? [] : of)),
    ...heard.flatMap(({ of }) => of),
    // Those that were listed have their senders there.
    ...(answer.mails?.length ? [] : [...readNow(turn).map(({ of }) => of), ...inviters(turn)]),
  ]
  const files = [...before, ...(message ? [message] : [])].flatMap(filesOf)
  // On some phones, each picture is called image.jpg.
  const isOwn = ({ name }: Teller) => {
    const called = files.filter((one) => one.name === name)
    return called.length > 0 && called.every((one) => one.isOwn)
  }
  return asTellers(all.reverse())
    .filter((one) => !isOwn(one))
    .slice(0, mostKept)
}
const mostKept = 30

/** Of thousands, the latest name those before them, too. */
const mostLookedAt = 300

/** Own is a photo in which nobody has written anything, and whatever the user calls their notes: "Sum up my notes", but not "Put that in my notes". */
function filesOf(message: Message): { name: string; isOwn: boolean }[] {
  const { role, files = [] } = message
  if (role !== 'user') return []
  const text = surelyOwn(message)
  const areNotes = says(text, 'notes') && says(text, 'own') && !ordersDeed(text)
  const isOwn = ({ type = '', contentLength20 = 0 }: SentFile) =>
    type.startsWith('image/') ? contentLength20 === 0 : areNotes && type.startsWith('text/')
  return files.map((file) => ({ name: fileCalled(file.name), isOwn: isOwn(file) }))
}

/** What stands in a calendar is the user's own, but for this. */
export const inviters = ({ writtenBy = [] }: Pick<Read, 'writtenBy'>): Teller[] =>
  writtenBy.flatMap((one) => (one.isInvitation ? originOf(one) : []))
const calendars = servicesWith(({ keeps }) => keeps === 'calendar').map(({ name }): string | undefined => name)

/** Each of them once, without what an answer has from there. */
export function asTellers(origins: readonly Origin[]): Teller[] {
  const tellers = origins
    .filter(({ name }) => !calendars.includes(name))
    .flatMap(({ words: _, ...teller }): Teller[] => {
      // "From the mail of ben@lake.example.", as an answer says that had it from there.
      const writers = peopleIn(teller.line ?? '').map(({ address }) => ({ name: address }))
      return writers.length > 0 ? writers : [teller]
    })
  return [...new Map(tellers.map((one) => [JSON.stringify(one), one])).values()]
}

/** A long text is told in part, and each line of it may stand behind another sign. */
function finderOf(told: string): (text: string) => boolean {
  const there = plain(told)
  return (text) => {
    const lines = text.split('\n').map(plain)
    const long = lines.filter(({ length }) => length > leastLine).slice(0, mostLines)
    return (long.length > 0 ? long : lines).some((line) => there.includes(line.slice(0, longestLine)))
  }
}
const plain = (text: string): string => text.replace(/[\s>]+/g, ' ').trim()
const leastLine = 12
const longestLine = 60
const mostLines = 5

/** "The mail of ben@lake.example" */
function placesOf(of: readonly Teller[], says: TurnSays, mostNamed = 2): string {
  // "And 1 more" would take the place of its name.
  const shown = of.length > mostNamed + 1 ? of.slice(0, mostNamed) : of
  const named = shown.map((one) => nounFor(one, shown.length === 1, says)).join(', ')
  return shown.length < of.length ? says('read.more', { places: named, count: of.length - shown.length }) : named
}

function nounFor({ name, kind, by = '' }: Teller, isAlone: boolean, says: TurnSays): string {
  if (name) return isAlone && isAddress(name) ? says('read.mail', { from: literal(name) }) : literal(name)
  return kind && kind !== 'unknown' ? says(`read.${kind}`, { from: literal(by) }) : says('read.others')
}
