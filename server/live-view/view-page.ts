import { randomBytes } from 'node:crypto'
import { setTimeout as rest } from 'node:timers/promises'
import type { Context, Hono } from 'hono'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { StreamedPicture } from '#rules/wire/live-view-routes'
import { readJson } from '../relay/read-json'
import page from './view-page.html?raw'
import type { Session } from './worker'

const linkHolds = 10 * 60_000
/** So that neither side takes a page that stands still for a lost connection. */
const sign = 15_000
/** Milliseconds from one picture to the next. */
const between = 35

/** The moving picture. The next one is made up when the last has been taken, so that a slow line shows the present too. */
export function streamOf(context: Context, session: Session): Response {
  const { pictures } = session.tab
  const stop = new AbortController()
  const encoder = new TextEncoder()
  let last = 0
  let sent = 0
  const end = () => {
    if (stop.signal.aborted) return
    stop.abort()
    session.viewers -= 1
  }
  session.viewers += 1
  context.req.raw.signal.addEventListener('abort', end, { once: true })
  const body = new ReadableStream<Uint8Array>(
    {
      async pull(stream) {
        // The eye asks for no more, and each one costs both sides some work.
        await rest(Math.max(0, sent + between - performance.now()))
        const pause = AbortSignal.timeout(sign)
        const either = new AbortController()
        const tell = () => either.abort()
        pause.addEventListener('abort', tell)
        stop.signal.addEventListener('abort', tell)
        const picture = await pictures.next(last, either.signal)
        stop.signal.removeEventListener('abort', tell)
        if (!picture) {
          if (pause.aborted && !stop.signal.aborted) return stream.enqueue(encoder.encode(':\n\n'))
          end()
          return stream.close()
        }
        last = picture.number
        sent = performance.now()
        const { image, w, h } = picture
        const event: StreamedPicture = { image, w, h, ...session.unsaid.strike(session.tab.label()) }
        stream.enqueue(encoder.encode(`data: ${JSON.stringify(event)}\n\n`))
      },
      cancel: end,
    },
    { highWaterMark: 0 },
  )
  return context.body(body, 200, {
    'Content-Type': 'text/event-stream',
    'Cache-Control': 'no-store',
    'X-Accel-Buffering': 'no',
  })
}

interface Doors {
  find(id: string): Session | null
  act(context: Context, session: Session, body: Record<string, unknown>): Promise<Response>
}

/** Addresses under which one session can be seen and used without the headers of the app, as in a frame of its own. */
export function openViewLinks() {
  const links = new Map<string, { id: string; until: number }>()

  return {
    make(id: string): string {
      const now = Date.now()
      for (const [key, { until }] of links) if (until < now) links.delete(key)
      const key = randomBytes(18).toString('base64url')
      links.set(key, { id, until: now + linkHolds })
      return key
    },
    routes(open: Hono, { find, act }: Doors): void {
      const sessionOf = (context: Context) => {
        const link = links.get(context.req.param('key') ?? '')
        if (!link || link.until < Date.now()) return null
        link.until = Date.now() + linkHolds
        return find(link.id)
      }
      const gone = 'This page of the browser is closed, or its link has expired.'

      open.get('/view/:key{[\\w-]{24}}', (context) => {
        if (!sessionOf(context)) return context.text(gone, 404)
        const nonce = randomBytes(16).toString('base64url')
        return context.html(page.replaceAll('NONCE', nonce), 200, {
          'Content-Security-Policy': `default-src 'none'; img-src data:; connect-src 'self'; script-src 'nonce-${nonce}'; style-src 'nonce-${nonce}'; frame-ancestors *`,
          'Cache-Control': 'no-store',
          'Referrer-Policy': 'no-referrer',
        })
      })
      open.get('/view/:key{[\\w-]{24}}/stream', (context) => {
        const session = sessionOf(context)
        return session ? streamOf(context, session) : context.text(gone, 404)
      })
      open.post('/view/:key{[\\w-]{24}}/act', async (context) => {
        const session = sessionOf(context)
        const body = recordOf(await readJson(context))
        const mayDo = /^(?:click|type|key|scroll)$/.test(textOf(body.action))
        return session && mayDo ? act(context, session, body) : context.json({ ok: false, error: gone }, 404)
      })
    },
  }
}
