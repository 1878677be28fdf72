import { sha256hex20 } from '#rules/hash'
import { textOf } from '#rules/text'
import { PERM_LOCKED6, permsLoad6 } from '#tools/permission-store'

export type Danger = 'blocked' | 'dangerous'

const forced = '\\brm\\s+-(?=[a-z]*r)(?=[a-z]*f)[a-z]*[rf]\\s+'

/** From top to bottom: what never runs, whatever the user says, and deletes that have to name their files. */
const policy: readonly [pattern: Pick<RegExp, 'test'>, danger: Danger][] = [
  [/^$/, 'blocked'],
  [new RegExp(`${forced}(?:/\\*?|\\*|~|\\$HOME|\\.)(?!\\S)`, 'i'), 'blocked'],
  [new RegExp(`${forced}/`, 'i'), 'blocked'],
  [/\b(?:mkfs|shutdown|reboot|poweroff|halt)\b/i, 'blocked'],
  [{ test: writesToDevice }, 'blocked'],
  [/:\(\)\s?\{[^}]{0,200}\|\s?:\s?&?\s?\}\s?;?\s?:/, 'blocked'],
  [/> ?\/(?!dev\/(?:null|stdout|stderr)(?:[\s|;&)]|$))(?:dev|etc|usr|bin|sbin|boot)\b/, 'blocked'],
  [/\bch(?:mod|own)\s+(?:-R\s+)?\//, 'blocked'],
  [/\brm\b/i, 'dangerous'],
]

/** Each sign is read a fixed number of times, however long the command is. */
function writesToDevice(command: string): boolean {
  return command.split(/[|;]/).some((part) => {
    const start = part.search(/\bdd\b/i)
    return start >= 0 && /\bof=\/dev\//i.test(part.slice(start))
  })
}

/** Stands beside the safety gate, which has rules of its own: every command passes both. */
export function terminalDanger20(command: string): Danger | null {
  const text = textOf(command).trim()
  return policy.find(([pattern]) => pattern.test(text))?.[1] ?? null
}

/**
 * Whether a command only deletes files that it names, in or below its folder: such a one may run after a yes. A pattern, a
 * variable or a second command could reach more than what is shown.
 */
export function deletesNamedFiles(command: string): boolean {
  const plain = command.trim().replace(/'[^'"]*'|"[^'"]*"/g, (quoted) => quoted.slice(1, -1).replaceAll(' ', '_'))
  if (/[*?[\]{}$`~\\'"|;&<>()!#\n\r]|\.\./.test(plain)) return false
  const [program, ...words] = plain.split(/\s+/)
  const files = words.filter((word) => !/^-[fiv]+$/.test(word))
  return program === 'rm' && files.length > 0 && files.every((file) => /^[^-/]/.test(file))
}

/** Whether a command that the user has typed may run as soon as it has been shown. */
export function execConsentAlways20(): boolean {
  return PERM_LOCKED6.includes('e2b') || permsLoad6().rules.e2b === 'always'
}

/** Binds a yes to what was shown: the command and its place, to the letter. */
export function terminalApprovalKey20(cmd = '', cwd = '', project = '', target = '', env = ''): string {
  return sha256hex20(JSON.stringify({ cmd, cwd, project, target, env: env || 'sandbox' }))
}
