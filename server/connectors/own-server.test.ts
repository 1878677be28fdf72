/*
 * Sends the greeting of a user's own server through a local app into a played outside world, and
 * checks both the answer and what was asked outside. Every test goes through one helper, which
 * builds a new world and app at each call.
 */
import { expect, test } from 'vitest'
import { localApp } from '../../tests/support/local-app'
import { type Behaviour, outsideWorld } from '../../tests/support/outside-world'

const url = 'https://mcp.example/mcp'

async function greeted(answer: Behaviour, typed: Record<string, unknown> = {}) {
  const world = await outsideWorld()
  const app = localApp(world.settings)
  world.page(url, answer)
  // Both places a redirect may name have a page, so that elsewhere stays unasked because of the
  // origin rule and not for want of an answer.
  world.page('https://mcp.example/other', '{"moved":true}')
  world.page('https://elsewhere.example/mcp', '{"moved":true}')
  const told = await (await app.ask('/relay/api/connectors/own-server', { body: { url, ...typed } })).json()
  return { told, asked: world.asked }
}

test('a server is greeted once, with the key that was typed for it', async () => {
  const headers = { 'Content-Type': 'application/json' }
  const { told, asked } = await greeted({ text: '{"result":{}}', headers }, { key: 'k' })
  expect(told).toEqual({ ok: true, status: 200, type: 'application/json', text: '{"result":{}}' })
  expect(asked).toHaveLength(1)
  expect(asked[0]!.headers.authorization).toBe('Bearer k')
  expect(asked[0]!.body).toMatchObject({ method: 'initialize', params: { protocolVersion: '2025-03-26' } })
})

test('of an answer that never ends, the first piece does', async () => {
  const { told } = await greeted({ behaves: 'endless', headers: { 'Content-Type': 'text/event-stream' } })
  expect(told).toMatchObject({ ok: true, status: 200, type: 'text/event-stream' })
})

test.each([
  ['on the same server it is followed', '/other', { ok: true, status: 200 }, 'Bearer k'],
  ['elsewhere nobody gets the key', 'https://elsewhere.example/mcp', { ok: true, status: 307 }, 'Bearer k'],
])('a redirect: %s', async (_, location, answer, authorization) => {
  const { told, asked } = await greeted({ status: 307, headers: { Location: location } }, { key: 'k' })
  expect(told).toMatchObject(answer)
  expect(asked.map(({ who }) => who)).not.toContain('elsewhere.example')
  // When followed, the last request is the second, to /other, and must carry the key again.
  // Otherwise it is the first, to the server the key was typed for.
  expect(asked.at(-1)!.headers.authorization).toBe(authorization)
})

test.each(['http://mcp.example/mcp', 'https://at-home.example/mcp', 'nonsense'])(
  '%s is never asked',
  async (address) => {
    // Two of these fail the https test before any request. The at-home address passes it, and is
    // stopped by the guarded fetch.
    const { told, asked } = await greeted({}, { url: address })
    expect([told, asked]).toEqual([{ ok: false, isLate: false }, []])
  },
)
