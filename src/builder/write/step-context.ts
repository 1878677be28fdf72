import { resolveStepContext, type StepContext } from '#agents/runtime/steps'
import { r6TeamFilesForChat20 } from '#agents/setup-of-space'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { pickedModel76 } from '#models/picked-model'
import { channelInstructions76 } from '#rules/records/spaces'

/** What a step of a build works with. It is read anew for each one, since the user may change it meanwhile. */
export function r6StepContext20(chat: Chat, step: number): StepContext & { teamInstructions: string } {
  const context = resolveStepContext(
    { model: () => pickedModel76(chat), teamFiles: () => r6TeamFilesForChat20(chat).files },
    step,
  )
  return { ...context, teamInstructions: channelInstructions76(chat, state.channels76, state.projects) }
}
