import { type LiveSession, lv102 } from '#browser/live/record'
import { putOnScreen, waitsFor } from '#browser/live/session'
import { codeOf, lvAct } from '#browser/live/worker'
import { getSession } from '#browser/sessions'
import { isAtWork, isLive } from '#browser/task/latest'
import type { Message } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'

const patience = 10_000

type Left = Omit<LiveSession, 'url' | 'title' | 'targetId'>

/** What a message knows of the page that was opened with it. */
function pageLeft({ lvTask: task, lvCard2: opened }: Message): Left | null {
  const usual = { engine: '', viewUrl: '', mintedAt: 0, profile: 'shared' }
  if (!task) {
    const { sessionId, profile = usual.profile, state } = opened ?? {}
    return sessionId && state === 'live' ? { ...usual, sessionId, profile } : null
  }
  const { sessionId, engine = '', viewUrl = '', viewMintedAt20: mintedAt = 0, profile77: profile = 'shared' } = task
  // What is still at work goes on by itself.
  const isLeft = isLive(task) && !task.mcMode19 && !isAtWork(task)
  return sessionId && isLeft ? { sessionId, engine, viewUrl, mintedAt, profile } : null
}

/**
 * After a reload this page knows nothing of those that are still open on the server. The chat's last card does, and its
 * page is taken up as it stands: signed in, and with all that was filled in. True when it is on screen.
 */
export async function takeUpPage(chatId: string, meant?: Message): Promise<boolean> {
  const chat = state.chats[chatId]
  const message = meant ?? chat?.messages.findLast(pageLeft)
  const left = message && pageLeft(message)
  if (!chat || !left || lv102.sessionId || waitsFor(chatId) || getSession(left.sessionId)) return false
  const { lvTask: task, lvCard2: opened } = message
  try {
    const { state: page } = await lvAct({ sessionId: left.sessionId, action: 'ping' }, { ms: patience })
    if (lv102.sessionId) return false
    const { url, title } = page
    putOnScreen({ ...left, targetId: null, url, title }, { chatId, [task ? 'taskMsg' : 'cardMsg']: message })
    // Its card says that it is open.
    repaint()
    return true
  } catch (error) {
    if (codeOf(error) === 'SESSION_GONE') {
      if (task) task.sessionClosed14 = true
      else if (opened) opened.state = 'ended'
      save(chat)
    }
    return false
  }
}
