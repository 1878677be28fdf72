import { originOf } from '../desks'
import { leavesUnread } from '../gate/leaves-unread'
import { goOn } from './let-out'
import { asSent, headersOf, isIcon, type Paused } from './paused-request'
import { order, sentBefore, type Traffic } from './traffic'

/**
 * What no gate weighs any more, since it was weighed before or never leaves. The first that fits sends it on from here, or ends it. Besides, only where an
 * answer has led goes on unweighed (`decide` in `weigh-request.ts`).
 */
const ways = [replacesPage, isAtEndOfWay, isLetOutBefore, isMereIcon, isOfViewer, isOnceMore]

export const goesWithoutGate = (traffic: Traffic, paused: Paused): boolean => ways.some((way) => way(traffic, paused))

/** It was weighed where a page has asked for it, and comes here in the place of that. */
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

/** Another host leads on what takes no redirect. */
function isAtEndOfWay(traffic: Traffic, paused: Paused): boolean {
  const end = traffic.announced.endOfWay(paused)
  if (end) void order(traffic, paused, 'fulfillRequest', end)
  return end !== null
}

/** It was led to its own address once more, so that the browser asks the other host in earnest. */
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

/** The browser has its own viewer of letters on this computer, and no site hears what that is made of. */
function isOfViewer(traffic: Traffic, paused: Paused): boolean {
  const isOwn = /^chrome(?:-extension)?:/.test(paused.request.url)
  if (isOwn) void order(traffic, paused, 'continueRequest')
  return leavesUnread('what the browser has for its own viewer', isOwn)
}

/** The same once more, at an address with a stroke behind it: its site could have done that itself. */
function isOnceMore(traffic: Traffic, paused: Paused): boolean {
  const { networkId = '', request, resourceType } = paused
  const before = sentBefore(traffic, paused)
  const isSame = before !== undefined && resourceType !== 'Document' && originOf(before) === originOf(request.url)
  const interceptResponse = traffic.out.has(networkId)
  if (isSame) void order(traffic, paused, 'continueRequest', { interceptResponse, ...headersOf(paused) })
  return leavesUnread('the same once more at another address of its host', isSame)
}
