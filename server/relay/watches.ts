/*
 * Looks at what users have watched, when their task fires or when a page asks for a first look. A
 * fired task takes one of three ways: a rule for replies in an inbox goes to `answerFor`, another
 * service to `lookInto`, and all else must name a page, which `look` reads. Pages and services
 * share the table `watched`, where the stand of the last look lies as JSON. The first look from
 * the route is stored under `firstId`, since there is no task yet; the first firing takes it up
 * from there and then writes under the id of the task.
 */
import { membersOf, shape, text } from '#core/readers'
import { pageState88 } from '#rules/pages/page-state'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { isInbox } from '#rules/time/auto-replies'
import { newsIn, type ServiceWatch, serviceWatchIn, standBefore, standOf } from '#rules/time/service-watches'
import {
  lookAgain,
  type PageSeen,
  storeName106,
  type WatchMemory,
  type WatchWish,
  watchUrlFromText106,
} from '#rules/time/watches'
import type { WatchLook } from '#rules/wire/task-routes'
import { openLooks } from '../outside/look'
import { stored } from '../stored'
import { keepTable } from '../tables'
import { askerOf } from './asker'
import { openAutoReplies } from './auto-replies'
import { readJson } from './body'
import type { Capability } from './routes'
import type { Run } from './schedule'
import type { FiredTask } from './task-rows'

const readMemory = shape<WatchMemory>(() => ({ price: '', stock: '', lines: [], noise: [], failures: 0 }))
/**
 * Each successful look writes `at` anew, so only a watch that hasn't been looked at for ninety
 * days loses its memory.
 */
const rememberedMs = 90 * 24 * 60 * 60 * 1000
/** Clocks differ, and a mail can be found only a while after it has come. */
const leeway = 10 * 60 * 1000

/**
 * Pages and connected services that users have watched: they are read here, so that a change is noticed while no page of
 * ours is open.
 */
export const watches: Capability = (relay, { schedule, settings, store, connectors }) => {
  keepTable(store, 'watched', [
    'create table if not exists watched (id text primary key, memory text not null, at integer not null) without rowid',
  ])
  const find = store.prepare<[string], { memory: string; at: number }>('select memory, at from watched where id = ?')
  const keep = store.prepare<[string, string, number]>(
    'insert or replace into watched (id, memory, at) values (?, ?, ?)',
  )
  const forget = store.prepare<[number]>('delete from watched where at < ?')
  const looks = openLooks(settings)
  const answerFor = openAutoReplies(store, connectors)

  async function read(url: string): Promise<PageSeen> {
    const { ok, text = '', title = '', offer = null, status } = await looks.text({ url, whole: true })
    // Only a page that was read is judged by its text. Otherwise 401 and 403 count as blocked, and
    // everything else as an error page, also when there was no status.
    const state = ok ? pageState88(text) : status === 401 || status === 403 ? 'blocked' : 'error_page'
    return { text, title, state, offer, fetchedAt: Date.now() }
  }

  async function look(id: string, former: WatchMemory | null, url: string, wish: WatchWish, untold = '') {
    const page = await read(url)
    // A second look tells apart what changes with every visit.
    const again = wish.kind === 'text' && page.state === 'ok' ? await read(url) : undefined
    // The second reading is handed over only if it succeeded too; else the comparison has to do
    // with the first one.
    const seen = lookAgain(wish, former, page, {
      store: storeName106(url),
      untold,
      ...(again?.state === 'ok' && { again }),
    })
    keep.run(id, JSON.stringify(seen.memory), Date.now())
    return { ...seen, page }
  }

  const memoryOf = (id: string) => stored(find.get(id)?.memory, readMemory)

  /** The first look only takes note of what is there. A service that doesn't answer is asked again the next time. */
  async function lookInto(watch: ServiceWatch, id: string, install: string, untold: string): Promise<Run> {
    const { service, op, params } = watch
    const answer = await connectors.call({ install, service, op, params })
    // The memory stays as it was, so the next firing compares with the last answer that did come.
    // What is still untold is told again meanwhile.
    if (!answer.ok) return untold ? { tells: true, result: untold } : { tells: false }
    // Has to be read before `keep.run` replaces the row: its `at` is needed further down.
    const last = find.get(id)
    const before = stored(last?.memory, membersOf(text))
    const now = standOf(watch, answer.result)
    // What has been seen once is no news when it comes back.
    const kept = watch.change === 'any' ? { ...before, ...now } : now
    keep.run(id, JSON.stringify(kept), Date.now())
    // After a look at 12:00 the stand is asked for as of 11:50. Where both have the same key,
    // `before` wins below, because it is spread last.
    const older = last && watch.change === 'any' ? standBefore(answer.result, last.at - leeway) : {}
    // Without a former stand there is nothing to compare with, so a first look gives no news.
    const news = before ? newsIn(watch, { ...older, ...before }, now, answer.result) : ''
    const result = [untold, news].filter(Boolean).join('\n')
    return result ? { tells: true, result } : { tells: false }
  }

  schedule.runs('watch', async (task: FiredTask): Promise<Run> => {
    const { id, install, extra, untold } = task
    // Done at each firing, before any memory is read, so one that is too old isn't compared with
    // any more.
    forget.run(Date.now() - rememberedMs)
    const service = serviceWatchIn(extra.watch)
    if (service?.reply && isInbox(service.service)) {
      const isOver = service.reply.until !== undefined && Date.now() >= service.reply.until
      // The task goes once its time is over, but this run still tells what was left untold.
      if (isOver) schedule.remove(task, id)
      const run = isOver ? { tells: false } : await answerFor({ id, install, service: service.service }, service.reply)
      const result = [untold, run.result].filter(Boolean).join('\n')
      return result ? { tells: true, result } : run
    }
    if (service) return lookInto(service, id, install, untold)
    const url = watchUrlFromText106(textOf(extra.pageUrl))
    if (!url) throw new Error('It names no page.')
    const wish = wishIn(extra.watch)
    // The second key matters until the task has stored a look of its own; from then on its own id
    // is found first.
    const former = memoryOf(id) ?? memoryOf(firstId(install, url, wish))
    const { report } = await look(id, former, url, wish, untold)
    return report ? { tells: true, result: report } : { tells: false }
  })

  relay.post('/watch/look', async (context) => {
    const body = recordOf(await readJson(context))
    const { install } = askerOf(context)
    const url = watchUrlFromText106(textOf(body.url))
    const wish = wishIn(body.wish)
    if (!install || !url) return context.json({ ok: false, error: 'It names no page.' }, 400)
    // With null as the former memory this look starts afresh, and it replaces what an earlier one
    // left under the same key.
    const { memory, page } = await look(firstId(install, url, wish), null, url, wish)
    const { price, stock } = memory
    const seen: WatchLook = { ok: page.state === 'ok', state: page.state, title: page.title ?? '', price, stock }
    return context.json(seen)
  })
}

/** What a page said when the watch was ordered, before its task had an id. */
const firstId = (install: string, url: string, { kind }: WatchWish) => `${install} ${kind} ${url}`

/**
 * An unknown kind becomes 'text'. A bound counts only if it is a finite number: 0 is kept, while
 * the string '5' is dropped.
 */
function wishIn(value: unknown): WatchWish {
  const { kind, below, above } = recordOf(value)
  return {
    kind: kind === 'price' || kind === 'stock' ? kind : 'text',
    ...(Number.isFinite(below) && { below: Number(below) }),
    ...(Number.isFinite(above) && { above: Number(above) }),
  }
}
