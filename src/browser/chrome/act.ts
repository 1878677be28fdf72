import { type AnswerOf, ChromeError, type Target } from '#browser/chrome/actions'
import { mcExplain19 } from '#browser/chrome/explain'
import { type Calls, callsThrough, isUnknown } from '#browser/chrome/my-chrome'
import { actionAsked, approve, type SendOptions, send } from '#browser/chrome/transport'
import { wordsInBanners } from '#browser/chrome/words-in-banners'
import type { Patience } from '#browser/live/worker'
import type { Deed } from '#browser/run/act'
import { updateSession } from '#browser/sessions'
import { lvRt5, runOf } from '#browser/task/runs'
import { chatOf, mayRest, orderOf } from '#browser/task/task-record'
import { askOnce74 } from '#chats/ask-once'
import type { BrowserTask } from '#chats/browser-cards'
import type { Chat } from '#core/records'
import { openChat } from '#core/state'
import { pause } from '#relay/deadline'
import { lvIsRealUrl102, lvNormUrl102 } from '#rules/pages/browser-address'
import { framedIn } from '#rules/pages/frames'
import { elementOf } from '#rules/pages/page-element'
import { recordOf } from '#rules/record'
import { cut, inPieces, oneLine, textOf } from '#rules/text'
import type { Acted, PageElement, PageSnapshot } from '#rules/wire/live-view-routes'
import { gateOpen20 } from '#tools/may-run'

/** What a task does in a tab of the user's own Chrome: the same things as in the server's browser, with the same answers. */
export type OwnDeed =
  | Deed
  | { action: 'choose'; option: string; x: number; y: number }
  | { action: 'dropfile'; into: Target; name: string; type: string; base64: string }

/** What cannot be said in a code of the worker. */
export interface OwnFailure extends Error {
  code: string
  mcCode: string
  approvalId?: string
}

interface Around {
  chrome: Calls
  tabId: number
  task: BrowserTask
  signal?: AbortSignal
}
type Answer = Pick<Acted, 'shown'> & { url?: string; title?: string; snapshot?: PageSnapshot; came?: string }
type Handler<Name extends OwnDeed['action']> = (
  given: Extract<OwnDeed, { action: Name }>,
  around: Around,
) => Promise<Answer>

const mostTyped = 10_000
const restful = { every: 300, usual: 4000 }

const deeds: { [Name in OwnDeed['action']]?: Handler<Name> } = {
  async snapshot(_, { chrome, tabId, task, signal }) {
    const read = await chrome.readText(tabId, { maxChars: 200_000, includeFrames: true })
    const snapshot = mcSnapFromRead19(read, task.url)
    seen.set(task, snapshot)
    const pages = read.shown?.map(({ url = '', lines = [] }) => ({ url, lines }))
    pages?.push({ url: snapshot.url, lines: await wordsInBanners(read.images, read.text, signal) })
    return { url: snapshot.url, title: snapshot.title, snapshot, ...(pages && { shown: { upTo: 0, pages } }) }
  },
  /** The page is there, and stays where it is. */
  async waitready({ timeoutMs = restful.usual }, { chrome, tabId, task, signal }) {
    let before = ''
    // An older extension can't.
    const run = runOf(task)
    if (run) await chrome.attend(tabId, orderOf(task), mayRest(run)).catch(() => undefined)
    for (const end = Date.now() + timeoutMs; Date.now() < end; ) {
      const { url = '', readyState, held } = await chrome.state(tabId)
      // A picture may never come.
      const isThere = readyState !== 'loading'
      // To the page the net is slow: it doesn't come to rest.
      if (held?.length) return { url }
      // Behind another tab each pause takes a second, and the extension has waited already.
      if (isThere && (document.hidden || url === before)) return { url }
      before = url
      await pause(restful.every, signal)
    }
    return { url: before }
  },
  ping: async (_, { chrome, tabId }) => chrome.state(tabId),
  async click(given, around) {
    const { chrome, tabId } = around
    await holdBack(around, placeOf(given), { label: given.elementText })
    return landed('click', await chrome.click(tabId, placeOf(given)))
  },
  async type({ text, x, y, clearFirst = false, replaces }, around) {
    const { chrome, tabId } = around
    if (!text) throw new ChromeError('bad_text', 'Type needs text to type.')
    const place = x === undefined || y === undefined ? { text: '' } : { x, y, ...(replaces && { replaces }) }
    await holdBack(around, x === undefined || y === undefined ? {} : { x, y }, { isTyping: true })
    let answer: Answer = {}
    for (const [count, piece] of inPieces(text, mostTyped).entries())
      answer = landed('type', await chrome.type(tabId, { ...place, clearFirst: clearFirst && count === 0 }, piece))
    return answer
  },
  async choose({ option, x, y }, around) {
    const { chrome, tabId } = around
    // Many lists do at once what is chosen there.
    await holdBack(around, { x, y }, { label: option, isListed: true })
    return landed('select', await chrome.selectOption(tabId, { x, y }, option))
  },
  async dropfile({ into, ...file }, around) {
    await holdBack(around, {}, { kind: 'file' })
    await around.chrome.dropFile(around.tabId, into, file)
    return {}
  },
  async key({ key }, around) {
    await holdBack(around, {}, { kind: 'key', label: key })
    return around.chrome.key(around.tabId, key)
  },
  answer: async ({ held, say }, { chrome, tabId }) => chrome.answerHeld(tabId, held, say),
  async scroll({ dy, dx }, around) {
    // Whoever reads to the end may have agreed to something by that.
    await holdBack(around, {}, { isTyping: true, isScrolled: true })
    return landed('scroll', await around.chrome.scroll(around.tabId, { dy, dx }))
  },
  async navigate({ url }, around) {
    const { chrome, tabId } = around
    const address = lvNormUrl102(url)
    if (!address) throw new Error("that address can't be opened")
    insistOnGate(address)
    await holdBack(around, {}, { kind: 'open' })
    const { verified, landedUrl, finalUrl, tab } = loaded(await chrome.navigate(tabId, address))
    const where = landedUrl || finalUrl || 'unknown'
    if (verified === false) throw new ChromeError('wrong_page', `The page opened at a different address: ${where}.`)
    return { url: tab?.url ?? address }
  },
  async back(_, around) {
    await holdBack(around, {}, { label: 'Back' })
    return around.chrome.goBack(around.tabId)
  },
  async forward(_, around) {
    await holdBack(around, {}, { label: 'Forward' })
    return around.chrome.goForward(around.tabId)
  },
}

const nothing: Partial<AnswerOf<'state'>> = {}

/** What a task presses, the user answers for: the page may send what comes of it once they have said yes. */
async function holdBack(
  { chrome, tabId, task }: Around,
  where: Target,
  press: Partial<Parameters<Calls['holdBack']>[2]>,
): Promise<void> {
  const run = runOf(task)
  if (!run) return
  const filled = (task.filled ?? []).map((pair) => [...pair])
  const how = { ...press, ...(run.entersCode && { kind: 'code' }), order: orderOf(task), filled, reads: true }
  try {
    await chrome.holdBack(tabId, where, how)
  } catch (error) {
    if (!isUnknown(error as ChromeError)) throw error
    const { label = '' } = press
    if (!press.isTyping && !(await mayPressBlindly(task, label))) throw new ChromeError('not_wanted')
  }
}

/** An older extension can't hold anything back. */
async function mayPressBlindly(task: BrowserTask, label: string): Promise<boolean> {
  const what = label ? `press “${cut(oneLine(label), 60)}”` : 'do the next step'
  const decision = await askOnce74(chatFor(task), {
    kind: 'approval78',
    text: `Shall I ${what} in your Chrome? Your Vexora extension is an older one, so I can't see beforehand what that sends.`,
    buttons: [
      { id: 'allow', label: 'Yes, do it' },
      { id: 'deny', label: "No, don't" },
    ],
  })
  return decision === 'allow'
}

/** Where somebody is asked about a task. */
function chatFor(task: BrowserTask): Chat | null {
  const message = [...lvRt5.keys()].find(({ lvTask }) => lvTask === task)
  return message ? chatOf(message) : asksIn.has(task) ? asksIn.get(task)! : openChat()
}

function handlerOf({ action }: OwnDeed) {
  return deeds[action] as unknown as ((given: OwnDeed, around: Around) => Promise<Answer>) | undefined
}

/** The page that a step was made from, by the task. Whole pages of the user's never go into the saved record. */
const seen = new WeakMap<BrowserTask, PageSnapshot>()

export function insistOnGate(address: string): void {
  const { decision, reason } = gateOpen20(address)
  if (decision === 'BLOCK')
    throw new ChromeError('bad_url', `I won't open that address - ${reason || 'the safety gate refused it'}.`)
}

/** A page that never came is no page to work in. */
export function loaded<Told extends { complete?: boolean }>(answer: Told): Told {
  if (answer.complete !== false) return answer
  throw new ChromeError('navigation_incomplete', 'The page did not finish loading.')
}

function placeOf({ x, y, elementText }: { x?: number; y?: number; elementText?: string }): Target {
  return x !== undefined && y !== undefined ? { x, y } : { text: elementText }
}

function landed<Told extends { verified?: boolean; url?: string }>(name: string, answer: Told): Told {
  if (answer.verified !== false) return answer
  const why = `The ${name} ran in your Chrome but the page did not change the way it should have.`
  throw new ChromeError('not_verified', why)
}

/** Passwords are the user's alone, wherever somebody wants to have one written. */
export function mcIsPasswordTarget19({ elements }: Pick<PageSnapshot, 'elements'>, deed: OwnDeed): boolean {
  if (!('x' in deed) || deed.x === undefined || deed.y === undefined) return false
  const { x, y } = deed
  return elements.some(
    (one) =>
      one.type?.toLowerCase() === 'password' && Math.abs(one.x - x) <= one.w / 2 && Math.abs(one.y - y!) <= one.h / 2,
  )
}

/** One thing done in the task's tab. */
export async function mcAct19(task: BrowserTask, deed: OwnDeed, { signal }: Patience = {}): Promise<Acted> {
  const handle = handlerOf(deed)
  const taskId = task.sessionId ?? ''
  try {
    if (!handle) {
      const valid = Object.keys(deeds).join(', ')
      throw new ChromeError('unknown_action', `unknown action ${deed.action} (valid: ${valid})`)
    }
    const tabId = task.mcTabId19
    if (tabId === undefined) throw new ChromeError('no_such_tab', 'No Chrome tab for this task.')
    const page = seen.get(task)
    if (deed.action === 'type' && page && mcIsPasswordTarget19(page, deed)) throw new ChromeError('password_refused')
    const around = { chrome: callsIn(page, { signal, taskId }), tabId, task, signal }
    const answer = await handle(deed, around).catch(async (error: ChromeError) => {
      if (await isApproved(error, task)) return handle(deed, around)
      return onceMore(error, deed, around, page)
    })
    const { url = '', title = '', snapshot, shown, came } = answer
    if (lvIsRealUrl102(url)) updateSession(taskId, { url })
    const now = runOf(task) || task.watched ? await around.chrome.state(tabId).catch(() => nothing) : nothing
    const { held, sent, stayed, hasSaidMore, rests, saved } = now
    return {
      ok: true,
      state: { url, title, held, sent, stayed, hasSaidMore, rests, saved },
      ...(snapshot && { snapshot }),
      ...(shown && { shown }),
      came,
    } as Acted
  } catch (error) {
    // The extension goes on with what nobody waits for any more.
    if (signal?.aborted) void send('cancelTask', { taskId }).catch(() => undefined)
    const { mcCode = '', approvalId } = error as ChromeError
    if (!mcCode) throw error
    throw Object.assign(new Error(mcExplain19(error), { cause: error }), {
      ...{ code: mcCode, mcCode },
      ...(approvalId && { approvalId }),
    } satisfies Omit<OwnFailure, keyof Error>)
  }
}

const phrases: Readonly<Record<string, string>> = {
  navigate: 'open a page',
  openTab: 'open a tab',
  closeTab: 'close a tab',
  fill: 'fill in a field',
  screenshot: 'take a picture of the page',
}

/** Where somebody is asked about work that has no message of its own. Null: nobody is. */
export const asksIn = new WeakMap<BrowserTask, Chat | null>()

/** Some extensions want a yes for a step, and have nowhere to ask. The yes is for that step in that tab alone. */
async function isApproved({ mcCode, approvalId }: ChromeError, task: BrowserTask): Promise<boolean> {
  if (mcCode !== 'approval_needed' || !approvalId) return false
  const action = actionAsked(approvalId)
  const what = phrases[action] ?? action
  const decision = await askOnce74(chatFor(task), {
    kind: 'approval78',
    text: `Vexora wants to ${what} in your Chrome. The side panel isn't open, so I'm asking here instead.`,
    buttons: [
      { id: 'once', label: 'Allow once' },
      { id: 'always', label: `Always allow ${what}` },
      { id: 'never', label: 'Never' },
    ],
  })
  return (decision === 'once' || decision === 'always') && approve({ id: approvalId, decision, action })
}

/** A place means something only in the page as it was read. */
function callsIn(page: PageSnapshot | undefined, whose: SendOptions): Calls {
  return callsThrough((action, params: Target) => {
    const version = params.x !== undefined && { snapshotVersion: page?.snapshotVersion }
    return send(action, { ...version, ...params }, whose)
  })
}

/** The page has changed since it was read. The control that was meant is looked for, and not the place where it stood. */
async function onceMore(error: ChromeError, deed: OwnDeed, around: Around, before?: PageSnapshot): Promise<Answer> {
  const isStale = error.mcCode === 'stale_snapshot' && before && 'x' in deed && deed.x !== undefined
  if (!isStale) throw error
  const { snapshot } = await deeds.snapshot!({ action: 'snapshot' }, around)
  const again = controlNow(before, snapshot!, deed as { x: number; y: number })
  if (!again) throw error
  const chrome = callsIn(snapshot, { signal: around.signal, taskId: around.task.sessionId ?? '' })
  return handlerOf(deed)!({ ...deed, x: again.x, y: again.y } as OwnDeed, { ...around, chrome })
}

function controlNow(
  before: Pick<PageSnapshot, 'elements'>,
  now: Pick<PageSnapshot, 'elements'>,
  { x, y }: { x: number; y: number },
): PageElement | undefined {
  const holds = (one: PageElement) => Math.abs(one.x - x) <= one.w / 2 && Math.abs(one.y - y) <= one.h / 2
  const meant = before.elements.find(holds)
  const alike = now.elements.filter(({ tag, text }) => tag === meant?.tag && text === meant.text)
  return alike.find(holds) ?? (alike.length === 1 ? alike[0] : undefined)
}

/** A page as the planner knows it. */
export function mcSnapFromRead19(read: Partial<AnswerOf<'readText'>>, otherwise = ''): PageSnapshot {
  const { url, title = '', text = '', textTruncated = false, textChars = 0, headings = [], elements = [] } = read
  const { status = 0 } = read
  const { walls, totalElements = elements.length, elementsTruncated = false, viewport, snapshotVersion, userAt } = read
  const frames = (read.frames ?? []).map(recordOf).map((one) => ({ url: textOf(one.url), text: textOf(one.text) }))
  const texts = [text, ...frames.flatMap((frame) => frame.text || [])]
  const framed = framedIn(url || otherwise, frames)
  const { password = false, login = false, captcha = false, payment = false } = walls ?? {}
  return {
    ...{ url: url || otherwise, title, text: texts.join('\n'), textTruncated, textChars },
    ...(framed.length > 0 && { framed }),
    headings: headings.map(String),
    walls: { password, login, captcha, payment },
    elements: elements.map(({ tag = '', text = '', x = 0, y = 0, w = 0, h = 0, ...more }, i) => ({
      i,
      ...elementOf({ ...more, tag, text, x, y, w, h }),
    })),
    ...{ totalElements, elementsTruncated, degraded: false },
    ...(status >= 400 && { status }),
    // Whoever looks for a place in a picture must not count on a size that nobody has told.
    viewport: { w: viewport?.w ?? 0, h: viewport?.h ?? 0 },
    ...(snapshotVersion !== undefined && { snapshotVersion }),
    ...(userAt && { userAt }),
  }
}
