import { sha256hex20 } from '#rules/hash'
import { startedBy } from '#rules/safety/programs-started'
import { classifyCommand } from '#rules/safety/safety-gate'
import { textOf } from '#rules/text'
import { PERM_LOCKED6, permsLoad6 } from '#tools/permission-store'

export type Danger = 'blocked' | 'dangerous'

/** What never runs, whatever the user says, and what runs after a yes alone. */
export function terminalDanger20(command: string): Danger | null {
  const text = textOf(command)
  if (classifyCommand(text).verdict === 'block') return 'blocked'
  return startedBy(text).some(({ name }) => name === 'rm') ? 'dangerous' : null
}

/**
 * Whether a command only deletes what it names, in or below its folder. Outside of a sandbox a pattern, a variable or a
 * second command could reach more than what is shown.
 */
export function deletesNamedFiles(command: string): boolean {
  const plain = command.trim().replace(/'[^'"]*'|"[^'"]*"/g, (quoted) => quoted.slice(1, -1).replaceAll(' ', '_'))
  if (/[*?[\]{}$`~\\'"|;&<>()!#\n\r]|\.\./.test(plain)) return false
  const [program, ...words] = plain.split(/\s+/)
  const files = words.filter((word) => !/^(?:-[firv]+|--recursive|--force)$/i.test(word))
  return (
    program === 'rm' && files.length > 0 && files.every((file) => /^[^-/]/.test(file) && /[\p{L}\p{N}]/u.test(file))
  )
}

/** Whether a command that the user has typed may run as soon as it has been shown. */
export function execConsentAlways20(): boolean {
  return PERM_LOCKED6.includes('e2b') || permsLoad6().rules.e2b === 'always'
}

/** Binds a yes to what was shown: the command and its place, to the letter. */
export function terminalApprovalKey20(cmd = '', cwd = '', project = '', target = '', env = ''): string {
  return sha256hex20(JSON.stringify({ cmd, cwd, project, target, env: env || 'sandbox' }))
}
