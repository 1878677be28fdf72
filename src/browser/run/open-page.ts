import { mcExplain19 } from '#browser/chrome/explain'
import { mcOpenSession19 } from '#browser/chrome/mode'
import { lvPaint102, lvShow102 } from '#browser/live/panel'
import { type LiveSession, lv102, sessionOnScreen } from '#browser/live/record'
import { keepForChat, newSession, pageOf, putOnScreen } from '#browser/live/session'
import { lvOpen102, lvProfile77 } from '#browser/live/view'
import { whyOf } from '#browser/live/worker'
import { lvAct102 } from '#browser/run/act'
import { followPicture } from '#browser/run/picture'
import { attachSessionToTask } from '#browser/sessions'
import { isLive } from '#browser/task/latest'
import { bw27 } from '#browser/workspace/record'
import { messageKey } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { lvHost102, normalizeBrowserUrl20 } from '#rules/browser-address'
import type { PageState } from '#rules/live-view-routes'
import { verifyNavigation } from '#rules/page-view'

const patience = { ping: 20_000, page: 75_000 }

/** Gives the task a page: its own when it is still there, else that of its chat, else a new one. Why not, or nothing. */
export async function openPageFor(message: Message, chat: Chat): Promise<string> {
  const task = message.lvTask!
  if (task.browserChoice19 === 'mychrome') return openInOwnChrome(message, chat)
  const alive = isLive(task) ? await lvAct102(task, { action: 'ping' }, { ms: patience.ping }).catch(() => null) : null
  const given = await (state.currentChatId === chat.id ? onScreen : behind)(message, chat, alive?.state)
  if (typeof given === 'string') return given
  const { sessionId, engine, viewUrl, mintedAt, profile, url, title } = given
  Object.assign(task, {
    sessionId,
    engine,
    viewUrl,
    viewMintedAt20: mintedAt,
    profile77: profile,
    sessionClosed14: false,
  })
  if (task.statusTaskId30) attachSessionToTask(sessionId, task.statusTaskId30)
  task.navVerified20 ??= arrived(task.url ?? '', url, title)
  return ''
}

/** Nothing goes to the other browser by itself: the card offers that. */
async function openInOwnChrome(message: Message, chat: Chat): Promise<string> {
  const task = message.lvTask!
  try {
    const { url, title } = await mcOpenSession19(task, addressOf(message), chat.id)
    Object.assign(task, { mcFailed19: false, sessionClosed14: false })
    task.navVerified20 ??= arrived(task.url ?? '', url, title)
    return ''
  } catch (error) {
    task.mcFailed19 = true
    return mcExplain19(error)
  }
}

/** A run that goes on after a reload goes on where it was. */
const addressOf = ({ lvTask }: Message) => lvTask?.finalSnapUrl21 || lvTask?.url || ''

/** Beside the chat that the user looks at. */
async function onScreen(message: Message, chat: Chat, own?: PageState): Promise<LiveSession | string> {
  const task = message.lvTask!
  if (own && lv102.sessionId !== task.sessionId && pageOf(chat.id)?.sessionId !== task.sessionId) {
    putOnScreen(sessionOf(message, own), { chatId: chat.id })
  }
  if (!own && !(await lvOpen102(addressOf(message), { isFromChat: true, profile: task.profile107 }))) {
    return lv102.lastOpenError42 || 'The browser could not open just now.'
  }
  const session = sessionOnScreen()
  if (!session) return 'The page was closed.'
  takeOver(message)
  return session
}

/** The user is in another chat by now, and sees nothing of it until they come back. */
async function behind(message: Message, chat: Chat, own?: PageState): Promise<LiveSession | string> {
  const task = message.lvTask!
  const address = addressOf(message)
  const kept = own ? null : pageOf(chat.id)
  try {
    const fresh = () => newSession(address, task.profile107?.trim() || lvProfile77())
    const session = own ? sessionOf(message, own) : (kept ?? (await fresh()))
    if (kept && normalizeBrowserUrl20(kept.url) !== normalizeBrowserUrl20(address)) {
      const deed = { action: 'navigate', url: address } as const
      const { state } = await lvAct102({ ...task, sessionId: kept.sessionId }, deed, { ms: patience.page })
      Object.assign(session, { url: state.url, title: state.title })
    }
    if (lv102.sessionId === session.sessionId) follow(message)
    else keepForChat(chat.id, session, message)
    return session
  } catch (error) {
    return `The browser could not open the page: ${whyOf(error)}`
  }
}

function sessionOf({ lvTask }: Message, { url, title }: PageState): LiveSession {
  const { sessionId, engine = '', viewUrl = '', viewMintedAt20: mintedAt = 0, profile77: profile = '' } = lvTask!
  return { sessionId: sessionId!, targetId: null, engine, url, title, viewUrl, mintedAt, profile }
}

/** Who looks at the page follows the task from now on, and sees that the assistant drives. */
function takeOver(message: Message): void {
  follow(message)
  void lvShow102()
  followPicture()
  lvPaint102()
}

function follow(message: Message): void {
  lv102.taskMsg = message
  Object.assign(bw27, { task: message.lvTask, taskMsgId: messageKey(message) })
}

/** Whether the page that was asked for is the one that came. A leading "www." makes no difference. */
function arrived(asked: string, url: string, title: string): { ok: boolean; reason: string } {
  const [wanted, host] = [lvHost102(asked), lvHost102(url)]
  const isSame = wanted.replace(/^www\./, '') === host.replace(/^www\./, '')
  const { ok, reason } = verifyNavigation(isSame ? asked.replace(wanted, host) : asked, url, title)
  return { ok, reason }
}
