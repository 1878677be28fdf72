import type { BrowserTask } from '#chats/browser-cards'
import type { Chat, Message } from '#core/records'
import { catalogue } from '#core/says'
import english from './says/en.json'

/** What stands on the cards and buttons of an answer is in the language that its user has written before it. */
export const chatsSays = catalogue('chats', english)
export type ChatsSays = ReturnType<typeof chatsSays>

/** What an answer tells of its own making, which is kept in English. */
export function stepIn(message: Message, chat: Pick<Chat, 'messages'> | undefined): (text: string) => string {
  let says: ChatsSays | undefined
  return (text) => {
    says ??= chatsSays(chat, message)
    const [, mark = '', step = text] = /^([✓✕⏸🔧↻⚠◷] )?(.*)$/su.exec(text) ?? []
    return mark + says.retell('step', step)
  }
}

/** What stands on the card of a task in the browser, in the language of its order. */
export const taskWords = (task: BrowserTask, text: string): string => chatsSays(task).retell('task', text)
