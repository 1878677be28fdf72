/*
 * Checks how lvPost5 judges an answer, by the ok of its body and not by the HTTP status, and which
 * error comes out of a failure or an abort.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { useDeployment } from '#relay/deployment'
import { lvPost5 } from '#relay/live-view'

useDeployment({ relay: '/relay', token: 't', origin: '', liveView: '/live-view' })
afterEach(() => vi.unstubAllGlobals())

const answerWith = (status: number, body: string) =>
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => new Response(body, { status })),
  )

// The message is the error text of the body, or else "liveview" with the status. A body that isn't
// JSON counts as an empty record, hence the empty code.
test.each([
  [200, '{"ok":false,"error":"gone"}', { message: 'gone', code: '', status: 200 }],
  [429, '{"ok":false,"code":"BUSY","retryAfterMs":500}', { message: 'liveview 429', code: 'BUSY', retryAfterMs: 500 }],
  [500, '<html>', { message: 'liveview 500', code: '' }],
])('an answer of %i %s fails', async (status, body, failure) => {
  answerWith(status, body)
  await expect(lvPost5('/act', {})).rejects.toMatchObject(failure)
})

test('only "ok" counts, and a call without a body is a GET', async () => {
  answerWith(500, '{"ok":true,"left":3}')
  expect(await lvPost5('/limits')).toEqual({ ok: true, left: 3 })
  expect(vi.mocked(fetch).mock.calls[0]).toMatchObject([`${location.origin}/live-view/limits`, { method: 'GET' }])
})

test('running out of time and being stopped are told apart', async () => {
  // Aborted beforehand, the call is refused before it gets to fetch.
  const stopped = AbortSignal.abort()
  await expect(lvPost5('/act', {}, 10, stopped)).rejects.toThrow('cancelled')
  vi.stubGlobal('fetch', (_: string, { signal }: RequestInit) => {
    return new Promise((_, reject) => {
      // Both causes would reject with this same error, so the word "timeout" has to come from the
      // deadline.
      signal!.addEventListener('abort', () => reject(new DOMException('', 'AbortError')))
    })
  })
  await expect(lvPost5('/act', {}, 10)).rejects.toThrow('timeout')
})
