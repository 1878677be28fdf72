/*
 * Sends searches for pages and pictures through a local relay to simulated services, and checks
 * the pure helpers for queries and results beside them. Each test starts with a new world, granted
 * permission and a relay without extra services; a test that needs others calls start again with
 * their settings. What the services answer is set in the world, which also keeps the requests in
 * order, so the tests can tell who was asked and who wasn't.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { state as saved } from '#core/state'
import { state as fleet } from '#relay/nodes'
import { defaultProvidersConfig20 } from '#rules/wire/provider-routes'
import { toolImageSearch } from '#tools/search/images'
import { cappedResults, splitSiteDomains95, withHostFirst } from '#tools/search/results'
import { search, searchAll, searchWeb, wikiSearch } from '#tools/search/web'
import { toolWebSearch } from '#tools/search/web-tool'
import { reachLocalRelay } from '../../../tests/support/local-relay'
import { type OutsideWorld, outsideWorld } from '../../../tests/support/outside-world'

let world: OutsideWorld

beforeEach(async () => {
  world = await outsideWorld()
  late.permAsk6 = vi.fn(async () => true)
  await start({})
})

// The health and the provider settings live in modules and outlast a test, so a chosen provider
// would otherwise carry over into the next one.
afterEach(() => {
  vi.unstubAllGlobals()
  fleet.health = {}
  saved.providersConfig20 = null
})

/** The page has heard from the relay which services there are. */
async function start(more: Record<string, string>) {
  // The order matters: the former stubs go first, then the new relay is put in place, and only
  // then is its health fetched through it.
  vi.unstubAllGlobals()
  reachLocalRelay({ ...world.settings, ...more })
  fleet.health = { [`${location.origin}/relay`]: await (await fetch(`${location.origin}/relay/health`)).json() }
}

const askedOf = () => world.asked.map(({ who }) => who)

test('without any key the first service answers, and no other is asked', async () => {
  const { results, from } = await search('are the lakes frozen')
  expect(from).toBe('Tavily')
  expect(results[0]).toEqual({
    title: 'The lakes are frozen',
    url: 'https://lakes.example/frozen',
    snippet: 'All twelve lakes froze over on Monday night, three weeks earlier than last year.',
  })
  expect(askedOf()).toEqual(['tavily'])
})

test('whoever has a key, an address or a choice of their own gets answers from there', async () => {
  const order = async (settings: Record<string, string>) => {
    await start(settings)
    // The number of requests so far goes into the query, so the words change once a service has
    // been asked.
    return (await search(`lakes ${world.asked.length}`)).from
  }
  expect(await order(world.also('serper'))).toBe('Serper')
  expect(await order(world.also('exa'))).toBe('Exa')
  // With both a Serper key and a search address of one's own, the address wins.
  expect(await order(world.also('serper', 'search'))).toBe('SearXNG')
  saved.providersConfig20 = defaultProvidersConfig20()
  saved.providersConfig20.webSearch.provider = 'deepseek'
  late.deepseekSearch = async () => [{ title: 'Lakes', url: 'https://lakes.example/', snippet: '' }]
  expect(await order({})).toBe('DeepSeek')
  // A chosen provider that finds nothing doesn't end the search: the usual first service is asked
  // next.
  late.deepseekSearch = async () => []
  expect(await order({})).toBe('Tavily')
})

test('an allowance that is used up is told, and the next service answers', async () => {
  world.says('tavily', { status: 432 })
  const { from, results, misses } = await search('lake example')
  // The service's own status 432 is passed on as 429, with "used up" as the reason.
  expect([from, results.length, misses]).toEqual(['DuckDuckGo', 3, [{ source: 'Tavily', why: 'used up', status: 429 }]])
  const told = async () => (await toolWebSearch('lake example', { signal: AbortSignal.timeout(30_000) })).text
  expect(await told()).toMatch(/^1\. [\s\S]*used up its free allowance for now, so only an encyclopedia was searched/)
  // An empty answer from DuckDuckGo lets the search go on to Wikipedia.
  world.says('duckduckgo', {})
  expect((await search('lake')).results).toEqual([
    {
      title: 'Lake Example',
      url: 'https://en.wikipedia.org/wiki/Lake_Example',
      snippet: 'The lake covers 12 km² & freezes in winter.',
    },
  ])
  expect(await wikiSearch('lake')).toHaveLength(1)
})

test('words that may not leave the device go nowhere', async () => {
  late.permAsk6 = vi.fn(async () => false)
  expect(await search('lakes')).toMatchObject({ results: [], declined: true })
  expect(await searchAll('lakes')).toMatchObject({ results: [], declined: true })
  expect(world.asked).toEqual([])
  // The question put to the user carries the very words that would be sent.
  const options = expect.objectContaining({ shared: 'lakes' })
  expect(late.permAsk6).toHaveBeenCalledWith('websearch', expect.any(String), expect.any(String), undefined, options)
})

test('all services together give each address once', async () => {
  const { results } = await searchAll('lakes')
  expect(askedOf()).toEqual(['tavily', 'duckduckgo', 'wikipedia'])
  // The list is as long as the set of its addresses only if none occurs twice.
  expect(results.map(({ url }) => url)).toHaveLength(new Set(results.map(({ url }) => url)).size)
  // A search that was already aborted gives an empty list and doesn't throw.
  expect(await searchWeb('lakes', AbortSignal.abort())).toEqual([])
})

test('named sites are asked for in Tavily’s own way', async () => {
  // Once both sites are taken out, "OR" has no word before it and is dropped too.
  await search('(site:a.org OR site:b.org) frozen lakes')
  expect(world.asked[0]?.body).toMatchObject({ query: 'frozen lakes', include_domains: ['a.org', 'b.org'] })
})

// A domain ends at the slash, so "/path" stays among the words. A connector left at the end is
// dropped, and "site:" followed by a space names no site.
test.each([
  ['tea OR coffee', 'tea OR coffee', []],
  ['site:a.org', '', ['a.org']],
  ['site:a.org/path lakes', '/path lakes', ['a.org']],
  ['lakes AND site:a.org', 'lakes', ['a.org']],
  ['my site: good?', 'my site: good?', []],
])('"%s" looks for "%s"', (given, query, domains) => {
  expect(splitSiteDomains95(given)).toEqual({ query, domains })
})

test('results are put in order and cut to what there is room for', () => {
  const at = (url: string, snippet = '') => ({ title: url, url, snippet })
  // The first host ends in the same letters as the wanted one, but without a dot before them, so
  // it's no part of that site.
  const [a, b, c] = [
    at('https://notlakes.example/'),
    at('https://lakes.example/'),
    at('https://www.sub.lakes.example/'),
  ]
  expect(withHostFirst([a, b, c], 'WWW.lakes.example')).toEqual([b, c, a])
  const long = 'x'.repeat(700)
  // The first text uses 700 of 1000 letters, the second is cut to the remaining 300, and the third
  // result is left out altogether.
  expect(
    cappedResults([at('1', long), at('2', long), at('3', long)], 1000).map(({ snippet }) => snippet.length),
  ).toEqual([700, 300])
})

test('finds pictures, from the image service first where there is one', async () => {
  const picture = { url: 'https://lakes.example/ice.jpg', title: '', description: 'A frozen lake under a clear sky' }
  expect(await toolImageSearch('ice')).toMatchObject({
    images: [picture],
    text: `1. ${picture.description}\nPicture: ${picture.url}`,
  })
  await start(world.also('radode'))
  // Twelve equal items become eight: the number is limited, but equal addresses aren't merged. The
  // alt text serves as both title and description.
  world.says('radode', { ok: true, items: Array(12).fill({ src: 'https://a.example/1.jpg', alt: 'Ice' }) })
  expect((await toolImageSearch('ice')).images).toEqual(
    Array(8).fill({ url: 'https://a.example/1.jpg', title: 'Ice', description: 'Ice' }),
  )
  world.says('radode', { ok: true, items: [] })
  // One service finds nothing and the other fails, and this still reads as no pictures found. Only
  // a used-up allowance, as below, is told as such.
  world.says('tavily', { status: 500 })
  expect(await toolImageSearch('snow')).toMatchObject({ images: [], text: 'No pictures found for "snow".' })
  await start({})
  world.says('tavily', { status: 432 })
  expect((await toolImageSearch('rain')).text).toMatch(/used up its free allowance/)
})
