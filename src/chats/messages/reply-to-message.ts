import { messageKey } from '#chats/message'
import { plainText105 } from '#chats/messages/answer-text'
import { openMessageById103 } from '#chats/messages/go-to-message'
import { addControls, addPieces, addPresses } from '#chats/messages/row-parts'
import { focusComposer } from '#chats/writing/composer'
import type { Chat, Message } from '#core/records'
import { shows } from '#core/shows'
import { state } from '#core/state'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { findId } from '#kit/page'
import { showComposerLine } from '#render/composer-lines'
import { oneLine, shorten } from '#rules/text'

export interface PendingReply {
  chatId: string
  msgId: string
}

const longestInChip = 80
const longestInRow = 120

/** What the next message of that chat answers. There is one for the whole page, and none after a reload. */
let pending: PendingReply | null = null

export function findMsg105(chat: Chat | null | undefined, id: string): Message | null {
  return (id && chat?.messages?.find((message) => messageKey(message) === id)) || null
}

/** What a message says, without the signs that only the Markdown renderer reads. */
function gist(message: Message, length: number): string {
  return excerpt105(plainText105(message).replace(/\*\*|~~|`+|^(?:#{1,6}|[-*+>]) +/gm, ''), length)
}

/** On one line, and "…" where it goes on. */
export function excerpt105(text: string, length: number): string {
  return shorten(oneLine(text), length)
}

export function setReply105(chatId: string, msgId: string): void {
  pending = { chatId, msgId }
  renderReplyChip105()
}

/** Begins the user's answer to a message. */
export function replyTo(chat: Chat, message: Message): void {
  setReply105(chat.id, messageKey(message))
  focusComposer()
}

/** Hands it out once, to the message that is being sent in its chat. */
export function takePending105(chatId: string): PendingReply | null {
  if (pending?.chatId !== chatId) return null
  const taken = pending
  pending = null
  renderReplyChip105()
  return taken
}

/** @internal For tests: taking it would end it. */
export function peekPending105(): PendingReply | null {
  return pending
}

export function renderReplyChip105(): void {
  const chip = showComposerLine('replyChip105', 'reply-chip105', pending && replyChip(pending), {
    'data-reply-parent': () => pending && openMessageById103(pending.chatId, pending.msgId),
    'data-reply-cancel': () => {
      pending = null
      renderReplyChip105()
      focusComposer()
    },
  })
  chip?.classList.toggle('hidden', pending?.chatId !== state.currentChatId)
}

// What is written in another chat meanwhile answers nothing of this one.
shows(() => findId('replyChip105')?.classList.toggle('hidden', pending?.chatId !== state.currentChatId))

function replyChip({ chatId, msgId }: PendingReply): Markup {
  const parent = findMsg105(state.chats[chatId], msgId)
  const text = parent && gist(parent, longestInChip)
  return html`${icon('reply')}<button type="button" class="reply-chip-main" aria-label="Jump to the message you replied to" data-reply-parent><span class="reply-chip-who">Replying to ${parent ? whom(parent) : 'a message'}</span> <span class="reply-chip-text" dir="auto">${text}</span></button><button type="button" class="icon-button" title="Cancel reply" aria-label="Cancel reply" data-reply-cancel>×</button>`
}

/** What a message answers, above its text. Its parent may be far outside of what the list shows. */
export function quoteHtml105(chat: Chat, message: Message): Markup | null {
  const parent = message.replyTo ? findMsg105(chat, message.replyTo) : null
  return (
    parent &&
    html`<button type="button" class="reply-quote105" data-reply-jump105="${messageKey(parent)}"><span class="reply-quote-who105">${authorOf(parent)}</span><span class="reply-quote-text105" dir="auto">${gist(parent, longestInRow)}</span></button>`
  )
}

const whom = (parent: Message) => (parent.role === 'user' ? 'yourself' : authorOf(parent))

function authorOf({ role }: Message): string {
  return role === 'user' ? 'You' : 'Vexora'
}

addPresses({ 'data-reply-jump105': ({ value, chat }) => openMessageById103(chat.id, value) })
addControls({
  'data-more-reply105': {
    title: 'Reply',
    icon: 'reply',
    rows: ['assistant'],
    in: 'menu',
    press: ({ message, chat }) => replyTo(chat, message),
  },
})
addPieces({ quote: (message, chat) => quoteHtml105(chat, message) })
