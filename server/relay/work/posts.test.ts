/*
 * Moves one Instagram post through four hours and checks that it goes out at most once. The clock
 * is set by hand, and the service is scripted to refuse at first and to accept later.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { outsideWorld } from '../../../tests/support/outside-world'
import { deviceOf } from '../../connectors/device.fixture'

// Only `Date` is faked. Real timers go on, so `vi.waitUntil` and the app still work while the hour
// jumps.
beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2026-06-10T12:00:30Z'), toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

test('a post whose hour was missed, or that was refused, goes out at a later one, and never twice', async () => {
  const world = await outsideWorld()
  const app = localApp({ ...world.settings, TEST_SIGN_IN: 'on' })
  const ann = deviceOf(app, 'ann')
  await ann.hear('connectors/key', { service: 'instagram', key: 'the-key' })
  const ask = async (path: string, body?: object, method?: string) => {
    const order = { headers: ann.headers, ...(body && { body }), ...(method && { method }) }
    return (await app.ask(`/relay/scheduler/${path}`, order)).json()
  }
  let isRefused = true
  const published: string[] = []
  world.says('graph.instagram.com', ({ method, path }) => {
    if (isRefused) return { status: 400 }
    if (path.endsWith('/c1')) return { status_code: 'FINISHED' }
    if (method === 'POST' && path.endsWith('/media_publish')) published.push(path)
    return { id: path.endsWith('/media') ? 'c1' : 'p1' }
  })
  const at = (hour: number) => ({ rule: { kind: 'once' }, scheduledAt: Date.parse(`2026-06-10T${hour}:00:00Z`) })
  const post = { igUserId: '7', caption: 'Ice', mediaUrl: 'https://x.example/ice.jpg', isStory: false }
  const task = { kind: 'publish', text: 'Ice', tz: 'UTC', ...at(13), extra: { service: 'instagram', post } }
  const { id } = (await ask('tasks', task)).task
  // Sets the clock and takes the first result that isn't empty, so a result left over from before
  // a move would be mistaken for the new one.
  const told = async (time: string) => {
    vi.setSystemTime(Date.parse(`2026-06-10T${time}:00Z`))
    return vi.waitUntil(async () => (await ask('due')).tasks[0]?.result)
  }
  const move = (hour: number) => ask(`tasks/${id}`, at(hour), 'PATCH')

  // An hour late, the post is given up without being sent; one minute late, below, it is still
  // tried.
  expect(await told('14:00')).toMatch(/^The server was away at the time of this post, so nothing was posted/)
  await move(15)
  expect(await told('15:01')).toMatch(/^Instagram did not take this post/)
  isRefused = false
  await move(16)
  expect(await told('16:01')).toBe('Published to Instagram (post p1).')
  // The post is already out, so this move must not publish it again. The count at the end proves
  // it.
  await move(17)
  expect(await told('17:01')).toMatch(/^Whether this post went out can’t be told/)
  expect(published).toHaveLength(1)
})
