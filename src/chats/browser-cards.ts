import { counted } from '#chats/lists/badges'
import { messageKey } from '#chats/message'
import { addMarks, addPieces } from '#chats/messages/row-parts'
import { chatsSays, taskWords } from '#chats/says'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { loadsByItself } from '#render/links'
import { lvBankHost13 } from '#rules/pages/browser-address'

declare module '#core/records' {
  interface Message {
    lvTask?: BrowserTask
    lvCard2?: OpenedBrowser
    /** What its task wants to know of the user. */
    ask76?: TaskQuestion
    /** The task that it tells of, by the key of its message: that one is shown folded below this answer. */
    ofTask?: string
  }
}

/** What the row shows of a task. The browser's room, which owns the record, declares the rest of it. */
export interface BrowserTask {
  host?: string
  /** The user's words, 300 characters at most. */
  instruction?: string
  /** In what language they hear of it: that of their chat, where the few words of an order tell none. */
  tongue?: string
  status?: 'working' | 'needs-you' | 'completed' | 'partly' | 'failed' | 'cancelled'
  goals?: TaskGoal[]
  /** What it told of its work, oldest first. */
  lines?: string[]
  result20?: TaskResult | null
  shot?: string
  ended?: boolean
  /** An answer below holds it. */
  isTold?: boolean
  /** The browser was closed under it. */
  sessionClosed14?: boolean
  /** A saved login for the site is at hand. */
  canVault?: boolean
  /** It runs in the user's own browser; and that one could not be reached. */
  mcMode19?: boolean
  mcFailed19?: boolean
  /** What it waits before. */
  wallKind77?: TaskWall | ''
  wallHost?: string
}

export interface TaskQuestion {
  id: string
  question: string
  /** On whose page it has come up: that one may have had it asked. */
  site?: string
  /** None: any answer will do. */
  choices: { id: string; label: string }[]
  at: number
  done: boolean
}

export type TaskWall =
  | 'sign-in'
  | 'passkey'
  | 'human verification'
  | 'payment'
  | 'code'
  | 'question'
  | 'unclear page'
  | 'user_declined'
  | 'paused'
  | 'not_connected'

export interface TaskGoal {
  desc: string
  state?: 'pending' | 'done'
}

export interface TaskResult {
  /** Where the task ended, and what it found there, line by line. */
  url?: string
  summary?: string
  content?: string
  verified?: boolean
  verification?: string
}

export interface OpenedBrowser {
  url: string
  host?: string
  note?: string
  state?: 'live' | 'ended' | 'failed'
  /** The page on the server, which outlasts a reload of this one, and whose sign-ins it has. */
  sessionId?: string
  profile?: string
  /** What stands on its card, where the chat is in another language than English. */
  words?: Record<'open' | 'now' | 'ended', string> & { title?: string }
}

// The buttons in here are pressed in the browser's room, which listens to the whole page for them.
addPieces({
  'page-read': (message, chat) => {
    const { role, browse91 } = message
    if (role !== 'assistant' || !(browse91?.title || browse91?.url)) return null
    const { url = '', title, state = '', shot } = browse91
    const host = URL.canParse(url) ? new URL(url).hostname : ''
    const says = chatsSays(chat, message)
    return html`<div class="card browser-card">${
      isShown(shot) &&
      html`<button type="button" class="shot" data-open-shot aria-label="Show the picture"><img class="browse-shot91" src="${shot}" alt="Screenshot of the page that was read" loading="lazy"></button>`
    }<div class="browser-card-text"><strong dir="auto">${title || host || 'Web page'}</strong><span class="card-note">${icon('web')} ${host}${walls[state]} · ${says('task.readInBrowser')}</span></div>${
      host &&
      html`<div class="browser-card-ways"><button type="button" class="button" data-lv-open="${url}">${says('task.openBrowser')}</button><button type="button" class="icon-button" data-read-page="${url}" title="Show beside the chat" aria-label="Show the page that was read beside the chat">${icon('sidebar')}</button></div>`
    }</div>`
  },

  'direct-open': (message) => {
    const { role, lvCard2: opened } = message
    if (role !== 'assistant' || !opened?.url) return null
    const card = late.VexoraBrowserCard?.cardHtml(message)
    if (card) return card
    const { url, host, note, words } = opened
    return html`<div class="card browser-card"><div class="browser-card-text"><strong>${icon('web')} ${host}</strong>${
      note && html`<span class="card-note">${note}</span>`
    }</div><button type="button" class="button" data-lv-open="${url}">${words?.open ?? 'Open browser'}</button></div>`
  },

  'browser-task': (message) => {
    const { role, lvTask: task } = message
    if (role !== 'assistant' || !task?.host) return null
    return task.isTold ? html`<span></span>` : taskCard(message, task)
  },

  'task-ways': (message, chat) => {
    const told = taskOf(message, chat)
    if (!told?.lvTask) return null
    const { mcFailed19, mcMode19 } = told.lvTask
    const buttons = [
      !mcMode19 && late.lvTaskReopenable32?.(told) && action(told, 'open', 'Open browser'),
      mcFailed19 && action(told, 'switch-cloud', 'Switch to Vexora’s browser'),
    ].filter((button) => button instanceof Object)
    return buttons.length > 0 && html`<div class="card-buttons">${buttons}</div>`
  },

  'task-told': (message, chat) => {
    const told = taskOf(message, chat)
    return told?.lvTask ? taskCard(told, { ...told.lvTask, mcFailed19: false }) : null
  },
})

/** What a row tells of, or the row's own message: buttons below an answer are meant for the task that it tells of. */
export function taskOf({ ofTask }: Message, { messages }: Pick<Chat, 'messages'>): Message | undefined {
  return ofTask ? messages.findLast((one) => one.lvTask && messageKey(one) === ofTask) : undefined
}

addMarks({ 'is-told': ({ lvTask }) => lvTask?.isTold === true })

function taskCard(message: Message, task: BrowserTask): Markup {
  const card = late.VexoraBrowserCard?.cardHtml(message) ?? plainCard(message, task)
  // Its goals tell of themselves.
  const ask = openQuestion(message)
  // What is asked stands below.
  const asked = ask?.question ?? (message.codeWait74?.done === false && 'The site sent a code')
  // How it ended stands on the card.
  const end = task.isTold && !task.mcMode19 ? task.lines?.at(-1) : undefined
  const told = task.lines?.filter(
    (line) => line !== end && !line.startsWith('✓ ') && !(asked && line.startsWith(asked)),
  )
  const lines = told
    ?.slice(-6)
    .map((line) => html`<div class="trail-line">${late.VexoraBrowserCard?.line(task, line) ?? line}</div>`)
  return html`${card}<div class="bw-task-trail">${resultLine(task)}${goalRows(task)}${lines}${secureStore(message, task)}${taskButtons(message, task)}</div>${ask && questionCard(message, ask)}`
}

const walls: Record<string, string> = {
  login_wall: ' · sign-in page',
  blocked: ' · blocked page',
  consent_wall: ' · consent page',
  loading_shell: ' · app shell',
}

/** A picture of a page was made here or on the relay. Any other address would be a stranger's. */
function isShown(shot?: string): boolean {
  return Boolean(shot && loadsByItself(shot, {}))
}

/** Any words in the composer answer it. */
export function openQuestion({ ask76: ask, lvTask: task }: Message): TaskQuestion | null {
  return ask && !ask.done && task?.status === 'needs-you' && !task.ended ? ask : null
}

/** Nothing goes on before it is answered, so it must not be overlooked. */
function questionCard(message: Message, { question, site, choices: given }: TaskQuestion): Markup {
  const choices = given.map(({ id, label }) => action(message, `answer ${id}`, label))
  return html`<div class="card task-question">${site && html`<span class="card-note">${icon('web')} ${site}</span>`}<strong dir="auto">${question}</strong>${
    choices.length > 0 && html`<div class="card-buttons">${choices}</div>`
  }</div>`
}

function plainCard(message: Message, task: BrowserTask): Markup {
  const place = task.mcMode19 ? ' · My Chrome' : ''
  return html`<div class="card browser-card">${
    isShown(task.shot) && html`<img src="${task.shot}" alt="Live picture of the page" loading="lazy">`
  }<div class="browser-card-text"><strong>${icon('web')} Browser${place} · ${task.host} · ${taskWords(task, stateOf(task))}</strong></div>${action(message, 'open', 'Open browser')}</div>`
}

const states: Partial<Record<NonNullable<BrowserTask['status']>, string>> = {
  completed: 'Completed',
  partly: 'Partly done',
  failed: 'Couldn’t finish',
  'needs-you': 'Needs you',
}

function stateOf({ ended, status }: BrowserTask): string {
  return ended ? 'Browser closed' : ((status && states[status]) ?? 'Working…')
}

function resultLine(task: BrowserTask): Markup | null {
  const { result20: result, host } = task
  if (!result) return null
  const verified = `✓ Verified on ${host || 'the page'}`
  const open = `Not verified — ${result.verification || 'the result could not be confirmed'}`
  return html`<div class="trail-line">${taskWords(task, result.verified ? verified : open)}</div>`
}

const mostGoals = 5

/** The one under way is always among those shown. */
function goalRows({ goals = [], status }: BrowserTask): Markup[] {
  const isActive = status === 'working' || status === 'needs-you'
  const running = isActive ? goals.findIndex(({ state }) => state !== 'done') : -1
  const shown = goals.slice(0, mostGoals).map((_, place) => place)
  if (running >= mostGoals) shown[mostGoals - 1] = running
  const rows = shown.map((place) => {
    const { desc, state } = goals[place]!
    if (state === 'done') return html`<div class="trail-line">✓ ${desc}</div>`
    if (place === running) return html`<div class="trail-line"><span class="lv-goal-run15">⟳</span> ${desc}</div>`
    return html`<div class="trail-line lv-goal-pend15">• ${desc}</div>`
  })
  const more = goals.length - shown.length
  if (more > 0) rows.push(html`<div class="trail-line lv-goal-pend15">• …and ${counted(more, 'more step')}</div>`)
  return rows
}

function secureStore(message: Message, task: BrowserTask): Markup | null {
  const { status, wallKind77, canVault, mcMode19, wallHost, host } = task
  if (!late.lvSecureStoreOpen170) return null
  if (status !== 'needs-you' || wallKind77 !== 'sign-in' || canVault || mcMode19) return null
  // None is ever filled in there.
  if (lvBankHost13(wallHost || host || '')) return null
  return html`<div class="card secure-store">${icon('lock')}<div class="browser-card-text"><strong>Secure Store</strong><span class="card-note">${taskWords(task, `Sign in to ${wallHost || host}`)}</span></div>${action(message, 'secure-store', 'Add')}</div>`
}

function taskButtons(message: Message, task: BrowserTask): Markup | null {
  const { status, canVault, mcMode19, mcFailed19, result20, wallKind77 } = task
  const isOpen = late.lvTaskReopenable32?.(message) ?? false
  const needsUser = status === 'needs-you'
  const isDone = Boolean(result20) && (status === 'completed' || status === 'partly')
  const buttons = [
    isOpen &&
      html`<button type="button" class="icon-button" title="More actions" aria-label="More actions" data-lv-menu13>…</button>`,
    isOpen && needsUser && canVault && !mcMode19 && action(message, 'vault', 'Sign in with saved login'),
    isOpen && needsUser && wallKind77 !== 'question' && action(message, 'continue', "I've done it — continue"),
    task.jobId107 && (status === 'working' || needsUser) && !task.ended && action(message, 'stop', 'Stop'),
    mcFailed19 && action(message, 'switch-cloud', 'Switch to Vexora’s browser'),
    isDone && action(message, 'seed-build', 'Build from this'),
    isDone && action(message, 'seed-doc', 'Save as document'),
  ].filter((button) => button instanceof Object)
  if (buttons.length === 0) return null
  return html`<div class="card-buttons">${buttons}</div>${
    isOpen && html`<div class="hidden" data-lv-menu13-panel>${action(message, 'close', 'Close browser')}</div>`
  }`
}

function action(message: Message, name: string, label: string): Markup {
  return html`<button type="button" class="button" data-lv-task="${name}" data-lv-msg="${messageKey(message)}">${taskWords(message.lvTask ?? {}, label)}</button>`
}
