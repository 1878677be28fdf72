import { lvOpen102, lvProfile77, savedProfile, searchInBrowser } from '#browser/live/open-page'
import { takeUpPage, uncoverPage } from '#browser/live/pages-after-reload'
import { lv102 } from '#browser/live/record'
import { pageOf } from '#browser/live/session'
import { lookAt, usePage } from '#browser/page-deeds'
import { isOneStep } from '#browser/page-orders'
import { mayOpenNamed } from '#browser/run/as-user'
import { isFull } from '#browser/run/budget'
import { type BrowserSays, browserSays } from '#browser/says'
import { getSession } from '#browser/sessions'
import { stopTasks, taskOn } from '#browser/stop-orders'
import { lvFeedInstruction145 } from '#browser/task/further-wishes'
import { tasksAtWork } from '#browser/task/latest'
import { tellWaiting } from '#browser/tasks-told'
import { type BrowserIntent, lvSetPendingAsk20, noteBrowserUse } from '#browser/what-is-wanted'
import { bwPublish27 } from '#browser/workspace/publish'
import { bw27 } from '#browser/workspace/record'
import { lvNewSession77, lvSwitchSession77 } from '#browser/workspace/tabs'
import type { BrowserTask, OpenedBrowser } from '#chats/browser-cards'
import { postAssistant20 } from '#chats/post'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { tellingOf } from '#rules/language/languages'
import { lvCommaDomain143, lvHost102, lvNormUrl102, normalizeBrowserUrl20 } from '#rules/pages/browser-address'
import { browserPermValue107 } from '#rules/pages/browser-permissions'
import { asNobody } from '#rules/pages/browser-profiles'
import { plainAddress } from '#rules/safety/reach'
import { cut } from '#rules/text'
import { permsLoad6 } from '#tools/permission-store'
import { isQuestion } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { isToldAsOrder } from '#wishes/told'

/** What the chat is told, with the card of a page that was opened. */
interface Told {
  content: string
  opened?: OpenedBrowser
  /** It tells what the page calls itself. */
  outsideText?: true
  /** What was asked for takes several steps, beginning at the first of these addresses. */
  errandAt?: string[]
  /** That is the page that the user has open. */
  isHere?: boolean
}

const wordsIn = ({ messages }: Chat): BrowserSays => browserSays(tellingOf('', messages))

const atWork = (words: BrowserSays, { displayTitle107: title = '', status, host = '' }: BrowserTask) =>
  status === 'needs-you' ? words('waits', { title }) : words('atWork', { host })

/** The task in the page that the user of a chat means. Before it has one, any other page would be in its way. */
function taskInPage(chat: Chat): Message | undefined {
  const page = pageOf(chat.id)
  return tasksAtWork(chat.id).find(({ lvTask }) => !page || lvTask?.sessionId === page.sessionId)
}

const isUsers = ({ role }: Message) => role === 'user'
const hostOf = (url: string) => lvHost102(lvNormUrl102(url))

/** They change nothing in its page, or end it. */
const besideTask = new Set(['close', 'hide', 'show', 'switch'])

/** Carries out what a message wants of the browser, and says in the chat what came of it. */
export async function lvBranch2(intent: BrowserIntent, chat: Chat): Promise<void> {
  const asked = intent.again ?? chat.messages.findLast(isUsers)?.content ?? ''
  const running = taskMeant(intent, chat)
  // "Did you book?" orders nothing, and whoever is at work would book.
  if (running?.lvTask && isQuestion(asked) && !isToldAsOrder(asked)) {
    await postAssistant20(chat, atWork(wordsIn(chat), running.lvTask))
    return
  }
  if (running && lvFeedInstruction145(running, asked)) {
    await postAssistant20(chat, wordsIn(chat)('takesUp', { host: running.lvTask?.host ?? '' }))
    return
  }
  // Of more tasks than there are tabs, the last works on without one.
  const isClosed = intent.order?.does === 'close' && !pageOf(chat.id) && tasksAtWork(chat.id).length > 0
  if (intent.stops || isClosed) {
    await postAssistant20(chat, await stopTasks(asked, chat))
    return
  }
  const { content, opened, errandAt, isHere, outsideText } = await carryOut(intent, chat)
  noteBrowserUse(chat)
  if (errandAt) {
    const card = await postAssistant20(chat, '')
    await late.lvStartTask5(errandAt, card, asked, {
      ...{
        chat,
        fallbackStart: Boolean(intent.search),
        profile: intent.profile,
        isAgain: Boolean(intent.again),
        isHere,
      },
    })
    return
  }
  const message = await postAssistant20(
    chat,
    content,
    opened && { lvCard2: opened, ...(outsideText && { outsideText }) },
  )
  if (!opened) return
  lv102.cardMsg = message
  // What was done there before is told, and the page is another one now.
  lv102.taskMsg = null
  Object.assign(bw27, { task: null, taskMsgId: null })
  bwPublish27()
}

/** What the model is told that answers from the page that is open, and what comes of the block that it then orders. */
export const furtherInPage = (text: string, chat: Chat): { note: string; lookFurther: () => Promise<void> } => ({
  note: howToLookFurther('step', 'find that out there'),
  lookFurther: () => lvBranch2({ action: 'use', url: '', question: '', rest: text }, chat),
})

/** Whoever has read the page and the question can tell, in any language, and no further call is made for it. */
export const howToLookFurther = (wish: 'open' | 'step', what: string): string =>
  `[Only if the page above doesn't answer the user, or is not all of the site that they want, but one of its links, buttons or tabs may lead to the answer: reply with this block alone, and the app looks there.\n\`\`\`${wish}\n${what}\n\`\`\`]`

/** Whoever wants more in the page or on the site where a task is at work means that task. */
export function taskMeant(
  { action, url, order, rest, again, isForTask }: BrowserIntent,
  chat: Chat,
): Message | undefined {
  if (!rest || order || again) return undefined
  if (action === 'use') return taskInPage(chat) ?? (isForTask && tasksAtWork(chat.id)[0]) ?? undefined
  return action === 'open' ? taskOn(url, tasksAtWork(chat.id)) : undefined
}

/** Whoever opens a site once more sees the task that is at work there, and not a page of their own. Another page of the site is one. */
function taskOpenAt({ url, inNewTab }: BrowserIntent, chat: Chat): Message | undefined {
  const running = inNewTab ? undefined : taskOn(url, tasksAtWork(chat.id))
  const { url: begun = '', sessionId } = running?.lvTask ?? {}
  const places = [begun, getSession(sessionId ?? '')?.url ?? ''].map(normalizeBrowserUrl20)
  const asked = normalizeBrowserUrl20(lvNormUrl102(url))
  return sessionId && (places.includes(asked) || new URL(asked).pathname === '/') ? running : undefined
}

async function showPageOf(message: Message, chat: Chat): Promise<void> {
  await lvOpen102('', { isFromChat: true })
  const { sessions77: strip } = lv102
  const tab = (['a', 'b'] as const).find((name) => strip[name]?.sessionId === message.lvTask!.sessionId)
  if (tab) lvSwitchSession77(tab)
  else uncoverPage(chat.id, message)
}

async function carryOut(intent: BrowserIntent, chat: Chat): Promise<Told> {
  const { action, url, order, search } = intent
  const words = wordsIn(chat)
  if (action === 'ask') {
    const question = words(url ? 'openOrRead' : 'askedSite', { host: hostOf(url), question: intent.question })
    lvSetPendingAsk20(chat, url, question)
    return { content: question }
  }
  const isHere = state.currentChatId === chat.id
  const { urls = [], rest } = intent
  // A page is nothing for whoever doesn't see it. What is to be done there can be done all the same.
  if (!isHere && (order || !rest || search)) return { content: words('elsewhere') }
  const task = action === 'use' && !besideTask.has(order?.does ?? '') && taskInPage(chat)?.lvTask
  if (task) return { content: atWork(words, task) }
  const known = isHere && action === 'open' && !rest && !order ? taskOpenAt(intent, chat) : undefined
  if (known) {
    if (!known.lvTask!.mcMode19) await showPageOf(known, chat)
    return { content: atWork(words, known.lvTask!) }
  }
  if (isHere && action === 'use') await takeUpPage(chat.id)
  const page = pageOf(chat.id)
  if (action === 'use' && !order && page) return { content: '', errandAt: [page.url], isHere: true }
  if (!isHere && url) return { content: '', errandAt: [url, ...urls.slice(1)] }
  if (page && order && action === 'use' && !(await isOneStep(order, () => lookAt(page))))
    return { content: '', errandAt: [page.url], isHere: true }
  if (action === 'use' && order) {
    if (page || order.does !== 'show') return { content: await usePage(order, chat) }
  }
  if (url || search) return open(intent, chat)
  lvSetPendingAsk20(chat, '', words('whichSite'))
  return { content: words('whichSite') }
}

async function open(
  { url, urls = [], search, inNewTab, order, rest, profile: named }: BrowserIntent,
  chat: Chat,
): Promise<Told> {
  const words = wordsIn(chat)
  const host = hostOf(url)
  if (browserPermValue107(permsLoad6(), 'visit', host) === 'deny') {
    return { content: words('denied', { host }) }
  }
  // Beside a task that is at work it opens there by itself.
  if (inNewTab && pageOf(chat.id) && !taskInPage(chat)) {
    const { a, b } = lv102.sessions77
    if (a && b) return { content: words('twoTabs') }
    await lvOpen102('', { isFromChat: true })
    await lvNewSession77()
  }
  // A link in a letter may do something as soon as it's opened. So the task reads the letter first, and opens it by itself.
  const isInLetter = chat.messages.some(({ pasted = [] }) => pasted.some((text) => text.includes(plainAddress(url))))
  if (rest && url && isInLetter) return { content: '', errandAt: [url, ...urls.slice(1)] }
  // Whoever wants it open is themselves there. A task begins as nobody.
  const own = savedProfile(named)
  const profile = rest ? asNobody(own ?? lvProfile77()) : own
  // A model may have named another one, or a letter.
  const isNamed = !isInLetter && (chat.messages.findLast(isUsers)?.content ?? '').includes(plainAddress(url))
  const mayOpen = rest || search || (await mayOpenNamed(chat, url, own ?? lvProfile77()))
  if (!mayOpen) return { content: words('leftClosed', { host }) }
  const options = { isFromChat: true, profile, isNamed }
  const isOpen = await (search ? searchInBrowser(search, options) : lvOpen102(url, options))
  if (!isOpen) return { content: whyNotOpen(url, chat) }
  const page = pageOf(chat.id)
  const isErrand = rest || (page && order && !(await isOneStep(order, () => lookAt(page))))
  if (isErrand) return { content: '', errandAt: [whereAsked(url), ...urls.slice(1)], isHere: !rest }
  // Before the order is carried out: it may lead to another page, or close this one.
  const told = whatIsOpen(search, words)
  const said = [
    told.content,
    named && !own && words('noProfile', { name: cut(named, 32), used: lvProfile77() }),
    urls.length > 1 && words('firstOnly'),
    order && (await usePage(order, chat)),
  ]
  return { ...told, content: said.filter(Boolean).join(' ') }
}

/** An address with a comma may have been meant with a dot, which the user is asked. */
function whyNotOpen(url: string, chat: Chat): string {
  const meant = lvCommaDomain143(url)
  const told = { why: lv102.lastOpenError42 || 'I could not open that page just now.', address: meant }
  const why = wordsIn(chat)(meant ? 'didYouMean' : `notOpened.${lv102.notOpened ?? 'browser'}`, told)
  if (meant) lvSetPendingAsk20(chat, `https://${meant}`, why)
  const waiting = isFull(lv102.lastOpenError42) && tellWaiting(chat, tellingOf('', chat.messages))
  return waiting ? `${why}\n\n${waiting}` : why
}

/** The page on the screen, with its card. */
function whatIsOpen(search: string | undefined, words: BrowserSays): Told {
  const { sessionId } = lv102
  const opened: OpenedBrowser = { url: lv102.url, host: lvHost102(lv102.url), state: 'live', profile: lv102.profile }
  if (sessionId) opened.sessionId = sessionId
  opened.words = {
    title: words('card.title'),
    open: words('card.open'),
    now: words('card.now'),
    ended: words('card.ended'),
  }
  const title = !search && tellsOfFailure.test(lv102.title) && cut(lv102.title, 80)
  const content = search ? words('foundOnWeb', { words: search }) : words('opened', { host: opened.host ?? '' })
  return title
    ? { content: `${content} ${words('saysItself', { title })}`, opened, outsideText: true }
    : { content, opened }
}

/** What a site calls the page that it shows in the place of one that it doesn't have. */
const tellsOfFailure = new RegExp(`^\\W*(?:error\\W*)?[45]\\d\\d(?!\\d)|${saying('notFound').source}`, 'iu')

/** The address that was named, in the way in which it has opened: a task tells whether it has led elsewhere. */
function whereAsked(url: string): string {
  const asked = lvNormUrl102(url)
  return asked ? asked.replace(/^https?:/, new URL(lv102.url).protocol) : lv102.url
}
