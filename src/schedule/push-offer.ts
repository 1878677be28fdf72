import { readDeviceText, writeDeviceText } from '#core/device-store'
import { notify20 } from '#kit/notices'
import { offerDeed } from '#kit/undo'
import { appNames } from '#rules/app-names'
import { isPushOn, pushObstacle, pushSubscribe153 } from '#schedule/push'
import { scheduleSays } from '#schedule/says'

const asked = 'vexora_push_offered'

/** Once on each device, when the first thing is on its way that could come while the app is closed. */
export function offerPush(said: string): void {
  if (isPushOn() || pushObstacle() || readDeviceText(asked)) return
  writeDeviceText(asked, '1')
  const says = scheduleSays(said)
  offerDeed(says('offer'), says('offerYes'), async () => {
    const { ok } = await pushSubscribe153()
    if (ok) notify20('done', says('offerOn', { place: appNames.reminders }))
    else notify20('fail', says('offerFailed', { place: appNames.reminders }))
  })
}
