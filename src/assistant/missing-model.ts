import { findStandIn, noteModel } from '#assistant/provider-settings'
import { late } from '#core/late'
import { hideBanner, showBanner } from '#kit/banners'
import { findId } from '#kit/page'
import { customConfigured85 } from '#models/own-endpoint-settings'
import { askServer } from '#relay/connected-server'

const banner = 'missingModel'
const betweenLooks = 20_000

/** Before the first message is written, which nobody could answer. */
export async function tellOfMissingModel(): Promise<void> {
  if (!navigator.onLine) return
  const model = await askServer('model')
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
  // It may be connected on another device meanwhile.
  setTimeout(lookAgain, betweenLooks)
}

async function lookAgain(): Promise<void> {
  if (!findId(banner)) return
  const model = document.hidden ? null : await askServer('model')
  if (model?.ok && model.isThere) modelIsThere()
  else setTimeout(lookAgain, betweenLooks)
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
