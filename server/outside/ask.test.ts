/*
 * Sends questions through the relay of a local app and checks both the answers and what reached
 * the services, which `outsideWorld` plays and records in `asked`. Each test opens a world of its
 * own, so its counts begin at nothing.
 */
import { expect, test } from 'vitest'
import { localApp } from '../../tests/support/local-app'
import { outsideWorld } from '../../tests/support/outside-world'

test('hands a question on to the service, with the key that only the server knows', async () => {
  const world = await outsideWorld()
  const { ask } = localApp({ ...world.settings, ...world.also('serper'), GITHUB_KEY: 'a-key' })
  const answer = await ask('/relay/outside/coingecko/api/v3/simple/price?ids=bitcoin')
  expect(await answer.json()).toMatchObject({ bitcoin: { usd: 67890.5, usd_24h_change: -1.234 } })
  await ask('/relay/outside/github/users/ann')
  // The question carried no key; the relay has added it from the settings.
  expect(world.asked.at(-1)).toMatchObject({ path: '/users/ann', headers: { authorization: 'Bearer a-key' } })
  await ask('/relay/outside/serper/search', { body: { q: 'lakes' } })
  expect(world.asked.at(-1)).toMatchObject({ body: { q: 'lakes' }, headers: { 'x-api-key': 'key-of-the-tests' } })
  await ask('/relay/tavily/search', { body: { query: 'lakes', purpose: 'search' } })
  expect(world.asked.at(-1)).toMatchObject({ who: 'tavily', headers: { 'x-tavily-access-mode': 'keyless' } })
  // Compared as a whole, because a partial match would not notice if `purpose` were handed on too.
  expect(world.asked.at(-1)?.body).toEqual({ query: 'lakes' })
})

test('says what isn’t set up, and never leaves the address that is', async () => {
  const world = await outsideWorld()
  // The path `/below` makes it visible when a question climbs out of the address that is set.
  const own = { GITHUB_URL: `${world.settings.GITHUB_URL}/below`, WTTR_URL: 'off' }
  const { ask } = localApp({ ...world.settings, ...own })
  const { outside } = await (await ask('/relay/health')).json()
  expect(outside).toMatchObject({ tavily: true, firecrawl: false, films: false, wttr: false })
  // Every plain object inherits `constructor`, so a careless lookup by name would find something
  // there.
  for (const path of ['films/x', 'nobody/x', 'constructor/x']) {
    const answer = await ask(`/relay/outside/${path}`)
    expect([answer.status, await answer.json()]).toEqual([404, { ok: false, code: 'NOT_SET' }])
  }
  // What was asked before is left out of the comparison below.
  const asked = world.asked.length
  // `%2e%2e` is `..` in encoded form, and two of them would lead above `/below`.
  expect((await ask('/relay/outside/github/%2e%2e/%2e%2e/secret')).ok).toBe(false)
  expect(world.asked.slice(asked).filter(({ path }) => !path.startsWith('/below'))).toEqual([])
})

test('asks nothing twice, and no service that has said when it wants to be asked again', async () => {
  const world = await outsideWorld()
  const { ask } = localApp(world.settings)
  const search = (query: string) => ask('/relay/tavily/search', { body: { query } })
  await search('lakes')
  await search('lakes')
  expect(world.asked).toHaveLength(1)
  // Only `ice` reaches the service and is told to wait; `snow` is refused without asking. With the
  // one question for `lakes` that makes two.
  world.says('tavily', { status: 429, text: '{"error":{"retry_after_seconds":90}}' })
  for (const query of ['ice', 'snow']) {
    const answer = await search(query)
    expect([answer.status, await answer.json()]).toEqual([429, { ok: false, code: 'USED_UP' }])
    // Some of the 90 seconds may have passed by now, so the exact number isn't expected.
    expect(Number(answer.headers.get('Retry-After'))).toBeGreaterThan(80)
  }
  expect(world.asked).toHaveLength(2)
  // An answer that is already known is still given while the service wants to be left alone.
  expect((await search('lakes')).ok).toBe(true)
})
