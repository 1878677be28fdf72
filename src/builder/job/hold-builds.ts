/*
 * Holds back a chat's builds or releases them, by changing the end time and the conversation state
 * together. Whether a hold is on is read from the conversation state alone, not from the time.
 */
import { type Conversation, transitionConversationState20 } from '#builder/conversation'
import { builderSays } from '#builder/says'
import type { Chat } from '#core/records'

const holdMs = 90_000

export function setBuildHold20(chat: Chat, on: boolean): Conversation {
  if (!on) {
    delete chat.holdUntil20
    return transitionConversationState20(chat, { holdBuilds: false, stage: 'LISTENING' })
  }
  chat.holdUntil20 = Date.now() + holdMs
  const { buildJob: job } = chat
  // A finished job keeps the notice it has, as there is nothing left to hold.
  if (job && job.status !== 'done') job.notice = `✋ ${builderSays(chat)('hold')}`
  return transitionConversationState20(chat, { holdBuilds: true, stage: 'HOLD' })
}

/** Why nothing is built in this chat now; null when it may be. */
export function buildHold75(chat: Chat): string | null {
  return chat.conv20?.holdBuilds ? builderSays(chat)('hold') : null
}
