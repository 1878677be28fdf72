import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { runTools } from '#tools/run'
import { groundedToolCtx33, hasRealToolResults33, sectionStatus33 } from '#tools/what-was-found'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { type OutsideWorld, outsideWorld } from '../../tests/support/outside-world'

let world: OutsideWorld

beforeEach(async () => {
  world = await outsideWorld()
  reachLocalRelay(world.settings)
  late.permAsk6 = async () => true
})
afterEach(() => void vi.unstubAllGlobals())

test('tools run side by side, and their sources are counted through', async () => {
  const run = await runTools([
    { type: 'web_search', q: 'lakes' },
    { type: 'web_search', q: 'ice' },
    { type: 'http_check', url: 'https://gone.example/' },
    { type: 'nothing like it' },
  ])
  expect(run.sections.map(({ status }) => status)).toEqual(['success', 'success', 'unavailable', 'empty'])
  expect(run.sources.map(({ n }) => n)).toEqual([1, 2, 3, 4])
  expect(run.text.match(/^\d\. /gm)).toEqual(['1. ', '2. ', '3. ', '4. '])
  expect(groundedToolCtx33(run.text)).not.toContain('CHECK FAILED')
  expect(hasRealToolResults33(run.text)).toBe(true)
})

test('the steps of a recipe keep their numbers, and are no sources', async () => {
  const content = 'The dough:\n1. Mix flour and water.\n2. Wait for an hour.'
  world.says('tavily', { results: [{ title: 'Bread', url: 'https://bread.example/', content }] })
  const { text } = await runTools([
    { type: 'web_search', q: 'bread' },
    { type: 'web_search', q: 'how to bake' },
  ])
  expect(text.match(/^\d\. .*/gm)).toEqual(['1. Bread', '2. Bread'])
  expect(text.match(/2\. Wait for an hour/g)).toHaveLength(2)
})

test('a secret goes to no tool, and a stop ends them all', async () => {
  const secret = `sk-ant-${'a1B2'.repeat(12)}`
  const { sections, text } = await runTools([{ type: 'web_search', q: `why does ${secret} fail` }])
  expect([sections[0]?.status, text, world.asked]).toEqual(['blocked', '', []])
  world.says('tavily', { behaves: 'silent' })
  const stop = new AbortController()
  const running = runTools([{ type: 'web_search', q: 'lakes' }], { signal: stop.signal })
  await vi.waitFor(() => expect(world.asked).toHaveLength(1))
  stop.abort()
  expect((await running).sections[0]?.status).toBe('unavailable')
})

test.each([
  ['', 'empty'],
  ['No web results found for "x".', 'empty'],
  ['Could not read https://a.example — …', 'unavailable'],
  ['HTTP 404 in 12 ms · text/html', 'success'],
  ['That address did not pass the safety check, so it was not checked.', 'success'],
])('"%s" is %s', (body, status) => {
  expect(sectionStatus33(`[TOOL RESULTS — X]\n${body}`)).toBe(status)
})
