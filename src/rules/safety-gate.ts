import { checkUrl } from '#rules/addresses'
import { type Cases, firstMatch } from '#rules/first-match'
import { isRecord } from '#rules/record'
import { textOf } from '#rules/text'

export interface CommandVerdict {
  verdict: 'safe' | 'ask' | 'block'
  reason: string
}

export type GateKind = 'read' | 'write' | 'run' | 'fetch' | 'open' | 'share'

export interface GateOperation {
  kind: GateKind
  /** The command, the address or the path. */
  target: string
  /** `root` is the workspace that reads and writes stay in. */
  context?: { root?: string } | null
}

export interface GateDecision {
  decision: 'SAFE' | 'ASK' | 'BLOCK'
  /** A short plain sentence that users may read. */
  reason: string
}

const secretNames = 'api[-_]?keys?|private[-_]?key|secrets?|credentials?|vault|id_rsa|id_ed25519|keys?'

/** Files that hold keys and passwords, by their names. */
export const SECRET_PATH_RE: RegExp = new RegExp(
  [
    String.raw`(?:^|/)\.env(?:\.[\w-]+)?$`,
    `(?:^|[/_.-])(?:${secretNames})(?=[/_.-]|$)`,
    String.raw`\.(?:pem|key|p12|pfx)$`,
  ].join('|'),
  'i',
)

export function isSecretPath(target: unknown): boolean {
  return SECRET_PATH_RE.test(textOf(target))
}

/*
 * The patterns below see commands that strangers have written, at any length. Each one reads a sign a fixed number of
 * times: none has two open-ended parts that could share the same signs.
 */

/** Where the shell expects the name of a program. */
const commandStart = '(?:^|[|;&(`\\n\\r])[^\\S\\n\\r]*'
const wordEnd = '(?=[\\s|;&<>()`]|$)'
const forcedDelete = '\\brm\\s+-(?=[a-z]*r)(?=[a-z]*f)[a-z]+'

const escalation = new RegExp(`${commandStart}su(?:do)?${wordEnd}`, 'i')
const systemDelete = new RegExp(`${forcedDelete}\\s+(?:/\\*?|\\*|~|\\$HOME|\\.)${wordEnd}`, 'i')
const permissionChange = new RegExp(`${commandStart}ch(?:mod|own)\\b`)

/**
 * Programs that only show something. One from another folder than the system's, or behind a setting such as
 * "PATH=/x/ls", bears the name alone.
 */
const readOnly = /^(?:\/(?:usr\/)?bin\/)?(?:ls|pwd|echo|cat|head|tail|grep)(?!\S)/i
const startsMore = /[>|;&`\n\r]|\$\(|<\(/

const has =
  (pattern: RegExp) =>
  (command: string): boolean =>
    pattern.test(command)

const block = (reason: string): CommandVerdict => ({ verdict: 'block', reason })
const ask = (reason: string): CommandVerdict => ({ verdict: 'ask', reason })

const commandCases: Cases<string, CommandVerdict> = [
  [(command) => !command, block('empty command')],
  [(command) => wordsOf(command).some(isSecretPath), block('target looks like a secret path')],
  [has(/\|\s*(?:sh|bash|zsh|dash|fish)\b/i), block('piped into a shell')],
  [has(escalation), block('privilege escalation is never run')],
  [has(systemDelete), block('recursive delete of a system location')],
  [has(new RegExp(`${forcedDelete}\\s+/`, 'i')), block('recursive delete under /')],
  [has(/\b(?:mkfs|shutdown|reboot|poweroff|halt)\b/i), block('destructive system command')],
  [writesToDevice, block('raw write to a device')],
  [isForkBomb, block('fork bomb')],
  [has(/> ?\/(?:dev|etc|usr|bin|sbin|boot)\b/), block('redirect into a system directory')],
  [has(/\bch(?:mod|own)\b\s+(?:-R\s+)?\//), block('ownership or permission change under /')],
  [changesAbsolutePath, block('ownership or permission change of an absolute path')],
  [
    (command) => readOnly.test(command) && startsMore.test(command),
    ask('a read-only command with a redirect, pipe or chain needs approval'),
  ],
  [has(readOnly), { verdict: 'safe', reason: 'read-only command' }],
  [has(new RegExp(forcedDelete, 'i')), ask('a broad delete needs the exact files named')],
  [has(/\brm\b/i), ask('a delete needs approval')],
]

/** Whether a shell command may run unasked, after a yes, or never. */
export function classifyCommand(command: string): CommandVerdict {
  return { ...(firstMatch(commandCases, textOf(command).trim()) ?? ask('command needs approval')) }
}

/** The shell drops quotes and backslashes anywhere in a word, so `.e"n"v` is the file ".env". */
function wordsOf(command: string): string[] {
  return command.replace(/["'\\]/g, '').split(/[\s|;&<>()`]+/)
}

function writesToDevice(command: string): boolean {
  return command.split(/[|;]/).some((part) => {
    const start = part.search(/\bdd\b/i)
    return start >= 0 && /\bof=\/dev\//i.test(part.slice(start))
  })
}

/** A function ":" that calls itself twice, and its first call: `:(){ :|:& };:`. */
function isForkBomb(command: string): boolean {
  const bodies = command.replace(/\s+/g, '').split('}')
  return bodies.some(
    (body, index) => body.includes(':(){') && /\|:&?$/.test(body) && /^;?:/.test(bodies[index + 1] ?? ''),
  )
}

function changesAbsolutePath(command: string): boolean {
  return command.split(/[|;&]/).some((part) => {
    const start = part.search(permissionChange)
    return start >= 0 && /\s\//.test(part.slice(start).trimStart())
  })
}

/** Folds "." and ".." out of a path, never above its start. Links are not followed: no disk is looked at. */
export function normPath(path: string): string {
  const text = textOf(path)
  const kept: string[] = []
  for (const segment of text.split('/')) {
    if (segment === '..') kept.pop()
    else if (segment && segment !== '.') kept.push(segment)
  }
  return (text.startsWith('/') ? '/' : '') + kept.join('/')
}

export function inRoot(target: string, root?: string): boolean {
  const path = normPath(target)
  const folder = normPath(root ?? '/') || '/'
  return folder === '/' ? path.startsWith('/') : path === folder || path.startsWith(`${folder}/`)
}

const secretTarget: GateDecision = { decision: 'BLOCK', reason: 'target looks like a secret path' }

const judges = new Map<string, (target: string, root: string) => GateDecision>([
  ['read', judgeRead],
  ['write', judgeWrite],
  ['run', judgeCommand],
  ['fetch', judgeAddress],
  ['open', judgeAddress],
])

/** Asked before anything is run, fetched, opened, read, written or shared. What is unclear gets the stricter answer. */
export function decide(operation?: Partial<GateOperation> | null): GateDecision {
  const { kind, target, context } = operation ?? {}
  if (kind === 'share')
    return { decision: 'ASK', reason: 'a share always needs approval — the permission gate decides it' }
  const judge = judges.get(textOf(kind))
  if (!judge) return { decision: 'BLOCK', reason: 'unknown operation kind' }
  const text = textOf(target)
  if (!text.trim()) return { decision: 'BLOCK', reason: 'no target to check' }
  return { ...judge(text, isRecord(context) ? textOf(context.root ?? '/') : '/') }
}

/** Also when it only becomes one by folding: "/.env/." is "/.env". */
function leadsToSecret(path: string): boolean {
  return isSecretPath(path) || isSecretPath(normPath(path))
}

function judgeRead(path: string, root: string): GateDecision {
  if (leadsToSecret(path)) return secretTarget
  return path.startsWith('/') && inRoot(path, root)
    ? { decision: 'SAFE', reason: 'read of a workspace file' }
    : { decision: 'ASK', reason: 'a read outside the workspace needs approval' }
}

function judgeWrite(path: string, root: string): GateDecision {
  if (leadsToSecret(path)) return secretTarget
  return inRoot(path, root)
    ? { decision: 'ASK', reason: 'a write needs approval' }
    : { decision: 'BLOCK', reason: 'write outside the workspace is not allowed' }
}

function judgeCommand(command: string): GateDecision {
  const { verdict, reason } = classifyCommand(command)
  return { decision: verdict.toUpperCase() as GateDecision['decision'], reason }
}

function judgeAddress(address: string): GateDecision {
  const check = checkUrl(address)
  if (!check.ok) return { decision: check.code === 'bad-scheme' ? 'ASK' : 'BLOCK', reason: check.reason }
  return check.ipLiteral
    ? { decision: 'ASK', reason: 'an IP-literal host needs approval' }
    : { decision: 'SAFE', reason: 'public http(s) address' }
}
