/*
 * Turns plan mode on and off for a chat, with one mode object per chat id in a shared map.
 * Entering stores the reminder that it gets back, and leaving trades it for another one.
 */
import { createPlanMode, type PlanMode } from '#agents/runtime/plan-mode'
import { r6PlanLeft20, r6PlanModes20, r6PlanReminder20 } from '#agents/runtime-state'
import type { Chat } from '#core/records'

export function r6PlanModeFor20(chatId: string): PlanMode | null {
  if (!chatId) return null
  const mode = r6PlanModes20.get(chatId) ?? createPlanMode()
  r6PlanModes20.set(chatId, mode)
  return mode
}

/** While a plan is discussed, no file changes but those in its folder. */
export function r6PlanEnter20(chat: Chat, folder: string = 'plan'): ReturnType<PlanMode['enter']> | null {
  const entered = r6PlanModeFor20(chat.id)?.enter(folder) ?? null
  if (entered) r6PlanReminder20.set(chat.id, entered.reminder)
  return entered
}

export function r6PlanLeave20(chat: Chat): ReturnType<PlanMode['leave']> | null {
  // Read straight from the map, so leaving a chat that has no mode creates none and gives null.
  const mode = r6PlanModes20.get(chat.id)
  if (!mode?.state.active) return null
  const left = mode.leave()
  r6PlanReminder20.delete(chat.id)
  r6PlanLeft20.set(chat.id, left.reminder)
  return left
}
