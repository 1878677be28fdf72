/*
 * Keeps a plan mode for each chat and enforces it through one shared hook registry. Entering and
 * leaving store their reminders in separate maps under the chat's id, for others to pick up.
 * Before a tool runs, its hook asks the chat's mode whether the call is allowed; further hooks
 * choose the model and log how a job settled.
 */
import { agentsModel } from '#agents/agent-model'
import { createHookRegistry, type HookRegistry } from '#agents/runtime/hooks'
import { createPlanMode, type PlanMode } from '#agents/runtime/plan-mode'
import { r6PlanLeft20, r6PlanModes20, r6PlanReminder20 } from '#agents/runtime-state'
import { buildLog } from '#builder/activity'
import type { BuildJob } from '#builder/job-record'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/**
 * Creates the mode on first request and stores it, so that later calls for this chat share one
 * state. An empty id gets none.
 */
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

/**
 * Looks in the map directly, since leaving should not create a mode. Gives null when no plan is
 * active, and then both reminders stay untouched.
 */
export function r6PlanLeave20(chat: Chat): ReturnType<PlanMode['leave']> | null {
  const mode = r6PlanModes20.get(chat.id)
  if (!mode?.state.active) return null
  const left = mode.leave()
  r6PlanReminder20.delete(chat.id)
  r6PlanLeft20.set(chat.id, left.reminder)
  return left
}

/**
 * Made on the first call and kept, so the handlers are registered once and not again with each
 * trigger.
 */
let registry: HookRegistry | undefined

/** Whoever plans, or watches over the tools, may forbid a call here. */
export function r6HooksFor20(): HookRegistry {
  if (registry) return registry
  registry = createHookRegistry()
  registry.on('tool', 'execute.before', (payload) => {
    const { tool, path, chatId } = recordOf(payload)
    const name = tool === 'write-file' ? 'write_file' : textOf(tool)
    // Where there is no mode, as with an empty chat id, the call is allowed.
    return r6PlanModeFor20(textOf(chatId))?.guard(name, textOf(path)).allowed ?? true
  })
  registry.on('model', 'resolve', (payload) => {
    const chat = state.chats[textOf(recordOf(payload).chatId)]
    const model = chat && agentsModel(chat)
    // Null puts no other model in place, as when the chat is unknown or its agent has no model.
    return model ? { substitute: { model } } : null
  })
  registry.on('session', 'settled', (payload) => {
    const { job, outcome } = recordOf(payload)
    if (job) buildLog(job as BuildJob, '·', `Settled — ${textOf(outcome)}`)
    return null
  })
  return registry
}

export function trigger(...event: Parameters<HookRegistry['trigger']>): ReturnType<HookRegistry['trigger']> {
  return r6HooksFor20().trigger(...event)
}
