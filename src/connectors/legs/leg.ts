/** How a service lets us in: what the user types or where they sign in. */
export type AuthKind = 'apikey' | 'oauth_s2s' | 'oauth' | 'google' | 'microsoft' | 'firecrawl'

/**
 * Whether it reads or writes, the permission that governs it in plain words, and what it takes, in the order in which it
 * is asked for. A star marks what it can't do without; the mark at the end, that it sends a file as `content`.
 */
export type Operation = readonly [kind: 'r' | 'w', permission: string, ...takes: (string | { upload: 1 })[]]

/**
 * One connected service: the app draws its rows from it, and the server refuses whatever it doesn't name. The services
 * stand in files of their own, which import nothing but this.
 */
export interface Leg {
  auth: AuthKind
  ops: Readonly<Record<string, Operation>>
}

export type Legs = Readonly<Record<string, Leg>>
