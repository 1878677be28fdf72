import type { Context } from 'hono'
import { digestOf } from './left-keys'

/**
 * Whose request it is, since every visitor has the client token: the device itself, and those that are paired with it.
 * Only digests are kept. Empty where a device doesn't say, or shares its key with one that was shut out.
 */
export function askerOf(context: Context): { install: string; user: string } {
  const [id, secret, user] = ['X-Vexo-Install', 'X-Vexo-Secret', 'X-Vexora-User-Key'].map(
    (name) => context.req.header(name) ?? '',
  )
  const isShared = user && !isApart(context)
  return { install: id && secret ? digestOf(`${id}\n${secret}`) : '', user: isShared ? digestOf(user) : '' }
}

/** It shows a key that others of the user have left. */
export const isApart = (context: Context): boolean => context.get('isApart') === true
