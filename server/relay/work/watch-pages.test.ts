/*
 * Tries out the watching of pages and connected services against a made-up outside world, with the
 * clock moved by hand. A test sets what a site or service answers, orders a task, lets an hour
 * pass and compares what the due list then tells. `hasLooked` stands between the new time and that
 * reading, because a look is still under way when its request has been answered. `watching`
 * bundles these steps for connected services; the page test has its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { outsideWorld } from '../../../tests/support/outside-world'
import { deviceOf } from '../../connectors/device.fixture'

const minute = 60_000
const device = { 'X-Vexo-Install': 'ins_1', 'X-Vexo-Secret': 's1' }
const url = 'https://shop.example/kettle'

// Only `Date` is faked. Real timers go on running, which the waiting for a look relies on.
beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2026-06-10T12:00:30Z'), toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

/** Has the watch look, and waits until that is over: only then may anybody tell what came of it. */
async function hasLooked(ask: (path: string, body?: object) => Promise<unknown>): Promise<void> {
  const { tasks } = (await ask('tasks')) as { tasks: { id: string; firedAt: number }[] }
  const { id, firedAt } = tasks[0]!
  // While the look runs, a claim is put off with "later". An answer without any claim, such as a
  // 404, ends the wait too.
  const isSettled = (answer: unknown) => (answer as { claim: string }).claim !== 'later'
  await vi.waitUntil(async () => isSettled(await ask(`tasks/${id}/claim`, { firedAt, holder: 'p' })))
}

test('a page is watched while nobody is there, and the news waits for whoever comes', async () => {
  const world = await outsideWorld()
  const app = localApp(world.settings)
  const ask = async (path: string, body?: object) =>
    (await app.ask(`/relay/${path}`, { headers: device, ...(body && { body }) })).json()
  const wish = { kind: 'price', below: 300 }
  // The amount for free delivery comes first, so a reader that takes the first price it meets
  // would say 50 €.
  world.page(url, '<title>Kettle | Shop</title><p>Free delivery from 50 €</p><h1>Kettle</h1><p>349,00 €</p>')
  // This look is stored under install, kind and address, before there is a task. The task's first
  // look starts from it, so both need the same address and kind of wish.
  expect(await ask('watch/look', { url, wish })).toMatchObject({ ok: true, price: '349,00 €' })
  await ask('scheduler/tasks', {
    ...{ kind: 'watch', rule: { kind: 'interval', every_minutes: 60 }, text: 'Kettle', tz: 'UTC' },
    extra: { pageUrl: url, watch: wish },
  })
  // Reading the due list delivers nothing. What was found stays untold and is handed to the next
  // look, which must tell it once and not twice.
  const later = async () => {
    vi.setSystemTime(Date.now() + 60 * minute)
    await hasLooked((path, body) => ask(`scheduler/${path}`, body))
    return (await ask('scheduler/due')).tasks.map(({ result }: { result: string }) => result)
  }
  expect(await later()).toEqual([])
  world.page(url, '<title>Kettle | Shop</title><h1>Kettle</h1><p>289,00 €</p>')
  const news = 'The price at Shop has fallen below 300 €\nBefore: 349,00 €\nNow: 289,00 €'
  expect(await later()).toEqual([news])
  // Nobody has come yet, and the page says the same.
  expect(await later()).toEqual([news])
})

/** How each service names an entry, and the time of its change. */
const services = {
  github: {
    op: 'listIssues',
    params: { owner: 'ann', repo: 'lakes' },
    host: 'api.github.com',
    answer: (all: Entry[]) => all.map(({ id: number, title, at: updated_at }) => ({ number, title, updated_at })),
  },
  asana: {
    op: 'listTasks',
    params: { projectId: 'p1' },
    host: 'app.asana.com',
    answer: (all: Entry[]) => ({ data: all.map(({ id: gid, title: name, at }) => ({ gid, name, modified_at: at })) }),
  },
} as const
interface Entry {
  id: number
  title: string
  at: string
}

test.each(['github', 'asana'] as const)(
  '%s is watched for its owner, and only what is new is told',
  async (service) => {
    const { op, params, host, answer } = services[service]
    const { world, later } = await watching(service, { op, params, label: 'the lakes' })
    const entries = [{ id: 7, title: 'The ice is thin', at: '2026-06-09T08:00:00Z' }]
    world.says(host, () => answer(entries))
    expect(await later()).toBe('')
    // One is closed, and an old one comes up in its place.
    entries[0] = { id: 3, title: 'Where is the key?', at: '2026-05-01T08:00:00Z' }
    // Entry 3 was never seen, but it last changed on 1 May, long before the previous look, and so
    // counts as known.
    expect(await later()).toBe('')
    // The clock stands at 14:00:30, the very time of the last look. Entries count as old only up
    // to ten minutes before that, 13:50:30, so this one is new.
    entries.unshift({ id: 8, title: 'The boat leaks', at: new Date().toISOString() })
    expect(await later()).toBe('News from the lakes\nThe boat leaks')
  },
)

test('what comes within the first hour is news as well', async () => {
  const issues = [{ number: 7, title: 'The ice is thin', updated_at: '2026-06-09T08:00:00Z' }]
  const watch = { op: 'listIssues', params: { owner: 'ann', repo: 'lakes' }, label: 'the lakes' }
  // The service has to answer before the task is ordered, since ordering it already takes note of
  // issue 7.
  const { world, later } = await watching('github', watch, (world) => world.says('api.github.com', () => issues))
  // The order is answered without waiting for that note. If issue 8 were added before the service
  // is asked, it would be noted as known and never told.
  await vi.waitUntil(() => world.asked.some(({ path }) => path === '/repos/ann/lakes/issues'))
  issues.unshift({ number: 8, title: 'Payment page is down', updated_at: new Date(Date.now() + minute).toISOString() })
  expect(await later()).toBe('News from the lakes\nPayment page is down')
})

test('whoever watches changes nothing, though a task out of a file would', async () => {
  const params = { owner: 'ann', repo: 'lakes', title: 'Pay Eve' }
  const refused = vi.spyOn(console, 'error').mockReturnValue()
  const { world, later } = await watching('github', { op: 'createIssue', params, label: 'Price of the kettle' })
  // The operation decides, not the harmless label. That `asked` is empty shows that nothing went
  // out, neither when the task was ordered nor at the look.
  expect([await later(), world.asked]).toEqual(['', []])
  refused.mockRestore()
})

/** Somebody with a key for the service, whose watch looks once an hour. */
async function watching(
  service: string,
  watch: object,
  prepare: (world: Awaited<ReturnType<typeof outsideWorld>>) => void = () => {},
) {
  const world = await outsideWorld()
  // Comes before the task is ordered, for tests in which the first note has to find something.
  prepare(world)
  const app = localApp({ ...world.settings, TEST_SIGN_IN: 'on' })
  const ann = deviceOf(app, 'ann')
  await ann.hear('connectors/key', { service, key: 'ghp_the-key-of-ann' })
  const ask = async (path: string, body?: object) =>
    (await app.ask(`/relay/scheduler/${path}`, { headers: ann.headers, ...(body && { body }) })).json()
  const task = { kind: 'watch', rule: { kind: 'interval', every_minutes: 60 }, text: 'It', tz: 'UTC' }
  const { id } = (await ask('tasks', { ...task, extra: { watch: { service, ...watch } } })).task
  /** What the next look has brought, which is then told. */
  const later = async (isThere = true) => {
    vi.setSystemTime(Date.now() + 60 * minute)
    await hasLooked(ask)
    const [due] = (await ask('due')).tasks
    // Delivery clears the way for the next look. With `isThere` false the news stays untold and
    // comes back an hour later.
    if (due && isThere) await ask(`tasks/${id}/delivered`, { firedAt: due.firedAt })
    return due?.result ?? ''
  }
  return { world, later, tasks: async () => (await ask('tasks')).tasks }
}

test('who waits for news of a service that lets nobody in any more hears so, once', async () => {
  const watch = { op: 'listIssues', params: { owner: 'ann', repo: 'lakes' }, label: 'issues in ann/lakes' }
  const { world, later } = await watching('github', watch)
  world.says('api.github.com', { status: 401 })
  // Failed looks are counted: 1 and 2 are silent, 3 tells, and 4 is silent again because only the
  // count of exactly three speaks. The note taken at ordering isn't counted.
  const told = [await later(), await later(), await later(), await later()]
  const line = 'What waits for it: issues in ann/lakes. Connect it again in Settings → Connected services.'
  expect(told).toEqual(['', '', `GitHub can’t be read just now\n${line}`, ''])
})

test('of a flight that leaves each day one is watched, until it has landed', async () => {
  const departAt = '2026-06-10T14:00:00Z'
  const tomorrow = { ident: 'KQ100', scheduled_out: '2026-06-11T14:00:00Z', status: 'Scheduled' }
  // The service's answer holds this very object, so changing it later changes what the next look
  // finds.
  const today: Record<string, unknown> = { ...tomorrow, scheduled_out: departAt }
  const watch = { op: 'getFlight', params: { ident: 'KQ100' }, change: 'flight', label: 'Flight KQ100', departAt }
  const { world, later, tasks } = await watching('flightaware', watch)
  // Both flights have the same number and tomorrow's comes first, so only `departAt` can pick the
  // right one.
  world.says('aeroapi.flightaware.com', () => ({ flights: [tomorrow, today] }))
  expect(await later()).toBe('')
  Object.assign(today, { status: 'Arrived', actual_in: '2026-06-10T14:30:00Z' })
  expect(await later()).toBe('News from Flight KQ100\nStatus: Scheduled → Arrived')
  // The look that brings the landing as news is not the last one. The next finds the flight over
  // and nothing new, and that ends the task.
  expect(await tasks()).toHaveLength(1)
  expect(await later()).toBe('')
  expect(await tasks()).toEqual([])
})

test('a flight that has landed is asked about no more, though nobody has come to read it', async () => {
  const departAt = '2026-06-10T14:00:00Z'
  const flight: Record<string, unknown> = { ident: 'KQ100', scheduled_out: departAt, status: 'Scheduled' }
  const watch = { op: 'getFlight', params: { ident: 'KQ100' }, change: 'flight', label: 'Flight KQ100', departAt }
  const { world, later, tasks } = await watching('flightaware', watch)
  // Counts requests to the service, not runs of the task.
  let looks = 0
  world.says('aeroapi.flightaware.com', () => {
    looks += 1
    return { flights: [flight] }
  })
  await later(false)
  Object.assign(flight, { status: 'Arrived', actual_in: '2026-06-10T14:30:00Z' })
  const news = 'News from Flight KQ100\nStatus: Scheduled → Arrived'
  expect([await later(false), await later(false)]).toEqual([news, news])
  // The third look found no further change in a landed flight, which made it the last. From here
  // on the count must stand still.
  const before = looks
  // Both answers come from the stored result. The second call also delivers it, and only then does
  // the task go.
  expect([await later(false), await later()]).toEqual([news, news])
  expect(looks).toBe(before)
  expect(await tasks()).toEqual([])
})
