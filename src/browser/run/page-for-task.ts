import { mcExplain19 } from '#browser/chrome/explain'
import { mcOpenSession19 } from '#browser/chrome/tabs-in-use'
import { lvOpen102, lvProfile77 } from '#browser/live/open-page'
import { takeUpTabs } from '#browser/live/pages-after-reload'
import { lvPaint102, lvShow102 } from '#browser/live/panel'
import { type LiveSession, lv102 } from '#browser/live/record'
import {
  endSession,
  idlePageOf,
  keepForChat,
  newSession,
  pageOf,
  putAsideForChat,
  putOnScreen,
} from '#browser/live/session'
import { whyOf } from '#browser/live/worker'
import { lvAct102 } from '#browser/run/act'
import { hasLeave } from '#browser/run/ask-for-leave'
import { followPicture } from '#browser/run/picture'
import { attachSessionToTask } from '#browser/sessions'
import { isLive, lvActive32 } from '#browser/task/latest'
import { lvLine5 } from '#browser/task/narration'
import { lvRt5 } from '#browser/task/runs'
import { addressAgain } from '#browser/task/what-was-seen'
import { bw27 } from '#browser/workspace/record'
import type { BrowserTask } from '#chats/browser-cards'
import { messageKey, vexoChatOfMsg70 } from '#chats/message'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { isSamePage, lvHost102 } from '#rules/pages/browser-address'
import { browserPermValue107 } from '#rules/pages/browser-permissions'
import { asNobody, isNobody } from '#rules/pages/browser-profiles'
import { verifyNavigation } from '#rules/pages/page-view'
import { withoutAddresses } from '#rules/pages/urls'
import { cut, oneLine } from '#rules/text'
import type { PageState } from '#rules/wire/live-view-routes'
import { permsLoad6 } from '#tools/permission-store'

const patience = { ping: 20_000, page: 75_000 }

/** Gives the task a page: its own when it is still there, else that of its chat, else a new one. Why not, or nothing. */
export async function openPageFor(message: Message, chat: Chat): Promise<string> {
  const task = message.lvTask!
  if (task.browserChoice19 === 'mychrome') return openInOwnChrome(message, chat)
  if (!task.profile77) chooseSignIns(task, chat)
  const alive = isLive(task) ? await lvAct102(task, { action: 'ping' }, { ms: patience.ping }).catch(() => null) : null
  const page = pageOf(chat.id)
  const before = page?.sessionId
  const wasTheirs = !isNobody(task.profile77)
  const isThere = alive || isSamePage(page?.url, addressOf(message))
  if (!isThere) task.profile77 = asNobody(profileOf(task))
  const given = await (state.currentChatId === chat.id ? onScreen : behind)(message, chat, alive?.state)
  if (typeof given === 'string') return given
  // Stopped while it opened: nobody would ever close it.
  if (task.ended) {
    if (given.sessionId !== before) endSession(given.sessionId)
    return ''
  }
  const run = lvRt5.get(message)
  // Their own page has ended: nobody is there again, until `as-user.ts` lets them in.
  if (run && isNobody(given.profile)) {
    run.seenAsNobody = addressOf(message)
    if (wasTheirs) run.goesBackTo = run.seenAsNobody
  }
  useSession(message, given)
  if (alive) void guard('Taking up the other tab', () => takeUpTabs(chat.id), undefined)
  task.navVerified20 ??= arrived(task.url ?? '', given.url, given.title)
  return ''
}

/** Only a page that the user has opened themselves is theirs from the start: else `as-user.ts` decides. */
function chooseSignIns(task: BrowserTask, chat: Chat): void {
  const own = task.profile107 || lvProfile77()
  const page = task.isHere && !task.profile107 ? pageOf(chat.id) : null
  const isTheirs = page !== null && !isNobody(page.profile)
  task.profile77 = isTheirs ? page.profile || own : asNobody(own)
  if (isTheirs) task.knownAt = [lvHost102(page.url)]
}

/**
 * “OK, order it”, where nobody was signed in so far. Where that page has led is its site's word, and may order something for whoever opens it as
 * themselves, or tell that it was them. So they begin at the address that they have named, and know no more than what was read.
 */
export function beginAnew(task: BrowserTask, chat: Chat, guestId: string): void {
  const others = chat.messages.flatMap(({ lvTask }) => (lvTask && lvTask !== task ? lvTask : []))
  const named = addressNamed(task, chat)
  // What was read there for an earlier question was so in a page of its own.
  const isRead = ({ sessionId, profile77, url = '' }: BrowserTask) =>
    sessionId === guestId || (isNobody(profile77) && lvHost102(url) === lvHost102(named))
  task.readAsGuest = [...answeredBefore(task, chat), ...(others.findLast(isRead)?.found14 ?? [])]
  if (task.isHere) Object.assign(task, { url: named, urls170: [named], host: lvHost102(named) })
}

/** “Book that” means what they were answered from the page that is left now. */
function answeredBefore(task: BrowserTask, { messages }: Chat): string[] {
  if (!task.isHere) return []
  const before = messages.slice(
    0,
    messages.findIndex(({ lvTask }) => lvTask === task),
  )
  const isOfPage = ({ sources }: Message) => sources?.some(({ isOpen }) => isOpen)
  return before
    .flatMap((one) => one.lvTask?.answer || (isOfPage(one) ? withoutAddresses(one.content) : []))
    .slice(-mostAnswers)
    .map((text) => cut(oneLine(text), longestAnswer))
}
const mostAnswers = 3
const longestAnswer = 300

/** What began in an open page has none of its own. */
export function addressNamed(task: BrowserTask, { messages }: Chat): string {
  const before = messages.slice(
    0,
    messages.findIndex(({ lvTask }) => lvTask === task),
  )
  const isNamed = ({ lvTask: other }: Message) => Boolean(other?.url && !other.isHere && !other.mcMode19)
  return (task.isHere && before.findLast(isNamed)?.lvTask?.url) || task.url || ''
}

const neverAllowed = 'Your browsers on other devices is set to Never allow, so this runs in Vexora’s browser instead.'
const notThisTime = 'You chose not to use your Chrome for this task, so it runs in Vexora’s browser instead.'

/** Where the extension can't be had, nothing goes to the other browser by itself: the card offers that. */
async function openInOwnChrome(message: Message, chat: Chat): Promise<string> {
  const task = message.lvTask!
  const run = lvRt5.get(message)
  if (
    !task.mcMode19 &&
    run &&
    !(await hasLeave(message, run, 'devices', null, (words) => words('question.ownChrome')))
  ) {
    if (run.stopped) return ''
    const isNever = browserPermValue107(permsLoad6(), 'devices') === 'deny'
    lvLine5(message, isNever ? neverAllowed : notThisTime)
    task.browserChoice19 = 'cloud'
    return openPageFor(message, chat)
  }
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

/** From now on the task is at work there, and whoever looks at its chat sees it. */
export function useSession(message: Message, session: LiveSession): void {
  const task = message.lvTask!
  const chatId = vexoChatOfMsg70(message) ?? ''
  const { sessionId, engine, viewUrl, mintedAt: viewMintedAt20, profile: profile77 } = session
  Object.assign(task, { sessionId, engine, viewUrl, viewMintedAt20, profile77, sessionClosed14: false })
  // A later task of the chat is what the user sees, unless they look for this one.
  const isBehind = lv102.sessionId && lv102.chatId === chatId && lvActive32.get(chatId) !== message
  if (lv102.sessionId === sessionId) follow(message)
  else if (state.currentChatId === chatId && !isBehind) {
    if (lv102.sessionId && lv102.chatId !== chatId) putAsideForChat()
    putOnScreen(session, { chatId })
    follow(message)
  } else keepForChat(chatId, session, { taskMsg: message })
  if (task.statusTaskId30) attachSessionToTask(sessionId, task.statusTaskId30)
  if (lv102.taskMsg !== message) return
  if (state.currentChatId === chatId) void lvShow102()
  followPicture()
  lvPaint102()
}

/** It keeps the sign-ins that it has begun with, whatever the user has chosen for other pages since. */
export function profileOf({ profile77, profile107 }: BrowserTask): string {
  return profile77 || profile107 || lvProfile77()
}

/** A run that goes on after a reload goes on where it was. */
const addressOf = ({ lvTask }: Message) => addressAgain(lvTask ?? {})

/** Beside the chat that the user looks at. */
async function onScreen(message: Message, chat: Chat, own?: PageState): Promise<LiveSession | string> {
  if (own) return sessionOf(message, own)
  const profile = profileOf(message.lvTask!)
  const options = { isFromChat: true, profile, task: message, knownAt: message.lvTask!.knownAt ?? [] }
  const isOpen = await lvOpen102(addressOf(message), options)
  if (!isOpen) return lv102.lastOpenError42 || 'The browser could not open just now.'
  // The user may have gone to another chat meanwhile.
  return idlePageOf(chat.id, message) ?? 'The page was closed.'
}

/** The user is in another chat by now, and sees nothing of it until they come back. */
async function behind(message: Message, chat: Chat, own?: PageState): Promise<LiveSession | string> {
  const task = message.lvTask!
  const address = addressOf(message)
  const there = own ? null : idlePageOf(chat.id, message)
  const isThere = isSamePage(there?.url, address)
  // Nobody is a new one at each address, as on screen.
  const mayGoOn = (page: LiveSession) =>
    (page.profile || lvProfile77()) === profileOf(task) && (isThere || !isNobody(page.profile))
  const kept = there && mayGoOn(there) ? there : null
  try {
    const session = own
      ? sessionOf(message, own)
      : (kept ?? (await newSession(address, asNobody(profileOf(task)), chat)))
    if (there && !kept && isNobody(there.profile)) endSession(there.sessionId)
    if (kept && !isThere) {
      const deed = { action: 'navigate', url: address } as const
      const { state } = await lvAct102({ ...task, sessionId: kept.sessionId }, deed, { ms: patience.page })
      const { url, title, profile = session.profile } = state
      Object.assign(session, { url, title, profile })
    }
    return session
  } catch (error) {
    return `The browser could not open the page: ${whyOf(error)}`
  }
}

function sessionOf({ lvTask }: Message, { url, title }: PageState): LiveSession {
  const { sessionId, engine = '', viewUrl = '', viewMintedAt20: mintedAt = 0, profile77: profile = '' } = lvTask!
  return { sessionId: sessionId!, targetId: null, engine, url, title, viewUrl, mintedAt, profile }
}

/** Who looks at the page sees that the assistant drives. */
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
