import { maskedCopy, wholeCopy } from '#operations/agent-r2/frame'
import { type Adapters, adapterOf, ask } from '#operations/kit/adapters'
import { copier } from '#operations/kit/copy'
import { cleanText, numberFrom, textFrom } from '#operations/kit/read'
import type { Result } from '#operations/kit/result'
import { ApiSdk164 } from '#operations/services/client'
import { listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { hideSecrets } from '#tools/guard/secrets'

export type { Result }

export const text = (value: unknown, most = 240): string => cleanText(value, most)

export const list = (value: unknown, most = 100): unknown[] => listOf(value).slice(0, most)

/** For what is sent, judged or kept: all of it, or null when it is longer than that. */
export function whole(value: unknown, most: number): string | null {
  const given = text(value, Number.POSITIVE_INFINITY)
  return given.length > most ? null : given
}

/** Counted before empty texts and repetitions are dropped. */
export function names(value: unknown, most = 100): string[] {
  return [...new Set(list(value, most).map((item) => text(item, 160)))].filter(Boolean)
}

/** For what tools, steps, hooks and workflows are called; nothing when it can't be one. */
export function safeName(value: unknown): string {
  const name = text(value, 100)
  return /^[A-Za-z\d][\w.:-]*$/.test(name) ? name : ''
}

export function newId(prefix: string): string {
  return `${prefix}_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 10)}`
}

export function allowed<Word extends string>(value: unknown, words: readonly [Word, ...Word[]]): Word {
  return words.find((word) => word === value) ?? words[0]
}

/** A moment in milliseconds; 0 stands for none. */
export const timeFrom = (value: unknown): number | null => finite(value) || null

export const finite = (value: unknown): number => {
  const number = numberFrom(value)
  return Number.isFinite(number) ? number : 0
}

// Nothing is cut: a list without its end would be stored, run or judged as if it were all.
const cloned = copier({ ...wholeCopy, levels: 24, other: () => null })
const redacted = copier(maskedCopy)

/** For the caller's own functions: their changes reach nobody else, and each text is as it was. */
export const clone = (value: unknown): unknown => cloned(value).value

/** For whatever leaves the library. */
export const redact = (value: unknown): unknown => redacted(value).value

/** A record is expected; nothing becomes an empty one. */
export const redactRecord = (value: unknown): unknown => redact(value ?? {})

/** For data that is masked already. */
export function answer<Data>(ok: boolean, status: string, data: Data | null, reason = ''): Result<Data> {
  return { ok, status: text(hideSecrets(status), 60), data, reason: text(hideSecrets(reason), 300) }
}

export const result = <Data>(ok: boolean, status: string, data?: Data | null, reason = ''): Result<Data> =>
  answer(ok, status, redact(data ?? null) as Data | null, reason)

export const refuse = (status: string, reason: string): Result<never> => result<never>(false, status, null, reason)
const lacking = (adapter: string) => `This takes an adapter named “${adapter}”, which was not handed in.`
export const missing = (adapter: string): Result<never> => refuse('MISSING', lacking(adapter))
export const tooLong = refuse('invalid-input', 'This text is too long.')
/** What only a server can do, so that whoever builds one has to bring it. */
export const needsRebase = (adapter: string): Result<never> => refuse('NEEDS-BUILDER-REBASE', lacking(adapter))

/** Only the user's own yes; whoever calls has asked. */
export const isApproved = (approval: unknown): boolean => recordOf(approval).confirmedByUser === true

export const failed = refuse('failed', 'The requested operation could not be completed.')

export async function call(adapters: unknown, name: string, input: object = {}): Promise<Result> {
  const adapter = adapterOf(adapters, name)
  return adapter ? ask(adapter, [redact(input)], readAnswer, () => failed) : missing(name)
}

/** What doesn't say that it has failed is a success, also when it is 0 or empty. */
export function readAnswer(answer: unknown): Result {
  const { ok, status, data, reason, error } = recordOf(answer)
  if (ok === false) {
    return result(false, textFrom(status) || 'failed', data, textFrom(reason) || textFrom(error))
  }
  return result(true, 'completed', 'data' in recordOf(answer) ? data : answer)
}

export interface Sorted<Node> {
  valid: boolean
  /** Without those of a cycle, and without what waits for them. */
  ordered: Node[]
}

/** Each after all that it depends on. Who is free from the start keeps the order of the list. */
export function inOrder<Node extends { id: string; dependsOn: readonly string[] }>(
  nodes: readonly Node[],
): Sorted<Node> {
  const waits = new Map(nodes.map(({ id }) => [id, 0]))
  const followers = new Map<string, Node[]>(nodes.map(({ id }) => [id, []]))
  for (const node of nodes) {
    for (const needed of node.dependsOn) {
      if (needed === node.id || !followers.has(needed)) continue
      followers.get(needed)?.push(node)
      waits.set(node.id, (waits.get(node.id) ?? 0) + 1)
    }
  }
  const ordered = nodes.filter(({ id }) => waits.get(id) === 0)
  for (const { id } of ordered) {
    for (const follower of followers.get(id) ?? []) {
      const left = (waits.get(follower.id) ?? 0) - 1
      waits.set(follower.id, left)
      if (left === 0) ordered.push(follower)
    }
  }
  return { valid: ordered.length === nodes.length, ordered }
}

/** Whether ids are unique and every dependency is there. */
export function isConnected(nodes: readonly { id: string; dependsOn: readonly string[] }[]): boolean {
  const ids = new Set(nodes.map(({ id }) => id))
  const isThere = (node: { id: string; dependsOn: readonly string[] }) =>
    node.dependsOn.every((needed) => needed !== node.id && ids.has(needed))
  return ids.size === nodes.length && nodes.every(isThere)
}

/** A schema that can't be read fits nothing. */
export function checkSchema(value: unknown, schema: unknown): { valid: boolean; issues: unknown[] } {
  return safely(
    () => {
      const { valid, issues } = ApiSdk164.validateSchema(value, schema as never)
      return { valid: Boolean(valid), issues: list(issues, 50) }
    },
    { valid: false, issues: [] },
  )
}

type Slot = { ok: true; value: unknown } | { ok: false; error: string }

/** So many at once, started in the order of the list. One that fails stops no other. */
export async function runAtOnce<Item>(
  items: readonly Item[],
  most: number,
  run: (item: Item, index: number) => unknown,
  error: string,
): Promise<Slot[]> {
  const slots: Slot[] = []
  const queue = items.entries()
  const work = async () => {
    for (const [index, item] of queue) {
      try {
        slots[index] = { ok: true, value: redact(await run(item, index)) }
      } catch {
        slots[index] = { ok: false, error }
      }
    }
  }
  await Promise.all(Array.from({ length: Math.min(most, items.length) }, work))
  return slots
}

/** A function that the caller hands in by itself. */
export type Given = (...given: unknown[]) => unknown

export function isFunction(value: unknown): value is Given {
  return typeof value === 'function'
}

export type { Adapters }
