import { lvPaint102, lvShow102 } from '#browser/live/panel'
import { lv102, sessionOnScreen } from '#browser/live/record'
import { pageOf, putOnScreen } from '#browser/live/session'
import { lvOpen102 } from '#browser/live/view'
import { lvAct102 } from '#browser/run/act'
import { followPicture } from '#browser/run/picture'
import { attachSessionToTask } from '#browser/sessions'
import { isLive } from '#browser/task/latest'
import { bw27 } from '#browser/workspace/record'
import { messageKey } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { lvHost102 } from '#rules/browser-address'
import { verifyNavigation } from '#rules/page-view'

const pingMs = 20_000

/** Gives the task a page: its own when it is still there, else that of its chat, else a new one. Why not, or nothing. */
export async function openPageFor(message: Message, chat: Chat): Promise<string> {
  const task = message.lvTask!
  const isThere = isLive(task) && (await lvAct102(task, { action: 'ping' }, { ms: pingMs }).catch(() => null))
  if (isThere && state.currentChatId !== chat.id) return ''
  if (isThere && lv102.sessionId !== task.sessionId && pageOf(chat.id)?.sessionId !== task.sessionId) {
    const { sessionId, engine = '', viewUrl = '', viewMintedAt20: mintedAt = 0, profile77: profile = '' } = task
    const { url, title } = isThere.state
    putOnScreen(
      { sessionId: sessionId!, targetId: null, engine, url, title, viewUrl, mintedAt, profile },
      { chatId: chat.id },
    )
  }
  if (!isThere) {
    if (state.currentChatId !== chat.id) return 'Pages open only in the chat that you are looking at.'
    // A run that goes on after a reload goes on where it was.
    const address = task.finalSnapUrl21 || task.url
    if (!(await lvOpen102(address, { isFromChat: true, profile: task.profile107 }))) {
      return lv102.lastOpenError42 || 'The browser could not open just now.'
    }
  }
  const session = sessionOnScreen()
  if (!session) return 'The page was closed.'
  takeOver(message, session.sessionId)
  const { sessionId, engine, viewUrl, mintedAt, profile, url, title } = session
  Object.assign(task, {
    sessionId,
    engine,
    viewUrl,
    viewMintedAt20: mintedAt,
    profile77: profile,
    sessionClosed14: false,
  })
  task.navVerified20 ??= arrived(task.url ?? '', url, title)
  return ''
}

/** Who looks at the page follows the task from now on, and sees that the assistant drives. */
function takeOver(message: Message, sessionId: string): void {
  const task = message.lvTask!
  Object.assign(lv102, { taskMsg: message, userDriving: false })
  Object.assign(bw27, { task, taskMsgId: messageKey(message) })
  if (task.statusTaskId30) attachSessionToTask(sessionId, task.statusTaskId30)
  void lvShow102()
  followPicture()
  lvPaint102()
}

/** Whether the page that was asked for is the one that came. A leading "www." makes no difference. */
function arrived(asked: string, url: string, title: string): { ok: boolean; reason: string } {
  const [wanted, host] = [lvHost102(asked), lvHost102(url)]
  const isSame = wanted.replace(/^www\./, '') === host.replace(/^www\./, '')
  const { ok, reason } = verifyNavigation(isSame ? asked.replace(wanted, host) : asked, url, title)
  return { ok, reason }
}
