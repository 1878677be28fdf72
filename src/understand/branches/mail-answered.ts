import { askOnce74 } from '#chats/ask-once'
import { changesSays } from '#connectors/changes/says'
import { mailQuery } from '#connectors/mail-asks'
import type { MailRef, MailWish } from '#connectors/mail-wish'
import { mailsSpokenOf } from '#connectors/mails-read'
import type { Chat } from '#core/records'
import { userZone } from '#core/zone'
import { thoseMeant } from '#memory/ask-which-is-meant'
import { personCalled } from '#memory/facts/also-called'
import { nameKnownFor } from '#memory/facts/known-as'
import { findMeant, findNear, isPlainlyMeant } from '#memory/find-record'
import { thoseToldApart } from '#memory/told-apart'
import { ordinalIn } from '#rules/asks/follow-ups'
import { folded } from '#rules/asks/order-words'
import { timesIn } from '#rules/asks/reminder-asks'
import { inLatin } from '#rules/language/in-latin'
import { tellingOf } from '#rules/language/languages'
import { listed } from '#rules/phrases'
import { type Mail, nameOf, peopleIn } from '#rules/records/mails'
import { cut } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'
import { periodIn } from '#rules/time/periods'
import { isInPart } from '#rules/time/time-words'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { looksInOutlook } from '#understand/branches/mail-outlook'
import { writersShown } from '#understand/branches/mail-people'
import {
  countedList,
  type FoundAbout,
  listedMails,
  mayRead,
  searchInFewerWords,
  theMail,
  troubleLine,
} from '#understand/branches/mail-search'
import { understandSays } from '#understand/says'
import { saying } from '#wishes/patterns'
import { meansSomebody } from '#wishes/pointing'
import { is, type Piece, said } from '#wishes/said'

/** The mail that is meant: one that was shown, or the latest that these words find. */
export async function mailToAnswer({ chat, background, text }: Asked, wish: MailWish): Promise<Mail | Dispatch> {
  const refusal = await mayRead(chat)
  if (refusal) return say(chat, refusal)
  const told = toldOf(wish)
  // "My sister" signs with her name.
  const words = nameKnownFor(told) || personCalled(told) || tellingIn(told)
  const spokenOf = await mailSpokenOf(chat, wish)
  if (spokenOf && 'handled' in spokenOf) return spokenOf
  const ref = spokenOf ?? shownMail(listedMails(chat), wish.message ?? '', words, text)
  const then = ref ? null : cameThen(told)
  const search = { account: wish.account, isBackground: background }
  const queries = [...(then ? [then.query] : []), words || 'in:inbox', ...inOtherLetters(words)]
  const found: FoundAbout = ref ? await theMail(ref, background) : await searchInFewerWords(queries, search)
  if (!found.ok) return say(chat, troubleLine(found.error, tellingOf('', chat.messages)))
  const named = mailsCalled(then ? found.messages.filter(then.holds) : found.messages, words, found.about)
  const [mail, ...others] = thoseToldApart(named, subjectOf, told, chat, ({ at }) => at)
  const isOpen = words !== '' && others.some((one) => senderOf(one) !== senderOf(mail!))
  const isPlain = !words || ref || then || isPlainlyCalled(named, found.messages, words)
  if (mail && isPlain && !isOpen) return ref || then ? mail : ofOneSender(chat, told, mail, others)
  const lately = words && !ref ? await searchInFewerWords(['in:inbox'], search) : found
  const all = [...named, ...found.messages, ...(lately.ok ? lately.messages : [])]
  const there = [...new Map(all.map((one) => [one.id, one])).values()]
  const { meant, several } = await thoseMeant(chat, told, there, lineOf, true)
  if (meant.length === 1) return meant[0]!
  if (several.length > 0) return whichOf(chat, several, told)
  if (mail) return isOpen ? whichOf(chat, [mail, ...others], told) : mail
  // None is called like that: what is like it, or else the latest ones.
  const latest = lately.ok && !ref && !then ? lately.messages.map(titled) : []
  const near = findNear(latest, words, textOf)
  const offered = (near.length > 0 ? near : latest).map(({ mail }) => mail)
  if (offered.length > 0) return whichOf(chat, offered, told)
  const says = understandSays(chat)
  const places = new Intl.ListFormat(says.tongue).format(['Gmail', ...(looksInOutlook() ? ['Outlook'] : [])])
  return say(chat, says('mail.noMail', { words: cut(told, 80), places }))
}

const toldOf = ({ message = '', to = [] }: MailWish) =>
  [...new Set([message, ...[to].flat()])].filter(Boolean).join(' ')

/** "Reply to her", after a model has read mails: where they are of several people, the user says which. */
export async function mailSpokenOf(chat: Chat, wish: MailWish): Promise<MailRef | Dispatch | undefined> {
  const told = toldOf(wish)
  if (wish.answers || (tellingIn(told) && !meansSomebody(told) && !theOther.test(told))) return wish.answers
  const [mail, ...others] = mailsSpokenOf(chat)
  if (!mail || others.length === 0) return mail
  const chosen = await whichOf(chat, [mail, ...others], told)
  if (!('handled' in chosen)) wish.answers = chosen
  return chosen
}

/** "The Rome trip" need not say "the". What a model writes as Gmail takes it stays. */
function tellingIn(told: string): string {
  if (/[:"{]/.test(told)) return told
  const words = told.split(/\s+/)
  return words.filter((word) => !idle.has(folded(word))).join(' ')
}

const theOther = saying('theOther')

const senderOf = ({ from }: Mail) => peopleIn(from).map(nameOf)[0] ?? from
const subjectOf = ({ subject }: Mail) => subject
const titled = (mail: Mail) => ({ id: mail.id, title: senderOf(mail), mail })
const textOf = ({ mail }: { mail: Mail }) => `${mail.subject} ${mail.from}`

/**
 * Others may speak of whoever is to be answered: who has sent it goes before what it is about. `about`: the fewer words that have found
 * them, which all may hold.
 */
function mailsCalled(mails: readonly Mail[], words: string, about?: string): readonly Mail[] {
  const there = mails.map(titled)
  const [found] = [findMeant(there, words), findMeant(there, words, textOf)].filter(({ length }) => length > 0)
  return found?.map(({ mail }) => mail) ?? (about ? [] : mails)
}

/** Of several that somebody has sent, the one that is answered: "tell Rita I'll bring the cake" isn't said of her photos. */
async function ofOneSender(chat: Chat, told: string, latest: Mail, others: readonly Mail[]): Promise<Mail> {
  const { meant } = await thoseMeant(chat, told, [latest, ...others], lineOf, true)
  return meant.length === 1 ? meant[0]! : latest
}

/** By who has sent it. "The school" may be Oakfield Primary, and not whoever writes of school photos. */
const isPlainlyCalled = (named: readonly Mail[], there: readonly Mail[], words: string): boolean =>
  isPlainlyMeant(named.map(titled), there.map(titled), words)

const lineOf = ({ from, subject, at }: Mail) => `${from}: ${subject} (${dayText(partsIn(at, userZone()))})`

/** "Ольга" may sign with "Olga". */
export function inOtherLetters(name: string): string[] {
  const latin = inLatin(folded(name))
  return latin === folded(name) ? [] : [latin]
}

/** "The one from yesterday", "this morning's mail": it is known by when it came. */
function cameThen(words: string): { query: string; holds(mail: Mail): boolean } | null {
  const { pieces, marks } = said(words.replace(/['’]s(?!\p{L})/gu, ''))
  const zone = userZone()
  const today = partsIn(Date.now(), zone)
  const part = timesIn(words).find((time) => time.said.part !== undefined)?.said.part
  const period = periodIn(words, today) ?? (part !== undefined && { from: dayText(today), to: dayText(today) })
  if (!period || marks.has('about')) return null
  const isIdle = (piece: Piece) => is(piece, 'time', 'when', 'past', 'mail', 'little', 'it', 'end')
  const about = pieces.flatMap((piece) => (isIdle(piece) ? [] : piece.text)).join(' ')
  const isThen = ({ at }: Mail) => part === undefined || isInPart(part, partsIn(at, zone).h)
  return { query: mailQuery({ period, ...(about && { about }) }, zone), holds: isThen }
}

const mostOffered = 5

/** Nobody is answered because theirs was the latest. */
async function whichOf<M extends Mail | MailRef>(chat: Chat, mails: readonly M[], told: string): Promise<M | Dispatch> {
  const says = changesSays(chat)
  const offered = mails.slice(0, mostOffered)
  const writerOf = await writersShown(offered)
  const buttons = offered.map(({ from, subject }, place) => ({
    id: String(place),
    label: [writerOf(from), subject].filter(Boolean).join(' · '),
  }))
  const text = says('event.which', { name: cut(told, 80) })
  const choice = await askOnce74(chat, {
    ...{ kind: 'which-mail', text, outsideText: true },
    buttons: [...buttons, { id: 'none', label: says('event.neither') }],
  })
  return (
    offered[Number(choice ?? Number.NaN)] ?? (choice === null ? { handled: true } : say(chat, says('write.notDone')))
  )
}

function shownMail(lists: MailRef[][], message: string, words: string, order: string): MailRef | undefined {
  const last = lists.at(-1) ?? []
  const asked = folded(words).match(/[\p{L}\p{N}]{2,}/gu) ?? []
  const meaning = asked.filter((word) => !idle.has(word))
  const isUnsaid = meaning.length === 0
  // Many a model leaves out which one: "Answer number 2 that I have paid".
  const [which = ''] = isUnsaid ? order.split(/:|(?<!\p{L})(?:that|saying|dass|que|di|che)(?!\p{L})/u) : []
  const place = ordinalIn(message) ?? (numberOf(message) || ordinalIn(which) || numberOf(which))
  if (place) return countedList(lists)?.at(place > 0 ? place - 1 : place)
  if (isUnsaid) return last[0]
  const holds = ({ from, subject }: MailRef) => meaning.every((word) => folded(`${from} ${subject}`).includes(word))
  return lists.toReversed().flat().find(holds)
}

/** "2", "number 2", "Mail Nr. 3": the numbers that stand before the mails of a list. */
const numberOf = (text: string) => Number(/^\W*(\d{1,2})\W*$/.exec(text)?.[1] ?? numbered.exec(text)?.[1] ?? 0)
const numbered =
  /(?<!\p{L})(?:number|no\.?|nr\.?|nummer|número|num\.?|numéro|n[º°]|numero|(?:e-?)?mail|message|nachricht|correo|mensaje|#|第)\s*(\d{1,2})(?![\d:.]\d|\d|\s?(?:%|€|\$|a\.?m|p\.?m|uhr))/iu

/** "That mail" and "her message" say nothing of which. */
const idle = new Set(
  listed(
    `the, that, this, it, mail, email, message, last, latest, her, his, their, him, them, from, about, die, der, das, diese, nachricht, letzte, von, ihr, ihm, el, la, ese, este, correo,
    mensaje, ultimo, de, su, one, to`,
  ),
)
