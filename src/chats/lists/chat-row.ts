import { type Activity, chatActivity164 } from '#chats/lists/status-in-list'
import { newDotHtml149 } from '#chats/lists/unseen'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'

/** A chat in whichever list: its title opens it, the dots open its menu, and a pinned one can be dragged. */
export function chatRow(chat: Chat): Markup {
  const { id, pinned, archived } = chat
  const title = chat.title || 'New Chat'
  const isOpen = id === state.currentChatId
  const activity = chatActivity164(chat)
  return html`<div class="cp-row175${isOpen && ' is-active'}${archived && ' is-archived'}" data-panel-chat175="${id}"><span class="chat-row-copy164"><button type="button" class="cp-title175" title="${title}" dir="auto"${
    isOpen && html` aria-current="page"`
  }>${title}</button>${activity && badge(activity)}</span>${newDotHtml149(chat)}${pinned && grip}<button type="button" class="cp-dots175" data-panel-dots175="${id}" title="More" aria-label="More options for ${title}" aria-haspopup="menu">${icon('more')}</button></div>`
}

/** The mark of a pinned chat is what it is dragged by. */
const grip = html`<button type="button" class="chat-drag164" title="Pinned: drag to reorder" aria-label="Drag to reorder pinned chat">${icon('pin')}</button>`

function badge({ kind, text, title }: Activity): Markup {
  return html`<span class="chat-activity164 chat-activity-${kind}164"${title && html` title="${title}"`}><i aria-hidden="true"></i><span>${text}</span></span>`
}
