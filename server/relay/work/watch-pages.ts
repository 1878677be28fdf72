import { legOf } from '#connectors/operations/index'
import { membersOf, shape, text } from '#core/readers'
import { appNames } from '#rules/app-names'
import { pageState88 } from '#rules/pages/page-state'
import { recordOf } from '#rules/record'
import { serviceName } from '#rules/services'
import { textOf } from '#rules/text'
import { isInbox } from '#rules/time/auto-replies'
import {
  isFlightOver,
  newsIn,
  type ServiceWatch,
  serviceWatchIn,
  standBefore,
  standOf,
} from '#rules/time/service-watches'
import {
  lookAgain,
  type PageSeen,
  storeName106,
  type WatchMemory,
  type WatchWish,
  watchGate106,
  watchUrlFromText106,
} from '#rules/time/watched-pages'
import type { WatchLook } from '#rules/wire/task-routes'
import { readAlone } from '../../live-view/seen/read-alone'
import { openLooks } from '../../outside/look'
import { serverSays } from '../../says'
import { stored } from '../../stored'
import { keepTable } from '../../tables'
import { askerOf } from '../devices/asker'
import type { Capability } from '../ground'
import { readJson } from '../read-json'
import { openAutoReplies } from './auto-replies'
import type { Run } from './fire-tasks'
import type { FiredTask } from './task-rows'

const readMemory = shape<WatchMemory>(() => ({ price: '', stock: '', lines: [], noise: [], failures: 0 }))
const rememberedMs = 90 * 24 * 60 * 60 * 1000
const missedToTell = 3
/** Only the user can put these right. */
const forUser = ['token_invalid', 'not_connected', 'scope_missing']
const hour = 60 * 60 * 1000

/** Each look at a flight costs the user one of few. Long before it leaves, little happens. */
const restOf = ({ departAt }: ServiceWatch) =>
  (Date.parse(departAt ?? '') || 0) > Date.now() + 6 * hour ? 0.9 * hour : 0

/** Clocks differ, and a mail can be found only a while after it has come. */
const leeway = 10 * 60 * 1000

/**
 * Pages and connected services that users have watched: they are read here, so that a change is noticed while no page of
 * ours is open. How often, says `watchedEvery`, unless the user has named a time.
 */
export const watches: Capability = (relay, { schedule, settings, store, connectors, browser }) => {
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

  /** Shops that fill in their prices by script, and those that refuse programs, are read in the browser. */
  async function read(url: string, { kind }: WatchWish): Promise<PageSeen> {
    const page = await fetched(url)
    const tells = (seen: PageSeen) =>
      watchGate106(seen, { wantPrice: kind === 'price', wantStock: kind === 'stock' }).settle
    const isGone = page.state === 'error_page' && page.text === ''
    return isGone || tells(page) ? page : ((await readAlone(browser, url, tells)) ?? page)
  }

  async function fetched(url: string): Promise<PageSeen> {
    const { ok, text = '', title = '', offer = null, status } = await looks.text({ url, whole: true })
    const unread = status === 200 ? 'empty' : status === 401 || status === 403 ? 'blocked' : 'error_page'
    const state = ok ? pageState88(text) : unread
    return { text, title, state, offer, fetchedAt: Date.now() }
  }

  async function look(id: string, former: WatchMemory | null, url: string, wish: WatchWish, untold = '') {
    const page = await read(url, wish)
    // A second look tells apart what changes with every visit.
    const again = wish.kind === 'text' && page.state === 'ok' ? await read(url, wish) : undefined
    const seen = lookAgain(wish, former, page, {
      store: storeName106(url),
      untold,
      ...(again?.state === 'ok' && { again }),
    })
    keep.run(id, JSON.stringify(seen.memory), Date.now())
    return { ...seen, page }
  }

  const memoryOf = (id: string) => stored(find.get(id)?.memory, readMemory)

  /** Takes note of what is there as soon as something is to be watched: all that comes from then on is news. */
  async function takeNote({ id, install, extra }: FiredTask): Promise<void> {
    const watch = readingIn(extra.watch)
    if (!watch || watch.reply) return
    const { service, op, params } = watch
    const answer = await connectors.call({ install, service, op, params })
    if (answer.ok && !find.get(id)) keep.run(id, JSON.stringify(standOf(watch, answer.result)), Date.now())
  }

  async function lookInto(watch: ServiceWatch, task: FiredTask): Promise<Run> {
    const { id, install, untold } = task
    const { service, op, params } = watch
    const last = find.get(id)
    const earlier: Run = untold ? { tells: true, result: untold } : { tells: false }
    if (last && Date.now() - last.at < restOf(watch)) return earlier
    const answer = await connectors.call({ install, service, op, params })
    const trouble = noteMissed(watch, id, answer.ok ? null : answer.error)
    if (!answer.ok) return trouble ? { tells: true, result: [untold, trouble].filter(Boolean).join('\n') } : earlier
    const before = stored(last?.memory, membersOf(text))
    const now = standOf(watch, answer.result, before ?? {})
    // What has been seen once is no news when it comes back.
    const kept = watch.change === 'any' ? { ...before, ...now } : now
    keep.run(id, JSON.stringify(kept), Date.now())
    const older = last && watch.change === 'any' ? standBefore(answer.result, last.at - leeway) : {}
    const news = before ? newsIn(watch, { ...older, ...before }, now, answer.result, serverSays(watch.tongue)) : ''
    const result = [untold, news].filter(Boolean).join('\n')
    // After its end nothing new comes of it, and another one has the same number tomorrow.
    const isLast = !news && watch.change === 'flight' && isFlightOver(watch, answer.result, Date.now())
    return { tells: result !== '', result, isLast }
  }

  /** One look is soon missed. Who waits for news that can't come hears so once. */
  function noteMissed({ service, label, tongue }: ServiceWatch, id: string, error: string | null): string {
    const name = `missed ${id}`
    const before = Number(find.get(name)?.memory ?? 0)
    if (error === null && before === 0) return ''
    const count = error === null ? 0 : before + 1
    keep.run(name, String(count), Date.now())
    if (count !== missedToTell) return ''
    const place = serviceName(service)
    const say = serverSays(tongue)
    const why = forUser.includes(error ?? '')
      ? say('watch.connectAgain', { place: appNames.services })
      : say('watch.goesOn')
    return `${say('watch.unreadable', { service: place })}\n${say('watch.waits', { label, why })}`
  }

  schedule.whenKept('watch', takeNote)
  schedule.runs('watch', async (task: FiredTask): Promise<Run> => {
    const { id, install, extra, untold } = task
    forget.run(Date.now() - rememberedMs)
    const service = readingIn(extra.watch)
    if (service?.reply && isInbox(service.service)) {
      const isOver = service.reply.until !== undefined && Date.now() >= service.reply.until
      const asker = { id, install, service: service.service }
      const run = isOver ? { tells: false } : await answerFor(asker, service.reply)
      const trouble = noteMissed(service, id, 'error' in run ? run.error : null)
      const result = [untold, 'error' in run ? trouble : run.result].filter(Boolean).join('\n')
      return { tells: result !== '', result, isLast: isOver }
    }
    if (service) return lookInto(service, task)
    const url = watchUrlFromText106(textOf(extra.pageUrl))
    if (!url) throw new Error('It names no page.')
    const wish = wishIn(extra.watch)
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
    const { memory, page } = await look(firstId(install, url, wish), null, url, wish)
    const { price, stock } = memory
    const seen: WatchLook = { ok: page.state === 'ok', state: page.state, title: page.title ?? '', price, stock }
    return context.json(seen)
  })
}

/** Whoever watches something changes nothing there. A task may have come in a file, and be called like the price of a kettle. */
function readingIn(value: unknown): ServiceWatch | null {
  const watch = serviceWatchIn(value)
  if (watch && legOf(watch.service)?.ops[watch.op]?.[0] !== 'r') throw new Error('It would change something there.')
  return watch
}

/** What a page said when the watch was ordered, before its task had an id. */
const firstId = (install: string, url: string, { kind }: WatchWish) => `${install} ${kind} ${url}`

function wishIn(value: unknown): WatchWish {
  const { kind, below, above } = recordOf(value)
  return {
    kind: kind === 'price' || kind === 'stock' ? kind : 'text',
    ...(Number.isFinite(below) && { below: Number(below) }),
    ...(Number.isFinite(above) && { above: Number(above) }),
  }
}
