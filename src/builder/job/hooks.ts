/*
 * Keeps one hook registry for the whole app, made at the first call, and passes events to it. Its
 * handlers let plan mode forbid a tool call, put the chat's own model in place, and log how a run
 * has settled. Payloads come untyped, so their fields are read through recordOf and textOf.
 */
import { agentsModel } from '#agents/agent-model'
import { createHookRegistry, type HookRegistry } from '#agents/runtime/hooks'
import { buildLog } from '#builder/job/activity'
import type { BuildJob } from '#builder/job/job-record'
import { r6PlanModeFor20 } from '#builder/plan/enter-plan-mode'
import { state } from '#core/state'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

let registry: HookRegistry | undefined

/** Whoever plans, or watches over the tools, may forbid a call here. */
export function r6HooksFor20(): HookRegistry {
  // Handlers are registered once; a new registry for each call would lose whatever others had
  // added.
  if (registry) return registry
  registry = createHookRegistry()
  registry.on('tool', 'execute.before', (payload) => {
    const { tool, path, chatId } = recordOf(payload)
    const name = tool === 'write-file' ? 'write_file' : textOf(tool)
    // A chat without a plan mode has no guard, and the call is allowed.
    return r6PlanModeFor20(textOf(chatId))?.guard(name, textOf(path)).allowed ?? true
  })
  registry.on('model', 'resolve', (payload) => {
    const chat = state.chats[textOf(recordOf(payload).chatId)]
    const model = chat && agentsModel(chat)
    // Null where the chat is unknown or has no model of its own, so nothing is substituted.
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
