import type { Told } from '#core/says'
import { oc2SplitCommands130 } from '#tools/commands/output-and-limits'
import { gateRun20 } from '#tools/may-run'
import { toolsSays } from '#tools/says'

interface Checked {
  /** The commands that it is made of. */
  parts: string[]
  /** Why it may not run and what would, as the end of a sentence without its full stop. */
  refusal: string | null
  /** The reason alone, as the safety gate gives it. */
  reason: string
}

/** For each reason of the safety gate, a way that works. */
const ways = {
  'target looks like a secret path': 'secrets',
  'piped into a shell': 'piped',
  'privilege escalation is never run': 'sudo',
  'recursive delete of a system location': 'system',
  'recursive delete under /': 'root',
  'redirect into a system directory': 'redirect',
  'ownership or permission change of an absolute path': 'ownership',
} as const
const isListed = (reason: string): reason is keyof typeof ways => Object.hasOwn(ways, reason)
const wayAround = (told: Told, reason: string) =>
  isListed(reason) ? toolsSays(told)(`command.way.${ways[reason]}`) : ''

/** It's asked when a command comes up and again in the moment of running, and what is judged is what is run. */
export function checkCommand(command: string): Checked {
  const parts = oc2SplitCommands130(command)
  const { decision, reason } = gateRun20(command)
  if (decision !== 'BLOCK') return { parts, refusal: null, reason: '' }
  const why = reason.replace('latched BLOCK: ', '') || 'the safety gate refused it'
  return { parts, refusal: [why, wayAround('', why)].filter(Boolean).join('. '), reason: why }
}

/** Why a command isn't run, and what would work instead; null where nothing speaks against it. */
export function refusedIn(told: Told, command: string): string | null {
  const { refusal, reason } = checkCommand(command)
  return refusal && toolsSays(told)('command.refused', { why: refusal, way: wayAround(told, reason) })
}
