import type { Leave } from '#browser/live/leave'
import {
  type LiveSession,
  lv102,
  type Slot,
  type SlotName,
  type Strip,
  sessionOnScreen,
  type Whose,
} from '#browser/live/record'
import { pageSize } from '#browser/live/size'
import { closeSession, getSession, trackSession } from '#browser/sessions'
import { isAtWork, tasksAtWork } from '#browser/task/latest'
import { lvSitePick145 } from '#browser/task/site-records'
import { bw27 } from '#browser/workspace/record'
import { messageKey } from '#chats/message'
import type { Message } from '#core/records'
import { openChat } from '#core/state'
import { save } from '#core/storage'
import { lvPost5 } from '#relay/live-view'
import { latestTongue } from '#rules/language/languages'
import { lvHost102 } from '#rules/pages/browser-address'
import type { Nobodys } from '#rules/pages/browser-profiles'
import { deviceZone } from '#rules/time/calendar'

/**
 * What is on screen, what waits for its chat and what stands in the two tabs change together here. The browser itself
 * keeps a session until `endSession`. By chat.
 */
const putAside = new Map<string, Strip>()
/** What Back and Forward go through, for each session. */
const trails = new Map<string, Pick<typeof bw27, 'hist' | 'histIdx' | 'isAnew'>>()

let stay = new AbortController()

/** Aborted as soon as another session comes on screen, or none: nobody waits for the old one any more. */
export function whileOnScreen(): AbortSignal {
  return stay.signal
}

/** Shows a session: a new one, or that of the other tab. Whose it is stays as it was unless it is said. */
export function putOnScreen(session: LiveSession, whose: Partial<Whose> & { chatId?: string | null } = {}): void {
  const { sessionId, targetId, engine, url, title, viewUrl, mintedAt, profile } = session
  if (sessionId !== lv102.sessionId) {
    // One that comes back is where it was, though the browser knows nothing of the pages before.
    const isBack = lv102.gone !== null && url === lv102.url
    const whoseBefore = { ...nobodys, ...(isBack && { cardMsg: lv102.gone!.cardMsg }) }
    leave()
    // A tap on the picture of the page before would land somewhere on this one.
    Object.assign(lv102, { shotW: 0, shotH: 0, gone: null, ...(slotOf(sessionId) ?? whoseBefore) })
    const trail = isBack ? { isAnew: true } : { hist: [], histIdx: -1, isAnew: false, ...trails.get(sessionId) }
    Object.assign(bw27, { shot: isBack ? bw27.shot : '', cursor: null, ...trail })
  }
  const shown = { sessionId, targetId, engine, url, title, viewUrl, mintedAt, profile }
  Object.assign(lv102, shown, whose)
  const { taskMsg, cardMsg, sessions77: strip } = lv102
  // After a reload the card alone knows where it is.
  const card = cardMsg?.lvCard2
  if (card?.sessionId && card.sessionId !== sessionId) {
    Object.assign(card, { sessionId, profile })
    save()
  }
  Object.assign(bw27, { task: taskMsg?.lvTask ?? null, taskMsgId: taskMsg && messageKey(taskMsg) })
  trackSession({ id: sessionId, url })
  strip.active = slotFor(sessionId, strip)
  strip[strip.active] = { ...shown, ...nobodys }
}

const nobodys: Whose = { taskMsg: null, cardMsg: null }

/** The address stays, so that the user sees what it was. The session lives on. */
export function takeOffScreen(): void {
  leave()
  Object.assign(lv102, {
    ...{ sessionId: null, targetId: null, engine: '', viewUrl: '', mintedAt: 0, chatId: null },
    ...nobodys,
  })
}

/** The tab remembers how far its session has come. */
function leave(): void {
  const session = sessionOnScreen()
  const { sessions77: strip, taskMsg, cardMsg } = lv102
  const slot = strip[strip.active]
  if (session) {
    const { hist, histIdx, isAnew } = bw27
    trails.set(session.sessionId, { hist, histIdx, isAnew })
  }
  if (session && slot?.sessionId === session.sessionId) Object.assign(slot, session, { taskMsg, cardMsg })
  stay.abort()
  stay = new AbortController()
  Object.assign(lv102, {
    lastTap: null,
    lost: false,
    fieldType: null,
    wantsFile: null,
    stayed: null,
    downloaded: 0,
    heading: null,
  })
}

const tabsOf = ({ a, b }: Strip): Slot[] => [a, b].filter((slot) => slot !== null)

/** A tab of the chat on screen. */
export function slotOf(sessionId: string): Slot | null {
  return tabsOf(lv102.sessions77).find((slot) => slot.sessionId === sessionId) ?? null
}

/** The session's own tab, else one that is free. A page that somebody opens never covers another one while it can be helped. */
function slotFor(sessionId: string, strip: Strip): SlotName {
  const inOrder: SlotName[] = strip.active === 'a' ? ['a', 'b'] : ['b', 'a']
  return (
    inOrder.find((name) => strip[name]?.sessionId === sessionId) ??
    inOrder.find((name) => isFree(strip[name])) ??
    strip.active
  )
}

/** An empty tab, or one whose session has ended. */
function isFree(slot: Slot | null): boolean {
  return !slot || getSession(slot.sessionId)?.state === 'closed'
}

/** Makes room for another chat's pages. These come back with `bringBack`. */
export function putAsideForChat(): void {
  const { chatId, sessions77: strip } = lv102
  takeOffScreen()
  if (chatId) putAside.set(chatId, strip)
  lv102.sessions77 = { a: null, b: null, active: 'a' }
}

/**
 * For a page that comes while the user looks at another chat, or at another page of this one: it waits there for them.
 * With two tabs beside it already it has none, and its card brings it back.
 */
export function keepForChat(chatId: string, session: LiveSession, whose: Partial<Whose> = {}): void {
  const { sessionId, url } = session
  trackSession({ id: sessionId, url })
  const isShown = lv102.sessionId !== null && lv102.chatId === chatId
  const strip: Strip = isShown ? lv102.sessions77 : (putAside.get(chatId) ?? { a: null, b: null, active: 'a' })
  const name = slotFor(sessionId, strip)
  if (isShown && name === strip.active) return
  strip[name] = { ...session, ...nobodys, cardMsg: strip[name]?.cardMsg ?? null, ...whose }
  if (isShown) return
  if (whose.taskMsg || !strip[strip.active]) strip.active = name
  putAside.set(chatId, strip)
}

/** The page that the user of a chat means, be it put aside. */
export function pageOf(chatId: string): LiveSession | null {
  const isShown = lv102.sessionId && (lv102.chatId ?? chatId) === chatId
  const session = isShown ? sessionOnScreen() : latestIn(putAside.get(chatId))
  return session && getSession(session.sessionId)?.state !== 'closed' ? session : null
}

/** The task that is at work in a page, whatever is shown of it. */
export function taskIn(sessionId: string | null, but?: Message): Message | undefined {
  return tasksAtWork().find((message) => message !== but && sessionId && message.lvTask?.sessionId === sessionId)
}

/** Another task than this one is at work there, which nobody may send elsewhere. */
export const isInUse = (sessionId: string, by?: Message): boolean => taskIn(sessionId, by) !== undefined

/** A page of the chat that a task may have, or another address: the one that the user means, if it is free. */
export function idlePageOf(
  chatId: string,
  task?: Message,
  isMeant: (page: LiveSession) => boolean = () => true,
): LiveSession | null {
  const strip = lv102.sessionId && lv102.chatId === chatId ? lv102.sessions77 : putAside.get(chatId)
  const pages = [pageOf(chatId), ...(strip ? tabsOf(strip) : [])]
  const isIdle = (page: LiveSession | null) =>
    page !== null && isMeant(page) && getSession(page.sessionId)?.state !== 'closed' && !isInUse(page.sessionId, task)
  return pages.find(isIdle) ?? null
}

const latestIn = (strip?: Strip): Slot | null => strip?.[strip.active] ?? strip?.a ?? strip?.b ?? null

/** Whether pages of the chat have been put aside. */
export function waitsFor(chatId: string): boolean {
  const slot = latestIn(putAside.get(chatId))
  return slot !== null && getSession(slot.sessionId)?.state !== 'closed'
}

const isAbout = (message: Message) => (page: Whose | null) =>
  [page?.cardMsg, page?.taskMsg].some((card) => card && messageKey(card) === messageKey(message))

const allTabs = () => [lv102.sessions77, ...putAside.values()].flatMap(tabsOf)
/** The tab in which a page lies that isn't on screen, be it that of another chat. */
export const tabOf = (sessionId: string): Slot | undefined => allTabs().find((slot) => slot.sessionId === sessionId)

/** Whether the page that was opened with this message is still there. */
export function isOpenFor(message: Message): boolean {
  return [lv102, ...allTabs()].some(isAbout(message))
}

/** The tab in which that is, when it isn't the one on screen. */
export function tabBehind(message: Message): Slot | null {
  return isAbout(message)(lv102) ? null : (tabsOf(lv102.sessions77).find(isAbout(message)) ?? null)
}

/** False when the chat has no page, or it has ended meanwhile. */
export function bringBack(chatId: string): boolean {
  const strip = putAside.get(chatId)
  const slot = latestIn(strip)
  putAside.delete(chatId)
  if (!strip || !slot || getSession(slot.sessionId)?.state === 'closed') return false
  lv102.sessions77 = strip
  putOnScreen(slot, { chatId })
  return true
}

/** A new page for a chat, as large as it will be seen. Whoever asks for it puts it on screen, or ends it. */
export async function newSession(address: string, who: Nobodys | Leave, chat = openChat()): Promise<LiveSession> {
  const { profile, ...leave }: Pick<Leave, 'profile' | 'knownAt' | 'ledFrom' | 'isNamed'> =
    typeof who === 'string' ? { profile: who } : who
  const wanted = lvSitePick145(lvHost102(address))
  const tongue = latestTongue(chat?.messages ?? []) ?? undefined
  const wish = {
    url: address,
    profile,
    tongue,
    zone: deviceZone(),
    consumer: 'browser',
    size: pageSize(),
    ...(wanted && { engine: wanted }),
    ...leave,
  }
  const opened = await lvPost5('/session', wish)
  const { sessionId, targetId = null, engine = '', url = '', title = '', liveViewUrl: viewUrl = '' } = opened
  const whose = opened.profile ?? profile
  return { sessionId, targetId, engine, url, title, viewUrl, mintedAt: Date.now(), profile: whose }
}

const closingMs = 20_000

/** Ends a session everywhere. Nobody waits for the worker, which also ends what is left alone. */
export function endSession(sessionId: string, why: string | null = null): void {
  letGo(sessionId, why)
  lvPost5('/close', { sessionId }, closingMs).catch(() => undefined)
}

/** One that is gone so soon would be gone again. */
const steadyMs = 60_000

/** For a session that has ended by itself. The page comes back as soon as the user looks at it. */
export function forgetSession(sessionId: string, why: string | null = null): void {
  const { mintedAt, taskMsg, cardMsg } = lv102
  const isMissed = lv102.sessionId === sessionId && Date.now() - mintedAt > steadyMs && !isAtWork(taskMsg?.lvTask)
  letGo(sessionId, why, isMissed)
  if (isMissed) lv102.gone = { cardMsg, isComing: false }
}

function letGo(sessionId: string, why: string | null, comesBack: boolean = false): void {
  closeSession(sessionId, why)
  const { chatId, sessions77: shown } = lv102
  const wasShown = lv102.sessionId === sessionId
  if (wasShown) takeOffScreen()
  trails.delete(sessionId)
  for (const strip of [shown, ...putAside.values()]) {
    for (const name of ['a', 'b'] as const) {
      if (strip[name]?.sessionId !== sessionId) continue
      if (!comesBack) endCard(strip[name].cardMsg)
      strip[name] = null
    }
  }
  // The other tab comes forward, unless this one is about to be there again.
  const other = wasShown && !comesBack && latestIn(shown)
  if (other) putOnScreen(other, { chatId })
}

/** The card in the chat no longer offers what is gone. */
function endCard(message: Message | null): void {
  if (!message?.lvCard2 || message.lvCard2.state === 'ended') return
  message.lvCard2.state = 'ended'
  save()
}
