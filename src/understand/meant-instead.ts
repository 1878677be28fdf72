import { latestWork } from '#chats/messages/take-back'
import type { Asked } from '#talk/given-to-branches'
import { says } from '#wishes/said'

/**
 * "No, I meant the other one", right after something was deleted: that comes back before the other one goes. "The vet, too", "actually,
 * cancel the vet" and "don't need the vet one either" want both gone, and so does "stop all my pills", of which the first is gone by now.
 */
export function isMeantInstead({ chat, text, understanding: { reminderOrder, life98 } }: Asked): boolean {
  const deletes = reminderOrder?.wants === 'remove' || life98?.action === 'delete'
  if (!deletes || !says(text, 'no', 'mend') || says(text, 'take', 'wipe', 'too', 'and', 'urges')) return false
  const [before, now] = chat.messages.filter(({ role }) => role === 'user').slice(-2)
  const gone = latestWork(chat)
  const isBetween = (at: number) => at >= (before?.ts ?? 0) && at < (now?.ts ?? 0)
  return gone.length > 0 && gone.every(({ at, deletes }) => deletes && isBetween(at))
}
