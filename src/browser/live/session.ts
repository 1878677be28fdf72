import { type LiveSession, lv102, type Slot, type SlotName, sessionOnScreen } from '#browser/live/record'
import { pageSize } from '#browser/live/size'
import { closeSession, getSession, trackSession } from '#browser/sessions'
import { bw27 } from '#browser/workspace/record'
import { messageKey } from '#chats/message'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { lvPost5 } from '#relay/live-view'
import type { SessionOpened } from '#rules/live-view-routes'

/**
 * What is on screen, what waits for its chat and what stands in the two tabs change together here. The browser itself
 * keeps a session until `endSession`.
 */
interface PutAside {
  session: LiveSession
  taskMsg: Message | null
  cardMsg: Message | null
  sessions77: typeof lv102.sessions77
}

/** By chat. */
const putAside = new Map<string, PutAside>()
/** What Back and Forward go through, for each session. */
const trails = new Map<string, Pick<typeof bw27, 'hist' | 'histIdx'>>()

let stay = new AbortController()

/** Aborted as soon as another session comes on screen, or none: nobody waits for the old one any more. */
export function whileOnScreen(): AbortSignal {
  return stay.signal
}

interface Whose {
  chatId?: string | null
  taskMsg?: Message | null
  cardMsg?: Message | null
}

/** Shows a session: a new one, or that of the other tab. Whose it is stays as it was unless it is said. */
export function putOnScreen(session: LiveSession, whose: Whose = {}): void {
  const isNew = session.sessionId !== lv102.sessionId
  if (isNew) {
    leave()
    // A tap on the picture of the page before would land somewhere on this one.
    Object.assign(lv102, { shotW: 0, shotH: 0 })
    Object.assign(bw27, { shot: '', cursor: null, hist: [], histIdx: -1, ...trails.get(session.sessionId) })
  }
  const { sessionId, targetId, engine, url, title, viewUrl, mintedAt, profile } = session
  const shown = { sessionId, targetId, engine, url, title, viewUrl, mintedAt, profile }
  Object.assign(lv102, shown, whose)
  if (isNew) lv102.userDriving = !lv102.taskMsg
  if (!lv102.taskMsg) Object.assign(bw27, { task: null, taskMsgId: null })
  trackSession({ id: sessionId, url })
  const slot = slotFor(sessionId)
  const taskMsgId = lv102.sessions77[slot]?.sessionId === sessionId ? lv102.sessions77[slot].taskMsgId : undefined
  lv102.sessions77[slot] = { ...shown, ...(taskMsgId && { taskMsgId }) }
  lv102.sessions77.active = slot
}

/** The address stays, so that the user sees what it was. The session lives on. */
export function takeOffScreen(): void {
  leave()
  Object.assign(lv102, {
    sessionId: null,
    targetId: null,
    engine: '',
    viewUrl: '',
    mintedAt: 0,
    chatId: null,
    taskMsg: null,
    cardMsg: null,
  })
}

/** The tab remembers how far its session has come. */
function leave(): void {
  const session = sessionOnScreen()
  const { sessions77: strip } = lv102
  const slot = strip[strip.active]
  if (session) trails.set(session.sessionId, { hist: bw27.hist, histIdx: bw27.histIdx })
  if (session && slot?.sessionId === session.sessionId) Object.assign(slot, session)
  stay.abort()
  stay = new AbortController()
  Object.assign(lv102, {
    lastTap: null,
    lost: false,
    userDriving: false,
    fieldType: null,
    wantsFile: null,
    downloaded: 0,
    heading: null,
  })
}

/** The session's own tab, else one that is free. A page that somebody opens never covers another one while it can be helped. */
function slotFor(sessionId: string): SlotName {
  const { active } = lv102.sessions77
  const inOrder: SlotName[] = [active, active === 'a' ? 'b' : 'a']
  return (
    inOrder.find((name) => lv102.sessions77[name]?.sessionId === sessionId) ??
    inOrder.find(lvStripSlotClosed98) ??
    active
  )
}

/** Whether the tab is free: empty, or its session has ended. */
export function lvStripSlotClosed98(name: SlotName): boolean {
  const slot: Slot | null = lv102.sessions77[name]
  return !slot || getSession(slot.sessionId)?.state === 'closed'
}

/** Makes room for another chat's pages. These come back with `bringBack`. */
export function putAsideForChat(): void {
  const session = sessionOnScreen()
  const { chatId, taskMsg, cardMsg, sessions77 } = lv102
  takeOffScreen()
  if (session && chatId) putAside.set(chatId, { session, taskMsg, cardMsg, sessions77 })
  lv102.sessions77 = { a: null, b: null, active: 'a' }
}

/** For a task of a chat that the user doesn't look at: its page waits there for them. */
export function keepForChat(chatId: string, session: LiveSession, taskMsg: Message): void {
  trackSession({ id: session.sessionId, url: session.url })
  const kept = putAside.get(chatId)
  const sessions77 = kept?.sessions77 ?? ({ a: { ...session }, b: null, active: 'a' } as const)
  putAside.set(chatId, { cardMsg: null, ...kept, session, taskMsg, sessions77: { ...sessions77 } })
}

/** The page that the user of a chat means: the one that stands beside it, else the chat's own, be it put aside. */
export function pageOf(chatId: string): LiveSession | null {
  const isBeside = lv102.open && state.currentChatId === chatId
  const isShown = lv102.sessionId && (isBeside || (lv102.chatId ?? chatId) === chatId)
  const session = isShown ? sessionOnScreen() : (putAside.get(chatId)?.session ?? null)
  return session && getSession(session.sessionId)?.state !== 'closed' ? session : null
}

/** What is used from another chat belongs to that one from then on. */
export function takeOver(chatId: string): void {
  if (!lv102.chatId || lv102.chatId === chatId || pageOf(chatId)?.sessionId !== lv102.sessionId) return
  Object.assign(lv102, { chatId, cardMsg: null })
}

/** Whether the page that was opened with this message is still there. */
export function isOpenFor(message: Message): boolean {
  const cards = [lv102, ...putAside.values()].flatMap(({ cardMsg, taskMsg }) => [cardMsg, taskMsg])
  return cards.some((card) => card && messageKey(card) === messageKey(message))
}

/** False when the chat has no page, or it has ended meanwhile. */
export function bringBack(chatId: string): boolean {
  const kept = putAside.get(chatId)
  putAside.delete(chatId)
  if (!kept || getSession(kept.session.sessionId)?.state === 'closed') return false
  lv102.sessions77 = kept.sessions77
  putOnScreen(kept.session, { chatId, taskMsg: kept.taskMsg, cardMsg: kept.cardMsg })
  return true
}

/** A new page, as large as it will be seen. Whoever asks for it puts it on screen, or ends it. */
export async function newSession(address: string, profile: string): Promise<LiveSession> {
  const wish = { url: address, profile, consumer: 'browser', size: pageSize() }
  const opened = await lvPost5<SessionOpened>('/session', wish)
  const { sessionId, targetId = null, engine = '', url = '', title = '', liveViewUrl: viewUrl = '' } = opened
  return { sessionId, targetId, engine, url, title, viewUrl, mintedAt: Date.now(), profile }
}

const closingMs = 20_000

/** Ends a session everywhere. Nobody waits for the worker, which also ends what is left alone. */
export function endSession(sessionId: string, why: string | null = null): void {
  forgetSession(sessionId, why)
  lvPost5('/close', { sessionId }, closingMs).catch(() => undefined)
}

/** For a session that has ended by itself. */
export function forgetSession(sessionId: string, why: string | null = null): void {
  closeSession(sessionId, why)
  const shown = lv102.sessionId === sessionId ? lv102 : null
  const kept = [...putAside.values()].find(({ session }) => session.sessionId === sessionId)
  endCard((shown ?? kept)?.cardMsg)
  if (shown) takeOffScreen()
  trails.delete(sessionId)
  for (const name of ['a', 'b'] as const)
    if (lv102.sessions77[name]?.sessionId === sessionId) lv102.sessions77[name] = null
}

/** The card in the chat no longer offers what is gone. */
function endCard(message?: Message | null): void {
  if (!message?.lvCard2 || message.lvCard2.state === 'ended') return
  message.lvCard2.state = 'ended'
  save()
  late.renderMessages?.()
}
