import type { Chat, Message } from '#core/records'
import { sha256hex20 } from '#rules/hash'
import { isRecord } from '#rules/record'

/**
 * A chat that has built something holds the texts of its project many times over: for undo, as versions, beside each
 * message that handed it over. Each is stored once, under its SHA-256, and what holds it names it. While the page has the
 * chat before it, every record has its own texts, and nobody need know of this.
 */

/**
 * The members of a chat's build that hold copies. Its current files stand in the build itself. A further member, here or
 * below, is known to one version of the app before the next one stores names in it: a tab that is still open with earlier
 * code sees nobody name those texts, and lets go of them.
 */
const inBuild = [
  'fileHistory20',
  'versions116',
  'undo20',
  'undoBefore20',
  'r6TurnStart20',
  'preIterate99',
  'iterateBackup',
  'seedFiles',
]
const inMessage = ['buildUndo131', 'buildRedo131', 'delivered']

/** A shorter one is stored where it stands. */
const leastLength = 200

/** By text, under what name it is stored. */
export type Names = Map<string, string>

type Swap = (value: unknown) => unknown

/** The same value with others in the place of some of its parts. What has none of them stays the very same. */
function swapped(value: unknown, swap: Swap): unknown {
  const other = swap(value)
  if (other !== value || typeof value !== 'object' || value === null) return other
  let copy: Record<string, unknown> | unknown[] | undefined
  for (const key of Object.keys(value)) {
    const member = (value as Record<string, unknown>)[key]
    const next = swapped(member, swap)
    if (next === member) continue
    copy ??= Array.isArray(value) ? [...value] : { ...value }
    ;(copy as Record<string, unknown>)[key] = next
  }
  return copy ?? value
}

function membersSwapped<Value>(value: Value, names: readonly string[], swap: Swap): Value {
  if (!isRecord(value)) return value
  const changed = names.flatMap((name) => {
    const next = Object.hasOwn(value, name) ? swapped(value[name], swap) : undefined
    return next === value[name] ? [] : [[name, next]]
  })
  return changed.length > 0 ? { ...value, ...Object.fromEntries(changed) } : value
}

function headSwapped<Head>(head: Head, swap: Swap): Head {
  const job = isRecord(head) ? head.buildJob : undefined
  const next = membersSwapped(job, inBuild, swap)
  return next === job ? head : { ...head, buildJob: next }
}

const isLong = (value: unknown): value is string => typeof value === 'string' && value.length >= leastLength

/** All copies in this chat. Names that are known already aren't reckoned again. */
export function textsIn({ messages, ...head }: Chat, known: Names): Names {
  const found: Names = new Map()
  const note: Swap = (value) => {
    if (isLong(value) && !found.has(value)) found.set(value, known.get(value) ?? sha256hex20(value))
    return value
  }
  headSwapped(head, note)
  for (const message of messages) membersSwapped(message, inMessage, note)
  return found
}

const named =
  (names: Names): Swap =>
  (value) => {
    const sha256 = isLong(value) && names.get(value)
    return sha256 ? { sha256 } : value
  }

/** As they are stored. */
export const headWithNames = <Head>(head: Head, names: Names): Head => headSwapped(head, named(names))
export const messageWithNames = (message: Message, names: Names): Message =>
  membersSwapped(message, inMessage, named(names))

/** A text that isn't there any more has become an empty one: what holds it counts on a text. */
const filled =
  (texts: ReadonlyMap<string, string>): Swap =>
  (value) => {
    const isName = isRecord(value) && typeof value.sha256 === 'string' && Object.keys(value).length === 1
    return isName ? (texts.get(value.sha256 as string) ?? '') : value
  }

export const headWithTexts = <Head>(head: Head, texts: ReadonlyMap<string, string>): Head =>
  headSwapped(head, filled(texts))
export const messageWithTexts = <Value>(message: Value, texts: ReadonlyMap<string, string>): Value =>
  membersSwapped(message, inMessage, filled(texts))
