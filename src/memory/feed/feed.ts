import type { Feed, FeedPost } from '#core/records'
import { daysAfter, todayKey104, validDay } from '#memory/log/days'
import { timedId } from '#rules/ids'
import { emptyPost } from '#rules/records/life-records'
import { cut } from '#rules/text'

/** Short notes for the user to read. Each function changes the store that it is given; whoever calls it saves. */

const mostPosts = 200
const mostUnwanted = 20
export const MAX_BRIEF104 = 4000
export const longest = { title: 120, body: 8000, why: 500 }

export type NewPost = Pick<FeedPost, 'title' | 'body'> & Partial<Pick<FeedPost, 'why' | 'kind' | 'source' | 'page'>>

/** Null without a text. When there is no more room, the oldest one that was read makes it: a loved one stays. */
export function createPost104(store: Feed, given: NewPost, now: number): FeedPost | null {
  const body = cut(given.body.trim(), longest.body)
  if (!body) return null
  if (store.posts.length >= mostPosts) {
    const oldest = store.posts.find(({ seen, loved }) => seen && !loved) ?? store.posts[0]
    store.posts = store.posts.filter((post) => post !== oldest)
  }
  const post: FeedPost = {
    ...emptyPost(),
    ...given,
    id: timedId('f104-', 6, now, Math.random),
    title: cut(given.title.trim(), longest.title) || 'Note',
    body,
    why: cut(given.why ?? '', longest.why),
    at: now,
  }
  store.posts.push(post)
  return post
}

/** Without a title or a text the old one stays; a day that there isn't is none. */
export function updatePost104(post: FeedPost, given: Partial<Pick<FeedPost, 'title' | 'body' | 'deadline'>>): void {
  const { title = post.title, body = post.body, deadline = post.deadline } = given
  post.title = cut(title.trim(), longest.title) || post.title
  post.body = cut(body.trim(), longest.body) || post.body
  post.deadline = validDay(deadline)
}

/** It goes, and so that nothing like it comes again its title is kept. */
export function dismissPost(store: Feed, id: string): void {
  const post = store.posts.find((one) => one.id === id)
  if (!post) return
  store.posts = store.posts.filter((one) => one !== post)
  if (post.kind === 'intro') return
  store.taste.unwanted = [...store.taste.unwanted.filter((title) => title !== post.title), post.title].slice(
    -mostUnwanted,
  )
}

/** False when it is the same as before. */
export function saveBrief104(store: Feed, text: string): boolean {
  const brief = cut(text.trim(), MAX_BRIEF104)
  if (brief === store.brief) return false
  store.brief = brief
  return true
}

const soon = 7

/** What isn't read yet stands first, and of that what wants something done. */
export function usefulnessScore104({ seen, loved, kind, deadline }: FeedPost, now: number): number {
  const today = todayKey104(now)
  const day = validDay(deadline)
  const points: [boolean, number][] = [
    [!seen, 100],
    [kind === 'action', 50],
    [kind === 'deadline', 30],
    [loved, 10],
    [day !== '' && day < today, -100],
    [day >= today && day <= daysAfter(today, soon), 30],
  ]
  return points.reduce((sum, [holds, worth]) => sum + (holds ? worth : 0), 0)
}

/** What has come since the user put them in order stands above it. */
export function orderPosts104(store: Feed, now: number): FeedPost[] {
  const scored = store.posts.map((post) => ({ post, score: usefulnessScore104(post, now) }))
  const posts = scored
    .sort((one, other) => other.score - one.score || other.post.at - one.post.at)
    .map(({ post }) => post)
  return inOrder(posts, store.order)
}

/** By one place, among those that are shown. False at either end. */
export function movePost104(store: Feed, shown: readonly FeedPost[], id: string, step: -1 | 1): boolean {
  const ids = shown.map((post) => post.id)
  const place = ids.indexOf(id)
  const neighbour = ids[place + step]
  if (place < 0 || neighbour === undefined) return false
  store.order = ids.with(place, neighbour).with(place + step, id)
  return true
}

/** Those without a place come first. */
function inOrder(posts: readonly FeedPost[], ids: readonly string[]): FeedPost[] {
  const places = new Map(ids.map((id, place) => [id, place]))
  const placeOf = ({ id }: FeedPost) => places.get(id) ?? -1
  return posts.toSorted((one, other) => placeOf(one) - placeOf(other))
}

/**
 * The list holds still while it is read: in the order in which the visit has found it, and what comes meanwhile stands
 * first, where it is seen.
 */
export function postsForVisit104(store: Feed, visit: readonly string[], now: number): FeedPost[] {
  return inOrder(orderPosts104(store, now), visit)
}

const intro = [
  {
    title: 'Welcome to your Feed',
    why: 'Your first visit — this post explains what the Feed is.',
    body: 'The Feed is one quiet place for short notes written for you. New notes arrive without notifications and without chat messages. Read them when you like, and press Discuss to talk about one in a chat.',
  },
  {
    title: 'How the Feed learns what you like',
    why: 'Your first visit — this post explains how the Feed learns.',
    body: 'Love brings more of a kind, and “Not for me” less. Skipping a suggestion with a reason stops that kind of note. What you say at the top steers what is written: change it, and new notes are written at once.',
  },
]

/** Once for each user. False when they have been there already. */
export function seedIntroPosts104(store: Feed, now: number): boolean {
  if (store.introShown) return false
  store.introShown = true
  for (const [place, post] of intro.entries()) {
    const made = createPost104(store, { ...post, kind: 'intro', source: 'intro' }, now)
    // Notes that are there already stand above it.
    if (made) made.at = intro.length - place
  }
  return true
}
