/*
 * Runs the picture route on a bare Hono app with the guarded fetch replaced by a mock, so no case
 * touches the network. Each row lays its changes over an otherwise good answer and names the
 * status that the caller must get.
 */
import { Hono } from 'hono'
import { expect, test, vi } from 'vitest'
import { guardedFetch } from '../../outside/guarded'
import type { Ground } from '../ground'
import { picture } from './picture'

vi.mock('../../outside/guarded', () => ({ guardedFetch: vi.fn() }))

test.each([
  ['a picture', {}, 200],
  ['a page', { headers: { 'content-type': 'text/html' } }, 404],
  ['one that is too large', { truncated: true }, 404],
  ['an address at home', { status: 0, trouble: 'private' as const }, 404],
  ['a silent host', { status: 0, trouble: 'timeout' as const }, 504],
])('%s is handed on, or refused', async (_, found, status) => {
  const usual = { status: 200, trouble: null, url: '', truncated: false, body: Buffer.from('hi'), milliseconds: 1 }
  // `found` is spread last, so a row's own headers replace the SVG type as a whole.
  vi.mocked(guardedFetch).mockResolvedValue({ ...usual, headers: { 'content-type': 'image/svg+xml' }, ...found })
  const relay = new Hono()
  picture(relay, {} as Ground)
  const response = await relay.request('/picture?url=https%3A%2F%2Fa.example%2Fb.svg')
  expect(response.status).toBe(status)
  // The query arrives decoded: %3A%2F%2F has become :// before the fetch sees it.
  expect(vi.mocked(guardedFetch).mock.lastCall?.[0]).toBe('https://a.example/b.svg')
  if (status === 200) expect(response.headers.get('Content-Security-Policy')).toContain('sandbox')
})
