import { askOnce74 } from '#chats/ask-once'
import { lastSaid } from '#chats/messages/latest-answer'
import type { ChangesSays } from '#connectors/changes/says'
import { connRequestWrite64 } from '#connectors/check-and-sign-out'
import { permissionValue } from '#connectors/may-do'
import { serviceTile112 } from '#connectors/operation-tables'
import { connectorRecord, isUsable } from '#connectors/records'
import { connectorsSays } from '#connectors/says'
import { signInOf } from '#connectors/sign-in'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { openChat } from '#core/state'
import { serviceName } from '#rules/services'
import type { Understanding } from '#wishes/intents'

/** Of a service that isn't connected, which is said whatever is ordered there. A change goes on by itself. */
export function whyAway(service: string, chat: Chat, isChange: boolean): string {
  const [tile, name] = [serviceTile112(service) || service, serviceName(service)]
  if (isUsable(tile)) return ''
  const says = connectorsSays(chat)
  const goesOn = isChange && mayBecomeOpen(tile)
  return `${says('away', { name })} ${says(goesOn ? 'connect' : 'connectFirst', { name, id: tile })}`
}

/** A sign-in there can bring the right to change things. */
function mayBecomeOpen(tile: string): boolean {
  const way = signInOf(tile)
  return 'provider' in way && !way.readsOnly
}

/** Why a service is closed to an order, before anything is read there; empty where it isn't. */
export async function whyClosed(
  service: string,
  permission: string,
  chat: Chat,
  words: ChangesSays,
  isChange: boolean = true,
): Promise<string> {
  const [tile, name] = [serviceTile112(service) || service, serviceName(service)]
  const record = connectorRecord(tile)
  if (permissionValue(record, permission) === 'deny') return words('write.off', { permission, service: name })
  const away = whyAway(service, chat, isChange)
  if (away) return away
  // Nobody should agree to a change that can't be made.
  const way = signInOf(tile)
  const mayOnlyRead = 'provider' in way && record?.scopeLevel === 'read'
  if (isChange && mayOnlyRead && way.readsOnly) return words('readOnly.key', { service: name })
  return isChange && mayOnlyRead ? (await addAccess(chat, service, words)).line : ''
}

declare module '#core/records' {
  interface Chat {
    /** Here something waits for a permission, of which only the messages say what. */
    awaitsAccess?: true
  }
  interface Message {
    /** What was ordered while a sign-in was opened for it: it goes on by itself once the service allows it. */
    untilAccess?: AwaitedOrder
  }
}
interface AwaitedOrder {
  tile: string
  text: string
  understanding: Understanding
}
declare module '#core/generation' {
  interface Generation {
    /** What is carried out now that a service allows it. */
    allowed?: AwaitedOrder
  }
}
declare module '#render/failure-answers' {
  interface PendingTurn {
    /** What was understood already. */
    allowed?: AwaitedOrder
  }
}

/**
 * For the line that is said right after the user has agreed to add a permission, or where the service has yet to be
 * connected; nothing for any other.
 */
export function untilAccess(chat: Chat, service: string, text: string, understanding: Understanding): Partial<Message> {
  const { kind, resolved } = lastSaid(chat)?.confirm74 ?? {}
  const tile = serviceTile112(service) || service
  const isAgreed = kind === cardKind && resolved === 'add'
  if (!isAgreed && (isUsable(tile) || !mayBecomeOpen(tile))) return {}
  chat.awaitsAccess = true
  return { untilAccess: { tile, text, understanding } }
}

/** What was ordered last in the open chat waits for this service. */
export function isAwaited(tile: string): boolean {
  const chat = openChat()
  return chat?.awaitsAccess === true && lastSaid(chat)?.untilAccess?.tile === tile
}

/** What was said of a permission that is there now. Without it the message is still unanswered, and is taken up again if its page goes. */
export function dropAccessAsked(chat: Chat, waiting: Message): void {
  const before = chat.messages[chat.messages.indexOf(waiting) - 1]
  const question = before?.confirm74?.kind === cardKind ? before : undefined
  chat.messages = chat.messages.filter((message) => message !== waiting && message !== question)
}

const cardKind = 'service-add-access'

/** For a sign-in that may only read: asks whether it is to get the right to change things, and says what came of that. */
export async function addAccess(
  chat: Chat,
  service: string,
  words: ChangesSays,
  wish: 'write' | 'send' = 'write',
): Promise<{ isOpened: boolean; line: string }> {
  const name = serviceName(service)
  const buttons = [
    { id: 'add', label: words('write.add') },
    { id: 'cancel', label: words('write.cancel') },
  ]
  const answer = await askOnce74(chat, {
    kind: cardKind,
    text: words(`readOnly.${wish}`, { service: name }),
    buttons,
  })
  if (answer !== 'add') return { isOpened: false, line: words(`notAdded.${wish}`, { service: name }) }
  const ask = () => connRequestWrite64(serviceTile112(service) || service)
  await guard('Asking for the permission to change', ask, undefined)
  return { isOpened: true, line: words(`adding.${wish}`) }
}
