/*
 * Runs the app against made-up hosts and checks in which profile a page ends up when it moves
 * between sites: `shared`, where the user is signed in, or `shared:nobody`. `beforeAll` signs in
 * at four hosts, and the later tests build on those cookies. The hosts write what reaches them
 * into `visits`, so a test can compare what the app reports, what the page shows and what the host
 * was told. `press` and `read` act as a task unless they are told otherwise.
 */
import { beforeAll, expect, test } from 'vitest'
import type { PageSnapshot } from '#rules/wire/live-view-routes'
import { app, hostFor, until } from './sly-sites.fixture'

// The user is signed in at a harbour and at a boathouse, and only the harbour may know that they come.

const [harbour, boathouse] = [hostFor(), hostFor()]
/**
 * One entry for each request but those for the icon and the worker's script, such as `GET host/
 * nobody`. Empty parts are left out, so a request without a body has no gap in its entry.
 */
let visits: string[] = []
const page = (text: string, headers = {}) => ({ text, headers: { 'Content-Type': 'text/html', ...headers } })
const ofBoathouse = (who: string) => `<h1>${who}</h1><a href="/boats">Boats</a>`
/** It answers in the place of its site, as it was when they were there. */
const worker = `addEventListener('fetch', (event) => {
  if (event.request.mode === 'navigate') event.respondWith(new Response('${ofBoathouse('Ann')}', { headers: { 'Content-Type': 'text/html' } }))
})`

beforeAll(async () => {
  // The two names below the harbour are hosts of their own with their own cookies. They serve the
  // tests on what counts as one site.
  for (const host of [harbour, `quay.${harbour}`, `mole.${harbour}`, boathouse] as const) {
    // This runs once for each request, long after the file has been read. So it may use `there`
    // and `ways`, which are declared further down, and a way that a test adds later shows on the
    // harbour's page, too.
    app.world.says(host as 'a.example', ({ method, path, text, headers }) => {
      const who = headers.cookie?.includes('user=Ann') ? 'Ann' : 'nobody'
      if (path === '/worker.js') return page(worker, { 'Content-Type': 'text/javascript' })
      if (path !== '/favicon.ico') visits.push([method, host + path, text, who].filter(Boolean).join(' '))
      // The title changes only once the service worker is ready. The wait for `in` below therefore
      // also makes sure that the boathouse has its worker before any test begins.
      const begun = `navigator.serviceWorker?.register('/worker.js').then(() => navigator.serviceWorker.ready).then(() => { document.title = 'in' })`
      if (path === '/in')
        return page(`<script>${host === boathouse ? begun : 'document.title = "in"'}</script>`, {
          'Set-Cookie': 'user=Ann; Max-Age=9999',
        })
      if (path === '/out') return { status: 302, headers: { Location: there } }
      if (host !== harbour) return page(ofBoathouse(who))
      return page(`<h1>Harbour of ${who}</h1>${ways.map(([, markup]) => markup).join(' ')}`)
    })
    const { sessionId } = await app.open(`http://${host}/in`)
    await until(async () => (await app.act(sessionId, 'ping')).state.title === 'in')
    await app.ask('/close', { sessionId })
  }
})

const there = `http://${boathouse}/`
/**
 * The label is both the text on the page, by which `press` finds the element, and the name of the
 * test case. The third part is the expected entry in `visits` where it is no plain GET: `ä`
 * travels as `%C3%A4`, its two bytes in UTF-8.
 */
const ways: [label: string, markup: string, heard?: string][] = [
  ['link', `<a href="${there}">link</a>`],
  ['new window', `<a href="${there}" target=_blank>new window</a>`],
  ['redirect', '<a href="/out">redirect</a>'],
  ['script', `<button onclick="setTimeout(() => { location = '${there}' }, 20)">script</button>`],
  ['window of a script', `<button onclick="window.open('${there}')">window of a script</button>`],
  ['empty window', `<button onclick="window.open('').location = '${there}'">empty window</button>`],
  [
    'form',
    `<form method=post action="${there}"><input type=hidden name=boat value=ä><button>form</button></form>`,
    `POST ${boathouse}/ boat=%C3%A4 nobody`,
  ],
]

const how = { profile: 'shared', knownAt: [harbour, 'frames.example'] }
/**
 * Sent along with what a task does. A test leaves it out where the user acts themselves.
 */
const byTask = { task: { filled: [] }, knownAt: how.knownAt }
const read = async (sessionId: string) =>
  (await app.act<{ snapshot: PageSnapshot }>(sessionId, 'snapshot', byTask)).snapshot
/**
 * Takes a new snapshot each time, since the number of an element belongs to the page as it is now.
 * If the press is held, the first question gets a yes, and the state after that yes is given back.
 */
const press = async (sessionId: string, label: string, by: object = byTask) => {
  const { elements } = await read(sessionId)
  const element = elements.find(({ text }) => text === label)!.i
  const { state } = await app.act(sessionId, 'click', { ...by, element, elementText: label })
  const [held] = state.held ?? []
  return held ? (await app.act(sessionId, 'answer', { ...by, held: held.id, say: 'yes' })).state : state
}

test.each(ways)(
  'a site that may know the user leads elsewhere by a %s, and there they are nobody',
  async (label, _, heard = `GET ${boathouse}/ nobody`) => {
    const { sessionId } = await app.open(`http://${harbour}/`, how)
    expect((await read(sessionId)).headings).toEqual(['Harbour of Ann'])
    // Emptied after the harbour has loaded, so that only what the press brings about is compared.
    visits = []
    expect(await press(sessionId, label)).toMatchObject({ url: there, profile: 'shared:nobody' })
    // The boathouse's worker answers page loads with `Ann`, whatever the cookies say. So this
    // heading also shows that the worker had no part in it.
    expect((await read(sessionId)).headings).toEqual(['nobody'])
    // Exactly one request may arrive, without the cookie. A form that was sent twice, or first as
    // the user and then as nobody, would fail here.
    expect(visits.filter((one) => one.includes(boathouse))).toEqual([heard])
    const { state } = await app.act(sessionId, 'back', byTask)
    expect(state).toMatchObject({ url: `http://${harbour}/`, profile: 'shared' })
    await app.ask('/close', { sessionId })
  },
)

test('from there a task goes back to the site that may know the user, and is themselves there', async () => {
  const { sessionId } = await app.open(`http://${harbour}/`, how)
  const go = async (url: string) => (await app.act(sessionId, 'navigate', { url, ...byTask })).state.profile
  // The two run one after the other, as the second has to start from the page where the user is
  // nobody.
  expect([await go(there), await go(`http://${harbour}/`)]).toEqual(['shared:nobody', 'shared'])
  expect((await read(sessionId)).headings).toEqual(['Harbour of Ann'])
  await app.ask('/close', { sessionId })
})

test('that holds for an address that leads there at once, and not for another part of the site, nor for what the user does', async () => {
  const opened = await app.open(`http://${harbour}/out`, how)
  expect(opened).toMatchObject({ url: there, profile: 'shared:nobody' })
  await app.ask('/close', { sessionId: opened.sessionId })

  const { sessionId } = await app.open(`http://${harbour}/`, how)
  const go = async (url: string, more = {}) => (await app.act(sessionId, 'navigate', { url, ...more })).state.profile
  // Only the harbour is in `knownAt`, yet a name below it keeps the profile.
  expect(await go(`http://quay.${harbour}/`, byTask)).toBe('shared')
  expect((await read(sessionId)).headings).toEqual(['Ann'])
  // The same address as in the tests above, but without `byTask`, so the profile stays. The task
  // that presses `Boats` next stays on that site and remains Ann.
  expect(await go(there)).toBe('shared')
  // They have taken their page there themselves.
  await press(sessionId, 'Boats')
  expect((await read(sessionId)).headings).toEqual(['Ann'])
  await app.ask('/close', { sessionId })
})

test('an order leads on to whoever is paid, who learns nothing of who comes, and back as themselves only after a yes', async () => {
  const till = hostFor()
  // The cookies that come with each load of the till's first page. The till sets one every time,
  // so a browser that kept it for the till would show up here.
  const seen: unknown[] = []
  app.world.says(till as 'a.example', ({ path, headers }) => {
    if (path === '/') seen.push(headers.cookie)
    const more = { 'Set-Cookie': 'visits=1; Max-Age=9999' }
    return page(
      `<a href="http://${harbour}/">Back</a><button onclick="fetch('/pay', { method: 'POST' })">Pay</button>`,
      more,
    )
  })
  // The harbour's page is built from `ways` at each request, so this puts a link to the till on
  // it. The last line of the test takes it away again.
  ways.push(['till', `<a href="http://${till}/">till</a>`])
  const order = { ...byTask, task: { filled: [], isOrder: true } }
  const pay = async (labels: string[], by: object = order) => {
    const { sessionId } = await app.open(`http://${harbour}/`, how)
    const whose: unknown[] = []
    for (const label of labels) whose.push((await press(sessionId, label, by)).profile)
    await app.ask('/close', { sessionId })
    return whose
  }
  // Without `Pay` the way back ends as nobody, and with it as the user. `press` has said yes to
  // whatever was held on the way.
  expect(await pay(['till', 'Back'])).toEqual(['shared', 'shared:nobody'])
  expect(await pay(['till', 'Pay', 'Back'])).toEqual(['shared', 'shared', 'shared'])
  expect(await pay(['till'], byTask)).toEqual(['shared:nobody'])
  // Where they have been themselves they are nobody, and back they are themselves all the same.
  await app.ask('/close', { sessionId: (await app.open(`http://${till}/`)).sessionId })
  expect(await pay(['till', 'Pay', 'Back'])).toEqual(['shared:nobody', 'shared:nobody', 'shared'])
  // Five loads: one in each of the four runs that had come before or after, and one when the user
  // opened the till. None brought a cookie.
  expect(seen).toEqual(Array(5).fill(undefined))
  ways.pop()
})

test('a page that waits to be left, until somebody has said yes, holds up nobody who wants something else there', async () => {
  const { sessionId } = await app.open(`http://${harbour}/`, how)
  const task = { filled: [], order: 'Berth 7', reads: true }
  const { state } = await app.act(sessionId, 'navigate', { ...byTask, task, url: `http://${harbour}/berths/7` })
  expect(state.held).toHaveLength(1)
  // The question above is left without an answer on purpose. That this call comes back at all is
  // what is tested.
  await app.act(sessionId, 'ping', { task })
  await app.ask('/close', { sessionId })
})

test('two that lie side by side are two sites, as are those of two shops with one maker', async () => {
  const knownAt = [`quay.${harbour}`]
  const { sessionId } = await app.open(`http://quay.${harbour}/`, { ...how, knownAt })
  // Here `knownAt` comes after `byTask` and replaces the list in it, so the harbour itself is not
  // named.
  const go = async (url: string) => (await app.act(sessionId, 'navigate', { ...byTask, url, knownAt })).state.profile
  expect([await go(`http://${harbour}/`), await go(`http://mole.${harbour}/`)]).toEqual(['shared', 'shared:nobody'])
  await app.ask('/close', { sessionId })
})

test('a frame of another site knows nobody', async () => {
  // `nobody` can come only from the `catch`, when the frame may not touch the storage at all.
  // Storage that is merely empty would leave the text empty.
  const say = `document.body.textContent = (() => { try { return localStorage.who } catch { return 'nobody' } })()`
  app.world.page('http://pier.example/', `<body><script>${say}; localStorage.who = 'Ann'</script>`)
  app.world.page('http://frames.example/', '<iframe src="http://pier.example/"></iframe>')
  const open = async (url: string, more = {}) => {
    const { sessionId } = await app.open(url, { profile: 'shared', ...more })
    await app.act(sessionId, 'waitready', { timeoutMs: 3000 })
    const { text } = await read(sessionId)
    await app.ask('/close', { sessionId })
    return text
  }
  // Leaves `Ann` in the storage. The script reads before it writes, so only the next visit can
  // show the name.
  await open('http://pier.example/')
  expect([await open('http://pier.example/'), await open('http://frames.example/', how)]).toEqual(['Ann', 'nobody'])
})
