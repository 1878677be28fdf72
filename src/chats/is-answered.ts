import type { Chat } from '#core/records'
import { isFailed } from '#render/failure-answers'

/** A turn with a real reply never runs again from the same message. */
export function turnAlreadyReplied81(chat: Chat, messageId: string | undefined): boolean {
  const index = chat.messages.findIndex((message) => messageId && message.id20 === messageId)
  if (index < 0) return false
  return chat.messages.slice(index + 1).some((message) => {
    const { role, narration76, turnId177: question = messageId, id20, origin107, buildDone, buildJobId20 } = message
    // Two turns of a chat may overlap, a reminder or word of a build may come in between, and an answer that is being made
    // anew stays until the new one is there.
    const isOfBuild = buildDone || buildJobId20 !== undefined
    const isOther =
      // What was still being read when the page went is read anew.
      message.decision158?.pending ||
      isOfBuild ||
      question !== messageId ||
      origin107 === 'scheduled' ||
      id20 === chat.regenTarget177?.id20
    return role === 'assistant' && !narration76 && !isOther && !isFailed(message)
  })
}
