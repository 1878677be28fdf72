import { appendChatMessage20 } from '#chats/message'
import { save } from '#core/storage'
import type { AnsweringTurn, Outcome } from '#talk/turn-record'

/** Ends a turn with an answer that needs no model. The clean-up takes off what the turn has left on the screen. */
export function endWith({ chat, answer }: AnsweringTurn, content: string): Outcome {
  appendChatMessage20(chat, { ...answer, content, finishedAt83: Date.now() }, 'app')
  chat.updated = Date.now()
  save(chat)
  return 'ended'
}
