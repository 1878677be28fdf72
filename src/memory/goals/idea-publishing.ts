import { shareAddress, shareText76 } from '#chats/sharing/shared-link'
import { takeBackShare } from '#chats/sharing/take-back-share'
import type { Idea } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { publishCheck105 } from '#memory/goals/publish-scan'
import { DAY_MS } from '#rules/time/calendar'

/** A published idea is a copy of its text on the server, for everybody who has the link. */

const publicFor = 90 * DAY_MS

/** Empty when nobody else can read it. */
export function publicAddress({ shareId, publishedAt }: Idea): string {
  return shareId && Date.now() - publishedAt < publicFor ? shareAddress(shareId) : ''
}

const ideaOf = (id: string) => state.ideas105.list.find((idea) => idea.id === id)

function become(idea: Idea, change: Partial<Idea>): void {
  Object.assign(idea, change)
  save()
}

/** Why it isn't public, in words for the user; empty when it is. */
export async function publishIdea(id: string): Promise<string> {
  const idea = ideaOf(id)
  if (!idea) return 'There is no such idea.'
  if (publicAddress(idea)) return 'This idea is already published.'
  const rejectReason = publishCheck105(idea)
  if (rejectReason) {
    become(idea, { status: 'rejected', rejectReason })
    return rejectReason
  }
  const { title, body } = idea
  const shareId = await shareText76(body ? title : 'An idea', body || title)
  if (!shareId) return 'It could not be published just now. Try again when you are online.'
  const now = ideaOf(id)
  // A copy that no idea names could never be taken back.
  if (!now || publicAddress(now)) void takeBackShare(shareId)
  if (!now) return 'That idea is gone.'
  if (publicAddress(now)) return ''
  become(now, { status: 'published', shareId, publishedAt: Date.now(), rejectReason: '' })
  return ''
}

/** False when the server could not be reached: then it can still be read. */
export async function unpublishIdea(id: string): Promise<boolean> {
  const idea = ideaOf(id)
  if (!idea || !publicAddress(idea)) return true
  if (!(await takeBackShare(idea.shareId))) return false
  const status = idea.status === 'published' ? 'read' : idea.status
  become(ideaOf(id) ?? idea, { status, shareId: '', publishedAt: 0 })
  return true
}

export const stillPublic = 'Its public link could not be taken back just now. Try again when you are online.'
