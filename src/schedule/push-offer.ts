import { readDeviceText, writeDeviceText } from '#core/device-store'
import { notify20 } from '#kit/notices'
import { offerDeed } from '#kit/undo'
import { appNames } from '#rules/app-names'
import { isPushOn, pushObstacle, pushSubscribe153 } from '#schedule/push'

const asked = 'vexora_push_offered'

/** Once on each device, when the first thing is on its way that could come while the app is closed. */
export function offerPush(): void {
  if (isPushOn() || pushObstacle() || readDeviceText(asked)) return
  writeDeviceText(asked, '1')
  offerDeed('Get a notification when Vexora is closed?', 'Yes', async () => {
    const { ok } = await pushSubscribe153()
    if (ok) notify20('done', `Notifications are on. You can turn them off in Settings → ${appNames.reminders}.`)
    else notify20('fail', `Notifications could not be turned on. Settings → ${appNames.reminders} says why.`)
  })
}
