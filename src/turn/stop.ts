import { taskAtWork } from '#browser/task/latest'
import { isBuilding } from '#builder/job/lock'
import { cancelPendingAsks74 } from '#chats/ask-once'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { genStop, isAnswering, newestGeneration } from '#core/running'
import { stopTurnCleanup81 } from '#talk/send-label'

/** A reply or a build is under way, and Stop would end it. */
export function isBusyChat(chat: Chat | null): boolean {
  return chat !== null && (isAnswering(chat.id) || isBuilding(chat))
}

/** Also where the assistant works in the browser, which may take minutes. */
export function canStop(chat: Chat | null): boolean {
  return isBusyChat(chat) || Boolean(chat && taskAtWork(chat.id))
}

/** Ends what runs in a chat: its build, its newest turn, and the questions that wait for an answer there. */
export function stopChat({ id }: Chat): void {
  guard('Stopping a build', () => late.buildStop?.(id), undefined)
  const task = isAnswering(id) ? null : taskAtWork(id)
  stopTurn(id)
  if (task) void late.lvEndTask13?.(task, 'stop')
}

/** Only the newest turn: a build of the chat goes on. */
export function stopTurn(id: string): void {
  const stopped = newestGeneration(id)?.messageId20
  const steps: [string, () => void][] = [
    ['Stopping a turn', () => genStop(id)],
    ['Ending open questions', () => cancelPendingAsks74(id, undefined, true)],
    ['Settling a stopped turn', () => stopTurnCleanup81(id, stopped)],
  ]
  for (const [name, step] of steps) guard(name, step, undefined)
}
