import { findStandIn, noteModel } from '#assistant/routes/config'
import { late } from '#core/late'
import { hideBanner, showBanner } from '#kit/banners'
import { customConfigured85 } from '#models/custom'
import { RELAY65, relayHeaders65 } from '#relay/request'
import type { ConnectedModel, ModelRefused, ModelToConnect } from '#rules/wire/model-routes'

const banner = 'missingModel'

/** Before the first message is written, which nobody could answer. */
export async function tellOfMissingModel(): Promise<void> {
  if (!navigator.onLine) return
  const model = await askAboutModel<ConnectedModel>('GET')
  if (model?.isThere !== false || customConfigured85()) return
  if (await findStandIn()) return
  showBanner({
    id: banner,
    text: model.mayChange
      ? 'No language model is connected yet.'
      : 'No language model is connected yet. That is done on the computer that Vexora runs on.',
    buttons: [
      model.mayChange
        ? { label: 'Connect one', press: () => late.openSettingsScreen76?.('settings-models') }
        : { label: 'Bring your own', press: () => late.openSettingsScreen76?.('settings-custom-model') },
    ],
    dismissible: true,
  })
}

/** It may have been connected on another device. */
export function modelIsThere(): void {
  noteModel(true)
  stopTelling()
}

/** The user has seen to it. */
export function stopTelling(): void {
  hideBanner(banner)
}

/** Null when Vexora's own server gives no answer. */
export async function askAboutModel<T = ConnectedModel | ModelRefused>(
  method: 'GET' | 'POST' | 'DELETE',
  body?: ModelToConnect,
  path = '/model',
): Promise<T | null> {
  const headers = relayHeaders65({ 'Content-Type': 'application/json' })
  return fetch(`${RELAY65}${path}`, { method, headers, ...(body && { body: JSON.stringify(body) }) }).then(
    (response) => response.json().catch(() => null),
    () => null,
  )
}
