import { createHash } from 'node:crypto'
import type { MiddlewareHandler } from 'hono'
import type { Store } from '../../store'
import { keepTable } from '../../tables'

/** Who had a key when it was first left, and under which other one they are now. */
export function keepLeavers(store: Store): void {
  keepTable(store, 'leavers', [
    `create table leavers (
      former text not null,
      install text not null,
      user text not null,
      primary key (former, install)
    ) without rowid`,
  ])
}

/** By the digest of the key. */
export function openLeftKeys(store: Store): { isLeft(user: string): boolean } {
  keepLeavers(store)
  const find = store.prepare<[string]>('select 1 from leavers where former = ? limit 1')
  return { isLeft: (user) => find.get(user) !== undefined }
}

/**
 * Whoever unpairs a lost phone has another key from then on. Their tablet still shows the former one until the new code is typed in there, and so does the
 * phone: meanwhile each of them is by itself, or the finder would see and answer all that the tablet does.
 */
export function apartUnderLeftKeys(store: Store): MiddlewareHandler {
  const { isLeft } = openLeftKeys(store)
  return async (context, next) => {
    const key = context.req.header('X-Vexora-User-Key')
    if (key && isLeft(digestOf(key))) context.set('isApart', true)
    return next()
  }
}

export const digestOf = (text: string): string => createHash('sha256').update(text).digest('hex')
