import { readDeviceText, writeDeviceText } from '#core/device-store'
import { notify20 } from '#kit/notices'
import { offerDeed } from '#kit/undo'
import { appNames } from '#rules/app-names'
import { tongueOf } from '#rules/language/languages'
import { isPushOn, pushObstacle, pushSubscribe153 } from '#schedule/push'

const asked = 'vexora_push_offered'

const english = {
  question: 'Get a notification when Vexora is closed?',
  yes: 'Yes',
  on: (place: string) => `Notifications are on. You can turn them off in Settings → ${place}.`,
  failed: (place: string) => `Notifications could not be turned on. Settings → ${place} says why.`,
}

const others: Readonly<Record<string, typeof english>> = {
  de: {
    question: 'Benachrichtigen, auch wenn Vexora geschlossen ist?',
    yes: 'Ja',
    on: (place) => `Benachrichtigungen sind an. Ausschalten kannst du sie in den Einstellungen unter „${place}“.`,
    failed: (place) =>
      `Benachrichtigungen ließen sich nicht einschalten. Warum, steht in den Einstellungen unter „${place}“.`,
  },
  es: {
    question: '¿Te aviso también cuando Vexora esté cerrado?',
    yes: 'Sí',
    on: (place) => `Las notificaciones están activadas. Puedes desactivarlas en los ajustes, en «${place}».`,
    failed: (place) => `No se han podido activar las notificaciones. En los ajustes, en «${place}», pone por qué.`,
  },
  fr: {
    question: 'Te prévenir aussi quand Vexora est fermé ?',
    yes: 'Oui',
    on: (place) => `Les notifications sont activées. Tu peux les désactiver dans les réglages, sous « ${place} ».`,
    failed: (place) => `Les notifications n’ont pas pu être activées. Les réglages disent pourquoi, sous « ${place} ».`,
  },
  it: {
    question: 'Ti avviso anche quando Vexora è chiuso?',
    yes: 'Sì',
    on: (place) => `Le notifiche sono attive. Puoi disattivarle nelle impostazioni, alla voce «${place}».`,
    failed: (place) =>
      `Non è stato possibile attivare le notifiche. Le impostazioni, alla voce «${place}», dicono perché.`,
  },
  pt: {
    question: 'Aviso também quando o Vexora estiver fechado?',
    yes: 'Sim',
    on: (place) => `As notificações estão ligadas. Você pode desligá-las nas configurações, em “${place}”.`,
    failed: (place) => `Não foi possível ligar as notificações. As configurações, em “${place}”, dizem por quê.`,
  },
  zh: {
    question: 'Vexora 关闭时也要通知你吗？',
    yes: '要',
    on: (place) => `通知已开启。可以在设置的“${place}”中关闭。`,
    failed: (place) => `无法开启通知。原因见设置的“${place}”。`,
  },
}

/** Once on each device, when the first thing is on its way that could come while the app is closed. */
export function offerPush(said: string): void {
  if (isPushOn() || pushObstacle() || readDeviceText(asked)) return
  writeDeviceText(asked, '1')
  const words = others[tongueOf(said)] ?? english
  offerDeed(words.question, words.yes, async () => {
    const { ok } = await pushSubscribe153()
    if (ok) notify20('done', words.on(appNames.reminders))
    else notify20('fail', words.failed(appNames.reminders))
  })
}
