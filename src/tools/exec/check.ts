import { cut } from '#rules/text'
import { type Danger, terminalDanger20 } from '#tools/exec/danger'
import { oc2SplitCommands130 } from '#tools/exec/helpers'
import { gateRun20 } from '#tools/gate'

interface Checked {
  /** The commands that it is made of. */
  parts: string[]
  /** Why it may not run, as the end of a sentence without its full stop. */
  refusal: string | null
}

const neverRuns = 'this command is blocked and never runs.'

/**
 * Asks the safety gate and the danger policy for a command as a whole, then for each command in it. It's asked when a
 * command comes up and again in the moment of running, and what is judged is what is run.
 */
export function checkCommand(command: string, ask: { gateOnly?: boolean } = {}): Checked {
  const parts = oc2SplitCommands130(command)
  for (const [index, part] of [command, ...parts].entries()) {
    const { decision, reason } = gateRun20(part)
    const where = index > 0 ? ` in "${cut(part, 80)}"` : ''
    if (decision === 'BLOCK') return { parts, refusal: (reason || 'the safety gate refused it') + where }
    const danger: Danger | null = ask.gateOnly || index > 0 ? null : terminalDanger20(part)
    if (danger === 'blocked') return { parts, refusal: neverRuns }
  }
  const isBlocked = !ask.gateOnly && parts.some((part) => terminalDanger20(part) === 'blocked')
  return { parts, refusal: isBlocked ? neverRuns : null }
}
