/*
 * Opens the HTTP side of the jobs: each request is tied to the install that `askerOf` reads from
 * it, and then handed to `jobs`, which stores and runs the work. A page posts a job, holds a wait
 * request until it is over or the time is up, and then fetches the result. The guard has to stand
 * before the routes, since they use the install without checking it again. A job of another
 * install gets the same 404 as one that doesn't exist.
 */
import { recordOf } from '#rules/record'
import { cut, messageOf, textOf } from '#rules/text'
import type { JobResult, JobRow } from '#rules/wire/task-routes'
import { askerOf } from '../devices/asker'
import type { Capability } from '../ground'
import { readJson } from '../read-json'

const heldMs = 25_000

/** Takes work for the time in which the app is closed. What is done about each kind stands in `job-work.ts`. */
export const jobRoutes: Capability = (relay, { jobs, pushes }) => {
  const unknown = { ok: false, error: 'There is no such job.' }

  for (const path of ['/jobs', '/jobs/*']) {
    relay.use(path, async (context, next) => {
      if (askerOf(context).install) return next()
      return context.json({ ok: false, error: 'A job belongs to a device.' }, 401)
    })
  }

  relay.post('/jobs', async (context) => {
    const { type, payload, idempotency_key: key } = recordOf(await readJson(context))
    try {
      const given = recordOf(payload)
      // The page works on these itself.
      const isAnchor = given.workerBuild144 || given.browserTask145
      // No work is registered for `anchor`, so such a job stays `submitted` until it is removed or
      // expires.
      const job = { type: isAnchor ? 'anchor' : cut(textOf(type), 40), payload: given }
      const [asker, { signal }] = [askerOf(context), context.req.raw]
      const isTurn = job.type === 'turn'
      // Whoever hears no yes in time has the question answered elsewhere.
      if (isTurn && signal.aborted) return context.json(unknown, 404)
      const row = jobs.add(asker, job, cut(textOf(key), 80))
      // Nothing is awaited between the check of `aborted` and this listener, so no abort can slip
      // through between them.
      if (isTurn) signal.addEventListener('abort', () => jobs.remove(asker.install, row.id), { once: true })
      return context.json(row)
    } catch (error) {
      return context.json({ ok: false, error: messageOf(error) }, 400)
    }
  })

  relay.get('/jobs', (context) => {
    const [since, limit] = [context.req.query('since'), context.req.query('limit')].map(Number)
    // A missing, zero or unreadable limit becomes 50, -5 becomes 1 and 1000 becomes 200.
    const most = Math.min(Math.max(1, limit || 50), 200)
    return context.json({ jobs: jobs.list(askerOf(context).install, since || 0, most) })
  })

  relay.post('/jobs/:id/wait', async (context) => {
    const [{ install }, id] = [askerOf(context), context.req.param('id')]
    await jobs.wait(install, id, heldMs)
    // Read afresh after the wait, because the status has probably changed. A job that is still at
    // work is given as it stands, and the page can wait again.
    const job = jobs.get(install, id)
    if (!job) return context.json(unknown, 404)
    const { type, status, updated_at, error, chatId } = job
    return context.json({ id, type, status, updated_at, error, chatId } satisfies JobRow)
  })

  relay.get('/jobs/:id/result', (context) => {
    const job = jobs.get(askerOf(context).install, context.req.param('id'))
    if (!job) return context.json(unknown, 404)
    if (context.req.query('seen') === '1') pushes.withdraw(`job ${job.id}`)
    const { status, result, payload, error, signs, soFar } = job
    return context.json({ status, result, payload, error, signs, soFar } satisfies JobResult)
  })

  relay.get('/jobs/:id', (context) => {
    const job = jobs.get(askerOf(context).install, context.req.param('id'))
    return job ? context.json({ id: job.id, status: job.status, error: job.error }) : context.json(unknown, 404)
  })

  relay.delete('/jobs/:id', (context) => {
    const isGone = jobs.remove(askerOf(context).install, context.req.param('id'))
    return isGone ? context.json({ ok: true }) : context.json(unknown, 404)
  })
}
