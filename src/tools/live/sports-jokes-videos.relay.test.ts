/*
 * Runs the tools for sports, downloads, jokes, facts, films, articles and videos through
 * `runTools`, against a local relay and a made-up outside world. `reach` sets up the relay with
 * the collections a test names, `world.says` lays down what a service replies, and `found` runs
 * one tool and returns its text and status. `reach` has to come before `found`, since it also
 * records the health of the relay.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { state } from '#relay/nodes'
import { runTools } from '#tools/run'
import { reachLocalRelay } from '../../../tests/support/local-relay'
import { type OutsideWorld, outsideWorld } from '../../../tests/support/outside-world'

let world: OutsideWorld

beforeEach(async () => {
  world = await outsideWorld()
  // Whatever asks for permission gets a yes, so no test waits for a user.
  late.permAsk6 = async () => true
})
afterEach(() => {
  vi.unstubAllGlobals()
  // This state belongs to the module and would otherwise be carried into the next test.
  state.health = {}
})

async function reach(...collections: Parameters<OutsideWorld['also']>): Promise<void> {
  reachLocalRelay({ ...world.settings, ...world.also(...collections) })
  // The health is fetched from the relay set up on the line before, so the two can't change
  // places.
  state.health = { [`${location.origin}/relay`]: await (await fetch(`${location.origin}/relay/health`)).json() }
}

const found = async (type: string, inputs: object = {}) => {
  const { sections } = await runTools([{ type, ...inputs }])
  // The heading in brackets on the first line is cut off, so that the tests compare the content
  // alone.
  return { text: sections[0]?.content.replace(/^\[.*?\]\n/, ''), status: sections[0]?.status }
}

test('collections that somebody has named know games and files', async () => {
  await reach('ostrel')
  world.says('ostrel', ({ path }) => {
    if (path === '/sports/live') return { nba: { games: [{ name: 'Lakes 98 – Hills 97' }, { at: 'nine' }] } }
    if (path === '/download/ytmp3')
      return { result: { title: 'Ice', formats: [{ url: 'https://media.example/ice.mp3' }] } }
    // Every other path fails, so an answer can only have come from the paths above.
    return { status: 503 }
  })
  // A game without a name is still told, as its JSON.
  expect(await found('sports')).toEqual({ text: '## NBA\n- Lakes 98 – Hills 97\n- {"at":"nine"}', status: 'success' })
  expect((await found('download', { url: 'https://video.example/ice' })).text).toBe(
    'Title: Ice\nDownload: https://media.example/ice.mp3',
  )
})

// Three shapes of reply, a setup with its delivery, plain `data` and a `fact`, have to end in the
// same text.
test.each([
  ['joke', '/api/games/joke', { result: { setup: 'Why is the lake calm?', delivery: 'It is frozen.' } }],
  ['joke', '/api/games/joke', { data: 'Why is the lake calm?\nIt is frozen.' }],
  ['fact', '/fact', { fact: 'Why is the lake calm?\nIt is frozen.' }],
])('a %s comes from %s as %j', async (type, at, said) => {
  await reach('ostrel')
  world.says('ostrel', ({ path }) => (path === at ? said : { status: 503 }))
  expect(await found(type)).toEqual({ text: 'Why is the lake calm?\nIt is frozen.', status: 'success' })
})

test('films and series that the database lacks are looked for in the collections, and no other of that name is told', async () => {
  await reach('ostrel')
  world.says('ostrel', ({ path }) => {
    // This path does reply, but with a film of another name. It has to be passed over for the
    // series, whose year is taken from its date and whose summary loses its tags.
    if (path === '/movies/yts/search') return { results: [{ title: 'Thin Ice Age', year: 1999 }] }
    const show = { name: 'Ice Lake', premiered: '2021-01-04', rating: { average: 7.5 }, genres: ['Drama', 'Crime'] }
    return path === '/movies/tvmaze/search' ? [{ show: { ...show, summary: '<p>It cracks.</p>' } }] : { status: 503 }
  })
  expect((await found('movie', { q: 'Ice Lake' })).text).toBe(
    '1. **Ice Lake**\n- Year: 2021\n- Rating: 7.5\n- Genre: Drama, Crime\nIt cracks.',
  )
})

// A single article gives its title and summary, a list gives numbered lines with links.
test.each([
  [{ result: { title: 'Ice', summary: 'Frozen water.' } }, 'Ice\nFrozen water.'],
  [
    { results: [{ title: 'Ice', snippet: 'Frozen water.', link: 'https://wiki.example/ice' }] },
    '1. Ice: Frozen water. https://wiki.example/ice',
  ],
])('an article of the encyclopedia comes as %j', async (said, text) => {
  await reach('ostrel')
  world.says('ostrel', ({ path }) => (path === '/search/wikipedia' ? said : { status: 503 }))
  expect(await found('wiki', { q: 'ice' })).toEqual({ text, status: 'success' })
})

test('without them scores and videos are searched for, and nobody is asked for the rest', async () => {
  await reach()
  expect((await found('sports', { q: 'Lakes against Hills' })).text).toMatch(/^1\. The lakes are frozen/)
  const video = { title: 'Skating for beginners', url: 'https://www.youtube.com/watch?v=ice', content: '' }
  // Only the first of the two is on YouTube, and only that one may be told.
  world.says('tavily', { results: [video, { ...video, url: 'https://skating.example/' }] })
  expect((await found('youtube', { q: 'skating' })).text).toBe(`1. ${video.title}\n${video.url}`)
  expect(world.asked.at(-1)?.body).toMatchObject({ query: 'skating', include_domains: ['youtube.com'] })
  world.says('tavily', { results: [] })
  // With nothing found, the answer is a link to a search, and the "&" must be encoded or it would
  // end the query there.
  expect((await found('youtube', { q: 'ice & snow' })).text).toContain('search_query=ice%20%26%20snow')
  expect(await found('download', { url: 'https://video.example/ice' })).toMatchObject({ status: 'unavailable' })
  // No collection was named in `reach`, so none may have been asked in the whole test.
  expect(world.asked.some(({ who }) => who === 'ostrel')).toBe(false)
})
