import { feedRowsFor83, stepIcon } from '#chats/activity-feed'
import { maybeFetchPreview159 } from '#chats/link-preview'
import { renderSysCard78 } from '#chats/main-chat'
import { messageKey } from '#chats/message'
import { badge, count } from '#chats/row-bits'
import { addPieces, type Place, places, rowMarks, rowPieces, rowWorks } from '#chats/row-parts'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { runningGenerations } from '#core/running'
import { html, type Markup } from '#kit/markup'
import { withArchive, withCitations } from '#render/body-marks'
import { isFailed } from '#render/failure-answers'
import { fmtBig } from '#render/markdown'
import { fmtDur } from '#rules/durations'

/** A row is made from the record alone: what is to outlast the next change has to stand there. */
export function messageRow(message: Message, chat: Chat): Markup {
  if (isSystemEntry(message)) return html`<div></div>`
  const group = (name: keyof typeof places) =>
    places[name].map((place: Place) =>
      guard(`Drawing a message’s ${place}`, () => rowPieces[place]?.(message, chat) || null, null),
    )
  const strip = (name: 'badges' | 'cards') => {
    const pieces = group(name)
    return pieces.some((piece) => String(piece ?? '')) && html`<div class="${name}">${pieces}</div>`
  }
  const isUser = message.role === 'user'
  const marks = Object.keys(rowMarks).filter((mark) => rowMarks[mark]!(message, chat))
  return html`<div class="${['message', message.role, ...marks].join(' ')}" data-msg-id74="${messageKey(message)}"><div class="avatar">${
    isUser ? 'You' : html`<img src="assets/icon.png" alt="V">`
  }</div><div class="content"><div class="role">${isUser ? 'You' : 'Vexora'}</div>${group('heads')}${strip('badges')}${group('quote')}${group('text')}${strip('cards')}${group('foot')}</div></div>`
}

/** What a row belongs to, for whoever gets hold of the element. */
export const shownIn: WeakMap<HTMLElement, { message: Message; chat: Chat }> = new WeakMap()

/** Once the row stands in the page, the rooms that work on its elements take their turn. */
export function settleRow(row: HTMLElement, message: Message, chat: Chat): void {
  shownIn.set(row, { message, chat })
  if (isSystemEntry(message)) {
    return void guard('Drawing a system entry', () => renderSysCard78(row, message), undefined)
  }
  void guard('Looking for a link preview', () => maybeFetchPreview159(message), undefined)
  for (const work of rowWorks) void guard('Finishing a row', () => work(row, message, chat), undefined)
}

/** An entry of the system's own chat is a card of its own, without author, controls or gestures. */
export function isSystemEntry(message: Message): boolean {
  return 'sys78' in message && Boolean(message.sys78)
}

/** When the first message that is shown was written. */
export function dayStamp(time: number): Markup {
  const isThisYear = new Date(time).getFullYear() === new Date().getFullYear()
  const day = (isThisYear ? stampDay : stampDate).format(time).replace(',', '')
  return html`<div class="chat-timestamp">${day}, ${stampTime.format(time)}</div>`
}

const stampDay = new Intl.DateTimeFormat('en-GB', { weekday: 'short', day: 'numeric', month: 'short' })
const stampDate = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short', year: 'numeric' })
const stampTime = new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit' })

const longestOpen = 4000

addPieces({
  'build-head': ({ buildDone, buildSecs, buildLog }) => {
    if (!buildDone || typeof buildSecs !== 'number') return null
    const rows = (buildLog ?? []).map(({ icon, text }) => ({ icon: icon || '·', text }))
    return logHead('build-done', `Thought for ${fmtDur(buildSecs * 1000)}`, rows, false)
  },

  'turn-head': (message) => {
    if (message.role !== 'assistant') return null
    return feedHead(message) ?? stepsHead(message)
  },

  'pages-read': ({ role, pagesRead: pages }) => role === 'assistant' && pages && badge(count(pages, 'web page'), 'web'),

  'commands-run': ({ role, commandsRun: runs }) =>
    role === 'assistant' && runs && badge(`🖥️ ${count(runs, 'command')} run`),

  'memory-used': ({ role, memUsed }) => role === 'assistant' && memUsed?.length && badge('Memory', 'memory'),

  text: (message) => {
    const isLong = (message.content ?? '').length > longestOpen
    return html`<div class="text reading${isLong ? ' collapsed63' : ''}" dir="auto">${body(message)}</div>${
      isLong && html`<button type="button" class="show-more" data-show-more63>Show more</button>`
    }`
  },

  thought: ({ role, thinking129: thoughts }, chat) =>
    role === 'assistant' &&
    thoughts &&
    chat.showThinking129 !== false &&
    html`<div class="steps-log thought" data-thinking129><button type="button" class="steps-head" data-thinking-toggle129 aria-expanded="false">Thought ▸</button><div class="thought-text hidden" data-thinking-body129 dir="auto">${thoughts}</div></div>`,

  'send-status': (message, chat) => {
    const { role, sendState20 } = message
    if (role !== 'user' || !sendState20) return null
    // While it is being answered, the answer's own place says so.
    if (runningGenerations().some(({ messageId20 }) => messageId20 && messageId20 === message.id20)) return null
    if (sendState20 === 'sending') return html`<div class="send-status" role="status">sending...</div>`
    // The failed answer below says what was the matter, and has the button.
    const next = chat.messages[chat.messages.indexOf(message) + 1]
    if (next?.role === 'assistant' && isFailed(next)) return null
    return html`<div class="send-status failed">Couldn't send. <button type="button" class="button quiet" data-retry-send>Try again</button></div>`
  },
})

/** The finished text, with the archive and the sources where it names them. */
function body(message: Message): Markup {
  const text = fmtBig(message)
  const card = (message.zipBlobUrl || message.zipName) && late.fileCardHtml76?.(message, 'zip')
  const whole = (card && withArchive(text, card)) || text
  const { role, pagesRead, sources } = message
  return role === 'assistant' && pagesRead && sources?.length ? withCitations(whole, sources) : whole
}

function feedHead(message: Message): Markup | null {
  const { buildDone, runId83, startedAt83: start, finishedAt83: end, stepsOpen } = message
  if (buildDone || !runId83 || typeof start !== 'number' || typeof end !== 'number') return null
  const { rows, steps } = feedRowsFor83(message)
  if (steps === 0) return null
  return logHead('steps', `Thought for ${fmtDur(end - start)} · ${count(steps, 'step')}`, rows, stepsOpen)
}

function stepsHead({ steps = [], stepsSummary, stepsOpen }: Message): Markup | null {
  if (steps.length === 0) return null
  const rows = steps.map((step) => ({ icon: stepIcon(step), text: step.replace(/^[✓✕›]\s*/, '') }))
  return logHead('steps', `✓ ${stepsSummary || `Ran ${count(steps.length, 'step')}`}`, rows, stepsOpen)
}

/** A line that opens and closes what it sums up. */
function logHead(name: 'steps' | 'build-done', title: string, rows: { icon: string; text: string }[], isOpen = false) {
  return html`<button type="button" class="${name}-head${isOpen ? ' open' : ''}" data-log-head aria-expanded="${String(isOpen)}">${title} <span class="log-mark">›</span></button>${
    rows.length > 0 &&
    html`<div class="${name}-log${isOpen ? '' : ' hidden'}">${rows.map(
      ({ icon, text }) => html`<div class="log-row"><span>${icon}</span><span>${withoutMark(icon, text)}</span></div>`,
    )}</div>`
  }`
}

/** A step brings its mark along in its words, where it needn't be seen a second time. */
function withoutMark(icon: string, text: string): Markup | string {
  return text.startsWith(`${icon} `)
    ? html`<span class="log-again">${icon} </span>${text.slice(icon.length + 1)}`
    : text
}
