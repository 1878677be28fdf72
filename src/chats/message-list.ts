import '#chats/browser-cards'
import '#chats/key-cards'
import '#chats/media-controls'
import '#chats/message-actions'
import '#chats/message-cards'
import '#chats/message-media'
import '#chats/row-controls'
import { followsEnd, pinBottomSettled, repaintInPlace } from '#chats/list-view'
import { messageKey } from '#chats/message'
import { dayStamp, isSystemEntry, messageRow, settleRow, shownIn } from '#chats/message-row'
import { renderQuestionChips130 } from '#chats/question-chips'
import { type Hook, rowPresses } from '#chats/row-parts'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { openChat, state } from '#core/state'
import { html, type Markup, paint } from '#kit/markup'
import { closeMenu } from '#kit/menus'
import { findId } from '#kit/page'

declare module '#core/records' {
  interface Chat {
    /** How many of the newest messages the list builds. */
    _renderedCount129?: number
  }
}

/** How many messages are built when a chat is opened, and how many more with each wish for earlier ones. */
const step = 50

let lastRenderedChat129: string | null = null
/** When the user last said something in it. */
let lastSaid = 0

/** The one repaint of the conversation: every row is made anew from its record. */
export function renderMessages(): void {
  updateEmptyChatClass()
  const list = findId('messages')
  if (!list) return
  const chat = openChat()
  const isEmpty = !chat || chat.messages.length === 0
  findId('welcome')?.classList.toggle('hidden', !isEmpty)
  document.body.classList.toggle('home20', isEmpty)
  if (isEmpty) {
    paint(list, [])
    late.renderBuildPanel?.()
    return
  }
  listen(list)
  const isOpening = chat.id !== lastRenderedChat129
  const said = chat.messages.findLast(({ role }) => role === 'user')?.ts ?? 0
  const follows = isOpening || said > lastSaid || followsEnd()
  lastSaid = said
  const shown = chat.messages.slice(-windowOf(chat, isOpening)).filter((message) => message && !message.hidden71)
  if (isOpening) paintRows(list, chat, shown)
  else repaintInPlace(list, () => paintRows(list, chat, shown))
  if (follows) pinBottomSettled()
}

/** Marks the conversation as empty, which gives the page to the welcome. */
export function updateEmptyChatClass(): void {
  findId('chatContainer')?.classList.toggle('empty-chat', !openChat()?.messages.length)
}

/** A new message moves the window on without making it smaller. */
function windowOf(chat: Chat, isOpening: boolean): number {
  const { length } = chat.messages
  const count = isOpening ? step : (chat._renderedCount129 ?? step)
  lastRenderedChat129 = chat.id
  chat._renderedCount129 = Math.min(length, Math.max(step, count))
  return chat._renderedCount129
}

/** What others have put into the list, and what goes on while its rows come and go. */
const guests = ['typing', 'builderRunner20']

function paintRows(list: HTMLElement, chat: Chat, messages: Message[]): void {
  closeMenu()
  const staying = guests.flatMap((id) => findId(id) ?? []).filter((guest) => list.contains(guest))
  const edited = list.querySelector<HTMLElement>(':scope > .editing')
  for (const guest of staying) guest.remove()
  paint(list, [...lead(chat), ...messages.map((message) => messageRow(message, chat))])
  const rows = Array.from(list.children as HTMLCollectionOf<HTMLElement>).filter((row) => row.matches('div'))
  for (const [place, message] of messages.entries()) settleRow(rows[place]!, message, chat)
  rows[messages.findIndex((message) => !isSystemEntry(message))]?.before(dayStamp())
  if (edited) keepEdit(list, edited)
  guard('Showing the answers to a question', () => renderQuestionChips130(chat), undefined)
  list.append(...staying)
  late.renderBuildPanel?.()
}

/** Where the chat comes from, and the way to its earlier messages. */
function lead(chat: Chat): Markup[] {
  const earlier = chat.messages.length - chat._renderedCount129!
  const parent = chat.parentChatId && (state.chats[chat.parentChatId]?.title || '')
  return [
    ...(chat.parentChatId
      ? [
          html`<button type="button" class="list-lead" data-open-parent="${chat.parentChatId}">Forked from ${parent || 'parent chat'}</button>`,
        ]
      : []),
    ...(earlier > 0
      ? [
          html`<button type="button" class="list-lead" data-load-earlier>Load earlier messages (${earlier} more)</button>`,
        ]
      : []),
  ]
}

/** What somebody is writing is worth more than a fresh row. */
function keepEdit(list: HTMLElement, edited: HTMLElement): void {
  const { message } = shownIn.get(edited) ?? {}
  const key = message && CSS.escape(messageKey(message))
  list.querySelector(`:scope > [data-msg-id74="${key}"]`)?.replaceWith(edited)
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
      if (pressOwn(element) || press(element)) return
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
    void guard('A press in a message', async () => act({ value, element, row, ...shown }), undefined)
    return true
  }
  return false
}

function pressOwn(element: HTMLElement): boolean {
  const { openParent, loadEarlier } = element.dataset
  const chat = openChat()
  if (openParent !== undefined) late.switchChat?.(openParent)
  else if (loadEarlier !== undefined && chat) {
    chat._renderedCount129 = Math.min(chat.messages.length, (chat._renderedCount129 ?? step) + step)
    renderMessages()
  }
  return openParent !== undefined || loadEarlier !== undefined
}

/** Footnotes have the same names in every answer, so the one meant is in the same row. */
function showNote(link: HTMLAnchorElement): void {
  const name = CSS.escape(decodeURIComponent(link.hash.slice(1)))
  link.closest('.content')?.querySelector(`[id="${name}"]`)?.scrollIntoView({ block: 'center', behavior: 'smooth' })
}
