/*
 * Turns a link to a video page into the video file and still pictures from it. An outside service
 * first gives the address of the video, the relay then fetches the bytes, and the pictures are
 * taken from the file built out of them. Each step needs the one before, and one that yields
 * nothing ends the chain with null.
 */
import { guard } from '#core/guard'
import { extractVideoFrames, type Frames } from '#files/video-frames'
import { deadline } from '#relay/deadline'
import { deepseekFetch76, relayHeaders65 } from '#relay/request'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { firstAnswer, outside } from '#tools/outside/sources'

export interface LinkedVideo extends Frames {
  file: File
}

/** What is smaller is a message, and no video. */
const smallest = 10_000
const downloadMs = 45_000

/** The video behind a link, as if it had been attached. Null unless the server names a service that finds it. */
export function fetchLinkedVideo(link: string, signal?: AbortSignal): Promise<LinkedVideo | null> {
  return guard('Fetching a linked video', () => fetchVideo(link, signal), null)
}

async function fetchVideo(link: string, signal?: AbortSignal): Promise<LinkedVideo | null> {
  const ask = outside('ostrel', '/download/tiktok', { query: { url: link } })
  const read = (said: unknown) => {
    // Either field may hold the address. An empty `video` falls through to `url`, which `??` would
    // not do.
    const { video, url } = recordOf(recordOf(said).result ?? recordOf(said).data)
    return textOf(video || url)
  }
  const { found } = await firstAnswer([{ name: 'ostrel', ask, ms: 20_000, read }], signal)
  if (!found) return null
  const limit = deadline(downloadMs, signal)
  const request = { headers: relayHeaders65(), signal: limit.signal }
  const response = await deepseekFetch76(`/fetch-video?url=${encodeURIComponent(found)}`, request)
  // The body is read before limit.met(), so the 45 seconds cover the whole download and not just
  // the wait for its headers.
  const bytes = response.ok ? await response.arrayBuffer() : null
  limit.met()
  if (!bytes || bytes.byteLength < smallest) return null
  const file = new File([bytes], 'tiktok-video.mp4', { type: 'video/mp4' })
  const { frames, duration } = await extractVideoFrames(file, signal)
  return frames.length > 0 ? { frames, duration, file } : null
}
