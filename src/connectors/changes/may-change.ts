import { askOnce74 } from '#chats/ask-once'
import type { ChangesSays } from '#connectors/changes/says'
import { permissionValue } from '#connectors/gate'
import { connRequestWrite64 } from '#connectors/grants'
import { serviceName } from '#connectors/lookup'
import { serviceTile112 } from '#connectors/modules'
import { connectorRecord, isUsable } from '#connectors/records'
import { connectorsSays } from '#connectors/says'
import { signInOf } from '#connectors/sign-in'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'

/** Why a service is closed to an order, before anything is read there; empty where it isn't. */
export async function whyClosed(
  service: string,
  permission: string,
  chat: Chat,
  words: ChangesSays,
  isChange: boolean = true,
): Promise<string> {
  const [tile, name] = [serviceTile112(service) || service, serviceName(service)]
  const record = connectorRecord(tile)
  if (permissionValue(record, permission) === 'deny') return words('write.off', { permission, service: name })
  if (!isUsable(tile)) {
    const says = connectorsSays(chat)
    return `${says('away', { name })} ${says('connectFirst', { name, id: tile })}`
  }
  // Nobody should agree to a change that can't be made.
  const way = signInOf(tile)
  const mayOnlyRead = 'provider' in way && record?.scopeLevel === 'read'
  if (isChange && mayOnlyRead && way.readsOnly) return words('readOnly.key', { service: name })
  return isChange && mayOnlyRead ? (await addAccess(chat, service, words)).line : ''
}

/** For a sign-in that may only read: asks whether it is to get the right to change things, and says what came of that. */
export async function addAccess(
  chat: Chat,
  service: string,
  words: ChangesSays,
  wish: 'write' | 'send' = 'write',
): Promise<{ isOpened: boolean; line: string }> {
  const name = serviceName(service)
  const buttons = [
    { id: 'add', label: words('write.add') },
    { id: 'cancel', label: words('write.cancel') },
  ]
  const answer = await askOnce74(chat, {
    kind: 'service-add-access',
    text: words(`readOnly.${wish}`, { service: name }),
    buttons,
  })
  if (answer !== 'add') return { isOpened: false, line: words(`notAdded.${wish}`, { service: name }) }
  const ask = () => connRequestWrite64(serviceTile112(service) || service)
  await guard('Asking for the permission to change', ask, undefined)
  return { isOpened: true, line: words(`adding.${wish}`) }
}
