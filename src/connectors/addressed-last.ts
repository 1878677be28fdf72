import { mailsSpokenOf } from '#connectors/mails-read'
import type { Chat, Message } from '#core/records'
import { toldTongue } from '#rules/language/languages'
import { addressed, type Person, peopleIn } from '#rules/records/mails'
import { living } from '#wishes/kin'
import { meansOne, meansSomebody } from '#wishes/pointing'
import { is, type Piece, said } from '#wishes/said'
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
  if (!meansSomebody(named)) return [named]
  const isLast = ({ addressees, mails, mailsRead }: Message) => addressees || mails?.length || mailsRead?.length
  const last = chat.messages.findLast(isLast)
  const order = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  if (namesAnother(chat, order, named)) return [named]
  const writers = last?.addressees ? [] : mailsSpokenOf(chat).map(({ from }) => from)
  const people = peopleIn(last?.addressees ?? writers.join(', '))
  const isOpen = people.length === 0 || (people.length > 1 && meansOne(named))
  return isOpen ? [named] : people.map((person) => addressed([person]))
}

/** "Anna has her birthday on Saturday, invite her", "My mother keeps writing. Answer her": that is nobody whose mail was read, or who was written to. */
export function namesAnother({ messages }: Chat, order: string, pronoun: string): boolean {
  const before = order.slice(0, order.toLowerCase().lastIndexOf(pronoun.toLowerCase()))
  const senders = messages
    .flatMap(({ mails = [], mailsRead = [], addressees = '' }) => [
      ...[...mails, ...mailsRead].map(({ from }) => from),
      addressees,
    ])
    .join(' ')
    .toLowerCase()
  // "Ben asks again, tell him yes"
  if ((before.match(/\p{Lu}\p{Ll}{2,}/gu) ?? []).some((name) => senders.includes(name.toLowerCase()))) return false
  // In German each noun is written large.
  const isGerman = toldTongue(order) === 'de'
  const isName = (piece: Piece, at: number, all: readonly Piece[]) =>
    piece.marks.size === 0 &&
    /^\p{Lu}\p{Ll}/u.test(piece.text) &&
    (at === 0 || !(isGerman || is(all[at - 1], 'article', 'onto', 'within')))
  // What an order begins with is its verb.
  const isNamed = (part: string) => {
    const { pieces } = said(part)
    return pieces.length > 1 && pieces.some(isName) && !isToldAsOrder(part)
  }
  return (
    ofFamily.test(before) || before.split(/[,.;!?，。！？]|\s(?:and|und|y|et|e)\s/).some((part) => isNamed(part.trim()))
  )
}
const ofFamily = new RegExp(`(?<!\\p{L})(?:${living})(?!\\p{L})`, 'iu')
