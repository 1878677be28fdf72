import { askOnce74 } from '#chats/ask-once'
import { connRequestWrite64 } from '#connectors/grants'
import { serviceName } from '#connectors/lookup'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import type { WriteReplies } from '#vault/writes/replies'

type Words = Pick<WriteReplies, 'readOnly' | 'add' | 'cancel' | 'notAdded' | 'adding'>

/** For a sign-in that may only read: asks whether it is to get the right to change things, and says what came of that. */
export async function addAccess(chat: Chat, tile: string, words: Words): Promise<{ isOpened: boolean; line: string }> {
  const name = serviceName(tile)
  const buttons = [
    { id: 'add', label: words.add },
    { id: 'cancel', label: words.cancel },
  ]
  const answer = await askOnce74(chat, { kind: 'service-add-access', text: words.readOnly(name), buttons })
  if (answer !== 'add') return { isOpened: false, line: words.notAdded(name) }
  await guard('Asking for the permission to change', () => connRequestWrite64(tile), undefined)
  return { isOpened: true, line: words.adding }
}
