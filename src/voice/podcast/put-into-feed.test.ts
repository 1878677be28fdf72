/*
 * Takes episodes through rendering, publishing, unpublishing, moving and deleting, with a stub of
 * `fetch` in the place of the relay. Each test sets `down` to make chosen routes answer 503, and
 * reads `asked` and `feeds` to see what was sent and what was accepted. Before each test a fresh
 * state gets one series with one episode that has no sound yet, so a test that publishes has to
 * render first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { useDeployment } from '#relay/deployment'
import { wavFile } from '#rules/media/wav'
import { isRetrying, retryDue117, scheduleRetry117 } from '#schedule/speech-retries'
import type { Episode } from '#voice/podcast/catalogue'
import {
  finishHosting,
  podcastMoveFeed117,
  podcastPublishEpisode117,
  podcastUnpublishEpisode117,
} from '#voice/podcast/put-into-feed'
import { podcastRenderEpisode117, retryOf } from '#voice/podcast/speak-episode'
import {
  podcastCreateEpisodeArgs117,
  podcastCreateSeriesArgs117,
  podcastSelected117,
  removeEpisode,
} from '#voice/podcast/write-episode'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

/** Which routes of the relay are down. */
let down: RegExp | null = null
/**
 * Method and route of each relay request in order, such as `PUT audio`. Fetches of `blob:`
 * addresses are not noted.
 */
const asked: string[] = []
/** What stands at each address of a feed. */
const feeds = new Map<string, string>()
/** Happens while the sound is sent. */
let meanwhile = () => {}
/**
 * The very object in the catalogue, so tests see changes on it directly, until something replaces
 * the catalogue.
 */
let episode: Episode

beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  useDeployment({ relay: 'http://localhost/relay', token: '', origin: '', liveView: '' })
  asked.length = 0
  down = null
  meanwhile = () => {}
  const clip = Buffer.from(wavFile(new Int16Array(100), 24_000).buffer).toString('base64')
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', body }: RequestInit = {}) => {
    if (url.startsWith('blob:')) return new Response(Buffer.from(clip, 'base64'))
    const what = `${method} ${url.replace(/^.*?\/relay(?:\/api\/podcast)?\/(\w+).*/, '$1')}`
    asked.push(what)
    // Runs before the answer is given, while the publishing code still waits for its upload.
    if (what === 'PUT audio') meanwhile()
    // Kept under the last part of the address, and only when the route is up: a refused feed
    // leaves the earlier one standing.
    if (what === 'PUT feed' && !down?.test(what)) feeds.set(url.split('/').at(-1)!, String(body))
    return Response.json({ ok: true, audio: clip }, { status: down?.test(what) ? 503 : 200 })
  })
  URL.createObjectURL = () => 'blob:clip'
  podcastCreateSeriesArgs117('Bread')
  // The random number gives each test a script of its own.
  const made = podcastCreateEpisodeArgs117({ title: 'Yeast', script: `Yeast ${Math.random()} makes gas.` })
  if (made.ok) episode = made.episode
})

test('an episode whose feed could not be written is as it was, and can be published again', async () => {
  // Nothing has been rendered yet, so publishing is refused.
  expect((await podcastPublishEpisode117(episode.episode_id)).ok).toBe(false)
  expect((await podcastRenderEpisode117(episode.episode_id)).ok).toBe(true)
  down = /PUT feed/
  expect(await podcastPublishEpisode117(episode.episode_id)).toMatchObject({
    error: expect.stringMatching(/feed did not update/),
  })
  // The sound went up, but the failed feed puts back the values from before: `ready`, without an
  // address.
  expect(episode).toMatchObject({ status: 'ready', audioUrl: null })
  down = null
  expect((await podcastPublishEpisode117(episode.episode_id)).ok).toBe(true)
  expect(episode.status).toBe('published')
})

test('an episode counts as published also when another tab has stored the catalogue meanwhile', async () => {
  await podcastRenderEpisode117(episode.episode_id)
  meanwhile = () => {
    // The copy makes `episode` a leftover outside the catalogue. Publishing has to look the
    // episode up again by its id, and the check below reads from the state for the same reason.
    state.podcastCatalog117 = structuredClone(state.podcastCatalog117)
  }
  expect((await podcastPublishEpisode117(episode.episode_id)).ok).toBe(true)
  expect(state.podcastCatalog117.series[0]!.episodes[0]!.status).toBe('published')
})

test('what the relay has not taken off yet is asked for again at the next start', async () => {
  await podcastRenderEpisode117(episode.episode_id)
  await podcastPublishEpisode117(episode.episode_id)
  down = /DELETE/
  expect(await podcastUnpublishEpisode117(episode.episode_id)).toMatchObject({
    ok: false,
    error: expect.stringMatching(/may still be public/),
  })
  // The episode is a draft at once, whatever the relay says; `removal117` stays as the mark that
  // the removal is unconfirmed.
  expect(episode).toMatchObject({ status: 'draft', removal117: true })
  down = null
  asked.length = 0
  await finishHosting()
  // The sound is taken off first, then the feed is written without the episode, and only then does
  // the mark go.
  expect([episode.removal117, asked]).toEqual([undefined, ['DELETE audio', 'PUT feed']])
})

test('a podcast that moves leaves at its old address where it is, also when the relay was away', async () => {
  await podcastRenderEpisode117(episode.episode_id)
  await podcastPublishEpisode117(episode.episode_id)
  const series = state.podcastCatalog117.series[0]!
  const old = series.series_id
  down = /PUT feed/
  expect(await podcastMoveFeed117(old, 'Bread & more')).toMatchObject({
    ok: false,
    error: expect.stringMatching(/stopped halfway/),
  })
  // The new feed is written first. As that failed, the pointer was never sent, and the old address
  // still serves its episodes.
  expect(feeds.get(old)).toContain('<item>')
  down = null
  await finishHosting()
  const { series_id: id, title, move117 } = series
  expect([title, move117]).toMatchObject(['Bread & more', { from: old, to: id, status: 'moved' }])
  expect(feeds.get(id)).toContain('<item>')
  expect(feeds.get(old)).toContain(`/api/podcast/feed/${id}</link><description>This feed moved`)
  expect(feeds.get(old)).not.toContain('<item>')
  asked.length = 0
  await finishHosting()
  // Once the move counts as `moved`, a further start sends nothing.
  expect(asked).toEqual([])
  expect(podcastSelected117()).toBe(series)
})

test('an episode that nobody could speak is tried again later, by one who counts', async () => {
  down = /tts/
  // The first failure plans a retry, the second finds it waiting, and the third, being a retry
  // itself, plans none. So exactly one job is due below, still at attempt 0.
  for (const isRetry of [false, false, true]) {
    expect(await podcastRenderEpisode117(episode.episode_id, isRetry)).toMatchObject({
      error: expect.stringMatching(/stopped at chunk 1 of 1/),
    })
  }
  // 400,000 ms ahead is late enough for the first retry to be due.
  expect(retryDue117(Date.now() + 400_000)).toMatchObject([
    { kind: 'podcast', episodeId: episode.episode_id, attempt: 0 },
  ])
  expect([state.podcastCatalog117.series.length, episode.status]).toEqual([1, 'draft'])
})

test('a deleted episode is neither spoken later nor in the way of its topic, and comes back whole', () => {
  const [series] = state.podcastCatalog117.series
  series!.topics = [{ topic: 'Bread', episode_id: episode.episode_id, at: 1 }]
  scheduleRetry117({ id: retryOf(episode.episode_id) })
  const putBack = removeEpisode(episode.episode_id)
  // Removing takes the episode, its topic and its waiting retry together; putting back restores
  // the first two.
  expect([series!.episodes, series!.topics, isRetrying(retryOf(episode.episode_id))]).toEqual([[], [], false])
  putBack()
  expect([series!.episodes, series!.topics]).toMatchObject([[episode], [{ topic: 'Bread' }]])
})
