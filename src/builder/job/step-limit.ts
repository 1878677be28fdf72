import { agentRecord131 } from '#agents/agent-of-chat'
import { windDownInstruction } from '#agents/runtime/steps'
import { buildCall } from '#builder/write/ask-model'
import { buildSys20 } from '#builder/write/system-text'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { clampInt } from '#rules/whole-number'

const mostSteps = 100

/** The step limit of the chat's agent. One that was stored by other means than the screen is held in the same range. */
export function agentSteps131(chat: Chat): number | null {
  const { id } = agentRecord131(chat)
  const steps = state.teamAgents129.find((agent) => agent.id === id)?.steps
  return typeof steps === 'number' ? clampInt(steps, 1, mostSteps, mostSteps) : null
}

export function stepCap131(chat: Chat): number {
  return agentSteps131(chat) ?? mostSteps
}

/** A run that has stopped at its cap ends with a word on what is done and what is left, also where no model has one. */
export async function windDownBuild131(_chat: Chat, job: object, call: typeof buildCall = buildCall): Promise<string> {
  const { manifest, files } = job as { manifest?: unknown; files?: unknown }
  const paths = listOf(manifest).map((entry) => textOf(recordOf(entry).path))
  const isDone = (path: string) => Object.hasOwn(recordOf(files), path) && recordOf(files)[path] != null
  const left = paths.filter((path) => !isDone(path))
  const next = left.length > 0 ? [`Say retry and I will resume those ${left.length} file(s).`] : []
  const { instruction, summary } = windDownInstruction(paths.filter(isDone), left, next)
  const ask = () => call(`${instruction}\n\n${summary.text}`, buildSys20())
  const words = (await guard('Summing up a build', ask, '')).trim() || summary.text
  Object.assign(job, { windDownText131: words })
  return words
}
