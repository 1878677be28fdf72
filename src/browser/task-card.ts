/*
 * Turns a message's browser task or opened page into a card, keeps the small picture in it up to
 * date, and opens the page when asked to. Drawing a card also ties it to the workspace's news,
 * after which only the image in the document is changed. The newest news is shared by the module,
 * so that a redrawn card and a delayed update both start from it. Opening goes back to a page that
 * still exists before it starts a new one, and notes a new one in the message.
 */
import './task-card.late.css'
import { held } from '#browser/chrome/held'
import { lvOpen102 } from '#browser/live/open-page'
import { takeUpPage, uncoverPage } from '#browser/live/pages-after-reload'
import { lvSetStatus102 } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { isOpenFor, tabBehind } from '#browser/live/session'
import { browserSays } from '#browser/says'
import { isAtWork } from '#browser/task/latest'
import { taskLine } from '#browser/task/line-words'
import { sitesOf } from '#browser/task/sites'
import { bwPublish27, onWorkspace } from '#browser/workspace/publish'
import { command } from '#browser/workspace/send'
import type { WorkspaceState } from '#browser/workspace/state'
import type { BrowserTask, OpenedBrowser } from '#chats/browser-cards'
import { messageKey, vexoChatOfMsg70 } from '#chats/message'
import { taskWords } from '#chats/says'
import type { Message } from '#core/records'
import { save } from '#core/storage'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { loadsByItself } from '#render/links'
import { lvHost102 } from '#rules/pages/browser-address'

export { taskLine }

/** How the browser stands with a message: its card is drawn from that, and its picture moves while the page is open. */
interface CardState {
  key: 'connecting' | 'working' | 'waiting' | 'completed' | 'partial' | 'stopped' | 'failed' | 'closed'
  dot: '' | 'working' | 'done' | 'partial' | 'stopped' | 'closed'
  activity: string
}

/**
 * The order of the checks is the rule: a final status wins over ended, and ended wins over a
 * question. A completed task whose browser was closed therefore reads "Done", not "Browser
 * closed". With a task given, the opened page is not looked at.
 */
export function statusOf27(task?: BrowserTask | null, opened?: OpenedBrowser | null): CardState {
  if (!task) return openedState(opened)
  const { status, ended, sessionId, lines } = task
  const last = lines?.at(-1)
  if (status === 'completed') return { key: 'completed', dot: 'done', activity: last || 'Done' }
  if (status === 'partly') return { key: 'partial', dot: 'partial', activity: last || 'Partly done' }
  if (status === 'failed') return { key: 'failed', dot: 'stopped', activity: last || 'Couldn’t finish' }
  if (ended) return { key: 'stopped', dot: 'stopped', activity: last || 'Browser closed' }
  if (status === 'needs-you') return { key: 'waiting', dot: '', activity: 'Waiting for you' }
  // Until there is a session the browser counts as still opening, even if the task already has a
  // line to show.
  return sessionId
    ? { key: 'working', dot: 'working', activity: last || 'Working…' }
    : { key: 'connecting', dot: 'working', activity: last || 'Opening the browser…' }
}

/**
 * A note of the page itself comes first, then the words in the chat's language, then the English
 * ones. A failed page has only its note or the English.
 */
function openedState(opened?: OpenedBrowser | null): CardState {
  if (!opened) return { key: 'closed', dot: 'closed', activity: 'Browser closed' }
  const { state, note, words } = opened
  if (state === 'failed') return { key: 'failed', dot: 'stopped', activity: note || 'Could not open just now' }
  if (state === 'ended') return { key: 'closed', dot: 'closed', activity: note || words?.ended || ENDED }
  return { key: 'working', dot: 'working', activity: note || words?.now || 'Open now' }
}

const ENDED = 'Session ended — tap Open browser to visit again'

const globe = html`<span class="bw-card-empty" aria-hidden="true">${icon('web')}</span>`

export function cardHtml27(message: Message): Markup | null {
  const { lvTask: task, lvCard2: opened } = message
  if (!task && !opened) return null
  if (task?.mcMode19) return ownChromeCard(message, task)
  const key = messageKey(message)
  // A saved message may still say "live" after its page has gone. The note is dropped along with
  // the state, or it would be shown in place of the words for an ended session.
  const isOver = !task && opened?.state === 'live' && !isOpenFor(message)
  const { dot, activity } = statusOf27(task, isOver ? { ...opened, state: 'ended', note: undefined } : opened)
  const url = opened?.url ?? task?.url ?? ''
  // A task is opened by way of its message, a mere page by its address alone.
  const open = task ? html`data-lv-task="open" data-lv-msg="${key}"` : html`data-lv-open="${url}"`
  const shot = task?.shot && loadsByItself(task.shot, {}) ? task.shot : ''
  follow(key)
  return html`<div class="card browser-card" data-bw-card="1" data-bw-msg="${key}">
    <button type="button" class="bw-card-preview" data-bw-preview="1" ${open} aria-label="Live preview — tap to open the browser">${
      shot ? html`<img src="${shot}" alt="Live picture of the page">` : globe
    }</button>
    <div class="bw-card-head">
      <strong class="bw-card-title">${opened?.words?.title ?? browserSays(task)('card.title')} <span class="bw-dot ${dot}" data-bw-dot="1"></span></strong>
      <span class="bw-card-host">${opened?.host ?? task?.host}</span>
      <span class="bw-card-activity" data-bw-activity="1">${task ? taskLine(task, activity) : activity}</span>
    </div>
    ${task && siteRows(task)}
    <button type="button" class="button bw-card-open" ${open}>${opened?.words?.open ?? (task ? taskWords(task, 'Open browser') : 'Open browser')}</button>
  </div>`
}

const siteStates = {
  opening: { dot: 'working', name: 'Opening…' },
  opened: { dot: 'done', name: 'Opened' },
  failed: { dot: 'stopped', name: 'Couldn’t open' },
}

/** How far a task through several sites has come. One that it has left out once it is over says nothing. */
function siteRows(task: BrowserTask): Markup | null {
  const rows = sitesOf(task).map(({ host, state }) => {
    const { dot, name } = siteStates[state]
    // False only for a site still "opening" when the task is no longer at work: its row then keeps
    // just the host.
    const isOpen = state !== 'opening' || isAtWork(task)
    return html`<li data-state="${state}"><span class="bw-dot ${isOpen && dot}"></span> ${host} ${isOpen && html`<small>${taskWords(task, name)}</small>`}</li>`
  })
  return rows.length > 0 ? html`<ul class="bw-card-sites174">${rows}</ul>` : null
}

const ownButton = (message: Message, name: string, label: string) =>
  html`<button type="button" class="button" data-lv-task="${name}" data-lv-msg="${messageKey(message)}">${label}</button> `

/** The page is in front of the user, so that there is nothing to show but whose it is. */
function ownChromeCard(message: Message, task: BrowserTask): Markup {
  const { completedUrls170: urls = [], mcTabIds170, mcTabId19, host, jobId107 } = task
  const tabIds = mcTabIds170 ?? [mcTabId19]
  const isHeld = held.tabs.some(({ id }) => tabIds.includes(id))
  // With a job the status tells how things stand, so hosts and rows are left out. Without one,
  // each host is named once, and only if there are no rows to name it.
  const hosts = jobId107 ? [] : [...new Set(urls.map(lvHost102))]
  const own = isHeld ? 'Open in your Chrome' : 'No longer in use by Vexora'
  // Without a job there is no progress to report, only whether one of the task's tabs is still
  // held.
  const { dot, activity } = jobId107 ? statusOf27(task) : { dot: isHeld ? 'done' : 'closed', activity: own }
  const rows = jobId107 ? null : siteRows(task)
  return html`<div class="card browser-card" data-bw-msg="${messageKey(message)}">
    <div class="bw-card-head">
      <strong class="bw-card-title">${icon('web')} My Chrome <span class="bw-dot ${dot}"></span></strong>
      <span class="bw-card-host">${(!rows && hosts.join(', ')) || host}</span>
      <span class="bw-card-activity">${taskLine(task, activity)}</span>
    </div>
    ${rows}
    ${isHeld && html`<span class="bw-card-open">${ownButton(message, 'show-tab', 'Show tab')}${ownButton(message, 'let-go', 'Let go')}</span>`}
  </div>`
}

/**
 * Undefined until the first news has come; from then on the state that came last, whether or not a
 * card could show it.
 */
let latest: WorkspaceState | undefined

/** A card that is drawn anew has the picture back as soon as it stands there: no other may come for a long time. */
function follow(key: string): void {
  // The markup is not in the document yet while it is being drawn, so the picture waits for a
  // microtask. The caller has to put the card in place before that, in the same turn.
  if (!latest) onWorkspace(showLive)
  else if (key === (latest.taskId ?? latest.cardId)) queueMicrotask(() => showLive(latest!))
}

/** Beside the large picture the small one need not move. It only has to show the same page. */
const restingMs = 2000
/**
 * One timer serves all cards. While it runs, further news only replaces the latest state.
 */
let isWaiting = false

/** Only the address of the picture changes. */
function showLive(state: WorkspaceState, isAtRest: boolean = !state.open): void {
  // Kept before any of the returns below, since the timer and a redrawn card read it from here.
  latest = state
  const { cardId, taskId, snapshot, hasLiveSession, isOldPicture } = state
  const id = taskId ?? cardId
  if (!id || !snapshot || !hasLiveSession) return
  const preview = document.querySelector(`[data-bw-msg="${CSS.escape(id)}"] > [data-bw-preview]`)
  const known = preview?.querySelector('img')
  // An old picture doesn't take the place of the globe, but a card that already has an image goes
  // on with it.
  if (!preview || (!known && isOldPicture)) return
  // A first picture is put in at once; only changes to it are held back while the large one is
  // open. News at 0, 500 and 1500 ms gives a single change at 2000 ms, to the picture of 1500.
  if (known && !isAtRest) {
    if (isWaiting) return
    isWaiting = true
    setTimeout(() => {
      isWaiting = false
      // Without the true, an open workspace would only set the next timer and the picture would
      // never change.
      showLive(latest!, true)
    }, restingMs)
    return
  }
  const image = known ?? document.createElement('img')
  if (image.src !== snapshot) image.src = snapshot
  // An image that was there already is done with its new address; a new one still has to replace
  // the globe.
  if (image.isConnected) return
  image.alt = 'Live picture of the page'
  preview.replaceChildren(image)
}

/** What is open goes on where the user has left it. */
export async function openFromCard(
  url: string,
  message: Message,
  mayOpen: (url: string, profile?: string) => Promise<boolean> = async () => true,
): Promise<void> {
  const chatId = vexoChatOfMsg70(message) ?? ''
  // Tried in this order, and the first that succeeds ends the search. Only if all three fail is a
  // new page opened.
  if (isOpenFor(message) || uncoverPage(chatId, message) || (await takeUpPage(chatId, message))) {
    await lvOpen102()
    if (isAtWork(message.lvTask))
      lvSetStatus102("Live — this task's browser. Take control any time; press Done to hand it back.")
    const tab = tabBehind(message)
    if (tab) command('switch-session', { which: tab === lv102.sessions77.a ? 'a' : 'b' })
    return
  }
  const profile77 = message.lvTask?.profile77
  // A no, or a page that didn't open, leaves the message as it was. A task's message without a
  // page card is left alone too, though its page is now open.
  if (!(await mayOpen(url, profile77)) || !(await lvOpen102(url, { profile: profile77 })) || !message.lvCard2) return
  lv102.cardMsg = message
  const { sessionId, profile } = lv102
  // The undefined note clears what an earlier visit left, which would otherwise stand in place of
  // "Open now".
  const news = { state: 'live', note: undefined, profile, sessionId: sessionId ?? undefined } as const
  Object.assign(message.lvCard2, news satisfies Partial<OpenedBrowser>)
  save()
  bwPublish27()
}
