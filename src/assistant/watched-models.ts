import { readDevice, writeDevice } from '#core/device-store'
import { isRecord } from '#core/readers'
import { notify20 } from '#kit/notices'
import { modelCapacity156, relayHealthCapacity76 } from '#models/model-facts'

/** Models that are full, and that the user wants to hear of when they can be chosen again. */
const key = 'vexora_notify_models190'

function watched(): Record<string, unknown> {
  return readDevice(key, (value) => (isRecord(value) ? value : {}))
}

export function notifyModelWatched190(id: string): boolean {
  const models = watched()
  return Object.hasOwn(models, id) && Boolean(models[id])
}

export function setNotifyModel190(id: string, on: boolean): boolean {
  if (!id) return false
  const { [id]: _, ...others } = watched()
  return writeDevice(key, on ? { ...others, [id]: { at: Date.now() } } : others)
}

/** For a list that is about to be shown. */
export function tellOfModelsBack(rows: readonly { id: string; name: string }[]): void {
  const waiting = Object.keys(watched())
  for (const { id, name } of rows) if (waiting.includes(id)) checkNotifyModelBack190(id, name)
}

/** Tells once. While the relay has said nothing, nobody knows whether the model is back. */
export function checkNotifyModelBack190(id: string, name: string): void {
  if (!relayHealthCapacity76() || !notifyModelWatched190(id) || modelCapacity156(id) === 'adding') return
  if (setNotifyModel190(id, false)) notify20('action', `${name || id} is back — you can pick it now.`)
}
