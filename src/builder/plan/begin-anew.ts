import { transitionConversationState20 } from '#builder/conversation'
import type { Chat } from '#core/records'

/**
 * An earlier message was changed, and what followed it is gone. With it goes a build that only began there; one that has
 * been handed over before stays.
 */
export function resetBuildJob(chat: Chat): void {
  const { buildJob: job, messages, conv20 } = chat
  const isTold = messages.some(({ buildDone, buildJobId20: id }) => buildDone && (!id || id === job?.jobId20))
  if (job && isTold) return
  chat.buildJob = null
  const isPlanThere = Boolean(conv20?.stagedPlan20) && messages.some(({ planDropped54 }) => planDropped54)
  const start = { stagedSpec20: null, stagedPlan20: null, specConfirmed20: false, planApproved20: false }
  transitionConversationState20(
    chat,
    isPlanThere ? { stage: 'AWAITING_PLAN_APPROVAL' } : { stage: 'LISTENING', ...start },
  )
}
