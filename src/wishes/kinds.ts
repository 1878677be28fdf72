import { isRecord } from '#core/readers'
import { cut } from '#rules/text'

/**
 * Reads a value of an understanding: what is left of what was sent. What is not of the kind is taken for absent; it never
 * becomes a value that means something.
 */
export type Kind<T> = (value: unknown) => T | undefined

export type ValueOf<K extends Kind<unknown>> = Exclude<ReturnType<K>, undefined>

type Members = Record<string, Kind<unknown>>

/** The value, or null where the kind can find none. */
type Filled<K extends Kind<unknown>> = undefined extends ReturnType<K> ? ValueOf<K> | null : ValueOf<K>

export const flag: Kind<boolean> = (value) => (typeof value === 'boolean' ? value : undefined)

export const anything: Kind<unknown> = (value) => value

/** A record whose reader is somebody else. */
export const open: Kind<Record<string, unknown>> = (value) => (isRecord(value) ? value : undefined)

export function choice<const T extends string>(...words: T[]): Kind<T> {
  return (value) => words.find((word) => word === value)
}

/** Small models fill in every field, also those that have nothing to say. */
const nothing = /^\s*(?:null|none|undefined|n\/a)\s*$/i

/** A text that says something. Its length counts with the blanks around it, which are then taken off. */
export function words(limit: number = Number.POSITIVE_INFINITY): Kind<string> {
  return (value) =>
    (typeof value === 'string' && value.length <= limit && !nothing.test(value) && value.trim()) || undefined
}

export function like(pattern: RegExp): Kind<string> {
  return (value) => (typeof value === 'string' && pattern.test(value) ? value : undefined)
}

export function listOf<T>(entry: Kind<T>): Kind<T[]> {
  return (value) =>
    Array.isArray(value) ? value.map((item) => entry(item)).filter((item) => item !== undefined) : undefined
}

/** Never absent: what is not of the kind counts as the usual value. */
export function usually<T>(kind: Kind<T>, usual: T): (value: unknown) => T {
  return (value) => kind(value) ?? usual
}

/** As much of a long text as there is room for. */
export function start(limit: number): Kind<string> {
  return (value) => (typeof value === 'string' ? cut(value, limit) : undefined)
}

export function whole(least: number, most: number): Kind<number> {
  return (value) => (Number.isFinite(value) ? Math.min(most, Math.max(least, Math.floor(Number(value)))) : undefined)
}

/** With null, a model says that it has looked and found nothing. */
export function orNull<T>(kind: Kind<T>): Kind<T | null> {
  return (value) => (value === null ? null : kind(value))
}

/** A record whose members are there when they were sent in their kind. */
export function record<M extends Members>(members: M): Kind<{ [Name in keyof M]?: ValueOf<M[Name]> }> {
  return (value) => {
    if (!isRecord(value)) return undefined
    const kept: Record<string, unknown> = { ...value }
    for (const [name, kind] of Object.entries(members)) {
      const member = kind(value[name])
      if (member === undefined) delete kept[name]
      else kept[name] = member
    }
    return kept as { [Name in keyof M]?: ValueOf<M[Name]> }
  }
}

/** A record that has all its members: null stands for what was not sent in its kind. */
export function values<M extends Members>(members: M): Kind<{ [Name in keyof M]: Filled<M[Name]> }> {
  return (value) => {
    if (!isRecord(value)) return undefined
    const checked = Object.entries(members).map(([name, kind]) => [name, kind(value[name]) ?? null])
    return { ...value, ...Object.fromEntries(checked) }
  }
}

/** A wish for one of several actions. Without an action, what it was about means nothing; `more` stays as it is. */
export function wish<const A extends string, M extends Members, N extends Members = Record<never, never>>(
  actions: readonly A[],
  about: M,
  more?: N,
): Kind<{ action: A | null } & { [Name in keyof M]: Filled<M[Name]> } & { [Name in keyof N]: Filled<N[Name]> }> {
  const read = values({ action: choice(...actions), ...about, ...more })
  return (value) => {
    const checked = read(value)
    const nothing = () => Object.fromEntries(Object.keys(about).map((name) => [name, null]))
    return (checked?.action === null ? { ...checked, ...nothing() } : checked) as never
  }
}
