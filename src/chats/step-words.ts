import type { Chat, Message } from '#core/records'
import { soonBook } from '#core/soon'
import { latestTongue, tongueBefore } from '#rules/language/languages'

/** What an answer tells of its own making, in the language that its user has written before it. */
export function stepWordsOf(message: Message, chat: Pick<Chat, 'messages'> | undefined): (english: string) => string {
  let tongue: string | undefined
  return (english) => {
    tongue ??= (chat && tongueAt(message, chat.messages)) ?? ''
    const [, mark = '', text = english] = /^([✓✕⏸🔧↻⚠◷] )?(.*)$/su.exec(english) ?? []
    return mark + book(tongue, text)
  }
}

/** What a user has just written tells it too. */
function tongueAt(message: Message, messages: readonly Message[]): string | null {
  if (message.role !== 'user') return tongueBefore(message, messages)
  return latestTongue(messages.slice(0, messages.indexOf(message) + 1))
}

const book = soonBook(() => import('#chats/step-words.soon'))
