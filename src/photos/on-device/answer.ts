import { DEVICE_VISION } from '#core/config'
import { readDeviceText, writeDeviceText } from '#core/device-store'
import { failureLog, isStop } from '#core/guard'
import { atDesk } from '#files/desk/call'
import { servicesFor } from '#models/adapter-services'
import { cleaned } from '#models/read-reply'
import type { Stage } from '#photos/on-device/look'

export type SeenHere = { ok: true; via: 'device'; text: string } | { ok: false }

/** For the next sign: the first time, some hundred megabytes come over a line that may be slow. */
const patienceMs: Readonly<Record<Stage, number>> = { loading: 300_000, answering: 180_000 }

const readyKey = 'vexora_smolvlm_ready'

/** Its model has been fetched: from then on it answers by itself where nobody else can look. */
export function isReadyHere(): boolean {
  return DEVICE_VISION !== '' && readDeviceText(readyKey) === '1'
}

/** What the first picture shows, by a small model in this browser. It never fails, except when it is stopped. */
export async function visionOnDevice(
  pictures: readonly string[],
  question: string,
  signal?: AbortSignal,
): Promise<SeenHere> {
  const [picture] = pictures
  if (!DEVICE_VISION || !picture) return { ok: false }
  const limit = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const expect = (stage: Stage) => {
    if (stage === 'answering') writeDeviceText(readyKey, '1')
    clearTimeout(timer)
    timer = setTimeout(() => limit.abort(), patienceMs[stage])
  }
  expect('loading')
  try {
    const base = new URL(DEVICE_VISION, location.origin).href
    const said = await atDesk('lookAtPicture', [base, picture, question], {
      signal: signal ? AbortSignal.any([signal, limit.signal]) : limit.signal,
      tell: (stage) => expect(stage as Stage),
    })
    // Signs that follow each other closely don't all arrive.
    writeDeviceText(readyKey, '1')
    const text = said.trim() && cleaned(said, servicesFor()).trim()
    return text.length < 2 ? { ok: false } : { ok: true, via: 'device', text }
  } catch (error) {
    signal?.throwIfAborted()
    if (!isStop(error)) failureLog.report('Looking at a picture on the device', error)
    return { ok: false }
  } finally {
    clearTimeout(timer)
  }
}
