import type { Idea, ListOf } from '#core/records'
import { timedId } from '#rules/ids'
import { emptyIdea } from '#rules/records/life-records'
import { cut, shortenTitle } from '#rules/text'

/** What the user may want to build or do one day. Each function changes the store that it is given; whoever calls it saves. */

export const mostIdeas = 200
export const longest = { title: 120, name: 60, body: 10_000 }

type Store = ListOf<Idea>

/** The newest stands first. Null when there is nothing to keep, or no room: only what was not liked makes way. */
export function createIdea105(store: Store, given: { title?: string; body?: string }, now: number): Idea | null {
  const body = cut((given.body ?? '').trim(), longest.body)
  const title =
    cut((given.title ?? '').trim(), longest.title) || shortenTitle(body.split('\n')[0]!.trim(), longest.name)
  if (!title || !makeRoom(store)) return null
  const idea: Idea = {
    ...emptyIdea(),
    id: timedId('idea105-', 6, now, Math.random),
    title,
    body: body === title ? '' : body,
    createdAt: now,
  }
  store.list = [idea, ...store.list]
  return idea
}

function makeRoom(store: Store): boolean {
  if (store.list.length < mostIdeas) return true
  const place = store.list.findLastIndex(({ feedback, shareId }) => feedback === 'dislike' && !shareId)
  store.list = store.list.filter((_, other) => other !== place)
  return place >= 0
}

/** Whoever changes it after a refusal may try again. */
export function writeIdea(idea: Idea, { title, body }: { title: string; body: string }): void {
  const name = cut(title.trim(), longest.title)
  Object.assign(idea, { title: name || idea.title, body: cut(body.trim(), longest.body) })
  if (idea.status === 'rejected') Object.assign(idea, { status: 'read', rejectReason: '' })
}

/** The same word again takes it back. */
export function setFeedback105(idea: Idea, feedback: 'like' | 'dislike'): void {
  idea.feedback = idea.feedback === feedback ? '' : feedback
}

export function markRead105(idea: Idea): void {
  if (idea.status === 'new') idea.status = 'read'
}

export function deleteIdea105(store: Store, id: string): void {
  store.list = store.list.filter((idea) => idea.id !== id)
}

export function composeBuild105({ title, body }: Idea): string {
  return `Build this idea: ${[title, body].filter(Boolean).join('\n\n')}`
}
