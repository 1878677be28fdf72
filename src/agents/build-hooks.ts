/*
 * Gives plan mode and the chat's agent their say in tool calls and in the choice of model.
 * Entering and leaving a plan change the chat's one PlanMode and replace its note in planNotes;
 * the tool hook asks that same object before a call. The registry and its two handlers are made at
 * first use.
 */
import { agentsModel } from '#agents/agent-model'
import { planNotes } from '#agents/plan-notes'
import { createHookRegistry, type HookRegistry } from '#agents/runtime/hooks'
import { createPlanMode, type PlanMode } from '#agents/runtime/plan-mode'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

const modes = new Map<string, PlanMode>()

/** In memory alone: a plan that was shown before a reload holds up nothing. */
export function r6PlanModeFor20(chatId: string): PlanMode | null {
  if (!chatId) return null
  const mode = modes.get(chatId) ?? createPlanMode()
  modes.set(chatId, mode)
  return mode
}

/** While a plan is discussed, no file changes but those in its folder. */
export function r6PlanEnter20(chat: Chat, folder: string = 'plan'): ReturnType<PlanMode['enter']> | null {
  const entered = r6PlanModeFor20(chat.id)?.enter(folder) ?? null
  // Stays until leaving overwrites it under the same id.
  if (entered) planNotes.set(chat.id, { text: entered.reminder, once: false })
  return entered
}

/**
 * Looks in the map directly, so that leaving a plan that was never entered makes no mode and
 * leaves no note.
 */
export function r6PlanLeave20(chat: Chat): ReturnType<PlanMode['leave']> | null {
  const mode = modes.get(chat.id)
  if (!mode?.state.active) return null
  const left = mode.leave()
  planNotes.set(chat.id, { text: left.reminder, once: true })
  return left
}

let registry: HookRegistry | undefined

/** Whoever plans, or watches over the tools, may forbid a call here. */
export function r6HooksFor20(): HookRegistry {
  // Without this, each call would make another registry and lose the handlers added to the first.
  if (registry) return registry
  registry = createHookRegistry()
  registry.on('tool', 'execute.before', (payload) => {
    const { tool, path, chatId } = recordOf(payload)
    const name = tool === 'write-file' ? 'write_file' : textOf(tool)
    // With an empty chat id there is no plan to ask, and the call is allowed.
    return r6PlanModeFor20(textOf(chatId))?.guard(name, textOf(path)).allowed ?? true
  })
  registry.on('model', 'resolve', (payload) => {
    const chat = state.chats[textOf(recordOf(payload).chatId)]
    // Empty once the user has picked a model for the chat, so the agent's never replaces that one.
    const model = chat && agentsModel(chat)
    return model ? { substitute: { model } } : null
  })
  return registry
}

export function trigger(...event: Parameters<HookRegistry['trigger']>): ReturnType<HookRegistry['trigger']> {
  return r6HooksFor20().trigger(...event)
}
