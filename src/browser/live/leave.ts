import { asNobody, isNobody, type Nobodys } from '#rules/pages/browser-profiles'

declare const isGiven: unique symbol

/**
 * Whoever merely opens an address as themselves may have ordered something by that. So what opens one (`newSession`) does it as nobody, or with such a
 * leave. `run/as-user.ts` alone gives it to the assistant, once somebody who is nobody has been there and what it says was read.
 */
export interface Leave {
  readonly profile: string
  /** Only these sites may learn there who the user is. */
  readonly knownAt?: readonly string[] | undefined
  /** The session of nobody's to which a site has led there. */
  readonly ledFrom?: string | null | undefined
  /** They have written this very address. */
  readonly isNamed?: boolean
  readonly [isGiven]: true
}

/** For `run/as-user.ts`, and nobody else. */
export const afterReading = (profile: string, knownAt: readonly string[], ledFrom?: string | null): Leave =>
  ({ profile, knownAt, ledFrom }) as Leave

/** For what the user opens themselves: an address that they have typed or said, or a second tab. */
export const byHand = (profile: string, isNamed = false): Leave | Nobodys =>
  isNobody(profile) ? asNobody(profile) : ({ profile, ...(isNamed && { isNamed }) } as Leave)
