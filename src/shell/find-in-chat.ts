/*
 * Runs the find bar of the open chat. Typing goes through showNearest, Enter and the previous and
 * next buttons through findStep103; both choose a place in hits and hand it to show, which has
 * that message shown with its words marked. Each render searches the chat afresh, so index is
 * fitted to the new hits before a message is read from them. openFind103 has to note the reading
 * position before the first jump moves the view.
 */
import { findInChat103 } from '#chats/lists/search'
import { endFlash, showMessage } from '#chats/messages/go-to-message'
import { shownIn } from '#chats/messages/message-row'
import { chatsSays } from '#chats/says'
import { focusComposer } from '#chats/writing/composer'
import type { Message } from '#core/records'
import { openChat } from '#core/state'
import { byId, isComposing } from '#kit/page'
import { searchWords } from '#rules/language/words'
import { markWords, unmarkWords } from '#shell/marked-words'

let hits: Message[] = []
/** The place of the message on show among the hits, -1 for none. */
let index = -1
/** The place in the chat from which the nearest hit is sought, however many letters are typed meanwhile. */
let from = 0

const bar = () => byId('findBar103')
const field = () => byId<HTMLInputElement>('findInput103')

export function wireFind(): void {
  field().addEventListener('input', showNearest)
  bar().addEventListener('keydown', onKey)
  byId('findPrev103').addEventListener('click', () => findStep103(-1))
  byId('findNext103').addEventListener('click', () => findStep103(1))
  byId('findClose103').addEventListener('click', closeFind103)
}

/** The words of the last time are still there, and are sought again at once. */
export function openFind103(): void {
  bar().classList.remove('hidden')
  from = placeInView()
  showNearest()
  field().focus()
  field().select()
}

/** False when it wasn't open. */
export function closeFind103(): boolean {
  if (!isOpen()) return false
  bar().classList.add('hidden')
  hits = []
  index = -1
  endFlash()
  unmarkWords()
  focusComposer()
  return true
}

/** Another chat has been opened. */
export function findAnew(): void {
  if (!isOpen()) return
  index = -1
  // Past the last message, so the next typing seeks from the end. Nothing is shown yet: index
  // stays -1 until someone types or steps.
  from = openChat()?.messages.length ?? 0
  unmarkWords()
  renderFind103()
}

function isOpen(): boolean {
  return !bar().classList.contains('hidden')
}

function renderFind103(): void {
  const chat = openChat()
  const query = field().value.trim()
  hits = chat ? findInChat103(chat, searchWords(query)) : []
  // A new search may find fewer: index 4 with 3 hits becomes 2, and with no hits -1.
  index = Math.min(index, hits.length - 1)
  const says = chatsSays(chat)
  const place = { place: Math.max(0, index) + 1, count: hits.length }
  byId('findCount103').textContent = query ? says(hits.length > 0 ? 'found.place' : 'found.none', place) : ''
}

function showNearest(): void {
  index = -1
  renderFind103()
  const messages = openChat()?.messages ?? []
  const ways = hits.map((hit) => Math.abs(messages.indexOf(hit) - from))
  // On a tie the later entry wins: from 5, hits at 3 and 7 both lie 2 away, and lastIndexOf takes
  // the one at 7.
  if (hits.length > 0) show(ways.lastIndexOf(Math.min(...ways)))
  else unmarkWords()
}

function findStep103(direction: 1 | -1): void {
  if (hits.length === 0) return
  // With nothing on show, -1 - 1 would wrap to the last hit but one, so going back starts at the
  // last. Of 3 hits, 2 + 1 wraps to 0 and 0 - 1 to 2.
  const next = index < 0 && direction < 0 ? hits.length - 1 : index + direction
  show((next + hits.length) % hits.length)
}

function show(place: number): void {
  index = place
  renderFind103()
  const chat = openChat()
  const message = hits[index]
  const words = searchWords(field().value)
  if (chat && message) showMessage(chat, message, (row) => markWords(row, words) ?? row)
}

/** Of the message that is being read. */
function placeInView(): number {
  const messages = openChat()?.messages ?? []
  const middle = window.innerHeight / 2
  const rows = Array.from(byId('messages').children as HTMLCollectionOf<HTMLElement>)
  // The row across the middle of the window, or else the first below it.
  const read = rows.find((row) => shownIn.has(row) && row.getBoundingClientRect().bottom > middle)
  const message = read && shownIn.get(read)?.message
  return message ? messages.indexOf(message) : messages.length
}

function onKey(event: KeyboardEvent): void {
  if (isComposing(event)) return
  if (event.key === 'Escape') closeFind103()
  else if (event.key === 'Enter' && event.target === field()) findStep103(event.shiftKey ? -1 : 1)
  else return
  // The page's Escape handler skips a prevented event, so closing the bar neither stops a reply
  // nor goes back.
  event.preventDefault()
  event.stopPropagation()
}
