import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** What goes to Instagram, now from the page or later from the server. The files lie where Instagram can fetch them. */
export interface InstagramPost {
  igUserId: string
  caption?: string
  mediaUrl: string | readonly string[]
  isStory?: boolean
}

interface Answer {
  ok: boolean
  result?: unknown
  error?: string
  detail?: string
}
/** Does one operation of the service. */
type Call = (op: string, params: Record<string, unknown>) => Promise<Answer>

/** Instagram prepares what it is given, and publishes it once that is done. Where that takes longer, the answer names its `containerId`. */
export async function publishPost(
  post: InstagramPost,
  call: Call,
  /** Between two looks. False when there is no time for another. */
  pause: (looks: number) => Promise<boolean>,
): Promise<Answer> {
  const made = await prepared(post, call)
  const containerId = textOf(recordOf(made.result).id)
  if (!made.ok) return made
  if (!containerId) return failed('Instagram did not return a container id.')
  for (let looks = 1; ; looks += 1) {
    const answer = await finishPost(post.igUserId, containerId, call)
    if (!isUnfinished(answer) || !(await pause(looks))) return answer
  }
}

/** Publishes what was prepared, unless that is still going on. */
export async function finishPost(igUserId: unknown, containerId: unknown, call: Call): Promise<Answer> {
  const { ok, result } = await call('getContainerStatus', { containerId })
  const status = textOf(recordOf(result).status_code)
  if (/ERROR|EXPIRED/.test(status)) return failed('Instagram could not process the media')
  if (ok && status === 'IN_PROGRESS') return { ok, result: { id: containerId, containerId } }
  return call('publishContainer', { igUserId, containerId })
}

export const isUnfinished = ({ result }: Answer): boolean => recordOf(result).containerId !== undefined

export const isVideoAddress = (address: string): boolean => /\.(?:mp4|mov|webm|m4v)(?:$|\?)/i.test(address)

function mediaAt(address: string, isStory = false): Record<string, unknown> {
  return isVideoAddress(address)
    ? { videoUrl: address, mediaType: isStory ? 'STORIES' : 'REELS' }
    : { mediaUrl: address, mediaType: isStory ? 'STORIES' : 'IMAGE' }
}

/** One container for a single photo or video, and one around those of several. */
async function prepared({ igUserId, caption, mediaUrl, isStory }: InstagramPost, call: Call): Promise<Answer> {
  const [first = '', ...others] = [mediaUrl].flat()
  if (others.length === 0) return call('createContainer', { igUserId, caption, ...mediaAt(first, isStory) })
  const children: string[] = []
  for (const address of [first, ...others]) {
    const part = await call('createContainer', { igUserId, isCarouselItem: true, ...mediaAt(address) })
    if (!part.ok) return part
    children.push(textOf(recordOf(part.result).id))
  }
  const mediaType = 'CAROUSEL'
  return children.every(Boolean)
    ? call('createContainer', { igUserId, caption, mediaType, children: JSON.stringify(children) })
    : failed('Instagram did not return a container id.')
}

const failed = (detail: string): Answer => ({ ok: false, error: 'provider_failed', detail })
