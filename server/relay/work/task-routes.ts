/*
 * Puts the task routes under /scheduler on the relay and leaves the work itself to `schedule`. A
 * request first passes the middleware, which turns away an asker without an install. A handler
 * then brings the path, query and body into plain values and calls `schedule` in the name of that
 * asker. Most routes make this call within `answer`, where null becomes 404 and a thrown error
 * becomes 400, unless its code starts with SQLITE.
 */
import type { Context } from 'hono'
import { isRecord, recordOf } from '#rules/record'
import { cut, messageOf, textOf } from '#rules/text'
import { deviceZone } from '#rules/time/calendar'
import type { StoredRule } from '#rules/time/schedule'
import type { TaskChange } from '#rules/wire/task-routes'
import { askerOf } from '../devices/asker'
import type { Capability } from '../ground'
import { readJson } from '../read-json'

const longestText = 20_000

/** Reminders, routines and everything else that has a time. The relay is the clock; pages tell what is due. */
export const scheduler: Capability = (relay, { schedule }) => {
  const unknown = { ok: false, error: 'There is no such task.' }

  relay.use('/scheduler/*', async (context, next) => {
    // Hono runs handlers in the order they were added, so this has to stay above the routes it
    // guards.
    if (askerOf(context).install) return next()
    return context.json({ ok: false, error: 'A task belongs to a device.' }, 401)
  })

  /** Answers with what the work gives, or with why it can't be done. */
  const answer = (context: Context, work: () => object | null) => {
    try {
      const known = Number(context.req.query('version')) || 0
      // Asked before the work, so that the caller's own change can't put it behind. A caller that
      // was behind already gets no version, or it would take changes it hasn't read for known.
      const isInStep = known > 0 && !schedule.isBehind(known)
      // The work has to be synchronous: a promise would pass as a result, and its rejection would
      // miss the catch. Handlers therefore read the body first.
      const given = work()
      if (!given) return context.json(unknown, 404)
      return context.json({ ok: true, ...given, ...(isInStep && { version: schedule.version(askerOf(context)) }) })
    } catch (error) {
      // Only what is said to the user is final: a disk may have room again.
      if (String((error as { code?: unknown }).code).startsWith('SQLITE')) throw error
      return context.json({ ok: false, error: messageOf(error) }, 400)
    }
  }
  const idOf = (context: Context) => context.req.param('id') ?? ''
  // An empty object is truthy, so true ends as a bare ok, while null goes on to the 404.
  const done = (isDone: true | null) => isDone && {}

  relay.get('/scheduler/tasks', (context) => context.json({ ok: true, ...schedule.list(askerOf(context)) }))
  relay.get('/scheduler/due', (context) => {
    const { seen, version } = context.req.query()
    return context.json({ ok: true, ...schedule.due(askerOf(context), seen === '1', Number(version) || 0) })
  })

  relay.post('/scheduler/tasks', async (context) => {
    const task = recordOf(await readJson(context))
    const said = changeIn(task)
    // What was sent replaces the defaults for rule, zone and text. A task is on unless `enabled`
    // is exactly false.
    return answer(context, () => ({
      task: schedule.keep(askerOf(context), {
        ...{ rule: null, tz: deviceZone(), text: '', ...said },
        kind: cut(textOf(task.kind), 40) || 'say',
        extra: recordOf(task.extra),
        quiet: task.quiet === true,
        enabled: task.enabled !== false,
        localId: cut(textOf(task.localId), 80),
      }),
    }))
  })

  relay.get('/scheduler/tasks/:id', (context) =>
    answer(context, () => {
      const task = schedule.get(askerOf(context), idOf(context))
      return task && { task }
    }),
  )

  relay.patch('/scheduler/tasks/:id', async (context) => {
    const body = recordOf(await readJson(context))
    // Only keys that were sent get in, so the rest of the task stays. Unlike at creation, anything
    // but true switches `enabled` off.
    const patch = {
      ...changeIn(body),
      ...('enabled' in body && { enabled: body.enabled === true }),
      ...('done' in body && { done: body.done === true }),
    }
    return answer(context, () => {
      const task = schedule.change(askerOf(context), idOf(context), patch)
      return task && { task }
    })
  })

  relay.delete('/scheduler/tasks/:id', (context) =>
    answer(context, () => done(schedule.remove(askerOf(context), idOf(context)))),
  )

  relay.post('/scheduler/tasks/:id/run', async (context) => {
    // This one is awaited, so it can't go through `answer`; an error thrown here doesn't become a
    // 400.
    const run = await schedule.run(askerOf(context), idOf(context))
    return run ? context.json({ ok: true, ...run }) : context.json(unknown, 404)
  })

  relay.post('/scheduler/tasks/:id/claim', async (context) => {
    const { firedAt, holder, isSeen } = recordOf(await readJson(context))
    return answer(context, () => {
      const page = cut(textOf(holder), 80)
      const claim = schedule.claim(askerOf(context), idOf(context), Number(firedAt) || 0, page, isSeen === true)
      return claim && { claim }
    })
  })

  relay.post('/scheduler/tasks/:id/noticed', async (context) => {
    const firedAt = Number(recordOf(await readJson(context)).firedAt) || 0
    return answer(context, () => done(schedule.noticed(askerOf(context), idOf(context), firedAt)))
  })

  relay.post('/scheduler/tasks/:id/delivered', async (context) => {
    // A missing or zero time goes on as undefined, where `noticed` passes 0.
    const firedAt = Number(recordOf(await readJson(context)).firedAt) || undefined
    return answer(context, () => done(schedule.delivered(askerOf(context), idOf(context), firedAt)))
  })

  relay.post('/scheduler/tasks/:id/acknowledge', (context) =>
    answer(context, () => done(schedule.acknowledge(askerOf(context), idOf(context)))),
  )
}

/** What was sent, in its form. The rule itself is read by the clock, which says what is wrong with it. */
function changeIn(body: Record<string, unknown>): TaskChange {
  const { rule, scheduledAt } = body
  // Anything but a string is dropped, while an empty one is kept: { name: '', text: 5 } gives {
  // name: '' }, which lets a patch clear a name.
  const texts = ['text', 'name', 'tz'].flatMap((name) =>
    typeof body[name] === 'string' ? [[name, cut(body[name], longestText)]] : [],
  )
  return {
    ...Object.fromEntries(texts),
    ...(isRecord(rule) && { rule: rule as StoredRule }),
    ...(Number.isFinite(scheduledAt) && { scheduledAt: Number(scheduledAt) }),
  }
}
