/*
 * Registers the relay's work for tasks of kind 'publish'. The handler reads the post out of the
 * task's `extra`, turns away what is unreadable, was begun before or comes too late, and only then
 * calls Instagram through the connectors. Whatever the outcome, it goes back as a result with
 * `tells: true`, so the user hears of failures as well.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { type InstagramPost, isUnfinished, publishPost } from '#rules/wire/instagram-post'
import { keepTable } from '../../tables'
import type { Capability } from '../ground'
import type { Run } from './fire-tasks'
import type { FiredTask } from './task-rows'

/** Nobody wants the morning's post at night. */
const latestMs = 30 * 60_000
const betweenLooks = 5000
/** Long videos take minutes. */
const mostLooks = 120

/** Posts that go out at their time, also while the app is closed. Each is begun once: what was interrupted may be out. */
export const posts: Capability = (_, { schedule, store, connectors }) => {
  keepTable(store, 'posts', [
    'create table if not exists posts (task text primary key, at integer not null) without rowid',
  ])
  const begin = store.prepare<[string, number]>('insert into posts values (?, ?)')
  const begun = store.prepare<[string], unknown>('select at from posts where task = ?')
  const forget = store.prepare<[string]>('delete from posts where task = ?')

  schedule.runs('publish', async ({ id, install, extra, firedAt }: FiredTask): Promise<Run> => {
    const post = postIn(extra.post)
    const tells = (result: string) => ({ tells: true, result })
    if (extra.service !== 'instagram' || !post) return tells('This post could not be read, so nothing was posted.')
    // This stands before the check for lateness: an interrupted post may be out, and "nothing was
    // posted" could then be untrue.
    if (begun.get(id))
      return tells('Whether this post went out can’t be told: look on Instagram before you post it again.')
    if (Date.now() - firedAt > latestMs)
      return tells('The server was away at the time of this post, so nothing was posted. Ask me again to post it now.')
    // Written before the first call, so that a process that dies on the way leaves its row behind,
    // and the next run stops at `begun` instead of posting twice.
    begin.run(id, Date.now())
    const call = (op: string, params: Record<string, unknown>) =>
      connectors.call({ install, service: 'instagram', op, params })
    const answer = await publishPost(post, call, async (looks) => {
      // 120 looks, 5 seconds apart, make about ten minutes. The timer doesn't keep the process
      // alive, and a closed store ends the waiting early.
      await pause(betweenLooks, undefined, { ref: false })
      return looks < mostLooks && store.open
    })
    const { id: place } = recordOf(answer.result)
    if (answer.ok && !isUnfinished(answer)) return tells(`Published to Instagram (post ${textOf(place)}).`)
    if (answer.ok)
      return tells(
        `Instagram is still preparing the media — the container is ${textOf(place)}. Say "finish the Instagram post" and I will publish it when it is ready.`,
      )
    if (answer.error === 'no_answer')
      return tells('Whether this post went out can’t be told: look on Instagram before you post it again.')
    // Moved to another hour, it is tried again.
    forget.run(id)
    const why = cut(textOf(answer.detail), 200)
    return tells(`Instagram did not take this post${why && ` (${why})`}, so nothing was posted.`)
  })
}

function postIn(value: unknown): InstagramPost | null {
  const { igUserId, caption, mediaUrl, isStory } = recordOf(value)
  // One address or a list of them: 'a' becomes ['a'], and what has no text drops out.
  const addresses = [mediaUrl].flat().map(textOf).filter(Boolean)
  if (!textOf(igUserId) || addresses.length === 0) return null
  return { igUserId: textOf(igUserId), caption: textOf(caption), mediaUrl: addresses, isStory: isStory === true }
}
