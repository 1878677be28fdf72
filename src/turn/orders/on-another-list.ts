import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { ordersIn } from '#wishes/blocks'
import { saying } from '#wishes/patterns'
import type { Ordered } from '#wishes/read'
import { folded, says } from '#wishes/said'
import { thingsIn } from '#wishes/things'

/**
 * "They belong on the moving list", right after they were put on another one: many a model only adds them there, and they would stand on both.
 * Gives the order that takes them off. "Put them on the moving list too" leaves them.
 */
export function offFormerList(wanted: readonly Ordered[], text: string, chat: Chat): Ordered[] {
  const [order, ...others] = wanted
  const [before, ...more] = ordersIn(lastSaid(chat)?.ordered ?? '').orders
  const isAdded = (one?: Pick<Ordered, 'wish' | 'found'>) => one?.wish.name === 'list' && one.found.way === 'add'
  if (!order || !before || others.length + more.length > 0 || !isAdded(order) || !isAdded(before)) return []
  const [now, then] = [order, before].map(({ found }) => thingsIn(found.what ?? '').map(folded))
  const isSame = now!.length > 0 && now!.every((thing) => then!.includes(thing))
  const isOther = folded(order.found.list ?? '') !== folded(before.found.list ?? '')
  const isMoved = (belongs.test(text) || says(text, 'mend', 'no', 'not')) && !says(text, 'too')
  if (!isSame || !isOther || !isMoved) return []
  return [{ ...order, found: { ...order.found, list: before.found.list, way: 'remove' } }]
}
const belongs = saying('belongs')
