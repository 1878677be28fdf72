import { originOf } from '../desks'
import { leavesUnread } from '../gate/leaves-unread'
import { goOn } from './let-out'
import { asSent, headersOf, isIcon, type Paused } from './paused-request'
import { order, sentBefore, type Traffic } from './traffic'

/**
 * The requests that no gate weighs, because they were weighed before or never leave this computer. The first of these functions that fits sends the request on,
 * or ends it. There is one more such way: `decide` in `weigh-request.ts` lets go on what an answer has led elsewhere.
 */
const ways = [replacesPage, isAtEndOfWay, isLetOutBefore, isMereIcon, isOfViewer, isOnceMore]

export const goesWithoutGate = (traffic: Traffic, paused: Paused): boolean => ways.some((way) => way(traffic, paused))

/** The gate has let this out in the user's page. Since its site may not know the user, another page that is nobody's now asks for it instead. */
function replacesPage(traffic: Traffic, paused: Paused): boolean {
  const { handedOver, out, heard } = traffic
  const { frameId, networkId = '', request, resourceType } = paused
  const taken = resourceType === 'Document' ? handedOver.get(frameId) : undefined
  if (!taken) return false
  handedOver.delete(frameId)
  if (taken.out) out.set(networkId, taken.out)
  const form = taken.method === 'GET' ? headersOf(paused) : asSent(taken, request.headers)
  heard.note(request.url)
  void order(traffic, paused, 'continueRequest', { interceptResponse: taken.out !== undefined, ...form })
  return leavesUnread('a page that was weighed where it was asked for', true)
}

/** This request may not be redirected, and the other host has led it on. So it ends here. */
function isAtEndOfWay(traffic: Traffic, paused: Paused): boolean {
  const end = traffic.announced.endOfWay(paused)
  if (end) void order(traffic, paused, 'fulfillRequest', end)
  return end !== null
}

/**
 * The gate had answered the browser's question whether this may be sent, in place of the host (`announced.ts`). Now that it may, the browser was led to the
 * same address once more, to ask the host itself.
 */
function isLetOutBefore(traffic: Traffic, paused: Paused): boolean {
  const led = traffic.announced.take(paused.request, paused.networkId ?? '')
  if (led) void goOn(traffic, paused, led.out)
  return leavesUnread('what was let out before', led !== undefined)
}

function isMereIcon(traffic: Traffic, paused: Paused): boolean {
  const isMere = isIcon(paused)
  if (isMere) void order(traffic, paused, 'failRequest', { errorReason: 'Aborted' })
  return isMere
}

/** Chromium shows some files by a viewer of its own, whose parts lie on this computer. */
function isOfViewer(traffic: Traffic, paused: Paused): boolean {
  const isOwn = /^chrome(?:-extension)?:/.test(paused.request.url)
  if (isOwn) void order(traffic, paused, 'continueRequest')
  return leavesUnread('what the browser has for its own viewer', isOwn)
}

/** The answer has led to another address of the same host, such as one with “/” at its end. That host has the request already. */
function isOnceMore(traffic: Traffic, paused: Paused): boolean {
  const { networkId = '', request, resourceType } = paused
  const before = sentBefore(traffic, paused)
  const isSame = before !== undefined && resourceType !== 'Document' && originOf(before) === originOf(request.url)
  const interceptResponse = traffic.out.has(networkId)
  if (isSame) void order(traffic, paused, 'continueRequest', { interceptResponse, ...headersOf(paused) })
  return leavesUnread('the same once more at another address of its host', isSame)
}
