/** How a service lets us in: what the user types or where they sign in. */
export type AuthKind = 'apikey' | 'oauth_s2s' | 'oauth' | 'google' | 'microsoft' | 'firecrawl'

/**
 * Whether it reads or writes, the permission that governs it in plain words, and what it takes, in the order in which it
 * is asked for. A star marks what it can't do without; the mark at the end, that it sends a file as `content`.
 */
export type Operation = readonly [kind: 'r' | 'w', permission: string, ...takes: (string | { upload: 1 })[]]

/** What is typed beside a key, and sent with it. */
export interface ExtraField {
  name: string
  label: string
  hint: string
}

/**
 * One connected service: the app draws its rows from it, and the server refuses whatever it doesn't name. The services
 * stand in files of their own, which import nothing but this.
 */
export interface Leg {
  auth: AuthKind
  /** Where the key comes from and what it opens, as the card for it says. */
  keyHint?: string
  extraFields?: readonly ExtraField[]
  /** Instead of typing a key, users can sign in at its own page. Then nothing can be changed there. */
  signsInToRead?: true
  ops: Readonly<Record<string, Operation>>
  /** Operations that can't be undone: they are always asked about. */
  destructive?: readonly string[]
  /** Operations that the service offers nobody, or not in public. They are shown nowhere. */
  absent?: readonly string[]
}

/** What can be done there, in the order of the table. */
export function openOperations({ ops, absent = [] }: Leg): string[] {
  return Object.keys(ops).filter((op) => !absent.includes(op))
}

export type Legs = Readonly<Record<string, Leg>>
