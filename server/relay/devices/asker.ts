import { createHash } from 'node:crypto'
import type { Context } from 'hono'

/**
 * Whose request it is, since every visitor has the client token: the device itself, and those that are paired with it.
 * Only digests are kept. Empty where a device doesn't say.
 */
export function askerOf(context: Context): { install: string; user: string } {
  const [id, secret, user] = ['X-Vexo-Install', 'X-Vexo-Secret', 'X-Vexora-User-Key'].map(
    (name) => context.req.header(name) ?? '',
  )
  const digest = (text: string) => createHash('sha256').update(text).digest('hex')
  return { install: id && secret ? digest(`${id}\n${secret}`) : '', user: user ? digest(user) : '' }
}
