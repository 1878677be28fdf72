import { type Sending, unpack } from '#rules/pages/read-request'
import type { Desk } from '../desks'
import { isQuestion } from '../gate/announced'
import { leavesUnread } from '../gate/leaves-unread'
import type { RequestGate } from '../gate/request-gate'
import type { Waiting } from '../gate/what-has-left'
import { lookIntoJar } from './cookie-jar'
import { type Asker, takeAnswer, waitingFor } from './let-out'
import { isForPage, type Paused, wayFor } from './paused-request'
import { isTheirs, order, remember, sentBefore, type Traffic } from './traffic'
import { unpackedBody } from './unpacked-body'
import { deskOf, gateFor } from './whose-request'
import { goesWithoutGate } from './without-gate'

/** Each request that the browser has stopped, and each answer to one, comes by here. What isn't told to go on stays where it is. */
export async function takePaused(traffic: Traffic, paused: Paused): Promise<void> {
  const { frames, heard } = traffic
  const { frameId, request } = paused
  if (paused.responseErrorReason || paused.responseStatusCode !== undefined) return takeAnswer(traffic, paused)
  const isPage = frames.has(frameId)
  const desk = await deskOf(traffic, frameId, request.headers.Referer)
  if (desk?.isWatched) paused.told = heard.withKnownPage(request.headers, frameId)
  if (desk?.isWatched && desk.pressedAt > 0) await lookIntoJar(traffic, desk, request.url)
  if (paused.told) request.headers = paused.told
  const shown = isPage ? undefined : await shownIn(traffic, frameId)
  decide(traffic, paused, { desk, from: isPage ? 'page' : shown === undefined ? 'worker' : 'window' }, shown)
}

/** The address of what a window shows so far. Undefined for what is none: a frame has no target of its own, or is none. */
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

/** A window that is more than the way to a file has been pressed in by nobody yet. On a busy machine it may not even be known. */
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
  // A cookie may be told of a moment after what takes it along.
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

/** Whence it comes, and whether its page hears an answer. */
function sourceOf(traffic: Traffic, paused: Paused, { desk, from }: Asker): Partial<Sending> {
  const { frameId, request, resourceType } = paused
  const { method, headers, urlFragment: mark } = request
  const isPage = isForPage(paused)
  const isFrame = from === 'page' && resourceType === 'Document' && frameId !== desk?.mainFrame
  // Whoever may read the answer of another site has to say who they are.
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
