import { messageKey } from '#chats/message'
import { isSystemEntry, messageRow, settleRow } from '#chats/messages/message-row'
import type { Chat, Message } from '#core/records'
import { html, type Markup } from '#kit/markup'

/** What the list shows of a message. */
interface Painted {
  /** Another key makes another element. */
  key: string
  chat: Chat
  /** A message outlives its row, which would otherwise stay in memory with it. */
  element?: WeakRef<Element>
  isFinished: boolean
  wasPressed?: boolean
}

const painted = new WeakMap<Message, Painted>()
/** What a row was made from, as long as it is there. */
const markups = new WeakMap<Element, Markup>()
let lastKey = 0

/**
 * Formatting fifty long answers takes a phone a third of a second, and opening a chat shows five. So those out of sight
 * begin as plain text; `isNear` says that this one can't wait. One that `isLater` stays as it is for the moment.
 */
export function rowOf(
  message: Message,
  chat: Chat,
  isNear: boolean,
  isLater: boolean,
): readonly [key: string, markup: Markup] {
  const before = painted.get(message)
  const element = before?.element?.deref()
  const stays = before?.chat === chat && element?.isConnected
  const own = element && markups.get(element)
  if (stays && own && (isLater || element.matches('.editing'))) return [before.key, own]
  // What was opened or revealed in a row lasts until the next change; an entry of the system is filled by others.
  const keepsKey = stays && !before.wasPressed && !isSystemEntry(message)
  const isFinished = isNear || Boolean(stays && before.isFinished)
  const key = keepsKey ? before.key : `row-${++lastKey}`
  painted.set(message, { key, chat, element: keepsKey ? before.element : undefined, isFinished })
  return [key, isFinished ? messageRow(message, chat) : waitingRow(message)]
}

/** Hands a new element to those who work on it. */
export function takeElement(message: Message, element: HTMLElement, markup: Markup): void {
  const row = painted.get(message)
  markups.set(element, markup)
  if (!row || row.element?.deref() === element) return
  row.element = new WeakRef(element)
  if (row.isFinished) settleRow(element, message, row.chat)
}

export function notePress(message: Message): void {
  const row = painted.get(message)
  if (row) row.wasPressed = true
}

/** Somebody looks at it now, wherever it stands. */
export function finishNext(message: Message): void {
  const row = painted.get(message)
  if (row) row.isFinished = true
}

export function isFinished(message: Message): boolean {
  return painted.get(message)?.isFinished ?? false
}

/** Its chat may have been left since it was painted. */
export function isInPage(message: Message): boolean {
  return painted.get(message)?.element?.deref()?.isConnected ?? false
}

/** Its row is what would be made of it now. */
export function isUpToDate(message: Message, chat: Chat): boolean {
  const row = painted.get(message)
  const element = row?.element?.deref()
  const own = element && markups.get(element)
  if (row?.chat !== chat || !own || !element.isConnected) return false
  return element.matches('.editing') || own.text === markupOf(message, row).text
}

/** For whoever has brought the row in line with its message by hand, so that it isn't made anew. */
export function keepRow(message: Message): void {
  const row = painted.get(message)
  const element = row?.element?.deref()
  if (element) markups.set(element, markupOf(message, row!))
}

const markupOf = (message: Message, { isFinished, chat }: Painted) =>
  isFinished ? messageRow(message, chat) : waitingRow(message)

function waitingRow(message: Message): Markup {
  return html`<div class="message ${message.role}" data-msg-id74="${messageKey(message)}"><div class="content"><div class="text reading" dir="auto">${message.content}</div></div></div>`
}
