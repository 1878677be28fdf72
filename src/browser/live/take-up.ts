import { lv102 } from '#browser/live/record'
import { putOnScreen, waitsFor } from '#browser/live/session'
import { codeOf, lvAct } from '#browser/live/worker'
import { getSession } from '#browser/sessions'
import { isAtWork, isLive } from '#browser/task/latest'
import type { BrowserTask } from '#chats/browser-cards'
import { changed } from '#chats/changed'
import type { Message } from '#core/records'
import { state } from '#core/state'

const patience = 10_000

/** What is still at work goes on by itself. */
const isLeft = (task?: BrowserTask): boolean => isLive(task) && !task.mcMode19 && !isAtWork(task)

/**
 * After a reload this page knows nothing of those that are still open on the server. The chat's last task does, and its
 * page is taken up as it stands: signed in, and with all that was filled in. True when it is on screen.
 */
export async function takeUpPage(chatId: string, meant?: Message): Promise<boolean> {
  const chat = state.chats[chatId]
  const message = meant ?? chat?.messages.findLast(({ lvTask }) => isLeft(lvTask))
  const task = message?.lvTask
  if (!chat || !message || !task || !isLeft(task)) return false
  const { sessionId, engine = '', viewUrl = '', viewMintedAt20: mintedAt = 0, profile77: profile = 'shared' } = task
  if (!sessionId || lv102.sessionId || waitsFor(chatId) || getSession(sessionId)) return false
  try {
    const { state: page } = await lvAct({ sessionId, action: 'ping' }, { ms: patience })
    if (lv102.sessionId) return false
    const { url, title } = page
    putOnScreen(
      { sessionId, targetId: null, engine, url, title, viewUrl, mintedAt, profile },
      { chatId, taskMsg: message },
    )
    return true
  } catch (error) {
    if (codeOf(error) === 'SESSION_GONE') {
      task.sessionClosed14 = true
      changed(chat)
    }
    return false
  }
}
