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

/** "Invite them too": whoever was written to or invited last, unless mails of others were read since, or "her" may be one of several. */
export function addressedLast({ messages }: Chat, named: string): string[] {
  if (!meansSomebody(named)) return [named]
  const isLast = ({ addressees, mails, mailsRead }: Message) => addressees || mails?.length || mailsRead?.length
  const people = peopleIn(messages.findLast(isLast)?.addressees ?? '')
  const isOpen = people.length === 0 || (people.length > 1 && meansOne(named))
  return isOpen ? [named] : people.map((person) => addressed([person]))
}
