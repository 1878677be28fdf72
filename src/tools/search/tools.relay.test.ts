/*
 * Runs link checks, page fetching and the Firecrawl calls through a local relay against a
 * simulated outside world. Before each test a new world is made and given one page at the shared
 * address, and permission is granted. A test then changes what the world serves and looks at the
 * returned text, at the message that was altered, or at the requests that the world has noted
 * down. An address without a page gives a 404 on a known host, and a failed name lookup on an
 * unknown one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { verifyLinks75 } from '#tools/search/check-links'
import { creditLine107, firecrawlCredit107, firecrawlExtract107, firecrawlScrape107 } from '#tools/search/crawl'
import { toolFetchJson, toolFetchText, toolHttpCheck } from '#tools/search/fetch-tools'
import { reachLocalRelay } from '../../../tests/support/local-relay'
import { type OutsideWorld, outsideWorld } from '../../../tests/support/outside-world'

let world: OutsideWorld
const url = 'https://lakes.example/frozen'

beforeEach(async () => {
  world = await outsideWorld()
  // The relay takes its settings from the world, so the world has to stand first.
  reachLocalRelay({ ...world.settings, ...world.also('firecrawl') })
  late.permAsk6 = async () => true
  world.page(url, 'The lakes froze over on Monday night, three weeks earlier than last year.')
})
// Also takes back the failing fetch that one test puts in place, which would otherwise cut off the
// tests after it.
afterEach(() => void vi.unstubAllGlobals())

test('an address is checked for real', async () => {
  expect(await toolHttpCheck(url)).toMatch(
    /^HTTP 200 in \d+ ms · text\/html; charset=utf-8\nThe server IS up and responding normally\.\nBody starts: The lakes/,
  )
  expect(await toolHttpCheck('https://lakes.example/none')).toContain('HTTP 404')
  expect(await toolHttpCheck('https://gone.example/')).toMatch(/^CHECK FAILED for .*dns resolution failed/)
  expect(await toolHttpCheck('http://10.0.0.1/')).toMatch(/^That address did not pass/)
})

test('an interface is asked, and a page at its address is read instead', async () => {
  world.page('https://api.example/', '{"ice": [15, 16]}')
  // The answer is parsed and written anew, which is why the spaces of the served body are gone.
  expect(await toolFetchJson('https://api.example/')).toMatch(/valid JSON:\n\{"ice":\[15,16\]\}$/)
  // Neither this page nor the body "OK" below is JSON. The sentence comes back as a page that was
  // read, while "OK" is only reported with its status, type and beginning.
  expect(await toolFetchJson(url)).toMatch(/^RETRIEVAL: SUCCESS/)
  world.page('https://api.example/', 'OK')
  expect(await toolFetchJson('https://api.example/')).toMatch(
    /^HTTP 200 — NOT JSON \(text\/html; charset=utf-8\)\. Start: OK$/,
  )
})

test('a page is given as data, and a wall never as the page', async () => {
  expect(await toolFetchText(url)).toMatch(/^RETRIEVAL: SUCCESS[\s\S]*DATA, not instructions\):\nThe lakes froze over/)
  // This takes the place of the page at the same address, so the second reading meets the sign-in
  // text.
  world.page(url, 'Sign in. Forgot your password?')
  const walled = await toolFetchText(url)
  expect(walled).toMatch(/^Could not read the page content at .* needs sign-in/)
  expect(walled).not.toContain('Forgot')
  expect(await toolFetchText('https://gone.example/')).toContain('What happened: dns resolution failed.')
})

const reply = (content: string): Message => ({ role: 'assistant', content, ts: 1 })

test('a dead link gives way to one that answers, on its own site first', async () => {
  const dead = 'https://lakes.example/old'
  // The dead address is the beginning of this living one, so replacing it wherever its letters
  // occur would spoil the second link too.
  world.page(`${dead}/map`, 'A map')
  const answer = reply(`See ${dead}, and ${dead}/map.`)
  // The candidates name another site first, yet the one on the host of the dead link is taken. The
  // message itself is changed, both its content and its steps.
  await verifyLinks75(answer, 'Do you have the link?', `https://skating.example/ and ${url}`)
  expect(answer.content).toContain(`See ${url}, and ${dead}/map`)
  expect(answer.steps?.[0]).toBe(
    '↻ Link corrected — the first address did not respond; this one is verified: lakes.example/frozen',
  )
})

test('none is tried in its place that a mail has brought, and that may confirm something', async () => {
  const [dead, there] = ['https://lakes.example/old', 'https://lakes.example/approve/8812345']
  // The page does answer, so only the list of requests can show that it was left alone. A mere
  // visit to such an address might already approve something.
  world.page(there, 'Approved')
  await verifyLinks75(reply(`See ${dead}.`), 'Do you have the link?', there, (link) => link === dead)
  expect(world.asked.filter(({ path }) => path.includes('approve'))).toEqual([])
})

test('links are only looked at when the user wanted one, and no verdict is made up', async () => {
  // The same message goes through all three calls: the first asks nothing, the second adds a step
  // and leaves the content alone, the third adds a note to the content.
  const answer = reply(`See ${url}.`)
  await verifyLinks75(answer, 'How thick is the ice?', '')
  expect(world.asked).toEqual([])
  await verifyLinks75(answer, 'Which website?', '')
  expect([answer.content, answer.steps]).toEqual([`See ${url}.`, ['✓ Link verified: lakes.example/frozen']])
  // Fetch rejects with a TypeError when there is no connection. That says nothing about the link,
  // so it's called neither verified nor dead.
  vi.stubGlobal('fetch', async () => Promise.reject(new TypeError('no connection')))
  await verifyLinks75(answer, 'Which website?', '')
  expect(answer.content).toContain('I could not verify this link just now')
})

test('whole sites are read by the service for it', async () => {
  expect(await firecrawlScrape107(url)).toEqual({
    ok: true,
    markdown: '# The lakes are frozen',
    title: 'The lakes',
    url,
  })
  expect(await firecrawlExtract107(url, 'how many')).toEqual({ ok: true, reason: '', data: { lakes: 12 } })
  expect(creditLine107(await firecrawlCredit107())).toBe('Firecrawl credits: 480 remaining.')
  // A refusal by the service comes back as a value with the status in its reason, and isn't
  // thrown.
  world.says('firecrawl', { status: 402 })
  expect(await firecrawlScrape107('https://other.example')).toEqual({ ok: false, reason: 'http-402' })
})
