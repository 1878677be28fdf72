import { heldName } from './hold-workers'
import { leaveNow } from './leave'

/**
 * What a page's scripts send by the functions that `hold.ts` has changed waits there. All else that they find, such as a picture in new
 * markup, or a fetch from a frame of its own, Chrome itself stops while the assistant works in that tab: it lets through only what the gate has let
 * out. What was stopped is weighed like all else (`meet` in `page-gate.ts`).
 */
interface Wall {
  /** What a page shows of others has no gate that could let anything out. */
  site: string
  /** Those of its frames in which something was pressed. */
  framed: readonly string[]
  pressedAt: number
  /** Else the assistant only reads there. */
  isPressed: boolean
  /** What the gate has let out. */
  free: Map<string, Free>
  /** The user has said yes to the press that was just made, and what they have ordered hasn't left. */
  isOpen: boolean
  /** So often each was stopped. */
  stopped: Map<string, number>
  /** The rules by which its page may ask for anything just now. */
  asks: Set<number>
}
interface Free {
  /** One yes lets out one, and of that only Chrome tells when it has gone. */
  isAgreed: boolean
  leave(): void
}
const walls = new Map<number, Wall>()
const newWall = (site: string, framed: readonly string[] = []): Wall => ({
  ...{ site, framed, pressedAt: Date.now(), isPressed: true, isOpen: false },
  ...{ free: new Map(), stopped: new Map(), asks: new Set() },
})
/**
 * In milliseconds, until what was let out has left: at once, or when its control is pressed again. What a press does at once belongs to it, and some
 * sites wait with an order for as long as it can be undone.
 */
const patience = { free: 5000, again: 20_000, press: 1000, undo: 15_000, itself: 3000, often: 12_000 }

const { declarativeNetRequest: net } = chrome
type Rule = chrome.declarativeNetRequest.Rule
type Condition = Rule['condition']
type Kind = `${chrome.webRequest.ResourceType}`
/** Without its scripts, styles and letters a page would break. */
export const walled = ['xmlhttprequest', 'ping', 'websocket', 'csp_report', 'other', 'image'] as Kind[]
const resourceTypes = walled as Condition['resourceTypes']
/** What a page shows, whatever way it has put that there. Another site would hear by the address of its part what was pressed. */
export const shown = ['sub_frame', 'object', 'media'] as Kind[]
const shownTypes = shown as Condition['resourceTypes']
const methods = (...all: string[]) => all as Condition['requestMethods']

export const noTab = -1

const takeAway = (removeRuleIds: number[]) => net.updateSessionRules({ removeRuleIds })

const heldId = 1
let lastId = heldId
/** Chrome goes on stopping while this worker rests, who knows nothing of that afterwards. */
const isReady = (async () => {
  const all = await net.getSessionRules()
  for (const { id, action, condition } of all) {
    lastId = Math.max(lastId, id)
    const tabId = condition.tabIds?.find((one) => one !== noTab)
    const [site, ...framed] = condition.initiatorDomains ?? []
    if (action.type === 'block' && tabId && site) walls.set(tabId, newWall(site, framed))
  }
  await takeAway(all.filter(({ action }) => action.type === 'allow').map(({ id }) => id))
})()

/** Those in place of which it comes go in the same moment. */
async function put(type: 'block' | 'allow', condition: Condition, removeRuleIds: number[] = []): Promise<number> {
  await isReady
  lastId += 1
  const id = lastId
  const priority = type === 'allow' ? 2 : 1
  await net.updateSessionRules({ removeRuleIds, addRules: [{ id, priority, action: { type }, condition } as Rule] })
  return id
}

async function rulesOf(tabId: number, type?: 'block'): Promise<number[]> {
  const all = await net.getSessionRules()
  const isIts = ({ id, action, condition, priority }: Rule) =>
    id !== heldId && condition.tabIds?.includes(tabId) && priority !== aboveAll && (!type || action.type === type)
  return all.filter(isIts).map(({ id }) => id)
}

/** Pages of the tabs that the user has given away learn so as they come, unless a policy of theirs would bind our part of their workers, too. */
export function tellHeld(): Promise<void> {
  return navigator.locks.request('tell held', async () => {
    const tabIds = Object.keys((await leaveNow()).held).map(Number)
    const responseHeaders = [{ header: 'server-timing', operation: 'append', value: heldName }]
    const policies = ['content-security-policy', 'content-security-policy-report-only']
    const excludedResponseHeaders = policies.map((header) => ({ header, values: ['*-src*', '*trusted-types*'] }))
    const condition = { tabIds, resourceTypes: ['main_frame', 'sub_frame'], excludedResponseHeaders }
    const rule = { id: heldId, priority: 1, action: { type: 'modifyHeaders', responseHeaders }, condition } as Rule
    await net.updateSessionRules({ removeRuleIds: [heldId], addRules: tabIds.length > 0 ? [rule] : [] })
  })
}

const aboveAll = 3
const keptOut = new Map<number, ReadonlySet<string>>()
/**
 * A worker and an event stream try again by themselves what the user has refused, also once the tab is theirs again. So its address stays closed to them as
 * long as its page is there, whose own scripts mark what they may send (`markOwn`). What was kept out before no longer is.
 */
export function keepOut(tabId: number, refused: readonly Pick<Pass, 'method' | 'url'>[]): Promise<void> {
  // What they press right after the page came back to them is told last.
  return navigator.locks.request('kept out', () => keepOutNow(tabId, refused))
}
async function keepOutNow(tabId: number, refused: readonly Pick<Pass, 'method' | 'url'>[]): Promise<void> {
  await isReady
  const isIts = ({ condition, priority }: Rule) => priority === aboveAll && condition.tabIds?.includes(tabId)
  const removeRuleIds = (await net.getSessionRules()).filter(isIts).map(({ id }) => id)
  const rule = (condition: Condition) => {
    lastId += 1
    return { id: lastId, priority: aboveAll, action: { type: 'block' }, condition } as Rule
  }
  const all = new Map(refused.map((one) => [nameOf(one), one]))
  keptOut.set(tabId, new Set(all.keys()))
  const rules = Array.from(all.values(), async ({ method, url }) => {
    const condition = { urlFilter: `${filterOf(url)}|`, requestMethods: methods(method.toLowerCase()), resourceTypes }
    const own = rule({ ...condition, tabIds: [tabId] })
    // A worker that pages share belongs to no tab.
    const site = siteAt(url)
    return (await isAlone(tabId, site))
      ? [own, rule({ ...condition, tabIds: [tabId, noTab], requestDomains: [site] })]
      : [own]
  })
  const addRules = (await Promise.all(rules)).flat()
  if (removeRuleIds.length + addRules.length > 0) await net.updateSessionRules({ removeRuleIds, addRules })
}

export const siteAt = (url: string): string => new URL(url).hostname.replace(/^www\./, '')

/** Until something was pressed there, a page may ask for whatever it wants: its address was read, or is the user's own. `inFrame`: the site of the frame in which something is. */
export async function raiseWall(tabId: number, url: string, isPressed: boolean, inFrame = ''): Promise<void> {
  await isReady
  const before = walls.get(tabId)
  if (!isPressed && before) return
  const site = siteAt(url)
  // What was let out just before is still on its way.
  const { free, stopped, asks } = before ?? newWall(site)
  const sites = [...new Set([site, ...(before?.framed ?? []), ...(inFrame ? [inFrame] : [])])]
  walls.set(tabId, { ...newWall(site, sites.slice(1)), isPressed, free, stopped })
  const condition = { initiatorDomains: sites, resourceTypes }
  const excludedRequestMethods = methods('get')
  const asksFreely = !isPressed && { excludedRequestMethods }
  await put('block', { ...condition, tabIds: [tabId], ...asksFreely }, [...(await rulesOf(tabId, 'block')), ...asks])
  const ofParts = { initiatorDomains: sites, resourceTypes: shownTypes }
  await put('block', { ...ofParts, tabIds: [tabId], ...asksFreely })
  // A song comes piece by piece for as long as it plays.
  for (const song of isPressed ? (playing.get(tabId) ?? []) : [])
    await put('allow', { tabIds: [tabId], urlFilter: `${filterOf(song)}|`, resourceTypes: ['media' as never] })
  // What the worker of a site sends belongs to no tab, and may be for another one of the user's.
  const ofWorker = { ...condition, tabIds: [tabId, noTab], requestDomains: [site], excludedRequestMethods }
  if (await isAlone(tabId, site)) await put('block', ofWorker)
  // Now all of it is stopped, and weighed.
  if (isPressed) await keepOut(tabId, [])
  // Another page may have come meanwhile.
  if (!walls.has(tabId)) await takeAway(await rulesOf(tabId))
}

/** Nobody weighs any more what was stopped. As before any press, a page may ask for whatever it wants. */
export async function lowerWall(tabId: number): Promise<void> {
  const wall = walls.get(tabId)
  if (!wall) return
  walls.delete(tabId)
  await raiseWall(tabId, `https://${wall.site}`, false)
}

/** What has played in each tab before anything was pressed there. */
const playing = new Map<number, Set<string>>()
const filterOf = (url: string) => url.replace(/^\w+:\/\//, '||')

const isOf = (site: string, url = '') => {
  const { hostname } = new URL(URL.canParse(url) ? url : 'http://-')
  return hostname === site || hostname.endsWith(`.${site}`)
}
async function isAlone(tabId: number, site: string): Promise<boolean> {
  return !(await chrome.tabs.query({})).some(({ id, url }) => id !== tabId && isOf(site, url))
}

/** The user has gone to that address in a tab of their own. */
export async function shareWorker(url: string): Promise<void> {
  const isIts = ({ condition }: Rule) => condition.requestDomains?.some((site) => isOf(site, url))
  if (walls.size > 0) await takeAway((await net.getSessionRules()).filter(isIts).map(({ id }) => id))
}

export const hasWall = (tabId: number): boolean => walls.has(tabId)

const came = new Map<number, Set<string>>()
/** Undefined for a page that is on its way: it has none yet. */
export function notePicture(tabId: number, url?: string): void {
  const known = url ? came.get(tabId) : undefined
  came.set(tabId, new Set([...(known ?? []), ...(url ? [url] : [])].slice(-mostPictures)))
}
const mostPictures = 500
/** Whoever reads a picture for the user asks for it anew. After a press, its site may hear by that what was pressed: so only what has come there is read. */
export const mayReadPicture = (tabId: number, url: string): boolean =>
  walls.get(tabId)?.isPressed !== true || came.get(tabId)?.has(url) === true

export async function dropWall(tabId: number): Promise<void> {
  await isReady
  if (walls.delete(tabId)) await takeAway(await rulesOf(tabId))
}

/** For a press to which the user has agreed, until what they have ordered has left. */
export async function openWallFor(tabId: number, press: () => Promise<unknown>): Promise<void> {
  const wall = walls.get(tabId)
  if (!wall) return void (await press())
  wall.isOpen = true
  await takeAway(await rulesOf(tabId, 'block'))
  const end = Date.now() + patience.undo
  const close = () => {
    // It may have led on, or something else was pressed.
    if (walls.get(tabId) !== wall) return
    if (wall.isOpen && Date.now() < end) setTimeout(close, patience.press)
    else void raiseWall(tabId, `https://${wall.site}`, true)
  }
  try {
    await press()
  } finally {
    setTimeout(close, patience.press)
  }
}

export interface Pass {
  method: string
  url: string
  isSocket?: boolean
  /** It was stopped, and is sent once its control is pressed again. */
  isAgain?: boolean
  /** The user has said yes to it. */
  isDeed?: boolean
  /** The page says it all the time, with other numbers. */
  isHabit?: boolean
}
const nameOf = ({ method, url }: Pick<Pass, 'method' | 'url'>) =>
  `${method} ${url.replace(/^ws/, 'http').replace(/#.*/s, '')}`

export async function letThrough(tabId: number, pass: Pass): Promise<void> {
  await isReady
  const wall = walls.get(tabId)
  if (!wall) return
  const address = filterOf(pass.url)
  const urlFilter = `${pass.isHabit ? address.replace(/(?<=\/.*)\d+/g, '*') : address}|`
  // A socket has no method. And another site is asked first by Chrome whether it takes that.
  const requestMethods = methods(pass.method.toLowerCase(), 'options')
  const own = await put('allow', { tabIds: [tabId, noTab], urlFilter, ...(!pass.isSocket && { requestMethods }) })
  if (pass.isHabit) return
  const name = nameOf(pass)
  const one: Free = {
    isAgreed: Boolean(pass.isAgain && pass.isDeed),
    leave() {
      if (wall.free.get(name) === one) wall.free.delete(name)
      void takeAway([own])
    },
  }
  wall.free.set(name, one)
  setTimeout(one.leave, pass.isAgain ? patience.again : patience.free)
}

/** Where an answer leads is no further step, and nobody knows it beforehand. So until it is there the page may ask for anything, but tell nothing. */
async function letAsk(tabId: number, { asks }: Wall): Promise<() => void> {
  const id = await put('allow', { tabIds: [tabId], requestMethods: methods('get') })
  asks.add(id)
  const end = () => {
    if (asks.delete(id)) void takeAway([id])
  }
  // Some answers never end.
  setTimeout(end, patience.free)
  return end
}

interface Sent {
  type: string
  method: string
  url: string
  initiator?: string
}

/** The page sends something. Gives what is to be done once that is over, which says whether it has gone past the gate. */
export function follow(tabId: number, sent: Sent): (isStopped: boolean) => boolean {
  const wall = walls.get(tabId)
  if (sent.type === 'media' && !wall) playing.set(tabId, new Set([...(playing.get(tabId) ?? []), sent.url].slice(-5)))
  const name = nameOf(sent)
  if (!wall) return (isStopped) => isStopped && keptOut.get(tabId)?.has(name) === true
  if (![wall.site, ...wall.framed].some((site) => isOf(site, sent.initiator))) return () => false
  const one = wall.free.get(name)
  const { isOpen } = wall
  const isOrder = sent.type !== 'image' && (one ? one.isAgreed : isOpen)
  const arrived = one || isOrder ? letAsk(tabId, wall) : undefined
  if (isOrder) one?.leave()
  if (isOrder && isOpen) void raiseWall(tabId, `https://${wall.site}`, true)
  return (isStopped) => {
    void arrived?.then((arrive) => arrive())
    if (isStopped) wall.stopped.set(name, (wall.stopped.get(name) ?? 0) + 1)
    // Others may stop what was let out here.
    return isOrder ? !isStopped : !one && (isStopped || isOpen)
  }
}

/** Many a page tries again by itself what was stopped. To press its control once more would order it twice. */
export async function hasGoneByItself(tabId: number): Promise<boolean> {
  const { free, stopped } = walls.get(tabId) ?? {}
  const agreed = [...(free ?? [])].find(([, { isAgreed }]) => isAgreed)
  if (!free || !agreed) return false
  const [name, one] = agreed
  const end = Date.now() + ((stopped?.get(name) ?? 0) > 1 ? patience.often : patience.itself)
  while (free.get(name) === one && Date.now() < end) await new Promise((goOn) => setTimeout(goOn, 100))
  return free.get(name) !== one
}

/** The page has asked for it by itself before anything was pressed. */
export const isBeforePress = (tabId: number, at = Infinity): boolean => at < (walls.get(tabId)?.pressedAt ?? 0)
