import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { isFailed } from '#render/failure-answers'

/**
 * What the turn has asked the user, and they haven't said yet, or have only chosen which of several things is meant. What can be kept at any time stands there
 * with what they have put right, unless the message asks something besides, which is answered only after that.
 */
const isOpenQuestion = ({ confirm74, toKeep }: Message): boolean =>
  confirm74 !== undefined &&
  (!toKeep || toKeep.isBeforeAnswer === true) &&
  (!confirm74.resolved || confirm74.kind?.startsWith('which-') === true)

/** A turn that begins anew asks its questions anew: nobody waits any more for what is said to the former ones. */
export function dropOpenQuestions(chat: Chat, messageId: string | undefined): void {
  const first = chat.messages.findIndex((message) => messageId && message.id20 === messageId)
  if (first < 0) return
  const isOfTurn = ({ turnId177 }: Message) => (turnId177 ?? messageId) === messageId
  const former = chat.messages.filter((one, at) => at > first && isOpenQuestion(one) && isOfTurn(one))
  chat.messages = chat.messages.filter((one) => !former.includes(one))
  const rows = former.map(({ confirm74 }) => confirm74?.approvalId)
  state.approvals105.list = state.approvals105.list.filter(
    ({ id, status }) => status !== 'pending' || !rows.includes(id),
  )
}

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
      isOpenQuestion(message) ||
      isOfBuild ||
      question !== messageId ||
      origin107 === 'scheduled' ||
      id20 === chat.regenTarget177?.id20
    return role === 'assistant' && !narration76 && !isOther && !isFailed(message)
  })
}
