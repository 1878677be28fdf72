import { guard } from '#core/guard'
import { byId } from '#kit/page'

const load = () => import('#voice/call/screen')

/** The button of the top bar. What a call needs comes when somebody is about to press it, `prepare` included. */
export function wireCallButton(prepare: () => Promise<unknown>): void {
  const button = byId('voiceLaunch43')
  for (const sign of ['pointerenter', 'pointerdown', 'focus']) {
    button.addEventListener(sign, () => void load().then(prepare, () => undefined), { once: true })
  }
  button.addEventListener('click', () => void guard('Opening a call', async () => (await load()).startCall(), false))
}
