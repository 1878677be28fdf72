/*
 * Turns one chat into the markup of its row. The flags of the chat, its activity and the id of the
 * open chat decide which parts appear. No handler is attached here: the data attributes carry the
 * chat's id to whatever listens. A row is a snapshot and has to be rendered again when the chat
 * changes.
 */
import { type Activity, chatActivity164 } from '#chats/activity'
import { relDate186 } from '#chats/relative-date'
import { newDotHtml149 } from '#chats/unseen'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'

/** A chat in whichever list: its title opens it, the dots open its menu, and a pinned one can be dragged. */
export function chatRow(chat: Chat): Markup {
  const { id, pinned, archived } = chat
  // An empty title falls back as well.
  const title = chat.title || 'New Chat'
  const isOpen = id === state.currentChatId
  const activity = chatActivity164(chat)
  // What goes on there says more than when it was.
  const date = !activity && relDate186(chat.updated)
  // Pinned wins over archived: such a chat gets the grip in front, though it keeps the class
  // `is-archived`.
  return html`<div class="cp-row175${isOpen && ' is-active'}${archived && ' is-archived'}" data-panel-chat175="${id}">${
    pinned ? grip : icon(archived ? 'archive' : 'chat')
  }<span class="chat-row-copy164"><button type="button" class="cp-title175" title="${title}" dir="auto"${
    isOpen && html` aria-current="page"`
  }>${title}</button>${activity && badge(activity)}</span>${newDotHtml149(chat)}${pinned && html`<span class="pin-mark">${icon('pin')}</span>`}${
    date && html`<span class="cp-date175">${date}</span>`
  }<button type="button" class="cp-dots175" data-panel-dots175="${id}" title="More" aria-label="More options" aria-haspopup="menu">${icon('more')}</button></div>`
}

/**
 * Built once for all rows, so it carries no id; the row around it tells which chat is dragged.
 */
const grip = html`<button type="button" class="chat-drag164" title="Drag to reorder" aria-label="Drag to reorder pinned chat">⠿</button>`

function badge({ kind, text, title }: Activity): Markup {
  return html`<span class="chat-activity164 chat-activity-${kind}164"${title && html` title="${title}"`}><i aria-hidden="true"></i><span>${text}</span></span>`
}
