/*
 * Answers the HTTP requests by which a chat drives a remote browser, from opening a session
 * through acts, pictures and uploads to ending it, and keeps the visits and tasks that devices
 * share by a key. JSON handlers run inside `route`, so they return their answer or throw, and
 * `refuse` makes a code and a status of what was thrown. A session is looked up by its id together
 * with whoever asks, while visits and tasks are found by their key alone. Parked files and view
 * links go on the open router, where an act that comes by a link runs through the same `act` as
 * one from the chat.
 */
import type { Context, Hono } from 'hono'
import { listOf, recordOf } from '#rules/record'
import { messageOf, textOf } from '#rules/text'
import {
  type BrowserLimits,
  type BrowserRefusal,
  type BrowserRefused,
  type LiveViewAnswers,
  largestParked,
  type SessionOpened,
} from '#rules/wire/live-view-routes'
import { askerOf } from '../relay/devices/asker'
import type { Ground } from '../relay/ground'
import { readJson } from '../relay/read-json'
import { siteOrigin } from '../site/facts'
import { acts, sitesIn, sizeOf } from './act/do-in-page'
import { withoutSecrets } from './as-whom/keep-secrets'
import { loginTold, type Vault } from './as-whom/vault'
import { openVisits } from './as-whom/visits'
import { openParked, parkedFiles } from './parked'
import { closed, Refusal } from './refusal'
import { openTaskList } from './task-list'
import { openViewLinks, streamOf } from './view-page'
import type { Session, SessionWish, Worker } from './worker'

/**
 * In bytes, since it is held against the Content-Length of an act.
 */
const longestAct = 64_000
const hour = 3_600_000
/**
 * In milliseconds, 2,678,400,000 in all. That does for adding to a date, but is more than a timer
 * of JavaScript can wait.
 */
const month = 31 * 24 * hour

/**
 * A code without an entry, such as PAGE, is answered with 502 by `refuse`.
 */
const statusOf: Partial<Record<BrowserRefusal, 400 | 401 | 404 | 409 | 429 | 501 | 503>> = {
  BAD_REQUEST: 400,
  ADDRESS: 400,
  SESSION_GONE: 404,
  NOT_FOUND: 404,
  TOO_MANY: 429,
  UNSUPPORTED: 501,
  NO_BROWSER: 503,
  VAULT_PROOF: 401,
  NO_LOGIN: 404,
  OTHER_SITE: 409,
  NO_FORM: 409,
  needs_you: 409,
}

type BrowserGround = Pick<Ground, 'settings' | 'store'> & { browser: Worker; vault: Vault }

/** The page beside the chat: what `rules/wire/live-view-routes.ts` promises. `open` takes the routes for whoever has a link. */
export function browserRoutes(open: Hono, liveView: Hono, ground: BrowserGround): void {
  const { settings, store, browser: worker, vault } = ground
  const parked = openParked(store, settings.dataDir)
  const visits = openVisits(store)
  const tasks = openTaskList(store)
  const links = openViewLinks()
  // Makes an absolute address, so that an answer can be opened from anywhere: the path
  // /files/7/a.txt comes out below the live view's own path on the site's origin.
  const here = (context: Context, path: string) =>
    new URL(settings.liveView + path, siteOrigin(context, settings.origin)).href
  const viewOf = (context: Context, { id }: Session) => here(context, `/view/${links.make(id)}`)
  // An empty user counts as none, and the install stands in. Sessions and profiles are looked up
  // under this value, so a request that begins to carry a user asks as another owner than before.
  const owner = (context: Context) => {
    const { install, user } = askerOf(context)
    return user || install
  }

  // An id that belongs to somebody else is refused in the same words as one that is gone, so the
  // answer doesn't tell the two apart.
  function sessionIn(context: Context, id: unknown): Session {
    const session = worker.get(owner(context), textOf(id))
    if (!session) throw closed()
    return session
  }

  /** Runs the work of a route; whatever it throws becomes an answer. */
  const route =
    <Path extends keyof LiveViewAnswers>(
      work: (context: Context, body: Record<string, unknown>) => Promise<Omit<LiveViewAnswers[Path], 'ok'>>,
    ) =>
    async (context: Context): Promise<Response> => {
      // Reading the body is inside the `try` too, so a body that can't be read is refused like any
      // other failure.
      try {
        // A GET hands on an empty record, and its handlers take what they need from the query.
        const body = context.req.method === 'POST' ? recordOf(await readJson(context)) : {}
        return context.json({ ok: true, ...(await work(context, body)) })
      } catch (error) {
        return refuse(context, error)
      }
    }

  // Opens the tab, loads its first page and tells where it has arrived. The address is worked out
  // before a session exists, so one that is refused leaves nothing to tidy up. From then until the
  // page is there the session is this function's to end.
  async function openSession(
    context: Context,
    wish: Omit<SessionWish, 'language'>,
    knownAt: unknown,
    ledFrom: Session | null = null,
    isNamed = false,
  ): Promise<SessionOpened> {
    const { signal } = context.req.raw
    // A blank url stays an empty tab. Words such as "red boats" come back as the address of a
    // search.
    const address = wish.url.trim() ? await worker.address(wish.url) : ''
    // Takes the first language alone: "de-AT,de;q=0.9" gives "de-AT", and "*" or a missing header
    // gives an empty text.
    const language = /^[a-z]{2,3}(?:-[a-z\d]{2,4}){0,2}/i.exec(context.req.header('Accept-Language') ?? '')?.[0] ?? ''
    const session = await worker.open(owner(context), { ...wish, language })
    try {
      // Stands before `go`, so that what it sets already holds for the first page.
      await session.tab.keepTo(sitesIn(knownAt))
      // The picture shows how the rest of it comes.
      if (address) await session.tab.go(address, 1000, isNamed ? 'named' : undefined, ledFrom?.tab.wayTo(address))
      // Whoever has left meanwhile never hears of it, and could not end it.
      if (signal.aborted) throw closed()
    } catch (error) {
      // Catches a failed load as well as the early leaving above. The error goes on to `route`,
      // which makes the answer of it.
      await worker.end(session)
      throw error
    }
    // Read after the load, so url and title are those of the page that came, also where the
    // address asked for led on to another.
    const { url, title, profile } = await session.tab.state()
    const { id, tab } = session
    return {
      ok: true,
      sessionId: id,
      targetId: tab.id,
      engine: 'chromium',
      url,
      title,
      ...(profile && { profile }),
      liveViewUrl: viewOf(context, session),
    }
  }

  liveView.get('/limits', (context) => {
    // Empty as long as the browser can be used; otherwise the sentence that is shown to the user.
    // The budget and the other engines below are fixed figures, and only `browser` tells of this
    // server.
    const reason = worker.trouble()
    return context.json({
      ok: true,
      budgetUsed77: 0,
      budget: { cap: 1000, refuseAt: 900 },
      limits: { usedBrowserTimeSeconds: 0, engines: {} },
      engines: { hyperbrowser: false, browserbase: false, browserless: false },
      browser: { ready: !reason, reason, search: settings.webSearch === 'off' ? '' : settings.webSearch },
    } satisfies BrowserLimits)
  })

  liveView.post(
    '/session',
    route<'/session'>(async (context, { url, profile, size, tongue, zone, knownAt, ledFrom, isNamed }) => {
      // There are just two densities: 1.5 and 3 both become 2, while a missing or unreadable one
      // compares as false and becomes 1.
      const density: 1 | 2 = Number(recordOf(size).density) > 1 ? 2 : 1
      const whose = { url: textOf(url), profile: textOf(profile), zone: textOf(zone) }
      const wish = { ...whose, density, tongue: textOf(tongue) || undefined }
      // Without a usable width and height the wish carries no `size` at all, rather than an empty
      // one.
      const room = sizeOf(recordOf(size).w, recordOf(size).h)
      // An id that is unknown or missing is no error here, unlike in `sessionIn`; the page then
      // simply opens without a way from another one.
      const from = worker.get(owner(context), textOf(ledFrom))
      return openSession(context, room ? { ...wish, size: room } : wish, knownAt, from, isNamed === true)
    }),
  )

  liveView.post(
    '/failover',
    route<'/failover'>(async (context, { fromSessionId, url, profile, tongue, zone, knownAt }) => {
      // May be gone already, which is no reason to refuse: the request's own profile and tongue
      // then have to do.
      const old = worker.get(owner(context), textOf(fromSessionId))
      const whose = textOf(profile) || (old?.profile ?? '')
      // Here the old session goes before the request, the other way round from the profile above.
      const told = old?.tongue ?? (textOf(tongue) || undefined)
      const wish = { url: textOf(url), profile: whose, tongue: told, zone: textOf(zone) }
      const opened = await openSession(context, wish, knownAt)
      // Ended only once the new one stands, so a failure while opening leaves the user the session
      // they had.
      if (old) await worker.end(old)
      return { ...opened, stateRestored: whose !== '' }
    }),
  )

  liveView.post(
    '/view',
    route<'/view'>(async (context, { sessionId }) => {
      return { liveViewUrl: viewOf(context, sessionIn(context, sessionId)) }
    }),
  )

  liveView.post(
    '/close',
    route<'/close'>(async (context, { sessionId }) => {
      // Closing what is gone, or somebody else's, still answers ok, so a client may close twice.
      const session = worker.get(owner(context), textOf(sessionId))
      if (session) await worker.end(session)
      return {}
    }),
  )

  // Runs one named act in a session, for the chat and for holders of a link alike. It waits for
  // any sign-in under way, starts the act, then answers with its result, the state of the tab and,
  // on request, what was shown since a given point.
  const act = async (context: Context, session: Session, body: Record<string, unknown>) => {
    const name = textOf(body.action)
    // Looks at own names only; otherwise "constructor" would find something that every object
    // inherits.
    const action = Object.hasOwn(acts, name) ? acts[name] : undefined
    if (!action) throw new Refusal('UNSUPPORTED', `This browser has no "${name.slice(0, 40)}".`)
    const linkTo = ({ id, name }: { id: string; name: string }) =>
      here(context, `/files/${id}/${encodeURIComponent(name)}`)
    // A login sent along with the act goes first, and the vault is asked only where there is none.
    const loginFor = (address: string) => loginTold(body, address) ?? vault.loginFor(context, body, address)
    // Several may have waited for the same one, and the first of them may sign in again.
    for (let before: Session['signingIn']; before !== session.signingIn; ) {
      // With no sign-in under way both are undefined and the loop never starts. Otherwise it waits
      // for the one it saw, and looks again: if another act has put a new one in its place
      // meanwhile, that is waited for too.
      before = session.signingIn
      await before
    }
    // An act without a task leaves the sites as they were last set.
    if (body.task) await session.tab.keepTo(sitesIn(body.knownAt), recordOf(body.task).isOrder === true)
    // Not awaited yet, because the next line needs the promise while the act still runs.
    const done = action(session, body, { worker, parked, linkTo, loginFor })
    // Set before anything is awaited, so an act that comes next already finds it. The failure is
    // swallowed only for those who wait; the login itself still throws at `await done`.
    if (name === 'login') session.signingIn = done.catch(() => undefined)
    try {
      // The state is read once the act is done, so it tells of the page that the act has led to.
      const told = { ...(await done), state: await session.tab.state() }
      const { upTo } = recordOf(body.task)
      const shown = typeof upTo === 'number' && { shown: session.tab.shown.since(upTo) }
      // The whole answer passes through `strike`, the state and what was shown included, and not
      // just the words of the page.
      return session.unsaid.strike({ ...told, ...shown })
    } catch (error) {
      // Errors quote what was to be done, and pages what they have heard.
      if (error instanceof Error) error.message = session.unsaid.strike(error.message)
      throw error
    }
  }

  liveView.post(
    '/act',
    route<'/act'>(async (context, body) => {
      if (Number(context.req.header('Content-Length')) > longestAct)
        throw new Refusal('BAD_REQUEST', 'That is too much at once.')
      return act(context, sessionIn(context, body.sessionId), body)
    }),
  )

  liveView.post(
    '/shot',
    route<'/shot'>(async (context, { sessionId, held, isAnew }) => {
      const { tab } = sessionIn(context, sessionId)
      // Compared with undefined, so a `held` of 0 still asks for the picture of one held act.
      if (held !== undefined) return tab.pictureFor(Number(held), isAnew === true)
      const picture = await tab.during((page) => withoutSecrets(page, () => tab.pictures.take()), 12_000)
      return picture ?? (await tab.pictures.take())
    }),
  )

  // Stands outside `route`, since its answer is a stream and no JSON. What fails before the stream
  // begins is still refused in the usual form.
  liveView.get('/stream', (context) => {
    try {
      return streamOf(context, sessionIn(context, context.req.query('sessionId')))
    } catch (error) {
      return refuse(context, error)
    }
  })

  liveView.post(
    '/upload',
    route<'/upload'>(async (context, { name, type, data, keepUntil }) => {
      const text = textOf(data)
      // Node skips characters that aren't base64 without a word, so they have to be refused before
      // decoding. The test looks for one single character, which keeps it quick on very long
      // input.
      if (!text || /[^a-z\d+/=\s]/i.test(text))
        throw new Refusal('BAD_REQUEST', 'A file is sent as {name, type, data}.')
      const bytes = Buffer.from(text, 'base64')
      // Counts the decoded bytes; as base64 the largest file is about 35 million characters.
      if (bytes.length > largestParked)
        throw new Refusal('BAD_REQUEST', 'This file is too large: up to 25 MB can be sent.')
      // Keeps a file for at least an hour and at most 31 days from now. A time ten minutes ahead
      // becomes an hour, one a year ahead 31 days, and a missing or unreadable one counts as 0 and
      // so becomes an hour.
      const until = Math.min(Math.max(Date.now() + hour, Number(keepUntil) || 0), Date.now() + month)
      const mime = textOf(type) || 'application/octet-stream'
      const file = await parked.put({ name: textOf(name) || 'file', type: mime, until }, bytes)
      if (!file) throw new Refusal('TOO_MANY', 'There is no room for this file on the server just now.')
      // Uses the name as it was parked. Encoded, a slash or a blank in it stays within one part of
      // the path.
      const url = here(context, `/files/${file.id}/${encodeURIComponent(file.name)}`)
      return { id: file.id, url, name: file.name, bytes: file.bytes }
    }),
  )

  liveView.post(
    '/browser-history',
    route<'/browser-history'>(async (_, { key, url }) => {
      // The key is checked first, so `visits` never gets a bad one. An address that it doesn't
      // take ends in the same refusal.
      if (!isKey(key) || !visits.add(key, textOf(url)))
        throw new Refusal('BAD_REQUEST', 'A visit is sent as {key, url}.')
      return {}
    }),
  )
  liveView.post(
    '/browser-history/clear',
    route(async (_, { key }) => {
      if (!isKey(key)) throw new Refusal('BAD_REQUEST', 'The key is missing.')
      visits.clear(key)
      return {}
    }),
  )
  liveView.get(
    '/browser-history',
    route<'/browser-history?'>(async (context) => {
      // Without `q` the search is for an empty text, which finds every visit of the key.
      const { key, q = '' } = context.req.query()
      if (!isKey(key)) throw new Refusal('BAD_REQUEST', 'The key is missing.')
      return { items: visits.find(key, q) }
    }),
  )

  liveView.post(
    '/tasks',
    route<'/tasks'>(async (_, { key, task }) => {
      // A task that the list doesn't take, such as one without an id, is refused like a bad key.
      if (!isKey(key) || !tasks.add(key, task)) throw new Refusal('BAD_REQUEST', 'A task is sent as {key, task}.')
      return {}
    }),
  )
  liveView.get(
    '/tasks',
    route<'/tasks?'>(async (context) => {
      const key = context.req.query('key')
      if (!isKey(key)) throw new Refusal('BAD_REQUEST', 'The key is missing.')
      return { tasks: tasks.list(key) }
    }),
  )

  liveView.post(
    '/profile/known',
    route<'/profile/known'>(async (context, { profile, urls, zone }) => {
      const addresses = listOf(urls)
        .map(textOf)
        .filter((url) => /^https?:/.test(url) && URL.canParse(url))
      // Cut after the filter, so addresses that can't be used don't take up any of the five
      // places.
      const some = addresses.slice(0, 5)
      return { isKnown: await worker.isKnownAt(owner(context), textOf(profile), some, textOf(zone)) }
    }),
  )
  liveView.post(
    '/profile/clear',
    route<'/profile/clear'>(async (context, { profile }) => {
      // An empty name is passed on and not refused, unlike in a renaming: it stands for more than
      // one profile.
      await worker.clearProfile(owner(context), textOf(profile))
      return {}
    }),
  )
  liveView.post(
    '/profile/rename',
    route<'/profile/rename'>(async (context, { from, to }) => {
      if (!textOf(from) || !textOf(to)) throw new Refusal('BAD_REQUEST', 'A profile is renamed with {from, to}.')
      await worker.renameProfile(owner(context), textOf(from), textOf(to))
      return {}
    }),
  )

  parkedFiles(open, parked)
  links.routes(open, {
    // Looks by id alone, since whoever opens a link needn't be the owner of its session.
    find: (id) => worker.find(id),
    // Goes through `route` just for its answers and refusals; the act gets the body that was
    // handed in here.
    act: (context, session, body) => route<'/act'>(async () => act(context, session, body))(context),
  })
}

/**
 * The length is the only rule for a key: one of 15 characters is refused, one of 16 will do.
 */
function isKey(key: unknown): key is string {
  return typeof key === 'string' && key.length >= 16 && key.length <= 200
}

/**
 * A refusal keeps its own code and sentence. A driver error about a closed page becomes the answer
 * for a session that is gone, and whatever else is thrown becomes PAGE with status 502.
 */
function refuse(context: Context, error: unknown): Response {
  const answer = (code: BrowserRefusal, sentence: string, retryAfterMs?: number) =>
    context.json(
      { ok: false, code, error: sentence, ...(retryAfterMs && { retryAfterMs }) } satisfies BrowserRefused,
      statusOf[code] ?? 502,
    )
  if (error instanceof Refusal) return answer(error.code, error.message, error.retryAfterMs)
  const text = messageOf(error)
  if (/Target (?:page, context or browser|closed)|has been closed/.test(text)) {
    // Calls itself once more at most, as `closed()` is a refusal and leaves at the first check.
    return refuse(context, closed())
  }
  // The text of the error stays in the log, cut to its first line; the client gets a fixed
  // sentence.
  console.warn('The browser:', text.split('\n')[0])
  return answer('PAGE', "The page doesn't answer.")
}
