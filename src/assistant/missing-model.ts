import { findStandIn, noteModel } from '#assistant/routes/config'
import { late } from '#core/late'
import { hideBanner, showBanner } from '#kit/banners'
import { customConfigured85 } from '#models/custom'
import { askModelServer } from '#relay/model-server'

const banner = 'missingModel'

/** Before the first message is written, which nobody could answer. */
export async function tellOfMissingModel(): Promise<void> {
  if (!navigator.onLine) return
  const model = await askModelServer('model')
  if (!model?.ok || model.isThere !== false || customConfigured85()) return
  if (await findStandIn()) return
  showBanner({
    id: banner,
    turn: 'model',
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
