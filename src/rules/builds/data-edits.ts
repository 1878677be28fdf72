import { isRecord } from '#rules/record'
import { cut, safely, textOf } from '#rules/text'

const MAX_LISTED = 12

/** The keys that an edit of a JSON text removed. An edit that breaks the JSON drops none: that is another fault. */
export function droppedKeys(before: string, after: string): string[] {
  return safely(() => dropped(JSON.parse(before), JSON.parse(after), isRecord), [])
}

/** The same for values that are parsed, where lists inside them count as well. */
export function dataEditDroppedKeys(before: unknown, after: unknown): string[] {
  return dropped(before, after, isObject)
}

type Keyed = Record<string, unknown>

function dropped(before: unknown, after: unknown, isLooked: (value: unknown) => value is Keyed): string[] {
  if (!isObject(before) || !isObject(after)) return []
  return Object.entries(before)
    .flatMap(([key, value]) => {
      if (!Object.hasOwn(after, key)) return [key]
      const kept = after[key]
      if (!isLooked(value) || !isLooked(kept)) return []
      const gone = Object.keys(value).filter((inner) => !Object.hasOwn(kept, inner))
      return gone.map((inner) => `${key}.${inner}`)
    })
    .slice(0, MAX_LISTED)
}

function isObject(value: unknown): value is Keyed {
  return typeof value === 'object' && value !== null
}

export const UNDO_MAX_DEPTH = 20

export interface UndoEntry<Change> {
  label: string
  /** What it takes to undo the change. */
  record: Change | null
  at: number
}

export interface UndoStack<Change> {
  /** Newest last. */
  entries: UndoEntry<Change>[]
}

export function createUndoStack<Change>(): UndoStack<Change> {
  return { entries: [] }
}

/** False when there is no stack to push to. The oldest entries make room. */
export function pushUndo<Change>(stack: UndoStack<Change>, label: string, record: Change | null, now: number): boolean {
  if (!Array.isArray(stack?.entries)) return false
  stack.entries.push({ label: cut(textOf(label) || 'undo', 120), record: record ?? null, at: now })
  stack.entries.splice(0, stack.entries.length - UNDO_MAX_DEPTH)
  return true
}

export function popUndo<Change>(stack: UndoStack<Change>): UndoEntry<Change> | undefined {
  return stack.entries.pop()
}
