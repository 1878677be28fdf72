import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { guardedFetch } from '../../outside/guarded'
import type { Capability } from '../ground'

const most = { bytes: 15_000_000, milliseconds: 15_000 }

/** A picture at an address that somebody else has named: the page may not go there itself. */
export const picture: Capability = (relay) => {
  relay.get('/picture', async (context) => {
    const { signal } = context.req.raw
    // Many a host shows a program without a name nothing.
    const accept = { Accept: 'image/*', 'User-Agent': 'Mozilla/5.0 (compatible; Vexora)' }
    const found = await guardedFetch(context.req.query('url') ?? '', { ...most, headers: accept, signal })
    const { status, trouble, headers, truncated, body } = found
    const refuse = (code: ContentfulStatusCode) =>
      context.json({ ok: false, error: 'There is no picture to be had.' }, code)
    // A host that is silent just now may have it later; what it has said counts.
    if (trouble) return refuse(trouble === 'timeout' || trouble === 'connection' ? 504 : 404)
    const type = headers['content-type'] ?? ''
    if (status < 200 || status > 299 || truncated || !/^image\//i.test(type)) return refuse(404)
    return context.body(new Uint8Array(body), 200, {
      'Content-Type': type,
      // A drawing may hold scripts: opened by itself it has nothing to do with this site.
      'Content-Security-Policy': "sandbox; default-src 'none'",
      'X-Content-Type-Options': 'nosniff',
    })
  })
}
