/*
 * Connects browsers to the push store: one capability hands out the public key, the other takes
 * subscriptions, drops them and announces finished work to a single device. Each request's owner
 * comes from its headers through askerOf, and sending is left to the shared pushes object.
 */
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { askerOf } from '../devices/asker'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { readSubscription } from './notifications'
import type { News } from './push-words'

/** For whoever subscribes: push services take messages of ours alone. */
export const pushKey: Capability = (relay, { pushes }) => {
  relay.get('/push/vapid-public', (context) => context.json({ ok: true, publicKey: pushes.publicKey }))
}

const outcomes: readonly News['what'][] = ['success', 'failure', 'empty']

/** The devices that are told of things while the app is closed. */
export const pushDevices: Capability = (relay, { pushes }) => {
  relay.post('/push/subscribe', async (context) => {
    const body = recordOf(await readJson(context))
    const subscription = readSubscription(body.subscription)
    const owner = askerOf(context)
    if (!subscription || !owner.install) return context.json({ ok: false, error: 'This is no subscription.' }, 400)
    const [deviceId, language] = [cut(textOf(body.deviceId), 40), cut(textOf(body.language), 20)]
    pushes.subscribe({ ...owner, subscription, deviceId, language, site: siteOf(context.req.header('Origin')) })
    return context.json({ ok: true })
  })

  relay.post('/push/unsubscribe', (context) => {
    const { install } = askerOf(context)
    if (install) pushes.unsubscribe(install)
    return context.json({ ok: true })
  })

  relay.post('/push/notify', async (context) => {
    const { deviceId, body, chatId, outcome, tag } = recordOf(await readJson(context))
    // A device may be stored with an empty deviceId, so an empty one in the request must match
    // nothing.
    const devices = pushes.devicesOf(askerOf(context)).filter((device) => deviceId && device.deviceId === deviceId)
    const what = outcomes.find((one) => one === outcome) ?? 'success'
    // The first word is the kind that deliver looks up. The time makes a repeated tag a new
    // announcement, since a known pair of about and install is skipped.
    const about = `notify ${cut(textOf(tag), 100)} ${Date.now()}`
    const ok = pushes.announce({ about, news: { what, text: textOf(body), chatId: textOf(chatId) } }, devices)
    return context.json({ ok })
  })
}

/**
 * Reduces the header to scheme, host and port, or to an empty string if it is missing or
 * unreadable. Notification links are built as site, slash, then the notification's url.
 */
const siteOf = (origin = '') => (URL.canParse(origin) ? new URL(origin).origin : '')
