import { type Sending, unpack } from '#rules/pages/read-request'
import type { Desk } from '../desks'
import { isQuestion } from '../gate/announced'
import { leavesUnread } from '../gate/leaves-unread'
import type { RequestGate } from '../gate/request-gate'
import type { Waiting } from '../gate/what-has-left'
import { lookIntoJar } from './cookie-jar'
import { type Asker, takeAnswer, waitingFor } from './let-out'
import { isForPage, type Paused, wayFor } from './paused-request'
import { noteStuck } from './stuck-pages'
import { isTheirs, order, remember, sentBefore, type Traffic } from './traffic'
import { unpackedBody } from './unpacked-body'
import { deskOf, gateFor } from './whose-request'
import { goesWithoutGate } from './without-gate'

/**
 * The browser stops each request, and each answer to one, and brings it here. It stays stopped until it is told to go on.
 *
 * 1. `takePaused` finds out who asks: a page, a new window or a worker (`whose-request.ts`).
 * 2. `decide` sends on what was weighed already (`without-gate.ts`).
 * 3. `bringBeforeGate` writes down all that the request says. Then the gate weighs it (`gate/may-be-sent.ts`).
 */
export async function takePaused(traffic: Traffic, paused: Paused): Promise<void> {
  const { frames, heard } = traffic
  const { frameId, request } = paused
  if (paused.responseErrorReason || paused.responseStatusCode !== undefined) return takeAnswer(traffic, paused)
  const isPage = frames.has(frameId)
  const desk = await deskOf(traffic, frameId, request.headers.Referer)
  if (desk && frameId === desk.mainFrame && paused.resourceType === 'Document') {
    paused.leaves = desk.page
    noteStuck(desk.page, paused)
  }
  if (desk?.isWatched) paused.told = heard.withKnownPage(request.headers, frameId)
  if (desk?.isWatched && desk.pressedAt > 0) await lookIntoJar(traffic, desk, request.url)
  if (paused.told) request.headers = paused.told
  const shown = isPage ? undefined : await shownIn(traffic, frameId)
  decide(traffic, paused, { desk, from: isPage ? 'page' : shown === undefined ? 'worker' : 'window' }, shown)
}

/** The address that a new window shows so far. Undefined where this is no window, but a worker. */
const shownIn = ({ session }: Traffic, targetId: string) =>
  session.send('Target.getTargetInfo', { targetId }).then(
    ({ targetInfo }) => (targetInfo.type === 'page' ? targetInfo.url : undefined),
    () => undefined,
  )

function decide(traffic: Traffic, paused: Paused, { desk, from }: Asker, shown = ''): void {
  const by = noteAddress(traffic, paused, desk)
  if (goesWithoutGate(traffic, paused)) return
  if (isForPage(paused)) notePressedFor(traffic, paused, desk?.gate ?? traffic.nobody, shown)
  const asker = { desk, from, by }
  const waiting = waitingFor(traffic, paused, asker)
  const isLedOn = paused.request.method === 'GET' && Boolean(paused.redirectedRequestId)
  if (leavesUnread('where an answer leads', isLedOn)) void waiting.letOut()
  else bringBeforeGate(traffic, paused, asker, waiting)
}

/** Gives the address whose answer has led there, if any. */
function noteAddress(traffic: Traffic, paused: Paused, desk: Desk | undefined): string | undefined {
  const { addresses, done } = traffic
  const by = addresses.get(paused.redirectedRequestId ?? '')
  if (by && isTheirs(traffic, desk)) done.forget(by)
  if (paused.resourceType === 'Document') remember(addresses, paused.requestId, paused.request.url)
  return by
}

/** Notes whether a press asks for this page, since a file may come in its place. In a new window that shows a page already, nobody has pressed anything yet. */
function notePressedFor({ frames, pressedFor }: Traffic, paused: Paused, gate: RequestGate, shown: string): void {
  const { requestId, frameId, request, redirectedRequestId = '' } = paused
  const asks = frames.get(frameId)?.gate ?? gate
  const isPressed = pressedFor.get(redirectedRequestId) ?? (!/^https?:/.test(shown) && asks.bringsFile())
  pressedFor.delete(request.url)
  for (const key of [requestId, request.url]) remember(pressedFor, key, isPressed)
}

function bringBeforeGate(traffic: Traffic, paused: Paused, { desk, from }: Asker, waiting: Waiting): void {
  const { announced, heard } = traffic
  const { request } = paused
  const { method, url, headers } = request
  const it = unpack(wayFor(paused, desk?.page.url() ?? ''), method, url, unpackedBody(request), headers)
  const gate = gateFor(traffic, desk, it)
  if (isQuestion(request) && gate.isOpen(it))
    return void order(traffic, paused, 'fulfillRequest', announced.welcome(request))
  const letOut: Waiting['letOut'] = (one) => {
    heard.tell(it)
    return waiting.letOut(one)
  }
  // These are read only when the gate wants them: the browser may tell of a cookie a moment after the request that takes it along.
  const whole = Object.defineProperties(
    { ...it, ...sourceOf(traffic, paused, { desk, from }) },
    {
      news: { get: () => heard.newIn(it) },
      cookies: { get: () => heard.cookiesFor(url) },
    },
  )
  gate.weigh(whole, { ...waiting, letOut })
}

const mute = /^(?:Image|Ping|Stylesheet|Font|Media|TextTrack|Prefetch|CSPViolationReport)$/

/** Where the request comes from, and whether its page gets the answer. */
function sourceOf(traffic: Traffic, paused: Paused, { desk, from }: Asker): Partial<Sending> {
  const { frameId, request, resourceType } = paused
  const { method, headers, urlFragment: mark } = request
  const isPage = isForPage(paused)
  const isFrame = from === 'page' && resourceType === 'Document' && frameId !== desk?.mainFrame
  // A page may read the answer of another site only where its request tells its own address (`Origin`).
  const isMute =
    mute.test(resourceType) || (/^(?:XHR|Fetch)$/.test(resourceType) && method === 'GET' && !headers.Origin)
  return {
    ...(isPage && !isFrame && mark && { mark }),
    ...(sentBefore(traffic, paused) && { isLedOn: true }),
    ...(isMute && { isMute }),
    ...(/^(?:Script|Stylesheet|Font)$/.test(resourceType) && { isNeeded: true }),
    ...(from === 'window' && isPage && { isWindow: true }),
    ...(isFrame && { isFrame }),
    ...(from === 'worker' && { isByWorker: true }),
  }
}
