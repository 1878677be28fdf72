/*
 * Gives the live view POST routes for a user's sessions at Browserbase, and passes on only the
 * fields picked out here. A request runs from the loop at the end to its entry in `works`, and
 * from there through `ask`, where the key is added. An entry that finds nothing gives null, which
 * the loop turns into a refusal. Without `hostedBrowser` in the settings there are no such routes.
 */
import type { Context, Hono } from 'hono'
import { listOf, recordOf } from '#rules/record'
import { safely, textOf } from '#rules/text'
import type { BrowserRefused, HostedProjects, HostedReleased, HostedView } from '#rules/wire/live-view-routes'
import { guardedFetch } from '../outside/guarded'
import { readJson } from '../relay/read-json'
import type { Settings } from '../settings'
import { Refusal } from './refusal'

type Found = HostedProjects | HostedReleased | HostedView

/** Looks after the browser sessions that somebody has at Browserbase. No more than this can be asked with their key. */
export function hostedBrowsers(liveView: Hono, { hostedBrowser }: Settings): void {
  if (!hostedBrowser) return
  const { url, key } = hostedBrowser

  // A body makes this a POST, and without one it is a GET. Null stands for an answer from 300 to
  // 499: a 401 from the host thus ends as a 404 here, while a 503 throws and ends as a 502.
  async function ask({ req }: Context, path: string, body?: object): Promise<unknown> {
    const answer = await guardedFetch(`${url}/v1${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'X-BB-API-Key': key, Accept: 'application/json', ...(body && { 'Content-Type': 'application/json' }) },
      ...(body && { body: JSON.stringify(body) }),
      signal: req.raw.signal,
      trusted: new URL(url).origin,
      // The key goes nowhere else.
      redirects: 0,
    })
    if (answer.trouble || answer.status >= 500) throw new Refusal('PAGE', 'Browserbase does not answer.')
    return answer.status < 300 ? safely(() => JSON.parse(answer.body.toString()) as unknown, null) : null
  }

  async function sessionIn(context: Context): Promise<string> {
    const id = textOf(recordOf(await readJson(context)).sessionId)
    // The id becomes part of a path that is asked for with the key, so it must not hold a slash,
    // dot or question mark: `a/b` is refused before anything is sent.
    if (!/^[\w-]{1,80}$/.test(id)) throw new Refusal('NOT_FOUND', 'A session is asked for by its id.')
    return `/sessions/${id}`
  }

  const works: Record<string, (context: Context) => Promise<Found | null>> = {
    async projects(context) {
      const found = await ask(context, '/projects')
      // An empty list is still a good answer, with no projects. Only what is no list at all counts
      // as not found.
      if (!Array.isArray(found)) return null
      return {
        ok: true,
        projects: listOf(found)
          .map(recordOf)
          .map(({ id, name }) => ({ id: textOf(id), name: textOf(name) })),
      }
    },
    async 'session/release'(context) {
      const session = await sessionIn(context)
      // The release has to name the project of the session, so that is looked up first. Where
      // there is none, the second call is not made.
      const { projectId } = recordOf(await ask(context, session))
      const ended = projectId && (await ask(context, session, { projectId, status: 'REQUEST_RELEASE' }))
      return ended ? { ok: true, released: true } : null
    },
    async 'session/debug'(context) {
      const { debuggerFullscreenUrl } = recordOf(await ask(context, `${await sessionIn(context)}/debug`))
      return debuggerFullscreenUrl ? { ok: true, debuggerUrl: textOf(debuggerFullscreenUrl) } : null
    },
  }
  for (const [path, work] of Object.entries(works)) {
    liveView.post(`/browserbase/${path}`, async (context) => {
      try {
        const found = await work(context)
        if (found) return context.json(found)
        throw new Refusal('NOT_FOUND', 'Browserbase knows nothing of that.')
      } catch (error) {
        // Only refusals become answers in the agreed form. Other errors go on to Hono.
        if (!(error instanceof Refusal)) throw error
        const { code, message } = error
        return context.json({ ok: false, code, error: message } satisfies BrowserRefused, code === 'PAGE' ? 502 : 404)
      }
    })
  }
}
