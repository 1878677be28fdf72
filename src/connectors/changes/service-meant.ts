import { lastSaid } from '#chats/messages/latest-answer'
import { calendars, changeable, isConnected } from '#connectors/changes/there-to-change'
import type { Chat } from '#core/records'
import { textOf } from '#rules/text'
import { wantsWords } from '#wishes/answers'
import { namesOutside, ordersPlan, servicesMeant, writesThere } from '#wishes/services'

/** By its id or name, as a model writes it: "Google Calendar". */
export function serviceCalled(text: string): string {
  const said = text.trim().toLowerCase()
  return changeable.find(({ name }) => name.toLowerCase() === said)?.id ?? text
}

/** Nothing can be changed at "WhatsApp": a model says so, and writes the message that was to be sent there. */
export function isChangeable(service: string): boolean {
  const said = service.trim().toLowerCase()
  return changeable.some(({ id, name }) =>
    [id, name.toLowerCase()].some((one) => one.includes(said) || said.includes(one)),
  )
}

/** What was asked last about a change, by chat: "I still need the repo". */
const questions = new Map<string, { service: string; line: string }>()

export function askOfChange(chat: Chat, service: string, line: string): string {
  questions.set(chat.id, { service, line })
  return line
}

/** The service whose change waits for an answer: it is the last thing that was said. */
export function changeAskedOf(chat: Pick<Chat, 'id' | 'messages'>): string | undefined {
  const { service, line } = questions.get(chat.id) ?? {}
  return lastSaid(chat)?.content === line ? service : undefined
}

/** "Reply", "close" and "write on", but no question and no letter. What exactly is to be changed a model finds out. */
export const ordersChange = (message: string): boolean => !wantsWords(message) || writesThere(message)

/** The service that an order is for and that isn't connected, so that nothing can have been done there. */
export function notThere(message: string): { id: string; name: string } | null {
  // A box is also a thing.
  const isMeant = ({ name }: { name: string }) =>
    message.includes(name) || (namesOutside(message) && message.toLowerCase().includes(name.toLowerCase()))
  const named = ordersChange(message) ? changeable.find(isMeant) : null
  return named && !isConnected(named.id) ? named : null
}

/** Those of them that are connected and that a message may want changed. */
export function toChange(message: string, chat?: Chat): string[] {
  const asked = (chat && changeAskedOf(chat)) ?? []
  const plans = ordersPlan(message) ? calendars() : []
  const named = changeable.filter(({ id }) => isConnected(id))
  const meant = named.length > 0 && ordersChange(message) ? servicesMeant(message, named) : []
  // Whoever was asked something may go on to something else.
  return [...new Set(meant.concat(asked, plans))]
}

/**
 * Whether a part of a message wants something changed at another service than the one that was ordered. The title of an
 * issue may well speak of a calendar: what was taken up already is no order of its own.
 */
export function changesAnother(service: string, given: unknown, part: string, chat?: Chat): boolean {
  const meant = toChange(part, chat)
  if (meant.length === 0 || meant.some((id) => service.toLowerCase().startsWith(id))) return false
  const taken = textOf(given).toLowerCase()
  const words = part.toLowerCase().match(/\p{L}{4,}|\p{Script=Han}/gu) ?? []
  return words.filter((word) => taken.includes(word)).length < words.length / 2
}
