import { type Cases, firstMatch } from '#rules/first-match'
import { checkUrl } from '#rules/pages/addresses'
import { isRecord } from '#rules/record'
import { asRead, type Started, startedBy } from '#rules/safety/programs-started'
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
  started: Started[]
}

type Test = (command: Command) => boolean

const has =
  (pattern: RegExp): Test =>
  ({ read }) =>
    pattern.test(read)
const starts =
  (name: RegExp, test: (words: string[], isPiped: boolean) => boolean = () => true): Test =>
  ({ started }) =>
    started.some(({ name: own, words, isPiped }) => name.test(own) && test(words, isPiped))

const block = (reason: string): CommandVerdict => ({ verdict: 'block', reason })
const ask = (reason: string): CommandVerdict => ({ verdict: 'ask', reason })

/** Whether `rm` is to delete such a place with all that is in it, however its options are written. */
const deletesWhole = (place: RegExp) => (words: string[]) =>
  [/^-(?:[a-z]*r|-r)/i, /^-(?:[a-z]*f|-f)/i].every((option) => words.some((word) => option.test(word))) &&
  words.some((word) => place.test(word) && !isOwnPlace(word))

const permissions = /^ch(?:mod|own)$/
const isOutside = (word: string) => word.startsWith('/') && !isOwnPlace(word)

const forbidden: Cases<Command, CommandVerdict> = [
  [showsSecret, block('target looks like a secret path')],
  [starts(/^(?:ba|z|da|fi|k)?sh$/, (_, isPiped) => isPiped), block('piped into a shell')],
  [starts(/^(?:su|sudo|doas)$/), block('privilege escalation is never run')],
  [starts(/^rm$/, deletesWhole(systemPlace)), block('recursive delete of a system location')],
  [starts(/^rm$/, deletesWhole(/^\//)), block('recursive delete under /')],
  [starts(/^(?:mkfs[\w.]*|shutdown|reboot|poweroff|halt)$/), block('destructive system command')],
  [starts(/^dd$/, (words) => words.some((word) => /^of=\/[./]*dev\//i.test(word))), block('raw write to a device')],
  [({ written, read }) => isForkBomb(written) || isForkBomb(read), block('fork bomb')],
  [has(intoSystem), block('redirect into a system directory')],
  [starts(permissions, (words) => words.some(isOutside)), block('ownership or permission change of an absolute path')],
]

const allowed: Cases<Command, CommandVerdict> = [
  [
    ({ written }) => readOnly.test(written) && startsMore.test(written),
    ask('a read-only command with a redirect, pipe or chain needs approval'),
  ],
  [(command) => readOnly.test(command.written) && !doesMore(command), { verdict: 'safe', reason: 'read-only command' }],
  [starts(/^rm$/), ask('a delete needs approval')],
]

/** Whether a shell command may run unasked, after a yes, or never. */
export function classifyCommand(command: string): CommandVerdict {
  const text = textOf(command).trim()
  if (!text) return block('empty command')
  const read = { written: text, read: asRead(text), started: startedBy(text) }
  return { ...(firstMatch(forbidden, read) ?? firstMatch(allowed, read) ?? ask('command needs approval')) }
}

/** These show what stands in a file, to a model as well, or send it away. */
const showers =
  /^(?:cat|tac|nl|head|tail|less|more|bat|view|cut|paste|sort|uniq|strings|xxd|od|hexdump|base64|diff|scp|sftp|rsync|nc)$/
/** The first word behind these is what they look for. */
const searchers = /^(?:[ef]?grep|rg|ag|sed|g?awk|jq|yq)$/
/** Made to be read by everybody, or code that only speaks of keys. */
const openFiles =
  /\.(?:pub|example|sample|template|dist|[cm]?[jt]sx?|py|rb|go|rs|java|kt|swift|c|h|cpp|cs|php|sh|vue|svelte|css|html?|md|lock)$/i

function showsSecret({ started }: Command): boolean {
  const isFile = (word: string) => /[./]|^id_/.test(word) && !openFiles.test(word) && isSecretPath(word)
  return started.some(({ name, words }) => {
    const files = searchers.test(name) ? words.filter((word) => !word.startsWith('-')).slice(1) : words
    return (showers.test(name) || searchers.test(name)) && files.some(isFile)
  })
}

/** The folder of the chat and what lies there for a while, by their whole names. */
function isOwnPlace(path: string): boolean {
  return /^\/(?:tmp|home\/chat)\/[^/*]/.test(normPath(path))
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

/** A function ":" that calls itself twice, and its first call: `:(){ :|:& };:`. */
function isForkBomb(command: string): boolean {
  const bodies = command.replace(/\s+/g, '').split('}')
  return bodies.some(
    (body, index) => body.includes(':(){') && /\|:&?$/.test(body) && /^;?:/.test(bodies[index + 1] ?? ''),
  )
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
