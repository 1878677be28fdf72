import { type Answer, appendChatMessage20 } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { runningGenerations } from '#core/running'
import { save } from '#core/storage'
import { mayHoldOthers } from '#memory/of-others'

/** Puts an answer into a chat that no model has written. The caller may fill the message further and save again. */
export async function postAssistant20(chat: Chat, content: string, fields?: Partial<Message>): Promise<Message> {
  const answer: Answer = {
    content,
    ts: Date.now(),
    ...(!fields?.narration76 && turnOf(chat)),
    ...fields,
    role: 'assistant',
    // What it names may once have been a stranger's mail, and end in a question.
    ...(mayHoldOthers([content, fields?.letter104?.body].join('\n')) && { tellsKept: true }),
  }
  const message = appendChatMessage20(chat, answer, 'app')
  chat.updated = Date.now()
  save(chat)
  return message
}

/** What it answers. Of several messages written without a connection, the later ones would count as answered too. */
function turnOf({ id }: Chat): Partial<Message> {
  const [turn, ...others] = runningGenerations().filter(({ chatId }) => chatId === id)
  return turn?.messageId20 && others.length === 0 ? { turnId177: turn.messageId20 } : {}
}
