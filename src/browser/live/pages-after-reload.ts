import { type LiveSession, lv102, type Whose } from '#browser/live/record'
import { keepForChat, putOnScreen, slotOf, waitsFor } from '#browser/live/session'
import { codeOf, lvAct } from '#browser/live/worker'
import { getSession } from '#browser/sessions'
import { isAtWork, isLive } from '#browser/task/latest'
import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'

declare module '#core/records' {
  interface Message {
    /** A second tab that the user has opened beside this message's page, and that has no card of its own. */
    tabBeside?: { sessionId: string; profile: string }
  }
}

const patience = 10_000
/** So many pages stand beside each other. Some of the latest may have been closed since. */
const most = { tabs: 2, asked: 4 }

interface Left extends Omit<LiveSession, 'url' | 'title'> {
  message: Message
  whose: Partial<Whose>
}

const usual = { targetId: null, engine: '', viewUrl: '', mintedAt: 0, profile: 'shared' }

/** The page that was opened with a message, as far as that knows it. */
function ownPage(message: Message): Left[] {
  const { lvTask: task, lvCard2: opened } = message
  if (!task) {
    const { sessionId, profile = usual.profile, state } = opened ?? {}
    const whose = { cardMsg: message }
    return sessionId && state === 'live' ? [{ ...usual, message, whose, sessionId, profile }] : []
  }
  const { sessionId, engine = '', viewUrl = '', viewMintedAt20: mintedAt = 0, profile77: profile = 'shared' } = task
  const page = { ...usual, message, whose: { taskMsg: message }, engine, viewUrl, mintedAt, profile }
  return sessionId && isLive(task) && !task.mcMode19 ? [{ ...page, sessionId }] : []
}

/** With the tab beside it. What is still at work goes on by itself. */
function pagesLeft(message: Message): Left[] {
  const { lvTask: task, tabBeside } = message
  const beside = tabBeside ? [{ ...usual, message, whose: {}, ...tabBeside }] : []
  return [...(isAtWork(task) ? [] : ownPage(message)), ...beside]
}

/**
 * After a reload this page knows nothing of those that are still open on the server. The chat's last cards do, and both
 * tabs are taken up as they stand: signed in, and with all that was filled in. True when the latest is on screen, or the
 * one that is meant.
 */
export async function takeUpPage(chatId: string, meant?: Message): Promise<boolean> {
  if (lv102.sessionId || waitsFor(chatId)) return false
  const [first, ...others] = await pagesThere(chatId, meant)
  if (lv102.sessionId || !first || (meant && first.message !== meant)) return false
  putOnScreen(first, { chatId, ...first.whose })
  keepBeside(chatId, others)
  return true
}

/** Two pages have a tab. The task of a third one goes on without, until its card is pressed. */
export function uncoverPage(chatId: string, message: Message): boolean {
  const [page] = ownPage(message)
  const known = page && getSession(page.sessionId)
  // In a tab it is open for a later message.
  if (!known || known.state === 'closed' || slotOf(page.sessionId)) return false
  putOnScreen({ ...page, url: known.url, title: '' }, { chatId, ...page.whose })
  return true
}

/** The same for what was open beside a task that has gone on by itself. */
export async function takeUpTabs(chatId: string): Promise<void> {
  keepBeside(chatId, await pagesThere(chatId))
}

function keepBeside(chatId: string, pages: readonly There[]): void {
  for (const page of pages) keepForChat(chatId, page, page.whose)
  // Their cards say that they are open.
  repaint()
}

interface There extends LiveSession, Pick<Left, 'message' | 'whose'> {}

/** Those that this page doesn't know yet, the latest first. */
async function pagesThere(chatId: string, meant?: Message): Promise<There[]> {
  const chat = state.chats[chatId]
  if (!chat) return []
  const left = new Map<string, Left>()
  for (const page of [...(meant ? [meant] : []), ...chat.messages.toReversed()].flatMap(pagesLeft))
    if (!getSession(page.sessionId) && !left.has(page.sessionId)) left.set(page.sessionId, page)
  const asked = [...left.values()].slice(0, most.asked)
  const found = await Promise.all(asked.map((page) => ask(page, chat)))
  return found.filter((page) => page !== null).slice(0, most.tabs)
}

async function ask(page: Left, chat: Chat): Promise<There | null> {
  const { sessionId, message, whose } = page
  try {
    const { state: now } = await lvAct({ sessionId, action: 'ping' }, { ms: patience })
    return { ...page, url: now.url, title: now.title }
  } catch (error) {
    if (codeOf(error) !== 'SESSION_GONE') return null
    if (whose.taskMsg) message.lvTask!.sessionClosed14 = true
    else if (whose.cardMsg) message.lvCard2!.state = 'ended'
    else delete message.tabBeside
    save(chat)
    return null
  }
}
