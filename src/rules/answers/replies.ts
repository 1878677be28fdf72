import { cut, messageOf, safely, textOf } from '#rules/text'
import { isUnreached } from '#rules/wire/unreached'

const MOST_BRACKETS = 200

/** The first complete JSON record or list in a model's reply, or null. Fenced blocks are asked before the prose. */
export function parseModelJson(reply: string): unknown {
  const text = withoutThinking(textOf(reply))
  const fenced = text.split('```').filter((_, index, parts) => index % 2 === 1 && index < parts.length - 1)
  for (const candidate of [...fenced, text]) {
    const value = firstValue(candidate)
    if (value !== undefined) return value
  }
  return null
}

/** Tag by tag, since a pattern over whole blocks would search to the end again for each one left open. */
function withoutThinking(text: string): string {
  let kept = ''
  let from = 0
  let opened: number | undefined
  for (const { 0: tag, index } of text.matchAll(/<\/?think>/gi)) {
    if (!tag.startsWith('</')) {
      opened ??= index
    } else if (opened !== undefined) {
      kept += text.slice(from, opened)
      from = index + tag.length
      opened = undefined
    }
  }
  return kept + text.slice(from)
}

/** Code is full of brackets, and each `JSON.parse` that fails is slow: only what can be a record or a list is tried. */
const openings = /\{(?=\s*["}])|\[(?=\s*["{[\]\dtfn-])/g

function firstValue(text: string): unknown {
  const { closing, brackets } = pairBrackets(text)
  for (const { index } of text.matchAll(openings)) {
    const end = closing[index + 1]!
    if (end === text.length || brackets[index + 1]! >= MOST_BRACKETS) continue
    const value = parsed(text.slice(index, end + 1))
    if (value !== undefined) return value
  }
  return undefined
}

/**
 * For every place of a text, read from there on: where the first bracket closes that was opened before, and how many
 * open until then. Going backwards answers this for all places at once; a search from each opening bracket of a long
 * reply would block the page.
 */
function pairBrackets(text: string): { closing: Int32Array; brackets: Int32Array } {
  const length = text.length
  // Two more places, for what would follow after the end.
  const afterString = new Int32Array(length + 2).fill(length)
  const closing = new Int32Array(length + 2).fill(length)
  const brackets = new Int32Array(length + 2)
  for (let at = length - 1; at >= 0; at -= 1) {
    const character = text[at]!
    afterString[at] = character === '"' ? at + 1 : afterString[at + (character === '\\' ? 2 : 1)]!
    if (character === '}' || character === ']') {
      closing[at] = at
      continue
    }
    const opens = character === '{' || character === '['
    const next = opens ? closing[at + 1]! + 1 : character === '"' ? afterString[at + 1]! : at + 1
    closing[at] = closing[next]!
    brackets[at] = brackets[next]! + (opens ? 1 + brackets[at + 1]! : 0)
  }
  return { closing, brackets }
}

function parsed(text: string): unknown {
  return safely(() => JSON.parse(text), undefined)
}

/** A piece of a tool call, as a streamed reply brings it. */
export interface ToolCallFragment {
  /** Which call it belongs to. */
  index?: number
  id?: string
  name?: string
  arguments?: string
}

export interface ToolCall {
  id: string
  name: string
  /** What could not be read stands in `value`, as it came. */
  args: Record<string, unknown>
}

export function accumulateToolCallFragments(fragments: readonly ToolCallFragment[]): ToolCall[] {
  const calls = new Map<number, { id: string; name: string; args: string }>()
  for (const fragment of fragments ?? []) {
    const index = Number(fragment?.index ?? 0)
    const call = calls.get(index) ?? { id: '', name: '', args: '' }
    calls.set(index, call)
    call.id += textOf(fragment?.id)
    call.name += textOf(fragment?.name)
    call.args += textOf(fragment?.arguments)
  }
  return [...calls]
    .sort(([one], [other]) => one - other)
    .map(([index, { id, name, args }]) => ({ id: id || `call_${index}`, name, args: argumentsOf(args) }))
}

function argumentsOf(text: string): Record<string, unknown> {
  const whole = parsed(text || '{}')
  const value = whole === undefined ? parsed(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)) : whole
  if (value && typeof value === 'object') return value as Record<string, unknown>
  return { value: value === undefined ? text : value }
}

export type FailureClass = 'key' | 'quota' | 'unavailable' | 'gone' | 'network' | 'other'

/** Which failure it is, by HTTP status or by words in the message; the first that fits. */
const failures: readonly { cause: FailureClass; statuses: readonly number[]; words: readonly string[] }[] = [
  {
    cause: 'key',
    statuses: [401],
    words: ['api key not valid', 'api_key_invalid', 'api key expired', 'invalid api key'],
  },
  { cause: 'quota', statuses: [429], words: ['resource_exhausted', 'quota', 'rate limit'] },
  { cause: 'unavailable', statuses: [503, 504], words: ['unavailable', 'deadline_exceeded'] },
  { cause: 'gone', statuses: [404, 403], words: ['not found', 'is not supported', 'permission'] },
  { cause: 'network', statuses: [], words: ['network', 'timeout', 'timed out'] },
]

/** What a call failed of: a refused key or a lost connection is not the model's fault. */
export function classifyError(error: unknown): FailureClass {
  const text = messageOf(error).toLowerCase()
  const status = Number((error as { status?: unknown } | null | undefined)?.status ?? 0)
  const failure = failures.find(
    ({ statuses, words }) => statuses.includes(status) || words.some((word) => text.includes(word)),
  )
  return failure?.cause ?? (isUnreached(text) ? 'network' : 'other')
}

/** An error in one short line: providers wrap theirs in JSON. */
export function terseError(error: unknown, limit: number = 160): string {
  const text = messageOf(error)
  const wrapped = parsed(text) as { error?: { message?: unknown } } | null | undefined
  return cut(textOf(wrapped?.error?.message) || text, limit)
}

export interface Cooldown {
  /** Whether the walk goes on to the next model. */
  movesLadder: boolean
  /** How long the model rests that failed. */
  restMs: number
}

export function cooldownPolicy(cause: FailureClass, failures: number): Cooldown {
  const repeated = Math.min(3, Math.max(0, Number(failures) || 0))
  if (cause === 'quota') return { movesLadder: true, restMs: 60_000 }
  if (cause === 'unavailable') return { movesLadder: true, restMs: Math.min(60_000, 20_000 * 2 ** repeated) }
  return { movesLadder: false, restMs: 0 }
}

/** Says what to do about an endpoint that a test call did not reach. */
export function probeMessage(kind: string, model?: string): string {
  if (kind === 'key') return 'The server refused the key.'
  if (kind === 'noModel') return `No model called '${textOf(model)}' at that address.`
  if (kind === 'noServer') return 'Nothing answered at that address — is the server running?'
  return 'The server did not answer.'
}

export const MIN_TIMEOUT_MS = 30_000

const timeouts = new Map([
  ['doc', 90_000],
  ['image', 90_000],
  ['code', 60_000],
  ['code-reasoning', 180_000],
])

/** How long a call that is made once may take. */
export function callTimeoutMs(kind: string): number {
  return timeouts.get(kind) ?? MIN_TIMEOUT_MS
}
