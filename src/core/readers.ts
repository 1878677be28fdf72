import { isRecord } from '#rules/record'
/** Checks for what comes back from a store: they answer undefined where the value has the wrong form. */
export type Reader<T> = (value: unknown) => T | undefined

export { isRecord }

export const text: Reader<string> = (value) => (typeof value === 'string' ? value : undefined)
export const flag: Reader<boolean> = (value) => (typeof value === 'boolean' ? value : undefined)
export const count: Reader<number> = (value) => (Number.isFinite(value) ? (value as number) : undefined)

/** Entries of another kind are left out. */
export function listWhere<T>(isEntry: (entry: unknown) => boolean): Reader<T[]> {
  return (value) => (Array.isArray(value) ? value.filter(isEntry) : undefined)
}

/** Records by their names. */
export function map(value: unknown): Record<string, never> | undefined {
  if (!isRecord(value)) return undefined
  return Object.fromEntries(Object.entries(value).filter(([, entry]) => isRecord(entry))) as Record<string, never>
}

/** A record whose members are all of one kind. Others are left out. */
export function membersOf<T>(read: Reader<T>): Reader<Record<string, T>> {
  return (value) => {
    if (!isRecord(value)) return undefined
    const members = Object.entries(value).map(([name, member]) => [name, read(member)] as const)
    return Object.fromEntries(members.filter((entry): entry is [string, Awaited<T>] => entry[1] !== undefined))
  }
}

export function oneOf<T extends string | number>(...allowed: T[]): Reader<T> {
  return (value) => (allowed.includes(value as T) ? (value as T) : undefined)
}

/**
 * A record with at least the members of `first`, each of its kind there, and so in the records within it; unknown members are kept.
 * In the lists that are named, whatever is no record is left out.
 */
export function shape<T extends object>(first: () => T, lists: readonly (keyof T & string)[] = []): Reader<T> {
  return (value) => {
    if (!isRecord(value)) return undefined
    const result: Record<string, unknown> = { ...value }
    for (const [name, usual] of Object.entries(first())) {
      if (usual === null) continue
      if (kindOf(value[name]) !== kindOf(usual)) result[name] = usual
      else if (isRecord(usual)) result[name] = shape(() => usual)(value[name])
    }
    for (const name of lists) result[name] = (result[name] as unknown[]).filter(isRecord)
    return result as T
  }
}

/** A list of such records: what a stored one lacks, or has in another kind, is as in a new one. */
export function rowsLike<T extends object>(first: () => T, lists: readonly (keyof T & string)[] = []): Reader<T[]> {
  const read = shape(first, lists)
  return (value) => listWhere<T>(isRecord)(value)?.map((row) => read(row) ?? first())
}

function kindOf(value: unknown): string {
  return Array.isArray(value) ? 'list' : value === null ? 'null' : typeof value
}

/** Text up to a limit; anything else is empty. */
export function textUpTo(value: unknown, limit: number): string {
  return typeof value === 'string' ? value.slice(0, limit) : ''
}
