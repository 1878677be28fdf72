/*
 * Keeps the keys of the selected messages, and shows them as a bar of actions at the composer and
 * a checkbox in the rows. toggleSelect105 and clearSelection105 change the list first, then bring
 * the bar and boxes into line and ask for a repaint. A press on the bar comes back through
 * selectAction105, which looks the keys up in the open chat, empties the selection and then
 * copies, deletes or forwards.
 */
import { closeSidebar, createBeside } from '#chats/chat'
import { messageKey } from '#chats/message'
import { toHandOn } from '#chats/messages/answer-text'
import { shownIn } from '#chats/messages/message-row'
import { addMarks, addPresses, whenRowStands } from '#chats/messages/row-parts'
import { writeInComposer } from '#chats/writing/composer'
import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'
import { openChat } from '#core/state'
import { save } from '#core/storage'
import { copyText } from '#kit/clipboard'
import { icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { findId } from '#kit/page'
import { forgetSummaryOf } from '#models/long-talks/summed-up'
import { forgetUnsent } from '#relay/offline-queue'
import { showComposerLine } from '#render/composer-lines'

/** Keys of messages. While there is one, a tap on a message selects it. */
export const selected105: string[] = []

const isSelected = (message: Message) => selected105.includes(messageKey(message))

/** Adds the message to the selection, or takes it out. */
export function toggleSelect105(message: Message): void {
  const key = messageKey(message)
  // Without a key the message could not be told from others, so it can't be selected.
  if (!key) return
  const place = selected105.indexOf(key)
  if (place >= 0) selected105.splice(place, 1)
  else selected105.push(key)
  syncSelectBar105()
  repaint()
}

/**
 * Emptied in place, because other modules import this very array and read its length.
 */
export function clearSelection105(): void {
  selected105.length = 0
  syncSelectBar105()
  repaint()
}

const actions = { copy: 'Copy', delete: 'Delete', forward: 'Forward', cancel: 'Cancel' }

export function syncSelectBar105(): void {
  // Runs for an empty selection too, as offerBox is also what takes the boxes away.
  for (const row of findId('messages')?.querySelectorAll<HTMLElement>('.message') ?? []) offerBox(row)
  const bar = selected105.length > 0 ? selectBar() : null
  const line = showComposerLine('selectBar105', 'select-bar105', bar, { 'data-sel105': selectAction105 })
  line?.setAttribute('role', 'toolbar')
  line?.setAttribute('aria-label', 'Selected messages')
}

function selectBar(): Markup {
  const buttons = Object.entries(actions).map(
    ([action, label]) => html`<button type="button" class="button quiet" data-sel105="${action}">${label}</button>`,
  )
  return html`<span class="select-count105" role="status">${selected105.length} selected</span>${buttons}`
}

/**
 * Messages are taken in the order of the chat, not of the taps: the third tapped before the first
 * still gives the first, a blank line, then the third. Selected keys that the open chat doesn't
 * hold are passed over. "cancel" matches no branch below, so it only clears.
 */
export function selectAction105(action: string): void {
  if (selected105.length === 0) return
  const chat = openChat()
  const messages = chat?.messages.filter(isSelected) ?? []
  const text = messages
    .map((message) => toHandOn(message))
    .filter(Boolean)
    .join('\n\n')
  // Must come after the filter above, since isSelected reads the list that is emptied here.
  clearSelection105()
  if (action === 'copy' && text) void copyText(text)
  else if (action === 'delete' && chat) remove(chat, messages)
  else if (action === 'forward' && text) forward(text)
}

function remove(chat: Chat, messages: Message[]): void {
  for (const message of messages) {
    // While it still stands in its chat: only there it can be told which one was last.
    if (message.role === 'user') forgetUnsent(chat, message)
    forgetSummaryOf(chat, message)
    if (message.voiceAudio63) URL.revokeObjectURL(message.voiceAudio63)
    // The place is looked up anew because each removal shifts what follows: with places 2 and 4 to
    // go, the second one is found at 3. The loop itself runs over a filtered copy, so it skips
    // nothing.
    chat.messages.splice(chat.messages.indexOf(message), 1)
  }
  save(chat)
}

/** Into a new chat's composer. Whether it's sent is up to the user. */
function forward(text: string): void {
  createBeside()
  closeSidebar()
  writeInComposer(text, { pasted: [text] })
}

/** For whoever comes by keyboard. It stands where the row has its buttons at other times. */
function offerBox(row: HTMLElement): void {
  // Can be called again for the same row: a box that stands is kept, so there is never a second
  // one.
  const message = shownIn.get(row)?.message
  const before = row.querySelector(':scope > .select-box105')
  if (!message || selected105.length === 0) before?.remove()
  if (!message || selected105.length === 0 || before) return
  const box = document.createElement('button')
  Object.assign(box, { type: 'button', className: 'select-box105', role: 'checkbox', ariaLabel: 'Select message' })
  box.setAttribute('aria-checked', String(isSelected(message)))
  box.dataset.select105 = ''
  paint(box, icon('check'))
  row.append(box)
}

addMarks({ 'is-selected105': isSelected })
addPresses({ 'data-select105': ({ message }) => toggleSelect105(message) })
// Covers rows drawn while a selection is on; syncSelectBar105 reaches only those already in the
// list.
whenRowStands((row) => selected105.length > 0 && offerBox(row))
