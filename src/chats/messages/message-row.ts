import { archiveCard, badge, counted } from '#chats/lists/badges'
import { renderSysCard78 } from '#chats/lists/main-chat'
import { messageKey } from '#chats/message'
import { addPieces, type Place, places, rowMarks, rowPieces, rowWorks } from '#chats/messages/row-parts'
import { type FeedRow, feedRowsFor83, stepIcon } from '#chats/messages/steps-of-answer'
import { stepIn } from '#chats/says'
import { guard } from '#core/guard'
import { onFirstCall } from '#core/late'
import type { Chat, Message } from '#core/records'
import { runningGenerations } from '#core/running'
import { toldTongue } from '#core/says'
import { isAnsweredElsewhere } from '#core/tabs'
import { html, type Markup } from '#kit/markup'
import { shouldQueue } from '#relay/connection'
import { withArchive, withCitations } from '#render/body-marks'
import { isFailed } from '#render/failure-answers'
import { fmtBeside, fmtBig } from '#render/markdown'
import { fmtDur } from '#rules/time/durations'
import { once } from '#rules/worked-out-once'

/** A row is made from the record alone: what is to outlast the next change has to stand there. */
export function messageRow(message: Message, chat: Chat): Markup {
  if (isSystemEntry(message)) return html`<div></div>`
  const group = (name: keyof typeof places) => piecesOf(message, chat, name)
  const isUser = message.role === 'user'
  const marks = Object.keys(rowMarks).filter((mark) => rowMarks[mark]!(message, chat))
  return html`<div class="${['message', message.role, ...marks].join(' ')}" data-msg-id74="${messageKey(message)}"><div class="avatar">${
    isUser ? 'You' : html`<img src="assets/icon.png" alt="V">`
  }</div><div class="content"><h2 class="role visually-hidden">${isUser ? 'You' : 'Vexora'}</h2>${rowHead(message, chat)}${group('quote')}${group('text')}${strip('cards', group('cards'))}${group('foot')}</div></div>`
}

/** What stands above the text, also while that is still being written. */
export function rowHead(message: Message, chat: Chat): Markup {
  return html`${piecesOf(message, chat, 'heads')}${strip('badges', piecesOf(message, chat, 'badges'))}`
}

function piecesOf(message: Message, chat: Chat, name: keyof typeof places) {
  return places[name].map((place: Place) => {
    const piece = rowPieces[place]
    return piece ? guard(`Drawing a message’s ${place}`, () => piece(message, chat) || null, null) : null
  })
}

const strip = (name: 'badges' | 'cards', pieces: ReturnType<typeof piecesOf>) =>
  pieces.some((piece) => String(piece ?? '')) && html`<div class="${name}">${pieces}</div>`

/** What a row belongs to, for whoever gets hold of the element. */
export const shownIn: WeakMap<HTMLElement, { message: Message; chat: Chat }> = new WeakMap()

const { maybeFetchPreview159 } = onFirstCall(() => import('#chats/messages/link-preview'), 'maybeFetchPreview159')

/** Once the row stands in the page, the rooms that work on its elements take their turn. */
export function settleRow(row: HTMLElement, message: Message, chat: Chat): void {
  shownIn.set(row, { message, chat })
  if (isSystemEntry(message)) {
    return void guard('Drawing a system entry', () => renderSysCard78(row, message), undefined)
  }
  if (mayHavePreview(message)) void guard('Looking for a link preview', () => maybeFetchPreview159(message), undefined)
  for (const work of rowWorks) void guard('Finishing a row', () => work(row, message, chat), undefined)
}

function mayHavePreview({ content, preview159, previewChecked159 }: Message): boolean {
  return !preview159 && !previewChecked159 && /https?:\/\//i.test(content)
}

/** An entry of the system's own chat is a card of its own, without author, controls or gestures. */
export function isSystemEntry(message: Message): boolean {
  return 'sys78' in message && Boolean(message.sys78)
}

/** When the first message that is shown was written, as the device writes days and hours: the answers below do so as well. */
export function dayStamp(time: number): Markup {
  const isThisYear = new Date(time).getFullYear() === new Date().getFullYear()
  const day = (isThisYear ? stampDay() : stampDate()).format(time).replace(',', '')
  return html`<div class="chat-timestamp">${day}, ${stampTime().format(time)}</div>`
}

const stampDay = once(() => new Intl.DateTimeFormat(undefined, { weekday: 'short', day: 'numeric', month: 'short' }))
const stampDate = once(() => new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'short', year: 'numeric' }))
const stampTime = once(() => new Intl.DateTimeFormat(undefined, { hour: 'numeric', minute: '2-digit' }))

const longestOpen = 4000
/** In letters. */
const tellsLanguage = 500

addPieces({
  'turn-head': (message, chat) => message.role === 'assistant' && turnHead(message, chat),

  'pages-read': (message, chat) => {
    const { role, pagesRead: pages } = message
    return role === 'assistant' && pages && badge(stepIn(message, chat)(counted(pages, 'web page')), 'web')
  },

  // What ran in view needs no count.
  'commands-run': (message, chat) => {
    const { role, commandsRun: runs, terminal } = message
    if (role !== 'assistant' || !runs || terminal?.length) return null
    return badge(stepIn(message, chat)(`${counted(runs, 'command')} run`), 'code')
  },

  'memory-used': (message, chat) => {
    const { role, memUsed } = message
    return role === 'assistant' && memUsed?.length && badge(stepIn(message, chat)('Memory'), 'memory')
  },

  text: (message, chat) => {
    // The newest answer is being read, and must not close under the reader.
    const isRead = message.role === 'assistant' && chat.messages.at(-1) === message
    // What came with a link is asked about, and may order something at its end.
    const isGiven = message.given !== undefined
    // Whoever is asked about thirty things has the buttons in reach, and unfolds the rest.
    const isLong = (!isRead || message.confirm74) && !isGiven && (message.content ?? '').length > longestOpen
    // By this a screen reader chooses its voice.
    const language = toldTongue((message.content ?? '').slice(0, tellsLanguage))
    return html`<div class="text reading${isLong ? ' collapsed63' : ''}" dir="auto"${language && html` lang="${language}"`}>${body(message, chat)}</div>${
      isLong &&
      html`<button type="button" class="show-more" data-show-more63>${stepIn(message, chat)('Show more')}</button>`
    }`
  },

  details: (message, chat) => {
    const { details, detailsOpen } = message
    if (!details) return null
    const content = html`<div class="reading" dir="auto">${fmtBeside(message, details.text)}</div>${piecesOf(message, chat, 'folded')}`
    return fold('detailsOpen', details.title, content, detailsOpen)
  },

  'send-status': (message, chat) => {
    const { role, sendState20 } = message
    if (role !== 'user' || !sendState20) return null
    // While it is being answered, the answer's own place says so.
    if (runningGenerations().some(({ messageId20 }) => messageId20 && messageId20 === message.id20)) return null
    const inWords = stepIn(message, chat)
    const sendAgain = html`<button type="button" class="button quiet" data-retry-send>${inWords('Try again')}</button>`
    if (sendState20 === 'sending') {
      // So does the part of it that has come.
      if (message.readSoFar) return null
      // With a slow model, whoever has a second tab open would take it for stuck.
      const sending = isAnsweredElsewhere(message.id20) ? 'Being answered in another tab…' : 'sending...'
      const isWaiting = message.queueId20 || shouldQueue()
      return html`<div class="send-status" role="status">${inWords(isWaiting ? 'Waiting for the connection' : sending)}</div>`
    }
    if (sendState20 === 'stopped') {
      // Whoever has gone on since has left it.
      if (chat.messages.at(-1) !== message) return null
      return html`<div class="send-status">${sendAgain}</div>`
    }
    // The failed answer below says what was the matter, and has the button.
    const next = chat.messages[chat.messages.indexOf(message) + 1]
    if (next?.role === 'assistant' && isFailed(next)) return null
    return html`<div class="send-status failed">${inWords("Couldn't send.")} ${sendAgain}</div>`
  },
})

/** The finished text, with the archive and the sources where it names them. */
function body(message: Message, chat: Chat): Markup {
  const text = answerFirst(message, chat) ?? fmtBig(message)
  const card = archiveCard(message, chat)
  const whole = (card && withArchive(text, card)) || text
  const { role, pagesRead, sources } = message
  return role === 'assistant' && pagesRead !== undefined && sources?.length ? withCitations(whole, sources) : whole
}

/** What the app has put around an answer stands quietly below it, so that nothing moves under who is reading. */
function answerFirst(message: Message, chat: Chat): Markup | null {
  const { content, bareText: answer, tellsReading, detailsOpen } = message
  // A short one may also stand in the name of its file.
  const start = answer ? `${content}\n`.indexOf(`\n${answer}\n`) + 1 : 0
  if (!answer || start < 1) return null
  const part = (text: string) => fmtBig({ ...message, content: text })
  const before = part(content.slice(0, start))
  return html`${part(answer)}<div class="beside-answer">${part(content.slice(start + answer.length))}${
    tellsReading ? fold('detailsOpen', stepIn(message, chat)('How the files were read'), before, detailsOpen) : before
  }</div>`
}

/**
 * One line tells how long was thought and what was done, and opens both. That a message was read and a model has answered
 * is no news, so an answer that came at once has no such line.
 */
function turnHead(message: Message, chat: Chat): Markup | null {
  const thoughts = chat.showThinking129 === false ? '' : message.thinking129
  const inWords = stepIn(message, chat)
  const { title, rows } = feedOf(message, inWords) ?? ownSteps(message, inWords)
  const { summedUp } = message
  const titles = [
    thoughts && thoughts !== summedUp && inWords(thoughtFor(message)),
    thoughts && summedUp && inWords('Earlier messages summed up'),
    title,
  ].filter(Boolean)
  if (titles.length === 0) return null
  if (rows.length === 0 && !thoughts) return fold('stepsOpen', titles.join(' · '), null, message.stepsOpen)
  const content = html`${
    thoughts && html`<div class="thought-text" data-thinking-body129 dir="auto">${thoughts}</div>`
  }${rows.map(
    ({ icon, text }) => html`<div class="log-row"><span>${icon}</span><span>${withoutMark(icon, text)}</span></div>`,
  )}`
  return fold('stepsOpen', titles.join(' · '), content, message.stepsOpen)
}

function thoughtFor({ startedAt83: start, firstWordAt: end }: Message): string {
  return start && end && end - start >= 500 ? `Thought for ${fmtDur(end - start)}` : 'Thought'
}

type InWords = (english: string) => string

interface Log {
  title: string
  rows: FeedRow[]
}

function feedOf(message: Message, inWords: InWords): Log | null {
  const { buildDone, runId83, startedAt83: start, finishedAt83: end } = message
  if (buildDone || !runId83 || typeof start !== 'number' || typeof end !== 'number') return null
  const { rows, steps, isUsual } = feedRowsFor83(message, inWords)
  if (steps === 0) return null
  return { title: isUsual ? '' : inWords(counted(steps, 'step')), rows }
}

function ownSteps({ steps = [], stepsSummary }: Message, inWords: InWords): Log {
  if (steps.length === 0) return { title: '', rows: [] }
  const rows = steps.map((step) => ({ icon: stepIcon(step), text: inWords(step.replace(/^[✓✕›]\s*/, '')) }))
  const title = inWords(stepsSummary || `Ran ${counted(steps.length, 'step')}`)
  return { title: `✓ ${title}`, rows }
}

/** A line that opens and closes what it sums up. The message remembers under that name whether it's open. */
function fold(name: 'stepsOpen' | 'detailsOpen', title: string, content: Markup | null, isOpen = false): Markup {
  return html`<button type="button" class="steps-head${isOpen ? ' open' : ''}" data-log-head="${name}" aria-expanded="${String(isOpen)}">${title} <span class="log-mark">›</span></button>${
    content && html`<div class="steps-log${isOpen ? '' : ' hidden'}">${content}</div>`
  }`
}

/** A step brings its mark along in its words, where it needn't be seen a second time. */
function withoutMark(icon: string, text: string): Markup | string {
  return text.startsWith(`${icon} `)
    ? html`<span class="log-again">${icon} </span>${text.slice(icon.length + 1)}`
    : text
}
