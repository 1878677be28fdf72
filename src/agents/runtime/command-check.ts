import { guard } from '#core/guard'
import { isRecord } from '#rules/record'
import { textOf } from '#rules/text'

export interface PartVerdict {
  ok: boolean
  /** One command of the line. */
  part: string
  reason?: string
  /** Somebody else has to ask the user about it. */
  askThrough?: true
}

export interface CommandVerdict {
  ok: boolean
  parts: PartVerdict[]
  blocked: PartVerdict[]
  reason: 'ok' | 'empty-command' | 'blocked-part' | 'r3-revalidation-blocked' | 'revalidation-blocked'
}

/** Judges one command: "block", "ask" or "safe". */
export type Classify = (part: string) => unknown

/** An escaped sign, a quotation with all that is in it, what ends a command, or any other sign. */
const pieces = /\\.?|"(?:\\.?|[^"\\])*"?|'(?:\\.?|[^'\\])*'?|&&|\|\||[;|\n]|./gs
const ends = new Set(['&&', '||', ';', '|', '\n'])

/** The commands of a line, in their order. */
export function parseExecCommands(raw: unknown): string[] {
  const commands = ['']
  for (const [piece] of textOf(raw).matchAll(pieces)) {
    if (ends.has(piece)) commands.push('')
    else commands[commands.length - 1] += piece
  }
  return commands.map((command) => command.trim()).filter(Boolean)
}

type Pattern = readonly [words: string, shape: RegExp]

/** Where a program may begin. */
const start = '(?:^|[\\s"\'`(;&|])'
/** The root, the home folder, the one that is open and the one above, and all that lies in them. */
const broadPlace = '["\']?(?:/|~|\\$\\{?HOME\\}?|\\*|\\.\\.?)/*\\*?(?=["\'`\\s;&)]|$)'

const forkBomb: Pattern = ['fork bomb', /:\(\)\s*\{[^}]*\|\s*:\s*&?\s*\}\s*;?\s*:/]

const dangers: readonly Pattern[] = [
  [
    'recursive delete of a broad path',
    new RegExp(
      `${start}rm\\s+(?=(?:-[a-z]+\\s+)*-[a-z]*[rf])(?:-[a-z]+\\s+)+(?:--no-preserve-root\\s+)?${broadPlace}`,
      'i',
    ),
  ],
  ['disk formatting / raw write', new RegExp(`${start}(?:mkfs\\S*|dd|shred|wipefs|fdisk|parted)\\b`, 'i')],
  ['raw device write', />\s*\/dev\/(?:sd|nvme|hd)|of=\/dev\//i],
  ['machine shutdown', new RegExp(`${start}(?:shutdown|reboot|poweroff|halt)\\b`, 'i')],
  forkBomb,
  ['permission change under /', new RegExp(`${start}ch(?:mod|own)\\b[^|;&]*\\s/`, 'i')],
  ['privilege escalation', new RegExp(`${start}su(?:do)?(?=\\s|$)`, 'i')],
  ['secret path', /(?:^|[/\s])(?:\.env(?:\.|\b)|id_rsa|id_ed25519|credentials|\.ssh\/|\.aws\/|vault)/i],
]

/** What shows only in the whole line, since it is made of several commands. An address may hold "&" in its quotes. */
const wholeDangers: readonly Pattern[] = [
  [
    'piped remote script to shell',
    /\b(?:curl|wget|fetch)\b(?:[^;&\n"']|>&|"[^"]*"|'[^']*')*\|&?\s*(?:sudo\s+)?(?:env\s+)?(?:\/[\w/]*\/)?(?:ba|z|da|k|c)?sh\b/i,
  ],
  ['nested shell string — run the inner command directly', /\b(?:ba|z)?sh\s+-c\b/i],
  forkBomb,
]

const found = (patterns: readonly Pattern[], text: string) => patterns.find(([, shape]) => shape.test(text))?.[0]

export function judgeExecPart(command: unknown): PartVerdict {
  const part = textOf(command).trim()
  const danger = found(dangers, part)
  const reason = part === '' ? 'empty' : danger && `dangerous: ${danger}`
  return reason ? { ok: false, part, reason } : { ok: true, part }
}

/**
 * Looks a command over once more, right before it runs. What the safety gate says of a part goes first: where it wants the
 * user to be asked, that is the caller's business. Older callers pass a function as the second argument, and want every
 * part judged.
 */
export function checkExecCommand(raw: unknown, revalidate?: unknown, classify?: Classify | null): CommandVerdict {
  const commands = parseExecCommands(raw)
  const fine = commands.map((part): PartVerdict => ({ ok: true, part }))
  if (commands.length === 0) return { ok: false, parts: [], blocked: [], reason: 'empty-command' }
  const danger = found(wholeDangers, textOf(raw))
  if (danger) {
    const whole = { ok: false, part: textOf(raw), reason: `dangerous: ${danger}` }
    return { ok: false, parts: fine, blocked: [whole], reason: 'blocked-part' }
  }
  const said = commands.map((part) => (revalidate && classify ? answerOf(classify, part) : null))
  const refused = said.flatMap((answer, place): PartVerdict[] => {
    const reason = `r3-block: ${answer?.reason || 'blocked by R3'}`
    return answer?.verdict === 'block' ? [{ ok: false, part: commands[place]!, reason }] : []
  })
  if (refused.length > 0) return { ok: false, parts: fine, blocked: refused, reason: 'r3-revalidation-blocked' }
  const parts = commands.map((part, place): PartVerdict => {
    return said[place]?.verdict === 'ask' ? { ok: true, part, askThrough: true } : judgeExecPart(part)
  })
  const blocked = parts.filter(({ ok }) => !ok)
  if (blocked.length > 0) return { ok: false, parts, blocked, reason: 'blocked-part' }
  if (typeof revalidate === 'function') {
    const again = commands.map(judgeExecPart)
    const late = again.filter(({ ok }) => !ok)
    if (late.length > 0) return { ok: false, parts: again, blocked: late, reason: 'revalidation-blocked' }
  }
  return { ok: true, parts, blocked: [], reason: 'ok' }
}

function answerOf(classify: Classify, part: string): { verdict: string; reason: string } {
  const answer = guard<unknown>('Asking the safety gate about a command', () => classify(part), null)
  if (!isRecord(answer)) return { verdict: textOf(answer), reason: '' }
  return { verdict: textOf(answer.verdict ?? answer.effect), reason: textOf(answer.reason) }
}
