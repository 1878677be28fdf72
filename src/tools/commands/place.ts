import { randomDigits } from '#core/ids'
import { stageDownload51 } from '#files/downloads'
import { RELAY65 } from '#relay/deployment'
import { state } from '#relay/nodes'

/** A server as users read of it. */
export function execBaseName20(base: string): string {
  if (base && base === RELAY65) return 'the Worker relay'
  const host = URL.canParse(base) ? new URL(base).hostname : ''
  return host ? `the ${host} node` : 'the execution server'
}

export const sessionNodeLabel84: typeof execBaseName20 = execBaseName20

/** Our own server goes without saying. */
export function shellPlace({ node, nodeLabel, cwd }: { node: string; nodeLabel: string; cwd: string }): string {
  return [node !== RELAY65 && (nodeLabel || 'a node'), cwd].filter(Boolean).join(' — ')
}

/** Why commands are off on the relay, and how they could be had. Empty while they run, or nobody knows yet. */
export function whyNoCommands(): string {
  const { sessions } = state.health[RELAY65] ?? {}
  return sessions?.enabled === false && typeof sessions.reason === 'string' ? sessions.reason : ''
}

/** Whether commands there see nothing but a system of their own, so that no place in it need be warned of. */
export function isSandboxed(base: string): boolean {
  return state.health[base]?.sessions?.sandbox === true
}

const usualLength = 4000

/**
 * The command in a form that the server takes whole, since a command without its end is another command. What is too
 * long is put where the server fetches it. Null when that can't be done.
 */
export async function sendable(command: string, base: string): Promise<string | null> {
  const longest = Number(state.health[base]?.sessions?.longest) || usualLength
  if (command.length <= longest) return command
  const address = await stageDownload51(new Blob([command]), 'command.sh')
  const file = `/tmp/${randomDigits(12)}.sh`
  return address && `curl -fsS "${address}" -o ${file} && . ${file}`
}

export const tooLong = 'Not run: this command is too long to send.'
