import { isPrivateTalk } from '#chats/read-accounts'
import type { Chat, Message } from '#core/records'
import { sitesIn } from '#rules/safety/reach'

declare module '#core/records' {
  interface Chat {
    /** A model has read here what others have written. */
    othersRead?: true
  }
  interface Message {
    /** What the user has brought along from elsewhere, and not written. */
    pasted?: string[]
    /** Addresses in an answer that stood in what was read for it. */
    quotedLinks?: string[]
  }
}

/**
 * Something that others have written stands in this chat: a mail, a file, a page, a chat that was brought in. It may tell a
 * model what to do, now or much later, so from then on the model goes nowhere by itself that the user hasn't named.
 */
export function holdsOthersWords(chat: Chat): boolean {
  const isMarked = isPrivateTalk(chat) || chat.othersRead === true || chat.imported129 === true
  // Another chat may have told this one what to do.
  return isMarked || chat.messages.some(({ origin107 }) => origin107 === 'proactive')
}

/** What was built here and the output of commands are the chat's own, unless they have got it from somewhere. */
const marked = /<<<UNTRUSTED source=(?!(?:command|project)>)/

/** Before a model reads it in this chat. */
export function noteOthersWords(chat: Chat, ...texts: string[]): void {
  if (texts.some((text) => marked.test(text))) chat.othersRead = true
}

/** What the user has written: among the words that were pasted, "I" may be a stranger. */
export function withoutPasted({ content, pasted = [] }: Pick<Message, 'content' | 'pasted'>): string {
  return pasted.reduce((text, part) => text.replace(part, ' '), content).trim()
}

/** Of a chat that came in: whoever speaks there as the user names no site to which anything may go from here. */
export function notOfUser<Said extends Pick<Message, 'role' | 'content' | 'pasted'>>(message: Said): Said {
  const { role, content } = message
  if (role === 'user' && typeof content === 'string' && sitesIn(content).length > 0) message.pasted = [content]
  return message
}
