import { messageKey } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { holdsWords, isSearchable103, messageText103, searchForm, searchWords } from '#rules/words'

/** Something that was found: a chat by its title, or one message. */
export interface Hit {
  chat: Chat
  /** Empty for a title. */
  messageId: string
  time: number
  /** What the excerpt is cut from, which is done for the few that are shown. */
  text: string
}

export interface Hits {
  titles: Hit[]
  messages: Hit[]
}

let query = ''
let hits: Hits = { titles: [], messages: [] }

/** What is searched for; empty when no search is on. */
export function chatSearch(): string {
  return query
}

/** As of the last letter that was typed. */
export function chatHits(): Hits {
  return hits
}

export function setChatSearch(text: string): void {
  query = text.trim().toLowerCase()
  hits = findHits()
}

/** The lists follow each letter that is typed; messages are found by whole words. */
export function titleHolds(chat: Chat): boolean {
  return !query || (chat.title || 'New Chat').toLowerCase().includes(query)
}

/** Every chat that lasts is searched, the archived ones too. Both lists are newest first. */
function findHits(): Hits {
  const words = searchWords(query)
  const titles: Hit[] = []
  const messages: Hit[] = []
  if (words.length === 0) return { titles, messages }
  for (const chat of Object.values(state.chats)) {
    if (chat.ephemeral) continue
    if (holdsWords(searchForm(chat.title ?? ''), words)) {
      titles.push({ chat, messageId: '', time: chat.updated || 0, text: '' })
      continue
    }
    for (const message of chat.messages) {
      if (!isSearchable103(message) || !holdsWords(formOf(message), words)) continue
      const time = message.ts || chat.updated || 0
      messages.push({ chat, messageId: messageKey(message), time, text: messageText103(message) })
    }
  }
  return { titles: titles.sort(newestFirst), messages: messages.sort(newestFirst) }
}

/** The system's own chat is found by a part of its name. */
export function mainChatMatches(chat: Chat | undefined): boolean {
  if (!query) return true
  if (!chat) return false
  const words = searchWords(query)
  return (
    (chat.title || 'Main chat').toLowerCase().includes(query) ||
    chat.messages.some((message) => holdsWords(formOf(message), words))
  )
}

const forms = new WeakMap<Message, { text: string; form: string }>()

/** Kept for each message, so that a keystroke only looks words up. */
function formOf(message: Message): string {
  const text = messageText103(message)
  const known = forms.get(message)
  if (known?.text === text) return known.form
  const form = searchForm(text)
  forms.set(message, { text, form })
  return form
}

function newestFirst(a: Hit, b: Hit): number {
  return b.time - a.time
}
