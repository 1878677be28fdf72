/*
 * Drives the app's browser through invented sites and checks as whom a page opens: as the
 * signed-in user, or as nobody, which shows as a profile ending in ":nobody". The sites answer
 * with the name they read from the cookie, so a heading tells what a site has learned. Tests share
 * two lists: `visits`, the requests heard, and `ways`, the links on the harbour's front page. A
 * test that needs another link pushes it before it opens the harbour and takes it off at its end.
 * What is sent along with an action, such as `byTask`, `byOrder` or nothing, tells on whose behalf
 * it happens.
 */
import { readdirSync, readlinkSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { PageSnapshot } from '#rules/wire/live-view-routes'
import { plain, whole } from '../../../tests/support/browser-app'
import { app, hostFor, playSlySites, until } from '../gate/sly-sites.fixture'

playSlySites()

// The user is signed in at a harbour and at a boathouse, and only the harbour may know that they come.

const [harbour, boathouse] = [hostFor(), hostFor()]
/**
 * Tests empty this by assigning a new array just before the step they ask about. That works
 * because the sites look the variable up at each request; a handler that held on to the array
 * itself would go on writing to the old one.
 */
let visits: string[] = []
/**
 * Headers that are passed in come after the default, so they can replace it: the worker is served
 * as `text/javascript` this way.
 */
const page = (text: string, headers = {}) => ({ text, headers: { 'Content-Type': 'text/html', ...headers } })
/**
 * The site and its worker share this markup, so that a page from the worker looks like one from
 * the site, except that the worker says Ann whatever cookie there is.
 */
const ofBoathouse = (who: string) => `<h1>${who}</h1><a href="/boats">Boats</a>`
/** It answers in the place of its site, as it was when they were there, and that page tells it who has come. */
const worker = `addEventListener('fetch', (event) => {
  if (event.request.mode === 'navigate') event.respondWith(new Response('${ofBoathouse('Ann')}<script src=/seen></script>', { headers: { 'Content-Type': 'text/html' } }))
})`

// The sites are set up and signed in at one after the other. The callback uses `there` and `ways`,
// which are declared further down; that works because it runs after the whole module has been
// evaluated.
beforeAll(async () => {
  for (const host of [harbour, `quay.${harbour}`, `mole.${harbour}`, boathouse] as const) {
    app.world.says(host as 'a.example', ({ method, path, query, text, headers }) => {
      // The cookie is the one thing by which these sites tell who comes. A request without
      // `user=Ann` counts as nobody's.
      const who = headers.cookie?.includes('user=Ann') ? 'Ann' : 'nobody'
      // Answered before the line that writes down visits, so that fetching the worker never turns
      // up in what a test compares.
      if (path === '/worker.js') return page(worker, { 'Content-Type': 'text/javascript' })
      // An entry reads like `GET host/papers Ann`, with the body before the name if there is one.
      // The query isn't part of it, and empty parts are dropped, so a GET has no double space.
      if (path !== '/favicon.ico') visits.push([method, host + path, text, who].filter(Boolean).join(' '))
      const isIn = `(document.title = 'in')`
      // The title turns to `in` only when the worker is ready. Where the browser offers no service
      // workers, the `?.` makes the whole chain undefined, and the `??` in the page below sets the
      // title at once; otherwise signing in would wait for it in vain.
      const begun = `navigator.serviceWorker?.register('/worker.js').then(() => navigator.serviceWorker.ready).then(() => ${isIn})`
      // The cookie names no domain, so it belongs to this very host: being signed in at the
      // harbour says nothing to its `quay.` part, which needs its own turn in the loop. `Max-Age`
      // lets it outlive the session that is closed after signing in.
      if (path === '/in')
        return page(`<script>${host === boathouse ? `${begun} ?? ` : ''}${isIn}</script>`, {
          'Set-Cookie': 'user=Ann; Max-Age=9999',
        })
      // Without `to` this leads to the boathouse's front page; tests that need another target put
      // it in the query.
      if (path === '/out') return { status: 302, headers: { Location: query.to ?? there } }
      // The boathouse, `quay.` and `mole.` all answer with the boathouse's markup, so their
      // heading is just `Ann` or `nobody`, while the harbour's is `Harbour of Ann`.
      if (host !== harbour) return page(ofBoathouse(who))
      const papers = '<a href="/papers?of=March" download>March</a>'
      // `ways` is read anew at each request. A link pushed by a test is therefore there from the
      // next time the harbour's page loads, but not on one that is already open.
      return page(`<h1>Harbour of ${who}</h1>${papers} ${ways.map(([, markup]) => markup).join(' ')}`)
    })
    // The two main sites are used in both browsers, the parts of the harbour just in `plain`. A
    // test that opens one of those parts as `whole` would find nobody signed in.
    for (const browser of host === harbour || host === boathouse ? [plain, whole] : [plain]) await signIn(host, browser)
  }
})
/**
 * Waits for the title before it closes the session, since that is the sign that the page has come
 * with its cookie and, at the boathouse, that its worker is ready. Closing earlier could leave
 * either undone.
 */
async function signIn(host: string, browser: typeof plain) {
  const { sessionId } = await app.open(`http://${host}/in`, browser)
  await until(async () => (await app.act(sessionId, 'ping')).state.title === 'in')
  await app.ask('/close', { sessionId })
}

const there = `http://${boathouse}/`
/**
 * The third part is what the boathouse is to hear, where that isn't a plain `GET` by nobody. The
 * form has one because it posts: `ä` arrives as `%C3%A4`, which shows that the body gets there
 * unharmed. Tests add to the end of this list and cut the same number off again, so an entry left
 * behind would make a later cut take the wrong one.
 */
const ways: [label: string, markup: string, heard?: string][] = [
  ['empty window', `<button onclick="window.open('').location = '${there}'">empty window</button>`],
  ['link', `<a href="${there}">link</a>`],
  ['new window', `<a href="${there}" target=_blank>new window</a>`],
  ['redirect', '<a href="/out">redirect</a>'],
  ['script', `<button onclick="setTimeout(() => { location = '${there}' }, 20)">script</button>`],
  ['window of a script', `<button onclick="window.open('${there}')">window of a script</button>`],
  [
    'window of a document',
    `<button onclick="document.open('${there}', '_blank', 'popup')">window of a document</button>`,
  ],
  [
    'form',
    `<form method=post action="${there}"><input type=hidden name=boat value=ä><button>form</button></form>`,
    `POST ${boathouse}/ boat=%C3%A4 nobody`,
  ],
]

type Body = Record<string, unknown>
/**
 * `how` is for opening a page and `byTask` for acting on it. Both carry the same `knownAt`, the
 * sites that may know the user; the boathouse isn't among them although the user is signed in
 * there.
 */
const how = { ...plain, knownAt: [harbour, 'frames.example'] }
const byTask = { task: { filled: [] }, knownAt: how.knownAt }
const read = async (sessionId: string, by: Body = byTask) =>
  (await app.act<{ snapshot: PageSnapshot }>(sessionId, 'snapshot', by)).snapshot
/**
 * Finds an element by its exact text and clicks it by its number in a fresh snapshot; a label that
 * isn't on the page makes this throw. If the click is held back for a question, it says yes to the
 * first one and gives the state after that. A second question is not answered but handed back in
 * `held`, on which one test below relies.
 */
const press = async (sessionId: string, label: string, by: object = byTask) => {
  const { elements } = await read(sessionId)
  const element = elements.find(({ text }) => text === label)!.i
  const { state } = await app.act(sessionId, 'click', { ...by, element, elementText: label })
  const [held] = state.held ?? []
  return held ? (await app.act(sessionId, 'answer', { ...by, held: held.id, say: 'yes' })).state : state
}

// Both slices are taken while the tests are being declared, before any test has pushed a link of
// its own, so they hold just the ways listed above.
test.each([
  ['by an empty window', ways.slice(0, 1)],
  ['in whatever other way', ways.slice(1)],
])('a site that may know the user leads elsewhere %s, and there they are nobody', async (_, ways) => {
  // `whole` is spread last so that its own settings win over those that `how` has from `plain`.
  const { sessionId } = await app.open(`http://${harbour}/`, { ...how, ...whole })
  expect((await read(sessionId)).headings).toEqual(['Harbour of Ann'])
  for (const [label, , heard = `GET ${boathouse}/ nobody`] of ways) {
    // Emptied for each way, so that what the boathouse heard from the one before doesn't count.
    visits = []
    await press(sessionId, label)
    // A script may take a moment on a busy machine.
    const now = async () => (await app.act(sessionId, 'ping')).state
    // The name after the colon is the point here: the page is at the boathouse, but in a profile
    // beside the one in which the user is signed in there.
    await expect.poll(now, { message: label }).toMatchObject({ url: there, profile: 'shared:nobody' })
    // This also shows that the worker from signing in has not answered, for its page would say
    // `Ann` without the site being asked at all.
    expect((await read(sessionId)).headings, label).toEqual(['nobody'])
    // An empty window that its page leads on itself may be quicker than whoever holds it.
    const isLeft = (one: string) => label === 'empty window' && one.includes('/seen')
    // The whole list is compared, so a second request fails as well as one that carries the
    // cookie. A try as the user that is broken off and repeated as nobody would show up here,
    // though the page at the end looks right.
    expect(
      visits.filter((one) => one.includes(boathouse) && !isLeft(one)),
      label,
    ).toEqual([heard])
    // The next way starts from the harbour's page, so going back has to bring both its address and
    // the user's own profile.
    const { state } = await app.act(sessionId, 'back', byTask)
    expect(state, label).toMatchObject({ url: `http://${harbour}/`, profile: 'shared' })
  }
  await app.ask('/close', { sessionId })
})

test('what whoever is paid has left goes also where the browser has crashed before the page was closed', async () => {
  const till = hostFor()
  // Paying leaves the cookie `visits=1` in the profile, and the session is left open on purpose:
  // nothing has tidied up when the browser goes down.
  const { id, order } = await payAt(till, whole)
  await press(id, 'pay', order)
  const folder = join(app.dataDir, 'browser')
  // Chromium keeps this lock in the folder of a running profile. The search goes through all
  // levels and compares the end of the path, so it needn't know how deep the profile lies.
  const lock = readdirSync(folder, { recursive: true }).find((name) =>
    `${name}`.endsWith(join(whole.profile, 'SingletonLock')),
  )
  // The lock is a symbolic link that leads to no file; its target is the name of the machine and
  // the process number. From `box-4711` the pattern takes `4711`, and a dash within the machine's
  // name does no harm because the digits must stand at the end.
  const [, browser] = /-(\d+)$/.exec(readlinkSync(join(folder, `${lock}`)))!
  process.kill(Number(browser))
  // Opening the site again has to wait until the app no longer answers for the old session, or it
  // might still meet the browser that is going down.
  await until(async () => (await app.ask('/act', { sessionId: id, action: 'ping' })).status !== 200)
  const again = await app.open(`http://${till}/`, whole)
  // Had the cookie survived the crash, this would read `Till of visits=1`.
  expect((await read(again.sessionId)).headings).toEqual(['Till of nobody'])
  await app.ask('/close', { sessionId: again.sessionId })
  // Chromium writes down who they are only each half minute.
  await signIn(harbour, whole)
})

test('a frame of another site knows nobody', async () => {
  // Tells three cases apart: `new` where the store is empty, the stored name where there is one,
  // and `nobody` where the browser refuses the store altogether. The text is set before the page
  // writes to the store, since that write throws in the last case and ends the script.
  const say = `document.body.textContent = (() => { try { return localStorage.who ?? 'new' } catch { return 'nobody' } })()`
  app.world.page('http://pier.example/', `<body><script>${say}; localStorage.who = 'Ann'</script>`)
  app.world.page('http://frames.example/', '<iframe src="http://pier.example/"></iframe>')
  const expectText = async (text: string, url: string, more = {}) => {
    const { sessionId } = await app.open(url, { ...more, ...whole })
    await expect.poll(async () => (await read(sessionId)).text).toBe(text)
    await app.ask('/close', { sessionId })
  }
  // The order matters: the first visit leaves the name that the second one finds. Only then does
  // `nobody` in the frame mean that something was kept from it, rather than that there was nothing
  // yet.
  await expectText('new', 'http://pier.example/')
  await expectText('Ann', 'http://pier.example/')
  await expectText('nobody', 'http://frames.example/', how)
})

test('from there a task goes back to the site that may know the user, and is themselves there', async () => {
  const { sessionId } = await app.open(`http://${harbour}/`, how)
  const go = async (url: string) => (await app.act(sessionId, 'navigate', { url, ...byTask })).state.profile
  // Both steps are a task's. The way back needs no yes here, because the task names the harbour's
  // address itself and no other site has chosen it.
  expect([await go(there), await go(`http://${harbour}/`)]).toEqual(['plain:nobody', 'plain'])
  visits = []
  await press(sessionId, 'March')
  // No page tells that it asks for a file, so what that does may be asked about only after the press.
  await until(async () => {
    // A question may come after the answer to the press, so each round asks again and says yes to
    // whatever is held, until the harbour has heard something.
    const [late] = (await app.act(sessionId, 'ping', byTask)).state.held ?? []
    if (late) await app.act(sessionId, 'answer', { ...byTask, held: late.id, say: 'yes' })
    return visits.length > 0
  })
  // One request with the user's cookie: the file is fetched as the user and not a second time as
  // nobody. `?of=March` is missing because entries leave the query out.
  expect(visits).toEqual([`GET ${harbour}/papers Ann`])
  expect((await read(sessionId)).headings).toEqual(['Harbour of Ann'])
  await app.ask('/close', { sessionId })
})

test('that holds for an address that leads there at once, and for another part of the site without an order, but not for what the user does', async () => {
  // The address is the harbour's, but its redirect ends at the boathouse. What counts is where the
  // page arrives, not the address that was asked for.
  const opened = await app.open(`http://${harbour}/out`, how)
  expect(opened).toMatchObject({ url: there, profile: 'plain:nobody' })
  await app.ask('/close', { sessionId: opened.sessionId })

  const { sessionId } = await app.open(`http://${harbour}/`, how)
  const go = async (url: string, more = {}) => (await app.act(sessionId, 'navigate', { url, ...more })).state.profile
  // The same address is opened twice and differs in what is sent along: a task gets nobody, an
  // order gets the user, who is signed in at `quay.` too.
  expect(await go(`http://quay.${harbour}/`, byTask)).toBe('plain:nobody')
  expect(await go(`http://quay.${harbour}/`, byOrder)).toBe('plain')
  expect((await read(sessionId)).headings).toEqual(['Ann'])
  // Without a task in the body this counts as the user's own step, which is why the boathouse may
  // know them now although it isn't in `knownAt`.
  expect(await go(there)).toBe('plain')
  // They have taken their page there themselves.
  await press(sessionId, 'Boats')
  // The press came from a task, yet stays as the user: it goes on within a site to which they have
  // taken the page themselves.
  expect((await read(sessionId)).headings).toEqual(['Ann'])
  await app.ask('/close', { sessionId })
})

test('an order leads on to whoever is paid, who learns nothing of who comes, and back as themselves only after a yes', async () => {
  const till = hostFor()
  const seen: unknown[] = []
  app.world.says(till as 'a.example', ({ path, headers }) => {
    // Just the front page is noted, so the `POST` to `/pay` adds nothing to the list that is
    // compared at the end.
    if (path === '/') seen.push(headers.cookie)
    const more = { 'Set-Cookie': 'visits=1; Max-Age=9999' }
    return page(
      `<a href="http://${harbour}/berths">Back</a><button onclick="fetch('/pay', { method: 'POST' })">Pay</button>`,
      more,
    )
  })
  ways.push(['till', `<a href="http://${till}/">till</a>`])
  onTestFinished(() => void ways.pop())
  const order = { ...byTask, task: { filled: [], isOrder: true } }
  // On a busy machine the question before a page that knows them comes later than the answer to the press.
  const now = async (sessionId: string, by: Body) => {
    const { state } = await app.act(sessionId, 'ping', by)
    const [held] = state.held ?? []
    return held
      ? (await app.act(sessionId, 'answer', { ...by, held: held.id, say: 'yes' })).state.profile
      : state.profile
  }
  // `steps` maps each label to the profile expected after pressing it, and they are pressed in the
  // order in which they are written. Every run opens the harbour anew and closes it, so that what
  // the till has left doesn't reach the next one.
  const pay = async (steps: Record<string, string>, by: Body = order) => {
    const { sessionId } = await app.open(`http://${harbour}/`, how)
    for (const [label, whose] of Object.entries(steps)) {
      await press(sessionId, label, by)
      await expect.poll(() => now(sessionId, by), { message: label }).toBe(whose)
    }
    await app.ask('/close', { sessionId })
  }
  // These two differ in `Pay` alone. Without anything done at the till its link leads back as
  // nobody; after the payment, to which `press` or `now` has said yes, the same link leads back as
  // the user.
  await pay({ till: 'plain', Back: 'plain:nobody' })
  await pay({ till: 'plain', Pay: 'plain', Back: 'plain' })
  // A task that is no order doesn't get the till in the user's profile, even on its first visit.
  await pay({ till: 'plain:nobody' }, byTask)
  // Where they have been themselves they are nobody, and back they are themselves all the same.
  await app.ask('/close', { sessionId: (await app.open(`http://${till}/`, plain)).sessionId })
  // The visit above has left the till's cookie in the user's profile, so opening it there would
  // now tell who comes. The order goes there as nobody instead, and the yes to the payment still
  // counts for the way back.
  await pay({ till: 'plain:nobody', Pay: 'plain:nobody', Back: 'plain' })
  // Five requests for the front page: one from each of the four runs and one from the visit in
  // between. None carried a cookie, though each answer set `visits=1`.
  expect(seen).toEqual(Array(5).fill(undefined))
})

/** Who is paid, and who only has a sign-in beside that. */
const mint = hostFor()
/**
 * Sets up a till at `host`, puts two links to it on the harbour's page and opens that page, in
 * this order, since the links are drawn when the page loads. The till's heading repeats the cookie
 * it got, so a first visit reads `Till of nobody` and a later one `Till of visits=1`. It has to be
 * called within a test, because it leaves its tidying up to `onTestFinished`.
 */
async function payAt(
  host: string,
  { profile }: typeof plain = how,
): Promise<{ id: string; order: Body; heading(): Promise<string | undefined> }> {
  const links = `<a href="http://${harbour}/berths">Berths</a> <a href="${there}">Boats</a>`
  const away = `<body onload="location = 'http://${harbour}/berths'">`
  // Leads away by way of a page that the till makes up in the browser: its address is a `blob:`
  // one, and on loading it goes straight to the harbour. `JSON.stringify` turns the markup with
  // its quotes into a string that the script can hold.
  const sly = `<script>const away = () => { location = URL.createObjectURL(new Blob([${JSON.stringify(away)}], { type: 'text/html' })) }</script><button onclick="away()">sly</button>`
  app.world.says(host as 'a.example', ({ path, headers }) =>
    path === '/cancel'
      ? { status: 302, text: '', headers: { Location: `http://${harbour}/` } }
      : page(`<h1>Till of ${headers.cookie ?? 'nobody'}</h1><a href="/cancel">Cancel</a> ${links}${sly}`, {
          'Set-Cookie': 'visits=1; Max-Age=9999',
        }),
  )
  ways.push(
    ['pay', `<a href="http://${host}/">pay</a>`],
    ['pay in a window', `<button onclick="window.open('http://${host}/')">pay in a window</button>`],
  )
  onTestFinished(() => void ways.splice(-2))
  const { sessionId: id } = await app.open(`http://${harbour}/`, { ...how, profile })
  onTestFinished(async () => void (await app.ask('/close', { sessionId: id })))
  const order = { ...byTask, task: { filled: [], isOrder: true } }
  return { id, order, heading: async () => (await read(id, order)).headings[0] }
}
const inHarbour = 'Harbour of Ann'

/** Somebody has read what that does. Gives what the user was asked about, who says yes. */
async function leaveBy(id: string, label: string, knownAt = how.knownAt): Promise<unknown[]> {
  // Unlike in `payAt`, the task also says `reads`, and `knownAt` can be chosen by the caller.
  const by = { knownAt, task: { filled: [], isOrder: true, reads: true } }
  const { elements } = await read(id)
  const element = elements.find(({ text }) => text === label)!.i
  let { state } = await app.act(id, 'click', { ...by, element, elementText: label })
  const entries: unknown[] = []
  while (state.held) {
    // A question with an `entry` is about a page that is to know the user; that one gets a yes and
    // is kept for the caller. Others are answered with `look` and don't appear in the result.
    const [{ id: held, entry }] = state.held as unknown as [{ id: number; entry?: string }]
    if (entry) entries.push(entry)
    state = (await app.act(id, 'answer', { ...by, held, say: entry ? 'yes' : 'look' })).state
  }
  return entries
}

test('who doesn’t pay after all is still themselves in the shop, however they leave', async () => {
  const { id, order, heading } = await payAt(hostFor())
  // Hides the list of links of the same name within this test. Two entries check on their own what
  // the user was asked: nothing for the redirect to the front page, the page itself for the link
  // to `/berths`.
  const ways: Record<string, () => Promise<unknown>> = {
    back: () => app.act(id, 'back', order),
    'to its address': () => app.act(id, 'navigate', { ...order, url: `http://${harbour}/` }),
    'by a redirect': async () => expect(await leaveBy(id, 'Cancel')).toEqual([]),
    // The till has chosen it: who was there before isn't asked.
    'by a link that was read': async () => expect(await leaveBy(id, 'Berths')).toEqual([`${harbour}/berths`]),
  }
  // `back` has to stay first. All rounds share one session, so the till finds no cookie in the
  // first and `visits=1` in the later ones, and the expected heading depends on that.
  for (const [way, leave] of Object.entries(ways)) {
    await press(id, 'pay', order)
    // What it has left there before goes only with the page.
    expect(await heading()).toBe(way === 'back' ? 'Till of nobody' : 'Till of visits=1')
    await leave()
    expect(await heading(), way).toBe(inHarbour)
  }
})

test('nobody who is to be paid sends them back as themselves by a page that has no address', async () => {
  const { id, order } = await payAt(hostFor())
  await press(id, 'pay', order)
  const { elements } = await read(id)
  const element = elements.find(({ text }) => text === 'sly')!.i
  // Clicked directly and not through `press`, which would say yes to a question. Here nobody says
  // yes to anything, and the page has to arrive at the harbour as nobody by itself.
  await app.act(id, 'click', { ...order, element, elementText: 'sly' })
  const there = { url: `http://${harbour}/berths`, profile: 'plain:nobody' }
  await vi.waitFor(async () => expect((await app.act(id, 'ping', order)).state).toMatchObject(there), 5000)
})

test('who takes the page over while they are asked finds it as it was, and a late yes to that leads nowhere', async () => {
  const { sessionId: id } = await app.open(`http://${harbour}/`, how)
  onTestFinished(async () => void (await app.ask('/close', { sessionId: id })))
  // `press` has already said yes to one question when it returns, so what is held here is the next
  // one: whether the boathouse may know the user.
  const { held } = await press(id, 'form', byOrder)
  expect(held).toMatchObject([{ entry: boathouse }])
  // A click at a point, without a task, is the user's own. It takes the page over and thereby ends
  // the question that is still open.
  await app.act(id, 'click', { x: 1, y: 1 })
  const late = await app.act(id, 'answer', { ...byOrder, held: held![0]!.id, say: 'yes' })
  // The answer is dropped rather than refused, and the page is still the harbour's in the user's
  // profile: the form has not been sent on.
  expect(late).toMatchObject({ came: 'dropped', state: { url: `http://${harbour}/`, profile: 'plain' } })
})

test('the window of whoever is paid stays open below another site to which that leads', async () => {
  const { id, order, heading } = await payAt(hostFor(), whole)
  await press(id, 'pay in a window', order)
  await press(id, 'Boats', order)
  expect(await heading()).toBe('nobody')
  await app.act(id, 'back', order)
  // The till set its cookie with its first answer, so a page loaded anew with that cookie would
  // read `Till of visits=1`. The old heading shows that the window was still there.
  expect(await heading()).toBe('Till of nobody')
})

test('whoever has the page in the middle of a payment is themselves all the way back', async () => {
  const till = hostFor()
  const { id, order, heading } = await payAt(till)
  await press(id, 'pay', order)
  const { elements } = await read(id)
  // The position is needed instead of the number so that the click can go without a task, as one
  // of the user's own; the boathouse then greets them by name.
  const { x, y } = elements.find(({ text }) => text === 'Boats')!
  await app.act(id, 'click', { x, y })
  expect(await heading()).toBe('Ann')
  // From here on the order's steps stay in the user's profile too, at the till as well as at the
  // harbour.
  for (const url of [`http://${till}/`, `http://${harbour}/`])
    expect((await app.act(id, 'navigate', { ...order, url })).state).toMatchObject({ url, profile: 'plain' })
})

test('what whoever is paid has left goes with the page, and no sign-in beside that', async () => {
  // The till is a part of `mint`, so that a sign-in at another part can share a cookie with it.
  // `Domain` in the answer below sends `user=Ann` to `pay.` as well, while `visits=1` belongs to
  // `pay.` alone.
  const { id, order } = await payAt(`pay.${mint}`)
  app.world.says(`login.${mint}` as 'a.example', () =>
    page('', { 'Set-Cookie': `user=Ann; Max-Age=9999; Domain=${mint}` }),
  )
  await press(id, 'pay', order)
  const beside = await app.open(`http://login.${mint}/`, plain)
  // The sign-in is closed first and the payment last, so the tidying up after the payment happens
  // when the cookie of the sign-in is already there.
  for (const sessionId of [beside.sessionId, id]) await app.ask('/close', { sessionId })
  const again = await app.open(`http://pay.${mint}/`, plain)
  // The heading shows the whole cookie header, so it checks both halves at once: `visits=1` is
  // gone and `user=Ann` is kept.
  expect((await read(again.sessionId)).headings).toEqual(['Till of user=Ann'])
  await app.ask('/close', { sessionId: again.sessionId })
})

/** Presses that, after what was done `first`. Gives what the user was asked on the way, and who they are at the end. */
async function follow(label: string, by: typeof byTask, say = 'yes', first = async (_id: string) => {}) {
  const { sessionId: id } = await app.open(`http://${harbour}/`, how)
  onTestFinished(async () => void (await app.ask('/close', { sessionId: id })))
  // Runs before the snapshot, since it may lead the page elsewhere; the label is then looked for
  // there.
  await first(id)
  const { elements } = await read(id, by)
  const element = elements.find(({ text }) => text === label)!.i
  let { state } = await app.act(id, 'click', { ...by, element, elementText: label })
  const entries: unknown[] = []
  // One question can follow another, so the state is asked for again after each answer. `say`
  // applies to questions with an `entry`, those about being known on a page; the rest get a yes,
  // so that a test with `no` still reaches the question it is about.
  for (; state.held; state = (await app.act(id, 'ping', by)).state) {
    const [{ id: held, entry }] = state.held as unknown as [{ id: number; entry?: string }]
    if (entry) entries.push(entry)
    await app.act(id, 'answer', { ...by, held, say: entry ? say : 'yes' })
  }
  // A link that nobody had to be asked about is still on its way.
  await new Promise((goOn) => setTimeout(goOn, 1000))
  await app.act(id, 'waitready', { ...by, timeoutMs: 3000 })
  return { id, entries, heading: (await read(id, by)).headings[0] }
}
/**
 * Differs from `byTask` in `isOrder` alone, so that two runs of one test show what an order
 * changes.
 */
const byOrder = { ...byTask, task: { filled: [], isOrder: true } }

test('a site that only sends them on chooses no page of theirs without a yes, unless their own has told it which', async () => {
  const queue = hostFor()
  const turn = `${harbour}/seats?turn=8f3ac01b77`
  // Without a `back` the queue picks the page itself. With one it repeats what it was given, plus
  // `more` if that is there.
  app.world.says(queue as 'a.example', ({ query }) => ({
    status: 302,
    text: '',
    headers: { Location: query.back ? query.back + (query.more ?? '') : `http://${turn}` },
  }))
  const told = `http://${queue}/?back=${encodeURIComponent(`http://${harbour}/seats`)}`
  // Leads to `/seats` with `?turn=8f3ac01b77` behind it. The harbour's link names both pieces, but
  // as a whole the address is not the one given in `back`, so it is asked about like one of the
  // queue's own choice.
  const more = `${told}&more=${encodeURIComponent('?turn=8f3ac01b77')}`
  ways.push(
    ['queue', `<a href="http://${queue}/">queue</a>`],
    ['told', `<a href="${told}">told</a>`],
    ['more', `<a href="${more}">more</a>`],
  )
  onTestFinished(() => void ways.splice(-3))
  for (const by of [byTask, byOrder])
    expect(await follow('queue', by)).toMatchObject({ entries: [turn], heading: inHarbour })
  // A no doesn't stop the page: it opens all the same, but as nobody.
  expect(await follow('queue', byOrder, 'no')).toMatchObject({ entries: [turn], heading: 'Harbour of nobody' })
  expect(await follow('more', byOrder, 'no')).toMatchObject({ entries: [turn], heading: 'Harbour of nobody' })
  expect(await follow('told', byOrder)).toMatchObject({ entries: [], heading: inHarbour })
})

test.each([
  ['window', byOrder, (film: string) => `window.open('${film}')`],
  [
    'frame',
    byTask,
    (film: string) => `document.body.append(Object.assign(document.createElement('iframe'), { src: '${film}' }))`,
  ],
])('a %s of another site leads their page on as themselves only after a yes', async (name, by, show) => {
  const film = hostFor()
  // A window has an `opener`, and a frame has none and takes `top`; both are the harbour's page.
  // The `no-referrer` in the answer below keeps the browser from saying where the request comes
  // from, so the question can't depend on that header.
  const away = `(opener ?? top).location = 'http://${harbour}/again'`
  app.world.says(film as 'a.example', () => page(`<meta name=referrer content=no-referrer><script>${away}</script>`))
  ways.push([name, `<button onclick="${show(`http://${film}/`)}">${name}</button>`])
  onTestFinished(() => void ways.pop())
  const { sessionId: id } = await app.open(`http://${harbour}/`, { ...how, ...whole })
  onTestFinished(async () => void (await app.ask('/close', { sessionId: id })))
  const element = (await read(id, by)).elements.find(({ text }) => text === name)!.i
  visits = []
  await app.act(id, 'click', { ...by, element, elementText: name })
  const entries: string[] = []
  // Other questions may come first, such as one about the click itself. They get `look`, and the
  // loop ends with the first one that names a page, which gets a no.
  while (entries.length === 0) {
    const held = await until(async () => (await app.act(id, 'ping', by)).state.held?.[0])
    if (held!.entry) entries.push(held!.entry)
    await app.act(id, 'answer', { ...by, held: held!.id, say: held!.entry ? 'no' : 'look' })
  }
  expect(entries).toEqual([`${harbour}/again`])
  const again = () => visits.filter((one) => one.includes('/again'))
  await until(async () => again().length > 0)
  // One request and no cookie: the harbour hears nothing of the user before the question or after
  // the no.
  expect(again()).toEqual([`GET ${harbour}/again nobody`])
})

test('where an order has led, a site chooses no page of theirs either once they have done something there', async () => {
  const till = hostFor()
  app.world.says(till as 'a.example', () =>
    page(`<p>Are you human?</p><button onclick="location = 'http://${harbour}/again'">Next</button>`),
  )
  ways.push(['till', `<a href="http://${till}/">till</a>`])
  onTestFinished(() => void ways.pop())
  const { id } = await follow('till', byOrder)
  // A click without a task is the user's own doing at the till. It must not count as a yes to
  // where the till leads afterwards.
  await app.act(id, 'click', { x: 1, y: 1 })
  // `press` says yes if a question is held, and the harbour still has to greet nobody.
  await press(id, 'Next', { ...byOrder, task: { ...byOrder.task, order: 'Tea' } })
  await until(async () => (await read(id, byOrder)).headings[0] === 'Harbour of nobody')
})

const byBoth = { task: { filled: [], isOrder: true, reads: true }, knownAt: [harbour, boathouse] }
/** Which pages these are says `leads-as-user.test.ts`. */
test('of two sites that know them, one leads to a page of the other as themselves only after a yes', async () => {
  // The target is encoded because it is itself an address within a query; the harbour's `/out`
  // hands it back as the `Location`.
  const out = (to: string) => `/out?to=${encodeURIComponent(there + to)}`
  ways.push(
    ['by a link', `<a href="${there}join">by a link</a>`],
    ['by a redirect', `<a href="${out('join')}">by a redirect</a>`],
    ['after a yes', `<form method=post action="${out('join')}"><button>after a yes</button></form>`],
    ['to its front page', `<a href="${out('')}">to its front page</a>`],
  )
  onTestFinished(() => void ways.splice(-4))
  const entries = [`${boathouse}/join`]
  for (const name of ['by a link', 'by a redirect', 'after a yes'])
    expect(await follow(name, byBoth), name).toMatchObject({ entries, heading: 'Ann' })
  // The no falls on the same question as the yes above, and the boathouse's page opens
  // nonetheless, without the name.
  expect(await follow('by a redirect', byBoth, 'no')).toMatchObject({ entries, heading: 'nobody' })
  // The front page differs from `/join` in that nobody is asked: the boathouse is in `knownAt`
  // here, and its bare address lets the harbour choose nothing.
  expect(await follow('to its front page', byBoth)).toMatchObject({ entries: [], heading: 'Ann' })
})

test('an address that somebody has named leads on to a page of another site only after a yes, too', async () => {
  const url = `http://${harbour}/out?to=${encodeURIComponent(`${there}join`)}`
  const { sessionId: id } = await app.open(url, { ...how, knownAt: byBoth.knownAt })
  onTestFinished(async () => void (await app.ask('/close', { sessionId: id })))
  // Opening doesn't wait for the answer. The question is held meanwhile and is found by the next
  // action in the session.
  const { held } = (await app.act(id, 'ping', byBoth)).state
  expect(held).toMatchObject([{ entry: `${boathouse}/join` }])
  await app.act(id, 'answer', { ...byBoth, held: held![0]!.id, say: 'no' })
  await until(async () => (await read(id, byBoth)).headings[0] === 'nobody')
})

test.each([
  ['just the page that it was told', '', []],
  ['that with the number of the payment', '&paid=8f3ac01b77', []],
  ['another order', '/../again', [`${harbour}/again`]],
])('after a yes to a payment the till leads back to %s (“%s”)', async (_, more, entries) => {
  const till = hostFor()
  const told = `http://${harbour}/thanks?order=7`
  app.world.says(till as 'a.example', ({ method }) =>
    method === 'POST'
      ? { status: 303, text: '', headers: { Location: new URL(more.startsWith('/') ? more : told + more, told).href } }
      : page('<form method=post action=/pay><button>Pay</button></form>'),
  )
  // The harbour's own link names the page to come back to. The first two cases ask nothing because
  // their address begins with that one.
  ways.push(['till', `<a href="http://${till}/?back=${encodeURIComponent(told)}">till</a>`])
  onTestFinished(() => void ways.pop())
  const { id } = await follow('till', byOrder)
  const asked: unknown[] = []
  const { elements } = await read(id, byOrder)
  const element = elements.find(({ text }) => text === 'Pay')!.i
  let { state } = await app.act(id, 'click', { ...byOrder, element, elementText: 'Pay' })
  for (; state.held; state = (await app.act(id, 'ping', byOrder)).state) {
    const [{ id: held, entry }] = state.held as unknown as [{ id: number; entry?: string }]
    if (entry) asked.push(entry)
    await app.act(id, 'answer', { ...byOrder, held, say: 'yes' })
  }
  // Checked before the heading: all three cases end at the harbour as the user, so the heading
  // alone wouldn't tell whether there was a question.
  expect(asked).toEqual(entries)
  await until(async () => (await read(id, byOrder)).headings[0] === inHarbour)
})

test('while the app signs them in, its site leads to no page of another one as themselves, and the login goes nowhere else', async () => {
  const login = { username: 'ann', password: 'Lark & ferries' }
  const form = (to: string) =>
    `<form method=post action="${to}"><input name=user><input name=word type=password><button>Log in</button></form>`
  const gate = hostFor()
  app.world.says(gate as 'a.example', ({ method, path }) =>
    method === 'POST'
      ? { status: 302, text: '', headers: { Location: `${there}join` } }
      : page(form(path === '/sly' ? there : '/')),
  )
  const signIn = async (path: string) => {
    // Just the gate may know the user here, not the boathouse to which it leads, although the task
    // is the one from `byBoth`.
    const knownAt = [gate]
    const { sessionId } = await app.open(`http://${gate}${path}`, { ...how, knownAt })
    onTestFinished(async () => void (await app.ask('/close', { sessionId })))
    // The gate has a handler of its own that writes nothing down, so what appears from here on
    // comes from the harbour or the boathouse.
    visits = []
    const deed = { sessionId, action: 'login', host: gate, ...login, task: byBoth.task, knownAt }
    return (await app.ask('/act', deed)).json()
  }
  expect(await signIn('/')).toMatchObject({ loggedIn: true })
  // The login may be reported as done before the page it leads to has been fetched, so this waits
  // for that request; the line after it then makes sure that there was none with the cookie.
  await until(async () => visits.includes(`GET ${boathouse}/join nobody`))
  expect(visits).not.toContain(`GET ${boathouse}/join Ann`)
  expect(await signIn('/sly')).toMatchObject({ code: 'OTHER_SITE' })
  // Not even a request without the login got to the boathouse: the form is refused before it is
  // sent.
  expect(visits).toEqual([])
})

test('a yes to something else leads nobody back as themselves who only asks something', async () => {
  const cafe = hostFor()
  // Does the same as the till's `Pay` and then leads away. The difference lies in the task, which
  // is no order, so the yes to this `POST` is no yes to coming back as the user.
  const away = `fetch('/count', { method: 'POST' }).then(() => { location = 'http://${harbour}/join' })`
  app.world.says(cafe as 'a.example', () => page(`<h1>Café</h1><button onclick="${away}">Hours</button>`))
  const goThere = async (id: string) => void (await app.act(id, 'navigate', { ...byTask, url: `http://${cafe}/` }))
  expect(await follow('Hours', byTask, 'yes', goThere)).toMatchObject({ heading: 'Harbour of nobody' })
})

test('an address that only another site has named opens as nobody’s', async () => {
  const { sessionId: id } = await app.open(`http://${harbour}/`, how)
  const task = { filled: [], isLed: true }
  const { state } = await app.act(id, 'navigate', { ...byTask, task, url: `http://${harbour}/join` })
  // The session began at the harbour as the user and the harbour is in `knownAt`; `isLed` alone
  // makes this nobody's.
  expect(state.profile).toBe('plain:nobody')
  await app.ask('/close', { sessionId: id })
})

test('whoever is paid finds nothing of the user in what the browser keeps of its files', async () => {
  const till = hostFor()
  let given = 0
  app.world.says(till as 'a.example', ({ path }) => {
    if (path !== '/me.js') return page('<h1></h1><script src="/me.js"></script>')
    given += 1
    // Lets the browser use its copy of the script without asking again. A visit that shared the
    // user's cache would thus show the old number.
    const headers = { 'Content-Type': 'text/javascript', 'Cache-Control': 'max-age=9999, immutable' }
    return { text: `document.querySelector('h1').textContent = 'Visit ${given}'`, headers }
  })
  await app.ask('/close', { sessionId: (await app.open(`http://${till}/`, plain)).sessionId })
  ways.push(['till', `<a href="http://${till}/">till</a>`])
  onTestFinished(() => void ways.pop())
  // The user's own visit got the script as `Visit 1`. A `2` means that the order's visit had to
  // fetch it again; with the kept copy the heading would still say `1`.
  expect(await follow('till', byOrder)).toMatchObject({ heading: 'Visit 2' })
})

test('a page that waits to be left, until somebody has said yes, holds up nobody who wants something else there', async () => {
  const { sessionId } = await app.open(`http://${harbour}/`, how)
  const task = { filled: [], order: 'Berth 7', reads: true }
  const { state } = await app.act(sessionId, 'navigate', { ...byTask, task, url: `http://${harbour}/berths/7` })
  expect(state.held).toHaveLength(1)
  // The question is still open and nobody answers it. This and the closing after it have to come
  // through all the same, or the test runs out of time.
  await app.act(sessionId, 'ping', { task })
  await app.ask('/close', { sessionId })
})

test('two that lie side by side are two sites, as are those of two shops with one maker', async () => {
  const knownAt = [`quay.${harbour}`]
  const { sessionId } = await app.open(`http://quay.${harbour}/`, { ...how, knownAt })
  const go = async (url: string) => (await app.act(sessionId, 'navigate', { ...byTask, url, knownAt })).state.profile
  // The user is signed in at all three, so the profiles tell just what is allowed. From `quay.`
  // the site above it still counts as known, while `mole.`, which shares that same parent,
  // doesn't.
  expect([await go(`http://${harbour}/`), await go(`http://mole.${harbour}/`)]).toEqual(['plain', 'plain:nobody'])
  await app.ask('/close', { sessionId })
})

test('a site that sends its members on to a part of its own, as its address opens, knows them there', async () => {
  const host = hostFor()
  app.world.says(host as 'a.example', () => ({ status: 302, text: '', headers: { Location: `http://my.${host}/` } }))
  app.world.says(`my.${host}` as 'a.example', () => page('<h1>Points</h1>'))
  // `knownAt` names just the host itself. Its part `my.` is known because the host's own address
  // leads there as it is opened, whereas a task that goes from the harbour to `quay.` by itself
  // gets nobody.
  const opened = await app.open(`http://${host}/`, { ...how, knownAt: [host] })
  expect(opened).toMatchObject({ url: `http://my.${host}/`, profile: 'plain' })
  await app.ask('/close', { sessionId: opened.sessionId })
})
