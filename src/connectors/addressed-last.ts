import { mailsSpokenOf } from '#connectors/mails-read'
import type { Chat, Message } from '#core/records'
import { addressed, type Person, peopleIn } from '#rules/records/mails'
import { meansOne, meansSomebody } from '#wishes/pointing'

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
  const writers = last?.addressees ? [] : mailsSpokenOf(chat).map(({ from }) => from)
  const people = peopleIn(last?.addressees ?? writers.join(', '))
  const isOpen = people.length === 0 || (people.length > 1 && meansOne(named))
  return isOpen ? [named] : people.map((person) => addressed([person]))
}
