import { type Cases, firstMatch } from '#rules/first-match'
import { checkUrl } from '#rules/pages/addresses'
import { isRecord } from '#rules/record'
import { secretName129 } from '#rules/safety/redact'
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

const blank = '[^\\S\\n\\r]'
/** What may stand before the name of a program and still leaves it the one that runs: "A=1 env /usr/bin/" */
const beforeProgram = `(?:(?:\\w+=[^\\s|;&(\`]*|env|exec|command|nohup|time|xargs|then|do|else|[!{])${blank}+)*(?:[\\w.~-]*/)*`
/** Where the shell expects the name of a program. */
const commandStart = `(?:^|[|;&(\`\\n\\r])${blank}*${beforeProgram}`
const wordEnd = '(?=[\\s|;&<>()`]|$)'
const forcedDelete = /\brm\s+-(?=[a-z]*r)(?=[a-z]*f)[a-z]+/i

const intoShell = new RegExp(`\\|&?\\s*${beforeProgram}(?:sh|bash|zsh|dash|fish)\\b`, 'i')
const escalation = new RegExp(`${commandStart}su(?:do)?${wordEnd}`, 'i')
/** Enough for what stands in quotes, which is mostly prose: "a shell in the shell (sudo)" */
const writtenEscalation = /(?:^|[|;&])\s*su(?:do)?(?!\S)/i
const permissionChange = new RegExp(`${commandStart}ch(?:mod|own)\\b`)
/** What is written to these three is thrown away or shown. A name that goes on behind them is another file. */
const intoSystem = />[|&]?\s*\/(?!dev\/(?:null|stdout|stderr)(?:[\s|;&)]|$))[./]*(?:dev|etc|usr|bin|sbin|boot)\b/
/** "/", "~", "$HOME", "." and "..", also with "/" or "/*" behind them, and "*". */
const systemPlace = /^(?:~|\$\{?HOME\}?|\.\.?)?\/*\*?$/i

/**
 * Programs that only show something. One from another folder than the system's, or behind a setting such as
 * "PATH=/x/ls", bears the name alone.
 */
const readOnly = /^(?:\/(?:usr\/)?bin\/)?(?:ls|pwd|echo|cat|head|tail|grep)(?!\S)/i
const startsMore = /[>|;&`\n\r]|\$\(|<\(/

interface Command {
  written: string
  /** As the shell reads it, see `asRead`. */
  read: string
}

type Test = (command: Command) => boolean

const either =
  (test: (text: string) => boolean): Test =>
  ({ written, read }) =>
    test(written) || test(read)
const has = (pattern: RegExp): Test => either((text) => pattern.test(text))

const block = (reason: string): CommandVerdict => ({ verdict: 'block', reason })
const ask = (reason: string): CommandVerdict => ({ verdict: 'ask', reason })

const forbidden: Cases<Command, CommandVerdict> = [
  [namesSecret, block('target looks like a secret path')],
  [has(intoShell), block('piped into a shell')],
  [
    ({ written, read }) => writtenEscalation.test(written) || escalation.test(read),
    block('privilege escalation is never run'),
  ],
  [either(deletesWhole(systemPlace)), block('recursive delete of a system location')],
  [either(deletesWhole(/^\//)), block('recursive delete under /')],
  [has(/\b(?:mkfs|shutdown|reboot|poweroff|halt)\b/i), block('destructive system command')],
  [either(writesToDevice), block('raw write to a device')],
  [either(isForkBomb), block('fork bomb')],
  [has(intoSystem), block('redirect into a system directory')],
  [has(/\bch(?:mod|own)\b\s+(?:-R\s+)?\//), block('ownership or permission change under /')],
  [either(changesAbsolutePath), block('ownership or permission change of an absolute path')],
]

const allowed: Cases<Command, CommandVerdict> = [
  [
    ({ written }) => readOnly.test(written) && startsMore.test(written),
    ask('a read-only command with a redirect, pipe or chain needs approval'),
  ],
  [(command) => readOnly.test(command.written) && !doesMore(command), { verdict: 'safe', reason: 'read-only command' }],
  [has(forcedDelete), ask('a broad delete needs the exact files named')],
  [has(/\brm\b/i), ask('a delete needs approval')],
]

/** Whether a shell command may run unasked, after a yes, or never. */
export function classifyCommand(command: string): CommandVerdict {
  const text = textOf(command).trim()
  if (!text) return block('empty command')
  const read = { written: text, read: asRead(text) }
  return { ...(firstMatch(forbidden, read) ?? firstMatch(allowed, read) ?? ask('command needs approval')) }
}

const quoted = /\\(.)|\$?'([^']*)'|\$?"((?:[^"\\]|\\.)*)"|\$?["']|\\$/gs
/** What follows the line that begins a here-document. */
const document = /(?<!<)<<-?[ \t]*["'\\]?\w[^\n]*\n(.*)/s

/**
 * The shell drops quotes and backslashes anywhere in a word, and joins two lines where a backslash ends the first:
 * `s"u"do` is sudo. What it takes for plain text there, and in a here-document, starts nothing.
 */
function asRead(command: string): string {
  const [found, text = ''] = document.exec(command) ?? []
  const commands = found ? command.slice(0, command.length - text.length) : command
  const read = commands.replace(quoted, (_, escaped?: string, single?: string, double?: string) => {
    if (escaped !== undefined) return escaped === '\n' ? '' : asText(escaped)
    if (single !== undefined) return asText(single)
    if (double === undefined) return ''
    const inside = double.replace(/\\\n/g, '')
    const runsInside = /`|\$\(/.test(inside.replace(/\\./gs, ''))
    return (runsInside ? inside : asText(inside)).replaceAll('\\', '')
  })
  return read + asText(text)
}

function asText(quotedText: string): string {
  return quotedText.replace(/[|;&<>()`*?[{]/g, '\0').replace(/[\n\r]/g, ' ')
}

function namesSecret({ written, read }: Command): boolean {
  const tokens = written.split(/\s+/).map((token) => token.replace(/^["']|["']$/g, ''))
  return [...tokens, ...read.split(/[\s|;&<>()`]+/)].some(isSecretPath)
}

/** In "${x@P}" and "$[x]" bash runs what x holds, and some files of its own are connections. */
const runsMore = /\$[{['"]|\/dev\/(?:tcp|udp)\b/
const showsContents = /^\S*(?:cat|head|tail|grep)\b/i
const betweenWords = /[\s|;&<>()`]+/
const searchesFolders = /^-(?:[a-z]*r|-d.*rec|-rec)|^recurse$/i

/** Whether a program that only shows something may still run another one or show a secret. */
function doesMore({ written, read }: Command): boolean {
  if (runsMore.test(written) || runsMore.test(read)) return true
  const variables = Array.from(written.matchAll(/\$(\w+)/g), ([, name]) => name!)
  if (variables.some((name) => secretName129(name) || isSecretPath(name))) return true
  const words = read.split(betweenWords)
  // A variable may be empty: `.e$x'nv'` is ".env" then.
  const shortest = asRead(written.replace(/\$(?:\w+|[@*#?$!-])/g, '')).split(betweenWords)
  if (shortest.flatMap(filesIn).some(isSecretPath)) return true
  if (/^\S*grep$/i.test(words[0]!) && words.some((word) => searchesFolders.test(word))) return true
  return showsContents.test(read) && words.some(mayFindSecret)
}

/** Files that stand inside a word: "--file=a.txt", "-fa.txt", "{a.txt,b}". */
function filesIn(word: string): string[] {
  return word.split(/^-\w|[=@:,{}]/).filter((piece) => /[./]|^id_/i.test(piece))
}

const usualSecrets = `.env .env.local credentials credentials.json id_ed25519 id_rsa key.pem keys.json
  secrets.json secrets.yaml secrets.yml server.key vault.json`.split(/\s+/)

/** Whether a pattern of names finds one of these: ".e*" does, "notes/*.md" doesn't. */
function mayFindSecret(word: string): boolean {
  if (word.includes('{')) return true
  const pattern = word.slice(word.lastIndexOf('/') + 1).toLowerCase()
  if (!/[*?[]/.test(pattern)) return false
  const parts = pattern.split(/\[[^[\]]*\]|[*?[\]]/)
  return usualSecrets.some((name) => holdsInOrder(name, parts))
}

/** The first part opens the name and the last one ends it. */
function holdsInOrder(name: string, parts: readonly string[]): boolean {
  let end = 0
  for (const part of parts) {
    const start = name.indexOf(part, end)
    if (start < 0) return false
    end = start + part.length
  }
  return name.startsWith(parts[0]!) && name.endsWith(parts.at(-1)!)
}

/** Whether `rm` is to delete such a place unasked and with all that is in it, however its options are written. */
function deletesWhole(place: RegExp): (command: string) => boolean {
  return (command) =>
    command.split(/[|;&()`\n\r]/).some((part) => {
      const words = /(?<![\w-])rm\s(.*)/is.exec(part)?.[1]?.split(/[\s<>]+/) ?? []
      const says = (option: RegExp) => words.some((word) => option.test(word))
      return says(/^-(?:[a-z]*r|-r)/i) && says(/^-(?:[a-z]*f|-f)/i) && words.some((word) => word && place.test(word))
    })
}

function writesToDevice(command: string): boolean {
  return command.split(/[|;]/).some((part) => {
    const start = part.search(/\bdd\b/i)
    return start >= 0 && /\bof=\/[./]*dev\//i.test(part.slice(start))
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
