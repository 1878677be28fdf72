import { namesFile } from '#builder/finished/project-at-hand'
import { othersNamed } from '#builder/plan/apps-named'
import { hasProject } from '#builder/plan/requirements'
import { lastSaid } from '#chats/messages/latest-answer'
import { mentionOf } from '#memory/mentions'
import type { Asked } from '#talk/given-to-branches'

/**
 * Whether a change is for an app that is there, while the plan of another one waits for its yes: the app or one of its files is named, the
 * plan was declined, or it came only after these words, which had to wait.
 */
export function isOfFinished({ chat, text, generation }: Pick<Asked, 'chat' | 'text' | 'generation'>): boolean {
  const { stage, stagedPlan20: plan, stagedSpec20: spec, isDeclined } = chat.conv20 ?? {}
  if (stage !== 'AWAITING_PLAN_APPROVAL') return false
  const projectName = plan?.project || spec?.what_user_wants || ''
  const others = othersNamed(text, { jobId20: 'planned', projectName, specText20: spec?.specText })
  if (others.length === 1) return true
  if (!hasProject(chat) || mentionOf(projectName, text)) return false
  const { messages } = chat
  const shownAt = messages.findLastIndex(({ planDropped54 }) => planDropped54)
  const saidAt = messages.findLastIndex(({ id20 }) => id20 && id20 === generation?.messageId20)
  const isBefore = saidAt >= 0 && saidAt < shownAt
  // Right behind the no, they were asked what should be different.
  return namesFile(text, chat) || isBefore || Boolean(isDeclined && !lastSaid(chat)?.stageAction32)
}
