import { askOnce74 } from '#chats/ask-once'
import { permissionValue } from '#connectors/gate'
import { connRequestWrite64 } from '#connectors/grants'
import { serviceName } from '#connectors/lookup'
import { serviceTile112 } from '#connectors/modules'
import { connectorRecord, isUsable } from '#connectors/records'
import { connectionRepliesTo } from '#connectors/replies'
import { signInOf } from '#connectors/sign-in'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { tellingOf } from '#rules/language/languages'
import type { WriteReplies } from '#vault/writes/replies'

/** Why a service is closed to an order, before anything is read there; empty where it isn't. */
export async function whyClosed(
  service: string,
  permission: string,
  chat: Chat,
  words: WriteReplies,
  isChange: boolean = true,
): Promise<string> {
  const [tile, name] = [serviceTile112(service) || service, serviceName(service)]
  const record = connectorRecord(tile)
  if (permissionValue(record, permission) === 'deny') return words.off(permission, name)
  if (!isUsable(tile)) {
    const { away, connectFirst } = connectionRepliesTo(tellingOf('', chat.messages))
    return `${away(name)} ${connectFirst(name, tile)}`
  }
  // Nobody should agree to a change that can't be made.
  const mayOnlyRead = 'provider' in signInOf(tile) && record?.scopeLevel === 'read'
  return isChange && mayOnlyRead ? (await addAccess(chat, service, words)).line : ''
}

type Words = Pick<WriteReplies, 'readOnly' | 'add' | 'cancel' | 'notAdded' | 'adding'>

/** For a sign-in that may only read: asks whether it is to get the right to change things, and says what came of that. */
export async function addAccess(
  chat: Chat,
  service: string,
  words: Words,
): Promise<{ isOpened: boolean; line: string }> {
  const name = serviceName(service)
  const buttons = [
    { id: 'add', label: words.add },
    { id: 'cancel', label: words.cancel },
  ]
  const answer = await askOnce74(chat, { kind: 'service-add-access', text: words.readOnly(name), buttons })
  if (answer !== 'add') return { isOpened: false, line: words.notAdded(name) }
  const ask = () => connRequestWrite64(serviceTile112(service) || service)
  await guard('Asking for the permission to change', ask, undefined)
  return { isOpened: true, line: words.adding }
}
