import { guard } from '#core/guard'
import { listOf } from '#rules/record'
import { textOf } from '#rules/text'
import { clampInt } from '#rules/whole-number'

export const WIND_DOWN_INSTRUCTION =
  'You have reached the step limit for this turn. Do not call any more tools. Reply with text only, and in it: say the step limit was reached, summarise what was accomplished, list what is still left to do, and recommend the next steps.'

export interface WindDown {
  instruction: string
  toolsOff: true
  summary: { done: string[]; left: string[]; next: string[]; text: string }
}

/** The last call of a turn that has used up its steps, and what the user reads when that call brings nothing. */
export function windDownInstruction(done?: unknown, left?: unknown, next?: unknown): WindDown {
  const [wasDone, isLeft, comesNext] = [done, left, next].map((list) => listOf(list).map(textOf).filter(Boolean))
  const told = (list: string[], otherwise: string) => list.join('; ') || otherwise
  const text = `Reached the step limit. Done: ${told(wasDone!, 'nothing yet')}. Still left: ${told(isLeft!, 'nothing known')}. Next: ${told(comesNext!, 'ask me what to do next')}.`
  return {
    instruction: WIND_DOWN_INSTRUCTION,
    toolsOff: true,
    summary: { done: wasDone!, left: isLeft!, next: comesNext!, text },
  }
}

export interface StepBudget {
  cap: number
  used: number
  remaining: number
  hit: boolean
}

export function stepBudget(stepsUsed?: unknown, limit?: unknown): StepBudget {
  const cap = clampInt(limit, 1, 100, 12)
  const used = clampInt(stepsUsed, 0, 100_000, 0)
  return { cap, used, remaining: Math.max(0, cap - used), hit: used >= cap }
}

export interface StepContext {
  step: number
  model: unknown
  teamFiles: unknown[]
  at: number
}

interface Resolvers {
  model?(step: number): unknown
  teamFiles?(step: number): unknown
}

/** What a step works with, read as it stands now: the user may have picked another model since the turn began. */
export function resolveStepContext(resolvers: Resolvers | null | undefined, step: number): StepContext {
  const model = guard<unknown>('Asking for the model of a step', () => resolvers?.model?.(step) ?? null, null)
  const files = guard<unknown>('Asking for the team files of a step', () => resolvers?.teamFiles?.(step), null)
  return { step, model, teamFiles: listOf(files), at: Date.now() }
}
