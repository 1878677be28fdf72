import type { Generation } from '#core/generation'
import type { Attempt } from '#models/types'
import { isUnreached } from '#rules/wire/unreached'

/** Nobody was there to be asked. Of a service that is down, the relay would have told. "nonode" is said where the app knows of no server. */
export const isUnheard = ({ net20, status, err = '' }: Attempt): boolean =>
  net20 === true && !status && (isUnreached(err) || /^nonode$/i.test(err))

/** That is what the last try has come to: the server may be back by now. */
export function wasUnheard({ attempts72 = [] }: Generation): boolean {
  const last = attempts72.findLast(({ outcome }) => outcome !== 'skipped')
  return last !== undefined && isUnheard(last)
}
