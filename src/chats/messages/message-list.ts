import { switchChat } from '#chats/chat'
import { noteOpening } from '#chats/hung-chat'
import { isWrittenHere, messageKey } from '#chats/message'
import { dayStamp, isSystemEntry, shownIn } from '#chats/messages/message-row'
import {
  finishNext,
  isFinished,
  isInPage,
  isUpToDate,
  notePress,
  rowOf,
  takeElement,
} from '#chats/messages/painted-rows'
import { renderQuestionChips130 } from '#chats/messages/question-chips'
import { fillReadSoFar, isReadSoFar, readSoFar } from '#chats/messages/read-so-far'
import { type Hook, rowPresses } from '#chats/messages/row-parts'
import {
  followsEnd,
  keepInView,
  leaveQuestion,
  markRows,
  pinBottomSettled,
  placeBubble,
  repaintInPlace,
  showQuestion,
} from '#chats/messages/scrolling'
import { beginToTell, tellAnswers } from '#chats/messages/tell-answers'
import { chatsSays } from '#chats/says'
import { guard } from '#core/guard'
import { isUnread } from '#core/looked-at'
import type { Chat, Message } from '#core/records'
import { shows } from '#core/shows'
import { soon as bringLater } from '#core/soon'
import { openChat, state } from '#core/state'
import { type KeyedRow, paintRows } from '#kit/keyed-rows'
import { isPageHidden } from '#kit/layers'
import { html } from '#kit/markup'
import { closeMenuLeftOver } from '#kit/menus'
import { findId, whenShown } from '#kit/page'
import { turnInto } from '#render/growing-text'

declare module '#core/records' {
  interface Chat {
    /** How many of the newest messages the list builds. */
    _renderedCount129?: number
  }
}

/** How many messages are built when a chat is opened, and how many more with each wish for earlier ones. */
const step = 50
/** How many of them are finished at a time, once the screen is full. */
const inTurn = 8
/** Of which each fills a window. */
const mostLines = 100
/** How many of the latest a new question changes at once: mostly the answer before it. */
const touched = 4
/** In milliseconds: after the frame that shows what has just changed. */
const soon = 60

/** What rows hold besides their text. A new user has no row yet. */
const pieces = bringLater(() => import('#chats/messages/message-pieces.soon'))

let lastRenderedChat129: string | null = null
let openedAt = 0

// The conversation follows the state by itself.
shows(() => isPageHidden() || isAsPainted() || renderMessages())

/** What stands on the screen. */
let now: { list?: HTMLElement; chat?: Chat; messages: readonly Message[]; around: string } = {
  messages: [],
  around: '',
}

/** A repaint that changes nothing would still fold up what the reader has unfolded. */
function isAsPainted(): boolean {
  const chat = openChat()
  if (!chat?.messages.length) return now.messages.length === 0
  if (now.chat !== chat || now.list !== findId('messages') || now.around !== around(chat)) return false
  const messages = shownOf(chat)
  const isSameRow = (message: Message, place: number) =>
    message === now.messages[place] && (isUpToDate(message, chat) || (finishing !== undefined && !isInPage(message)))
  // From the end, where most changes are: each row is made anew to be compared.
  return messages.length === now.messages.length && !messages.findLast((message, place) => !isSameRow(message, place))
}

/** What stands there beside the messages. */
function around(chat: Chat): string {
  const beside = [...lead(chat), ...chat.messages.flatMap((message) => readSoFar(message, chat))]
  return [...beside.map(([, markup]) => markup), JSON.stringify(chat.r6PendingQuestion20)].join('')
}

function shownOf(chat: Chat, isOpening = false): Message[] {
  return chat.messages.slice(-windowOf(chat, isOpening)).filter((message) => message && !message.hidden71)
}

/** Shows the conversation as it is at this moment. In a call, that would only hold up the answer. */
export function renderMessages(): void {
  if (isPageHidden()) return
  updateEmptyChatClass()
  const list = findId('messages')
  if (!list) return
  const chat = openChat()
  const isEmpty = !chat || chat.messages.length === 0
  findId('welcome')?.classList.toggle('hidden', !isEmpty)
  document.body.classList.toggle('home20', isEmpty)
  if (isEmpty) {
    now = { messages: [], around: '' }
    paintRows(list, [])
    return
  }
  listen(list)
  // Where they are missing, the rows are painted anew with them.
  void pieces.now
  const isOpening = chat.id !== lastRenderedChat129
  const question = chat.messages.findLast(({ role }) => role === 'user')
  // Not by the clock: that of another device, or of a chat from a file, may be ahead.
  const wasThere = now.messages.some((one) => question && messageKey(one) === messageKey(question))
  const isNew = question === chat.messages.at(-1) && (isOpening ? chat.messages.length === 1 : !wasThere)
  if (isOpening) openedAt = Date.now()
  // What is asked in another window, and answered there, moves nobody who reads here.
  const isElsewhere = question !== undefined && isAskedElsewhere(question)
  const isAsked = isNew && question !== undefined && !cameByItself(question) && !isElsewhere
  const follows = isOpening || isAsked || (!isElsewhere && followsEnd())
  const shown = shownOf(chat, isOpening)
  now = { list, chat, messages: shown, around: around(chat) }
  if (isOpening) {
    noteOpening(chat)
    beginToTell(chat)
  }
  keepInView(isAsked ? undefined : toBeRead(chat))
  if (!isAsked)
    leaveQuestion(
      isOpening ? undefined : chat.messages.findLast((one) => one.role === 'user' && !isAskedElsewhere(one)),
    )
  if (isOpening) paintMessages(list, chat, shown.slice(-onScreen(shown) - inTurn), { isOpening })
  else repaintInPlace(list, () => paintMessages(list, chat, shown, { onlyEnd: isAsked }), follows)
  finishRest(list, chat, shown, isAsked)
  tellAnswers(list, shown)
  if (isAsked && question) showQuestion(question)
  else if (follows) pinBottomSettled()
}

const cameByItself = ({ origin107 = 'user' }: Message) => origin107 !== 'user'

/** It is read from its beginning, however much it shows: what came by itself, and a question that waits for an answer. */
function toBeRead({ messages }: Chat): Message | undefined {
  const last = messages.findLast(({ hidden71 }) => !hidden71)
  const isAsking = last?.confirm74 && !last.confirm74.resolved
  return messages.find((message) => cameByItself(message) && isUnread(message.ts)) ?? (isAsking ? last : undefined)
}

/** Whoever opens a chat follows what goes on in it, wherever it was asked. */
const isAskedElsewhere = (question: Message) =>
  question.ts > openedAt && !isWrittenHere(question) && !cameByItself(question)

/** Marks the conversation as empty, which gives the page to the welcome. */
export function updateEmptyChatClass(): void {
  findId('chatContainer')?.classList.toggle('empty-chat', !openChat()?.messages.length)
}

/** A new message moves the window on without making it smaller. */
function windowOf(chat: Chat, isOpening: boolean): number {
  const { length } = chat.messages
  const count = isOpening ? step : (chat._renderedCount129 ?? step)
  lastRenderedChat129 = chat.id
  const value = Math.min(length, Math.max(step, count))
  // Left out of what is saved: another tab would take it for a change of the chat.
  Object.defineProperty(chat, '_renderedCount129', { value, writable: true, configurable: true, enumerable: false })
  return value
}

/** What others have put into the list and what goes on while its rows come and go. */
const isGuest = ({ id, className }: Element) => id === 'typing' || id === 'builderRunner20' || className === 'build-end'

/** Where an answer was written, it stays: what is read or selected there is not made anew. */
function takeOverBubble(row: Element): Element {
  const bubble = findId('typing')
  const text = bubble?.querySelector<HTMLElement>('.stream-text')
  const wanted = row.querySelector<HTMLElement>('.content > .text')
  if (!bubble || !text || !wanted || bubble.dataset.landsAs !== row.getAttribute('data-msg-id74')) return row
  turnInto(text, wanted)
  text.className = wanted.className
  text.lang = wanted.lang
  for (const other of Array.from(text.parentElement!.childNodes)) if (other !== text) other.remove()
  const pieces = Array.from(wanted.parentElement!.children)
  const place = pieces.indexOf(wanted)
  text.before(...pieces.slice(0, place))
  text.after(...pieces.slice(place + 1))
  bubble.removeAttribute('id')
  delete bubble.dataset.landsAs
  for (const { name, value } of row.attributes) bubble.setAttribute(name, value)
  return bubble
}

/** `near` is how many can't wait for their form; with `onlyEnd`, the rows above the latest stay as they are. */
function paintMessages(
  list: HTMLElement,
  chat: Chat,
  messages: Message[],
  { near = onScreen(messages), onlyEnd = false, isOpening = false } = {},
): void {
  const rows = messages.map((message, place): KeyedRow => {
    const fromEnd = messages.length - place
    return rowOf(message, chat, fromEnd <= near, onlyEnd && fromEnd > touched)
  })
  const markups = rows.map(([, markup]) => markup)
  const above = lead(chat)
  const first = messages.findIndex((message) => !isSystemEntry(message))
  const all = rows.flatMap((row, place) => [row, ...readSoFar(messages[place]!, chat)])
  if (first >= 0) all.splice(all.indexOf(rows[first]!), 0, ['stamp', dayStamp(messages[first]!.ts || chat.created)])
  paintRows(list, [...above, ...all], { isGuest, takeOver: takeOverBubble, findsFocus: !isOpening })
  fillReadSoFar(list, messages)
  placeBubble(findId('typing'))
  markRows(list, { onlyEnd, count: isOpening ? near : undefined })
  closeMenuLeftOver()
  const own = Array.from(list.children as HTMLCollectionOf<HTMLElement>).filter(
    (child) => !isGuest(child) && !isReadSoFar(child),
  )
  const elements = own.slice(above.length)
  if (first >= 0) elements.splice(first, 1)
  for (const [place, message] of messages.entries()) takeElement(message, elements[place]!, markups[place]!)
  guard('Showing the answers to a question', () => renderQuestionChips130(chat), undefined)
}

/** How many of the newest fill the window. A row is at least so high; tables and narrow windows make it higher. */
function onScreen(messages: Message[]): number {
  let left = window.innerHeight * 1.2
  const last = messages.findLastIndex(({ content }) => {
    const text = content ?? ''
    left -= 70 + Math.max(text.length / 4, text.split('\n', mostLines).length * 16)
    return left < 0
  })
  return messages.length - Math.max(0, last)
}

/** Another one takes the place of the last. */
let finishing: symbol | undefined

/**
 * The rows out of sight follow a few at a time, the nearest first, so that the page stays quick meanwhile. So do those
 * that a new question may have changed.
 */
function finishRest(list: HTMLElement, chat: Chat, messages: Message[], isAsked = false): void {
  finishing = undefined
  const last = messages.findLastIndex((message) => !isFinished(message))
  if (last < 0 && !isAsked) return
  const own = Symbol()
  finishing = own
  const goOn = () => {
    if (finishing !== own) return
    finishing = undefined
    if (!list.isConnected || openChat() !== chat) return
    const near = last < 0 ? messages.length : messages.length - last - 1 + inTurn
    repaintInPlace(list, () => paintMessages(list, chat, messages, { near }))
    finishRest(list, chat, messages)
  }
  // A slow device needs longer than that for what is in sight.
  void whenShown().then(() => setTimeout(goOn, soon))
}

/** Has the rows of a message and of those beside it ready, which may stand far above the latest ones. */
export function buildAround(chat: Chat, message: Message): void {
  const { messages } = chat
  const place = messages.indexOf(message)
  const count = messages.length - place + inTurn
  if (count > (chat._renderedCount129 ?? 0)) chat._renderedCount129 = count
  else if (isFinished(message) && isInPage(message)) return
  // Right after the chat was opened, only its latest rows are there.
  renderMessages()
  for (const one of messages.slice(Math.max(0, place - inTurn), place + inTurn)) finishNext(one)
  renderMessages()
}

/** Where the chat comes from, and the way to its earlier messages. */
function lead(chat: Chat): KeyedRow[] {
  const rows: KeyedRow[] = []
  const says = chatsSays(chat)
  const { parentChatId: parent } = chat
  if (parent) {
    const title = state.chats[parent]?.title || 'parent chat'
    rows.push([
      'parent',
      html`<button type="button" class="list-lead" data-open-parent="${parent}">${says('forkedFrom', { title })}</button>`,
    ])
  }
  const earlier = chat.messages.length - chat._renderedCount129!
  if (earlier > 0) {
    rows.push([
      'earlier',
      html`<button type="button" class="list-lead" data-load-earlier>${says('earlier', { count: earlier })}</button>`,
    ])
  }
  return rows
}

const listening = new WeakSet<HTMLElement>()

/** One listener for all rows: the innermost element that says what a press on it does has the press to itself. */
function listen(list: HTMLElement): void {
  if (listening.has(list)) return
  listening.add(list)
  list.addEventListener('submit', (event) => event.preventDefault())
  list.addEventListener('click', (event) => {
    let element = event.target as HTMLElement | null
    for (; element && element !== list; element = element.parentElement) {
      if (pressLead(element) || press(element)) return
      if (element.matches('a[href^="#"]')) {
        event.preventDefault()
        return showNote(element as HTMLAnchorElement)
      }
    }
  })
}

function press(element: HTMLElement): boolean {
  for (const { name, value } of element.attributes) {
    const act = name.startsWith('data-') && rowPresses[name as Hook]
    const row = act && element.closest<HTMLElement>('#messages > *')
    const shown = row && shownIn.get(row)
    if (!act || !row || !shown) continue
    // Safari gives no focus to a pressed button, and a repaint looks there for what must not move.
    if (element.matches('button')) element.focus({ preventScroll: true })
    // Its menu leaves the row as it was.
    if (name !== 'data-more') notePress(shown.message)
    void guard('A press in a message', async () => act({ value, element, row, ...shown }), undefined)
    return true
  }
  return false
}

function pressLead(element: HTMLElement): boolean {
  const { openParent, loadEarlier } = element.dataset
  const chat = openChat()
  if (openParent !== undefined) switchChat(openParent)
  else if (loadEarlier !== undefined && chat) {
    chat._renderedCount129 = Math.min(chat.messages.length, (chat._renderedCount129 ?? step) + step)
    renderMessages()
  }
  return openParent !== undefined || loadEarlier !== undefined
}

/** Footnotes have the same names in every answer, so the one meant is in the same row. */
function showNote(link: HTMLAnchorElement): void {
  const name = decodeURIComponent(link.hash.slice(1))
  const notes = Array.from(link.closest('.content')?.querySelectorAll('[id]') ?? [])
  notes.find(({ id }) => id === name)?.scrollIntoView({ block: 'center', behavior: 'smooth' })
}
