import { messageKey, newMessageId20 } from '#chats/message'
import { addAnswer } from '#chats/messages/answer-versions'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'
import { openChat } from '#core/state'
import { save } from '#core/storage'
import { notify20 } from '#kit/notices'
import { forgetSummaryOf } from '#models/long-talks/summed-up'
import { isFailed, isFailureAnswer177 } from '#render/failure-answers'

declare module '#core/records' {
  interface Chat {
    /** The answer whose place the next one takes. Saved, so that a turn taken up after a reload still finds it. */
    regenTarget177?: {
      id20: string
      content: string
      /** The message of the user whose turn runs again. */
      turnMsgId20: string | null
      at: number
    }
  }
}

/** From here on, the answer of that question's turn replaces this one. Until it's there, nothing of the old one goes. */
export function armRegen177(chat?: Chat | null, answer?: Message | null, question?: Message | null): boolean {
  if (!chat || !answer) return false
  answer.id20 ||= newMessageId20()
  const turnMsgId20 = (question && messageKey(question)) || null
  chat.regenTarget177 = { id20: answer.id20, content: answer.content ?? '', turnMsgId20, at: Date.now() }
  return true
}

/** “Regenerate with a different model”: its answer takes the place of the old one. Null stands for Auto. */
export function regenWithModel156(question: Message, model: string | null, answer?: Message): void {
  const chat = openChat()
  const place = chat?.messages.indexOf(question) ?? -1
  if (!chat || place < 0) return
  chat.model76 = model
  const isAnswer = ({ role, narration76 }: Message) => role === 'assistant' && !narration76
  armRegen177(chat, answer ?? chat.messages.slice(place).find(isAnswer), question)
  save()
  repaint()
  late.retrySend20?.(question)
}

export function clearRegen177(chat?: Chat | null): void {
  if (chat) delete chat.regenTarget177
}

/** Offers a finished answer to the place that waits for one. False when it's to be appended as usual. */
export function commitRegenCandidate177(chat: Chat, answer: Message, question: Message | null): boolean {
  const target = chat?.regenTarget177
  if (!target || !answer) return false
  clearRegen177(chat)
  const turn = question && messageKey(question)
  if (target.turnMsgId20 && turn && target.turnMsgId20 !== turn) return false
  // One without a word is a picture or a file.
  if (isFailed(answer) || (answer.content.trim() && isFailureAnswer177(answer.content))) {
    notify20('fail', 'That new reply did not come through — your previous answer is still there.')
    return true
  }
  const old = chat.messages.find((message) => messageKey(message) === target.id20)
  // Deleted or paged to another version meanwhile: what the user did last counts.
  if (!old || old.content !== target.content) return false
  addAnswer(old, answer)
  old.turnId177 = turn || undefined
  // What follows a turn finds its answer by this.
  answer.id20 = old.id20
  forgetSummaryOf(chat, old)
  return true
}
