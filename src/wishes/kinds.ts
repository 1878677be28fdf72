import { isRecord } from '#core/readers'
import { cut } from '#rules/text'

/**
 * A kind of value in an understanding: how a model is told of it, and what is left of what the model sent. What is not
 * of the kind is taken for absent; it never becomes a value that means something.
 */
export interface Kind<T> {
  says: string
  read(value: unknown): T | undefined
}

export type ValueOf<K extends Kind<unknown>> = Given<K>

type Members = Record<string, Kind<unknown>>

type Given<K extends Kind<unknown>> = Exclude<ReturnType<K['read']>, undefined>
/** The value, or null where the kind can find none. */
type Filled<K extends Kind<unknown>> = undefined extends ReturnType<K['read']> ? Given<K> | null : Given<K>

export const flag: Kind<boolean> = {
  says: 'true or false',
  read: (value) => (typeof value === 'boolean' ? value : undefined),
}

export const anything: Kind<unknown> = { says: 'any value', read: (value) => value }

/** A record whose reader is somebody else. */
export function open(says: string): Kind<Record<string, unknown>> {
  return { says, read: (value) => (isRecord(value) ? value : undefined) }
}

export function choice<const T extends string>(...words: T[]): Kind<T> {
  return {
    says: words.map((word) => `"${word}"`).join(' | '),
    read: (value) => words.find((word) => word === value),
  }
}

/** Small models fill in every field, also those that have nothing to say. */
const nothing = /^\s*(?:null|none|undefined|n\/a)\s*$/i

/** A text that says something. Its length counts with the blanks around it, which are then taken off. */
export function words(limit: number = Number.POSITIVE_INFINITY): Kind<string> {
  return {
    says: Number.isFinite(limit) ? `text ≤ ${limit}` : 'text',
    read: (value) =>
      (typeof value === 'string' && value.length <= limit && !nothing.test(value) && value.trim()) || undefined,
  }
}

export function like(pattern: RegExp, says: string): Kind<string> {
  return { says, read: (value) => (typeof value === 'string' && pattern.test(value) ? value : undefined) }
}

export function listOf<T>(entry: Kind<T>): Kind<T[]> {
  return {
    says: `[${entry.says}, …]`,
    read: (value) =>
      Array.isArray(value) ? value.map((item) => entry.read(item)).filter((item) => item !== undefined) : undefined,
  }
}

/** Never absent: what is not of the kind counts as the usual value. */
export function usually<T>(kind: Kind<T>, usual: T): Kind<T> & { read(value: unknown): T } {
  return { says: kind.says, read: (value) => kind.read(value) ?? usual }
}

/** As much of a long text as there is room for. */
export function start(limit: number): Kind<string> {
  return { says: 'text', read: (value) => (typeof value === 'string' ? cut(value, limit) : undefined) }
}

export function whole(least: number, most: number): Kind<number> {
  return {
    says: `${least} to ${most}`,
    read: (value) => (Number.isFinite(value) ? Math.min(most, Math.max(least, Math.floor(Number(value)))) : undefined),
  }
}

/** With null, a model says that it has looked and found nothing. */
export function orNull<T>(kind: Kind<T>): Kind<T | null> {
  return { says: `${kind.says} | null`, read: (value) => (value === null ? null : kind.read(value)) }
}

/** A record whose members are there when they were sent in their kind. */
export function record<M extends Members>(members: M): Kind<{ [Name in keyof M]?: ValueOf<M[Name]> }> {
  return {
    says: saysMembers(members),
    read(value) {
      if (!isRecord(value)) return undefined
      const kept: Record<string, unknown> = { ...value }
      for (const [name, kind] of Object.entries(members)) {
        const member = kind.read(value[name])
        if (member === undefined) delete kept[name]
        else kept[name] = member
      }
      return kept as { [Name in keyof M]?: ValueOf<M[Name]> }
    },
  }
}

/** A record that has all its members: null stands for what was not sent in its kind. */
export function values<M extends Members>(members: M): Kind<{ [Name in keyof M]: Filled<M[Name]> }> {
  return {
    says: saysMembers(members),
    read(value) {
      if (!isRecord(value)) return undefined
      const checked = Object.entries(members).map(([name, kind]) => [name, kind.read(value[name]) ?? null])
      return { ...value, ...Object.fromEntries(checked) }
    },
  }
}

/** A wish for one of several actions. Without an action, what it was about means nothing; `more` stays as it is. */
export function wish<const A extends string, M extends Members, N extends Members = Record<never, never>>(
  actions: readonly A[],
  about: M,
  more?: N,
): Kind<{ action: A | null } & { [Name in keyof M]: Filled<M[Name]> } & { [Name in keyof N]: Filled<N[Name]> }> {
  const { says, read } = values({ action: choice(...actions), ...about, ...more })
  return {
    says,
    read(value) {
      const checked = read(value)
      const nothing = () => Object.fromEntries(Object.keys(about).map((name) => [name, null]))
      return (checked?.action === null ? { ...checked, ...nothing() } : checked) as never
    },
  }
}

function saysMembers(members: Members): string {
  return `{${Object.entries(members)
    .map(([name, { says }]) => `"${name}": ${says}`)
    .join(', ')}}`
}
