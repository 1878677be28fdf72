import { late } from '#core/late'
import { newDevices } from '#core/news-of-devices'
import { syncKey150 } from '#core/sync-key'
import { hideBanner, showBanner } from '#kit/banners'
import { isScreenShown } from '#kit/screen'
import type { Device } from '#rules/records/devices'
import { inQuotes } from '#rules/text'
import { codeReplaced, shownName } from '#schedule/device-actions'

const screen = 'settings-devices150'
const joined = 'newDevices150'

const toDevices = (leave: () => void) => ({
  label: 'Devices',
  press: () => {
    leave()
    late.openSettingsScreen76?.(screen)
  },
})

/** Whoever has seen the code somewhere can type it in as well. Where its user looks at their devices, they see it come. */
export function tellNewDevices(devices: readonly Device[]): void {
  if (isScreenShown(screen)) return
  const leave = () => hideBanner(joined)
  const know = () => {
    newDevices.forget()
    leave()
  }
  const names = devices.map((device) => inQuotes(shownName(device))).join(', ')
  const text = `Newly paired: ${names}. Whoever has it reads all your chats. If you don’t know it, unpair it.`
  showBanner({ id: joined, text, buttons: [{ label: 'I know it', press: know }, toDevices(leave)] })
}

/** The key for which it was said. */
let toldFor = ''

/** This device is by itself until somebody types the new code in, and would never say so. */
export function tellCodeReplaced(): void {
  if (toldFor === syncKey150()) return
  toldFor = syncKey150()
  const text =
    'Your devices have a new pairing code, and this one is no longer in step with them. Type it in here. If you didn’t make it, make a new one here.'
  const leave = () => hideBanner(codeReplaced)
  showBanner({ id: codeReplaced, text, buttons: [{ label: 'Later', press: leave }, toDevices(leave)] })
}
