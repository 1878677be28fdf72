import { messageKey } from '#chats/message'
import { isSystemEntry, messageRow, settleRow } from '#chats/message-row'
import type { Chat, Message } from '#core/records'
import { html, type Markup } from '#kit/markup'

/** What the list shows of a message. */
interface Painted {
  /** Another key makes another element. */
  key: string
  chat: Chat
  markup: Markup
  element?: Element
  isFinished: boolean
  wasPressed?: boolean
}

const painted = new WeakMap<Message, Painted>()
let lastKey = 0

/**
 * Formatting fifty long answers takes a phone a third of a second, and opening a chat shows five. So those out of sight
 * begin as plain text; `isNear` says that this one can't wait.
 */
export function rowOf(message: Message, chat: Chat, isNear: boolean): readonly [key: string, markup: Markup] {
  const before = painted.get(message)
  const stays = before?.chat === chat && before.element?.isConnected
  if (stays && before.element?.matches('.editing')) return [before.key, before.markup]
  // What was opened or revealed in a row lasts until the next change; an entry of the system is filled by others.
  const keepsKey = stays && !before.wasPressed && !isSystemEntry(message)
  const isFinished = isNear || Boolean(stays && before.isFinished)
  const row: Painted = {
    key: keepsKey ? before.key : `row-${++lastKey}`,
    chat,
    markup: isFinished ? messageRow(message, chat) : waitingRow(message),
    element: keepsKey ? before.element : undefined,
    isFinished,
  }
  painted.set(message, row)
  return [row.key, row.markup]
}

/** Hands a new element to those who work on it. */
export function takeElement(message: Message, element: HTMLElement): void {
  const row = painted.get(message)
  if (!row || row.element === element) return
  row.element = element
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

function waitingRow(message: Message): Markup {
  return html`<div class="message ${message.role}" data-msg-id74="${messageKey(message)}"><div class="content"><div class="text reading" dir="auto">${message.content}</div></div></div>`
}
