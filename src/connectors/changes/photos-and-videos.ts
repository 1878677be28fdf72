import { timeAsked } from '#connectors/changes/clock-asked'
import type { Write } from '#connectors/changes/row'
import { userZone } from '#core/zone'
import { base64OfBlob } from '#files/downloads'
import { barePhoto } from '#photos/without-traces'
import { LV_BASE102 } from '#relay/deployment'
import { lvPost5 } from '#relay/live-view'
import { isPrivateHost } from '#rules/pages/addresses'
import { textOf } from '#rules/text'
import { instantIn, type WallTime, wallTimeOf } from '#rules/time/calendar'
import { largestParked } from '#rules/wire/live-view-routes'

/** Photos and videos that go out with a post, and the time at which one is to go out. */

export const isVideoFile = ({ name, type }: File): boolean =>
  type.startsWith('video/') || /\.(?:mp4|mov|webm|m4v)$/i.test(name)
const isMedia = (file: File) =>
  isVideoFile(file) || file.type.startsWith('image/') || /\.(?:jpe?g|png|gif|webp|hei[cf])$/i.test(file.name)

export const mediaIn = ({ files, row }: Pick<Write, 'files' | 'row'>): File[] =>
  files.flatMap(({ file }) => (file && (row.takesMedia === 'any' || isMedia(file)) ? [file] : []))

/** The service fetches a photo or a video itself, so it has to be where that can be done. */
export function findMedia(write: Write, most = 1): string | undefined {
  const { values, row } = write
  if (!row.takesMedia || values.mediaUrl) return undefined
  const media = mediaIn(write)
  if (media.length === 0)
    return row.takesMedia === 'any'
      ? 'Which file should go with it? Attach it, or paste its link.'
      : 'Which photo or video should I post? Attach it, or paste its link.'
  if (media.length > most)
    return `Only ${most} can go into a post there, so nothing was posted. Attach just what is to be seen.`
  if (media.some(({ size }) => size > largestParked)) return 'That file is too large to post — up to 25 MB can be sent.'
  if (isPrivateHost(new URL(LV_BASE102, location.href).hostname))
    return 'The service has to fetch the file itself, and this server can’t be reached from outside. Paste a link to the photo or video, and I will go ahead.'
  values.file = media.map(({ name, size }) => `${name} (${Math.ceil(size / 1000)} kB)`).join(', ')
  return undefined
}

const notUploaded = 'That file could not be uploaded, so nothing was posted — try again in a moment.'
const keptAfter = 24 * 3_600_000

/** Only after a yes does an attached file get a public address, which it keeps until the post has gone out. */
export async function withMedia(write: Write): Promise<string | undefined> {
  const { row, values } = write
  const media = mediaIn(write)
  if (!row.takesMedia || values.mediaUrl || media.length === 0) return undefined
  const keepUntil = typeof values.postAt === 'number' ? values.postAt + keptAfter : undefined
  try {
    const addresses: string[] = []
    for (const file of media) {
      const upload = {
        name: file.name,
        type: file.type,
        data: await base64OfBlob(await barePhoto(file)),
        ...(keepUntil && { keepUntil }),
      }
      addresses.push((await lvPost5('/upload', upload, 60_000)).url)
    }
    values.mediaUrl = addresses.length > 1 ? addresses : addresses[0]
    return addresses.every(Boolean) ? undefined : notUploaded
  } catch {
    return notUploaded
  }
}

const soonest = 10 * 60_000
/** The server keeps no file for longer. */
const latest = 29 * 24 * 3_600_000

/** When a post is to go out, where that isn't now. A sentence asks for it. */
export async function timeOfPost(
  write: Write,
  isLater: boolean,
): Promise<{ at: number; wall: WallTime } | string | null> {
  const { values, row } = write
  const input = ['scheduledPublishTime', 'when', 'time'].find((name) => textOf(values[name]))
  if (!input && !isLater) return null
  const typed = input ? await timeAsked(write, input) : ''
  const wall = typed.length < 16 ? null : wallTimeOf(typed)
  if (!wall) return 'On which day and at what time is it to be posted?'
  const at = instantIn(wall, userZone())
  if (at < Date.now() + soonest) return 'That time has already passed, or is too near — give me a later one.'
  if (row.takesMedia && at > Date.now() + latest)
    return 'I can keep a photo or video for four weeks, so nothing was posted. Give me an earlier time, or ask me again then.'
  return { at, wall }
}
