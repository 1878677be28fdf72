import type { Press } from '#rules/pages/press'
import { unpack } from '#rules/pages/read-request'
import { fileNameOf } from '#rules/pages/saved-file'
import { type Habits, openHabits, type Said } from '#rules/pages/sent-all-the-time'
import type { Asked, HeldSending, SavedFile, SentSending, StayedSending } from '#rules/wire/live-view-routes'
import type { SayAhead } from '../../server/live-view/gate/waiting-questions'
import type { Refusal } from './kept-out'
import { isVexora, keep, keptOf, type Leave, leaveNow } from './leave'
import type { Left as LeftPage } from './page-before'
import type { PageGate } from './page-gate'
import { openWakefulness } from './stay-awake'
import {
  dropWall,
  follow,
  hasGoneByItself,
  hasWall,
  isBeforePress,
  keepOut,
  letThrough,
  lowerWall,
  noTab,
  notePicture,
  openWallFor,
  raiseWall,
  shareWorker,
  shown,
  siteAt,
  tellHeld,
  walled,
} from './wall'

/** What the pages in held tabs want to send: they keep it themselves, and this asks all frames of a tab. */

/** What each tab has sent by itself since its page came: nobody has pressed there yet. */
const habits = new Map<number, Habits>()
const stayAwake = openWakefulness(() => chrome.runtime.getPlatformInfo())
const listeners = new Map<number, { end(): void; listenToWorker(site: string): void }>()
type Details = Parameters<Parameters<typeof chrome.webRequest.onBeforeRequest.addListener>[0]>[0]
type Ended = chrome.webRequest.OnCompletedDetails | chrome.webRequest.OnErrorOccurredDetails

/** Only to tabs that the user has given away, and as long as they are. */
export function listenToHeld(): void {
  const follow = (leave: Partial<Leave> = {}) => {
    const held = Object.keys(leave.held ?? {}).map(Number)
    void tellHeld()
    for (const tabId of listeners.keys()) if (!held.includes(tabId)) stopListening(tabId)
    for (const tabId of held) if (!listeners.has(tabId)) void takeUp(tabId)
    if (held.length === 0) void navigator.locks.request(lock, () => chrome.scripting.unregisterContentScripts())
  }
  // After each rest this worker begins anew.
  void leaveNow().then(follow)
  chrome.storage.session.onChanged.addListener(({ leave }) => {
    // What has left a page is noted there too.
    if (leave) follow(leave.newValue as Leave | undefined)
  })
  const restAll = async (tabId: number) => {
    const { held, by } = await leaveNow()
    if (tabId === by) for (const id of Object.keys(held)) void rest(Number(id))
  }
  chrome.tabs.onRemoved.addListener(restAll)
  chrome.tabs.onUpdated.addListener(async (tabId, { url, status }) => {
    if (status === 'loading') void restAll(tabId)
    if (!(url || status === 'complete')) return
    const { held, origin } = await leaveNow()
    if (!(tabId in held) && url) return shareWorker(url)
    if (!(tabId in held) || isVexora((await chrome.tabs.get(tabId)).url ?? '', origin)) return
    if (url) await prepareSite(url)
    // A page may lead on by itself before anybody has asked what it says.
    if (status === 'complete') await placeScript('page.js', { tabId }).catch(() => undefined)
  })
}

/** What has led from one page to the next. No site gets to know it, so it isn't kept there. */
const leftPages = new Map<string, LeftPage>()
/** In milliseconds. The next page may ask before the former has told. */
const patience = { left: 60_000, told: 1000, sent: 50 }

/** A tab is the user's again, or its page goes on by itself. `refused` is what they have refused there, as far as it is known already. */
async function keepRefused(tabId: number, refused?: readonly Refusal[]): Promise<void> {
  const func = () => (globalThis as Page).vexoraGate?.refused() ?? []
  const script = { target: { tabId }, func, injectImmediately: true }
  // A page that stands still keeps nobody from having it back.
  const late = new Promise<[]>((goOn) => setTimeout(goOn, patience.told, []))
  const [answer] = refused ? [] : await Promise.race([chrome.scripting.executeScript(script).catch(() => []), late])
  await keepOut(tabId, refused ?? answer?.result ?? []).catch(() => undefined)
}

/** Only while the assistant works there. */
async function pressIn(tabId: number): Promise<Press | null> {
  const func = () => (globalThis as Page).vexoraGate?.latest()
  const script = { target: { tabId }, func, injectImmediately: true }
  const [answer] = hasWall(tabId) ? await chrome.scripting.executeScript(script).catch(() => []) : []
  return answer?.result ?? null
}

const giveBack = (tabId: number, refused?: readonly Refusal[]) =>
  keepRefused(tabId, refused).then(() => dropWall(tabId))

chrome.runtime.onMessage.addListener(({ type, pass, refused }, { tab }, answer) => {
  if (type === 'vexora-within') return void answer(hasWall(tab!.id!))
  if (type === 'vexora-press') {
    void pressIn(tab!.id!).then(answer)
    return true
  }
  if (type !== 'vexora-pass' && type !== 'vexora-open') return
  void (pass ? letThrough(tab!.id!, pass) : giveBack(tab!.id!, refused)).finally(() => answer(null))
  return true
})

chrome.runtime.onMessage.addListener(({ type, left, at }, { tab, frameId, origin }, answer) => {
  const place = `${tab?.id} ${frameId} ${origin}`
  if (type === 'vexora-left') {
    leftPages.set(place, left)
    if (frameId === 0) void keepOut(tab!.id!, [])
    setTimeout(() => leftPages.get(place) === left && leftPages.delete(place), patience.left)
  }
  if (type !== 'vexora-before') return
  const end = Date.now() + patience.told
  const look = () => {
    const found = leftPages.get(place)
    if (found?.at === at || Date.now() > end) answer(found?.at === at ? found : null)
    else setTimeout(look, 10)
  }
  look()
  return true
})

const lock = 'sites'

/**
 * Many pages keep the browser's functions for themselves as soon as they come. What is placed there does nothing yet. It is placed once for all
 * sites: Chrome hands all that is placed anywhere to each page of the user, whenever some of that changes.
 */
export async function prepareSite(url: string): Promise<void> {
  const { hostname, protocol } = new URL(url)
  if (!protocol.startsWith('http')) return
  await tellHeld()
  // Many an address leads on to another one of its site, and a frame that a page writes itself has none.
  const site = `*://*.${hostname.replace(/^www\./, '')}/*`
  const where = { allFrames: true, matchOriginAsFallback: true }
  const when = { runAt: 'document_start', persistAcrossSessions: false } as const
  const place = async () => {
    const before = await chrome.scripting.getRegisteredContentScripts()
    const sites = before.flatMap(({ matches = [] }) => matches)
    if (sites.includes(site)) return
    const scripts = (['hold.js', 'page-gate.js'] as const).map((file) => ({
      ...{ id: `${sites.length} ${file}`, js: [file], matches: [...sites, site], world: worlds[file][0] },
      ...where,
      ...when,
    }))
    await chrome.scripting.registerContentScripts(scripts)
    // Only now, or a page that comes at this moment would have neither.
    if (before.length > 0) await chrome.scripting.unregisterContentScripts({ ids: before.map(({ id }) => id) })
  }
  await navigator.locks.request(lock, place).catch(() => undefined)
}

/** One that the user has given away leads on to pages that have to be held from their beginning. */
async function takeUp(tabId: number): Promise<void> {
  listenTo(tabId)
  const { url = '' } = await chrome.tabs.get(tabId)
  if (url) await prepareSite(url)
}

function listenTo(tabId: number): void {
  habits.set(tabId, openHabits())
  const { onBeforeRequest, onSendHeaders, onHeadersReceived, onErrorOccurred, onCompleted } = chrome.webRequest
  /** As each was sent at first, wherever it has led since. */
  const onWay = new Map<string, { method: string; url: string; text: string; end: ReturnType<typeof follow> }>()
  /** By their forms, since when the page asks for them. */
  let asked = new Map<string, number>()
  const formOf = (method: string, url: string) => `${method} ${url.replace(/\d+/g, '0')}`
  const hear = (details: Details): undefined => {
    const { requestId, type, method, url, requestBody } = details
    if (type === 'main_frame') {
      asked = new Map()
      habits.set(tabId, openHabits())
      notePicture(tabId)
      return
    }
    const form = formOf(method, url)
    if (!asked.has(form)) asked.set(form, Date.now())
    const text = bodyOf(requestBody)
    if (!onWay.has(requestId)) onWay.set(requestId, { method, url, text, end: follow(tabId, details) })
    // Of pictures a page has hundreds, and says nothing by them.
    if (method !== 'GET' || type === 'xmlhttprequest') habits.get(tabId)?.note(unpack('request', method, url, text))
  }
  const hearAnswer = (answered: Answered): undefined => void noteSaved(tabId, answered)
  /** Another page is on its way. What is only fetched ahead leads nowhere. */
  const hearLeaving = ({ requestHeaders = [] }: { requestHeaders?: { name: string }[] }): undefined => {
    if (!requestHeaders.some(({ name }) => /^sec-purpose$/i.test(name))) void dropWall(tabId)
  }
  const hearEnd = (ended: Ended): undefined => {
    const { requestId, type, parentFrameId } = ended
    // A part that was stopped has no page in it.
    const frameId = /^(?:sub_frame|object)$/.test(type) && parentFrameId >= 0 ? parentFrameId : ended.frameId
    const status = 'statusCode' in ended ? ended.statusCode : 0
    if (type === 'image' && status > 0) notePicture(tabId, ended.url)
    const sent = onWay.get(requestId)
    onWay.delete(requestId)
    if (!sent?.end('error' in ended && ended.error === 'net::ERR_BLOCKED_BY_CLIENT')) return
    const { method, url, text } = sent
    const isHabit = method === 'GET' && isBeforePress(tabId, asked.get(formOf(method, url)))
    const meet = (...told: Parameters<PageGate['meet']>) => (globalThis as Page).vexoraGate?.meet(...told)
    const args: Parameters<PageGate['meet']> = [type, method, url, text, status, isHabit]
    const script = { target: { tabId, frameIds: [Math.max(frameId, 0)] }, injectImmediately: true, func: meet, args }
    void chrome.scripting.executeScript(script).catch(() => undefined)
  }
  const urls = ['<all_urls>']
  const pages = ['main_frame', 'sub_frame', 'other'] as `${chrome.webRequest.ResourceType}`[]
  const headers = ['responseHeaders'] as `${chrome.webRequest.OnHeadersReceivedOptions}`[]
  const outward = ['requestHeaders', 'extraHeaders'] as `${chrome.webRequest.OnSendHeadersOptions}`[]
  onHeadersReceived.addListener(hearAnswer, { urls, types: pages, tabId }, headers)
  onSendHeaders.addListener(hearLeaving, { urls, types: ['main_frame'], tabId }, outward)
  onBeforeRequest.addListener(hear, { urls, types: ['main_frame', ...walled, ...shown], tabId }, ['requestBody'])
  for (const event of [onErrorOccurred, onCompleted])
    event.addListener(hearEnd, { urls, types: [...walled, ...shown], tabId })
  /** What the worker of its site sends belongs to no tab. */
  let site = ''
  const ofWorker = (details: Details): undefined => (details.tabId === noTab ? hear(details) : undefined)
  const endOfWorker = (ended: Ended): undefined => (ended.tabId === noTab ? hearEnd(ended) : undefined)
  const leaveWorker = () => {
    onBeforeRequest.removeListener(ofWorker)
    for (const event of [onErrorOccurred, onCompleted]) event.removeListener(endOfWorker)
  }
  listeners.set(tabId, {
    end() {
      onHeadersReceived.removeListener(hearAnswer)
      onSendHeaders.removeListener(hearLeaving)
      onBeforeRequest.removeListener(hear)
      for (const event of [onErrorOccurred, onCompleted]) event.removeListener(hearEnd)
      leaveWorker()
    },
    listenToWorker(now) {
      if (now === site) return
      leaveWorker()
      site = now
      const its = { urls: [`*://*.${site}/*`], types: ['xmlhttprequest', 'ping'] as typeof walled }
      onBeforeRequest.addListener(ofWorker, its, ['requestBody'])
      for (const event of [onErrorOccurred, onCompleted]) event.addListener(endOfWorker, its)
    },
  })
}

/** What Chrome saves in place of showing it. The page that was there stays, and nobody could tell that anything has come. */
async function noteSaved(tabId: number, { url, responseHeaders = [] }: Answered): Promise<void> {
  const headerOf = (wanted: string) => responseHeaders.find(({ name }) => name.toLowerCase() === wanted)?.value ?? ''
  const name = fileNameOf(headerOf('content-disposition'), headerOf('content-type'), url)
  const before = (await keptOf<SavedFile[]>(tabId, 'saved')) ?? []
  if (name) await keep<SavedFile[]>(tabId, 'saved', [...before, { name, url, at: Date.now() }].slice(-mostSaved))
}
const mostSaved = 20
type Answered = Parameters<Parameters<typeof chrome.webRequest.onHeadersReceived.addListener>[0]>[0]

function stopListening(tabId: number): void {
  stayAwake(tabId, false)
  listeners.get(tabId)!.end()
  listeners.delete(tabId)
  void giveBack(tabId)
  habits.delete(tabId)
}

function bodyOf(given: Details['requestBody']): string {
  const { formData, raw } = given ?? {}
  if (!formData) return new TextDecoder().decode(raw?.[0]?.bytes ?? new Uint8Array())
  const pairs = Object.entries(formData).flatMap(([name, all]) => all.map((value) => [name, String(value)]))
  return new URLSearchParams(pairs).toString()
}

const worlds = {
  'page.js': ['ISOLATED', 'vexoraDeeds'],
  'page-gate.js': ['ISOLATED', 'vexoraGate'],
  'hold.js': ['MAIN', 'vexoraKept'],
} as const

/** They are long, and stay in a page once they are there. */
export async function placeScript(file: keyof typeof worlds, target: chrome.scripting.InjectionTarget): Promise<void> {
  const [world, name] = worlds[file]
  const isThere = (name: string) => (globalThis as Record<string, unknown>)[name] !== undefined
  const frames = await chrome.scripting.executeScript({ target, world, func: isThere, args: [name] })
  if (!frames.every(({ result }) => result)) await chrome.scripting.executeScript({ target, world, files: [file] })
}

async function placeGate(tabId: number): Promise<void> {
  for (const file of ['hold.js', 'page-gate.js'] as const) await placeScript(file, { tabId, allFrames: true })
}

type Page = { vexoraGate?: PageGate; vexoraIsShut?: boolean }

/** In each frame, apart from the page's own scripts. One that is just being left gives no answer. */
async function inFrames<Given extends unknown[], Answer>(
  tabId: number,
  func: (...args: Given) => Answer,
  ...args: Given
): Promise<Awaited<Answer>[]> {
  const target = { tabId, allFrames: true }
  const answers = await chrome.scripting.executeScript({ target, func, args }).catch(() => [])
  return answers.flatMap(({ result }) => (result === null || result === undefined ? [] : [result as Awaited<Answer>]))
}

async function raise(tabId: number, url: string, isPressed: boolean, frame = ''): Promise<void> {
  listeners.get(tabId)?.listenToWorker(siteAt(url))
  await raiseWall(tabId, url, isPressed, /^http/.test(frame) ? siteAt(frame) : '')
}

/** `frame`: the address of that in which something is to be pressed. Its next page is held from the beginning, too. */
export async function shut(tabId: number, press: Press, frame?: string): Promise<void> {
  stayAwake(tabId, true)
  if (frame) await prepareSite(frame)
  await placeGate(tabId)
  const begin = (press: Press, own: readonly Said[]) => {
    const { vexoraGate: gate } = globalThis as Page
    gate?.begin(press, own)
    return gate !== undefined
  }
  const begun = await inFrames(tabId, begin, press, habits.get(tabId)?.all() ?? [])
  // What its scripts have sent right before is still on its way to where Chrome would stop it.
  await new Promise((goOn) => setTimeout(goOn, patience.sent))
  await raise(tabId, press.page.url, true, frame)
  // Nothing is pressed in a page that has just come in its place, or has no gate: nobody would hold what comes of it.
  if (!begun[0]) throw new Error('The page gave no answer.')
  // From now on the page itself tells what comes of a press.
  habits.delete(tabId)
}

/** The assistant reads a page in which nobody has pressed anything. It may do something by itself. */
export async function attend(tabId: number, opened: Press, mayRest: boolean): Promise<void> {
  stayAwake(tabId, true)
  await placeGate(tabId)
  const begin = (opened: Press, own: readonly Said[], mayRest: boolean) => {
    const { vexoraGate: gate, vexoraIsShut: isShut } = globalThis as Page
    gate?.attend(opened, own, mayRest)
    return isShut === true && location.href
  }
  const [url] = await inFrames(tabId, begin, opened, habits.get(tabId)?.all() ?? [], mayRest)
  if (url) await raise(tabId, url, false)
}

/** Nobody works there any more, though the tab stays Vexora's. */
export async function rest(tabId: number): Promise<void> {
  stayAwake(tabId, false)
  await keepRefused(tabId)
  await lowerWall(tabId)
  await inFrames(tabId, () => (globalThis as Page).vexoraGate?.rest())
}

/** What was let out by leaving the page: the next one knows how the site has answered. */
interface Left extends SentSending {
  at: number
}

interface Sendings {
  held: HeldSending[]
  sent: SentSending[]
  stayed?: StayedSending
  hasSaidMore?: true
  rests?: true
}

export async function sendings(tabId: number): Promise<Sendings> {
  const look = () => {
    const { vexoraGate: gate } = globalThis as Page
    const [page] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
    const status = window === top && page ? { status: page.responseStatus, since: performance.timeOrigin } : null
    const more = { stayed: gate?.stayed(), hasSaidMore: gate?.hasSaidMore(), rests: (gate?.resting().length ?? 0) > 0 }
    return { held: gate?.held() ?? [], sent: gate?.sent() ?? [], status, ...more }
  }
  const frames = await inFrames(tabId, look)
  const stored = await keptOf<Left>(tabId, 'left')
  const page = frames.find(({ status }) => status)?.status
  const sent = frames.flatMap((frame) => frame.sent)
  if (stored) {
    const status = page && page.since > stored.at ? page.status : null
    const { at, ...told } = stored
    sent.push({ ...told, status, isTaken: status !== null && status < 400 })
  }
  const stayed = frames.find((frame) => frame.stayed)?.stayed
  return {
    ...{ held: frames.flatMap((frame) => frame.held), sent },
    ...(stayed && { stayed }),
    ...(frames.some((frame) => frame.hasSaidMore) && { hasSaidMore: true }),
    ...(frames.some((frame) => frame.rests) && { rests: true }),
  }
}

/** False where somebody has to read first what stands there, or has come up `since` they have. */
export async function mayPress(tabId: number, frameId = 0, isReached = false, since: string[] = []): Promise<boolean> {
  const func = (isReached: boolean, since: string[]) =>
    (globalThis as Page).vexoraGate?.mayPress(isReached, since) ?? true
  const args: [boolean, string[]] = [isReached, since]
  const target = { tabId, frameIds: [frameId] }
  const [answer] = await chrome.scripting.executeScript({ target, func, args })
  return answer?.result !== false
}

/** `press` makes the press that has waited, and `pressAgain` the latest once more, where what has come of it was lost. */
export async function answer(
  tabId: number,
  held: number,
  say: SayAhead,
  { press, pressAgain }: Record<'press' | 'pressAgain', () => Promise<unknown>>,
): Promise<string> {
  const tell = async (id: number, say: SayAhead) => {
    const { vexoraGate: gate } = globalThis as Page
    const asked = gate?.held().find((one) => one.id === id)?.asked
    if (!gate || !asked) return null
    return { ...(await gate.answer(id, say)), asked, sent: gate.sent().find((one) => one.id === id) }
  }
  // Whoever agrees to a press before it is made agrees to all that comes of it.
  const hearYes = (asked: Asked, isAhead: boolean) =>
    (globalThis as Page).vexoraGate?.hearYes(asked, isAhead || undefined)
  const at = Date.now()
  const [told] = await inFrames(tabId, tell, held, say)
  if (told && say === 'yes') await inFrames(tabId, hearYes, told.asked, told.isToPress)
  if (told?.isLeaving && told.sent) await keep<Left>(tabId, 'left', { ...told.sent, at })
  const make = (press: () => Promise<unknown>) => (say === 'yes' ? openWallFor(tabId, press) : press())
  if (told?.isToPress) await make(press)
  if (told?.came !== 'again') return told?.came ?? 'dropped'
  if (say === 'yes' && (await hasGoneByItself(tabId))) return 'out'
  // Its control may be gone.
  return make(pressAgain).then(
    () => 'out',
    () => 'again',
  )
}
