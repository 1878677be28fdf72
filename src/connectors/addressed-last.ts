import { mailsSpokenOf, passesOn, withoutUnread } from '#connectors/mails-read'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { nameIn } from '#memory/facts/also-called'
import { toldTongue } from '#rules/language/languages'
import { addressed, type Person, peopleIn } from '#rules/records/mails'
import { begunLarge } from '#rules/text'
import { living } from '#wishes/kin'
import { meansOne, meansSomebody } from '#wishes/pointing'
import { folded, is, type Piece, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

declare module '#core/records' {
  interface Message {
    /** To whom the user has written by it, or whom they have invited, as a mail names them. */
    addressees?: string
  }
}

export function noteAddressed({ messages }: Chat, people: readonly Person[]): void {
  const message = messages.findLast(({ role }) => role === 'user')
  if (message && people.length > 0) message.addressees = addressed(people)
}

/**
 * "Invite them too": whoever was written to or invited last, or has written the mail that was read since. "Her" may be one of several, and then
 * stays open.
 */
export function addressedLast(chat: Chat, named: string): string[] {
  if (!meansSomebody(named) && !says(named, 'several')) return [named]
  const isLast = ({ addressees, mails, mailsRead }: Message) => addressees || mails?.length || mailsRead?.length
  const last = withoutUnread(chat.messages).findLast(isLast)
  const order = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  const other = otherNamed(chat, order, named)
  if (other) return [other]
  const writers = last?.addressees ? [] : mailsSpokenOf(chat).map(({ from }) => from)
  const people = peopleIn(last?.addressees ?? writers.join(', '))
  const isOpen = people.length === 0 || (people.length > 1 && meansOne(named))
  return isOpen ? [named] : people.map((person) => addressed([person]))
}

/**
 * "Anna" of "Anna has her birthday on Saturday, invite her", and "her" of "My mother keeps writing. Answer her": that is nobody whose mail was read,
 * or who was written to. Empty where these may be meant.
 */
function otherNamed(chat: Chat, order: string, pronoun: string): string {
  const { parts, isMet } = saidBefore(chat, order, pronoun)
  if (parts.some((part) => part.match(/\p{Lu}\p{Ll}{2,}/gu)?.some(isMet))) return ''
  const [isGerman, known] = [toldTongue(order) === 'de', wordsOfKnownNames()]
  const names = parts.flatMap((part) => namesIn(part, isGerman, known))
  if (names.some(isMet)) return ''
  if (names.length === 1) return names[0]!
  const isUnknown = passesOn(order) && mailsSpokenOf(chat).length === 0 && !chat.messages.some((one) => one.addressees)
  // Of two, nobody knows which.
  return names.length > 1 || parts.some((part) => ofFamily.test(part)) || isUnknown ? pronoun : ''
}

/** The same, also where only the mailbox knows them. */
export async function otherMeant(chat: Chat, order: string, pronoun: string): Promise<string> {
  const other = otherNamed(chat, order, pronoun)
  const maybe = other ? '' : maybeNamed(chat, order, pronoun)
  return maybe && (await late.isSomebody?.(chat, maybe)) ? maybe : other
}

/** As `addressedLast`, for whoever can wait until the mailbox has been looked through. */
export async function whoIsMeant(chat: Chat, named: string): Promise<string[]> {
  const order = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  const other = meansSomebody(named) ? await otherMeant(chat, order, named) : ''
  return other ? [other] : addressedLast(chat, named)
}

/** "anna", of "anna is back, write her", and "lunch" of "lunch is fine, tell him": only who looks for them can tell which is anybody. */
function maybeNamed(chat: Chat, order: string, pronoun: string): string {
  const { parts, isMet } = saidBefore(chat, order, pronoun)
  const subjects = parts.flatMap((part) => {
    const [first, next] = said(part).pieces
    const isSubject = next && (is(next, 'tells') || !is(next, 'little')) && !isToldAsOrder(part)
    return isSubject && first!.marks.size === 0 && /^\p{L}{3,}$/u.test(first!.text) ? first!.text : []
  })
  return subjects.length === 1 && !isMet(subjects[0]!) ? subjects[0]! : ''
}

function saidBefore({ messages }: Chat, order: string, pronoun: string) {
  const before = order.slice(0, order.toLowerCase().lastIndexOf(pronoun.toLowerCase()))
  const people = messages
    .flatMap(({ mails = [], mailsRead = [], addressees = '' }) => [
      ...[...mails, ...mailsRead].map(({ from }) => from),
      addressees,
    ])
    .join(' ')
    .toLowerCase()
  return {
    parts: before.split(/[,.;!?，。！？]|\s(?:and|und|y|et|e)\s/).map((part) => part.trim()),
    // "Ben asks again, tell him yes"
    isMet: (name: string) => people.includes(name.toLowerCase()),
  }
}
const ofFamily = new RegExp(`(?<!\\p{L})(?:${living})(?!\\p{L})`, 'iu')

function namesIn(part: string, isGerman: boolean, known: ReadonlySet<string>): string[] {
  const { pieces } = said(part)
  // What an order begins with is its verb.
  if (pieces.length < 2 || isToldAsOrder(part)) return []
  const isName = ({ marks, text }: Piece, at: number) => {
    if (marks.size > 0) return false
    // "anna is back": few write names large in a chat.
    if (!/^\p{Lu}\p{Ll}/u.test(text)) return text.length > 2 && known.has(folded(text))
    const [before, next] = [pieces[at - 1], pieces[at + 1]]
    // "Works for me", "Makes sense": a name has a verb behind it. "Lunch is fine" may speak of anything.
    if (at === 0)
      return is(next, 'tells')
        ? !pieces.some((one) => is(one, 'praise'))
        : !is(next, 'little', 'praise') && !/s$/.test(text)
    // In German each noun is written large.
    return !(isGerman || is(before, 'article', 'onto', 'within'))
  }
  return pieces.filter(isName).map(({ text }) => begunLarge(text))
}

/** Of all whom the user knows. */
function wordsOfKnownNames(): ReadonlySet<string> {
  const names = [...state.deviceData150.contacts.map(({ name }) => name), ...state.facts.map(nameIn)]
  return new Set(names.flatMap((name) => folded(name).split(' ')))
}
