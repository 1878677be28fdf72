import { byHand } from '#browser/live/leave'
import { lvPaint102, lvPaintStatus13, lvSetStatus102 } from '#browser/live/panel'
import { lv102, type SlotName } from '#browser/live/record'
import { sentences } from '#browser/live/sentences'
import {
  bringBack,
  endSession,
  isInUse,
  newSession,
  putAsideForChat,
  putOnScreen,
  tabBehind,
  taskIn,
} from '#browser/live/session'
import { whyOf } from '#browser/live/worker'
import { followPicture } from '#browser/run/picture'
import { isAtWork } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { lvIsDriving13 } from '#browser/task/runs'
import { bw27, type ComparedTab } from '#browser/workspace/record'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { lvPost5 } from '#relay/live-view'
import { isNobody } from '#rules/pages/browser-profiles'

/** Two pages may be open beside each other. They share their sign-ins. */
export async function lvNewSession77(): Promise<void> {
  const { url, profile, chatId, taskMsg, cardMsg, sessions77: strip } = lv102
  if (!lv102.sessionId) return lvSetStatus102(sentences.noPage)
  if (strip.a && strip.b) return lvSetStatus102('Two sessions is the most a task holds — close one first.')
  lvSetStatus102('Opening a second tab…')
  try {
    const session = await newSession(url, byHand(profile))
    // Meanwhile another chat's page may have come on screen.
    if (lv102.chatId !== chatId) return endSession(session.sessionId)
    putOnScreen({ ...session, url: session.url || url })
    // It has no card of its own, and would be out of reach after a reload.
    const beside = taskMsg ?? cardMsg
    if (beside) beside.tabBeside = { sessionId: session.sessionId, profile }
    if (beside) save(state.chats[chatId ?? ''])
    showPage()
    lvSetStatus102(isNobody(profile) ? 'Second tab open.' : 'Second tab open — the two tabs share your sign-in.')
  } catch (error) {
    lvSetStatus102(`The second tab did not open (${whyOf(error)}).`)
  }
}

/** The page on screen opens anew with the sign-ins of another profile. */
export async function openAs(profile: string): Promise<void> {
  const { sessionId: old, url, chatId, cardMsg, sessions77: strip } = lv102
  if (!old || lv102.profile === profile) return
  if (isInUse(old)) return lvSetStatus102('A task is at work in this page. The next one opens as you want.')
  lvSetStatus102('Opening the page with other sign-ins…')
  try {
    const session = await newSession(url, byHand(profile))
    if (lv102.sessionId !== old) return endSession(session.sessionId)
    // It takes the place of the old one, whose card stays.
    strip[strip.active] = null
    putOnScreen({ ...session, url: session.url || url }, { chatId, cardMsg })
    endSession(old)
    showPage()
  } catch (error) {
    lvSetStatus102(`The page did not open with these sign-ins (${whyOf(error)}).`)
  }
}

export function lvSwitchSession77(name: SlotName): void {
  const slot = lv102.sessions77[name]
  if (!slot) return void lvSetStatus102('That tab is not open.')
  if (slot.sessionId === lv102.sessionId) return
  putOnScreen(slot)
  showPage()
}

/** What a task wants the user for stands in front, unless they are busy in the other tab. */
export function bringForward(message: Message): void {
  const tab = tabBehind(message)
  if (tab && !lvIsDriving13()) lvSwitchSession77(tab === lv102.sessions77.a ? 'a' : 'b')
}

export function lvCloseSession77(name: SlotName): void {
  const slot = lv102.sessions77[name]
  if (!slot) return
  bw27.compare77 = null
  // Otherwise it would open the page again.
  const message = taskIn(slot.sessionId)
  if (message) void late.lvEndTask13?.(message, 'stop')
  endSession(slot.sessionId)
  showPage()
}

/** Each chat has its own browser beside it, or none: whoever comes back to a chat finds its page as it was. */
export function followChat(): void {
  const { currentChatId: chatId } = state
  const { openIn } = lv102
  // What was opened before there was a chat belongs to the first one.
  if (chatId && openIn.delete(null)) openIn.add(chatId)
  if (lv102.sessionId) lv102.chatId ??= chatId
  const isOthers = lv102.sessionId !== null && lv102.chatId !== chatId
  if (isOthers) putAsideForChat()
  const isBack = chatId !== null && !lv102.sessionId && bringBack(chatId)
  const isOpen = openIn.has(chatId)
  if (!isOthers && !isBack && isOpen === lv102.open) return
  lv102.open = isOpen
  showPage()
}

function showPage(): void {
  followPicture()
  if (lv102.sessionId) lvPaint102()
  lvPaintStatus13()
}

const pictureMs = 20_000

/** How both pages look now, side by side. */
export async function lvCompare77(): Promise<void> {
  const { a, b } = lv102.sessions77
  if (!a || !b) return lvSetStatus102('Open a second tab first to compare.')
  lvSetStatus102('Comparing the two tabs…')
  const look = async ({ sessionId, targetId, url }: typeof a): Promise<ComparedTab> => {
    const tab = { sessionId, ...(targetId && { targetId }) }
    const { image: img } = await lvPost5('/shot', tab, pictureMs)
    return { img, url: sessionId === lv102.sessionId ? lv102.url : url }
  }
  try {
    bw27.compare77 = { a: await look(a), b: await look(b) }
    lvPaintStatus13()
    const { taskMsg } = lv102
    const line = `Comparing the two tabs side by side: A is ${bw27.compare77.a.url}, B is ${bw27.compare77.b.url}.`
    if (isAtWork(taskMsg?.lvTask)) lvLine5(taskMsg!, line)
  } catch (error) {
    lvSetStatus102(`The compare did not work (${whyOf(error)}).`)
  }
}
