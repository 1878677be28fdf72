import { readableNow } from '#chats/messages/latest-answer'
import { readWhose } from '#chats/others-words'
import { addToComposer, ofOthersNow } from '#chats/writing/composer'
import { keepUnsent, takeUnsent } from '#chats/writing/composer-draft'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { isMainTab } from '#core/main-tab'
import type { Chat } from '#core/records'
import { isAnswering, newestGeneration } from '#core/running'
import { repaint, shows } from '#core/shows'
import { openChat, state } from '#core/state'
import { attachedFiles } from '#files/attachment'
import { keepWithMessages } from '#files/waiting-files'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { byId, onPress } from '#kit/page'
import { renew } from '#kit/renew'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { Order } from '#talk/turn-record'

/** By chat: what was sent while an answer was being written there. It enters the chat when its turn has come. */
const waiting = new WeakMap<Chat, Order[]>()

const ordersOf = (chat: Chat | null) => (chat && waiting.get(chat)) ?? []

/** One question, one answer: the next one waits until the answer before it is complete. */
export function mustWait(chat: Chat): boolean {
  return isAnswering(chat.id) || ordersOf(chat).length > 0
}

export function letWait(chat: Chat, order: Order): void {
  const whose = ofOthersNow(order.text, order.whose)
  const readByThen = readableNow(chat, newestGeneration(chat.id)?.partial)
  put(chat, [...ordersOf(chat), { ...order, whose, fromComposer: false, writtenAt: Date.now(), readByThen }])
  late.sendWaiting?.(chat.id)
}

export function takeNext(chat: Chat): Order | undefined {
  const [next, ...others] = ordersOf(chat)
  if (next) put(chat, others)
  return next
}

function put(chat: Chat, orders: Order[]): void {
  waiting.set(chat, orders)
  const texts = orders.map(({ text }) => text)
  keepUnsent(chat, texts)
  keepWithMessages(
    chat.id,
    orders.flatMap(({ files }) => files),
  )
  repaint()
}

export function wireWaiting(): void {
  guard('Taking up what waited before a reload', goOnAfterReload, undefined)
  const list = byId('waitingMessages')
  onPress(list, { 'data-take-back': (place) => takeBack(Number(place)) })
  shows(() => {
    const orders = ordersOf(openChat())
    list.classList.toggle('hidden', orders.length === 0)
    renew(list, orders.map(row))
  })
}

function row({ text, files }: Order, place: number): Markup {
  const said = text || files.map(({ name }) => name).join(', ')
  return html`<li><p><span dir="auto">${said}</span><small>Sends when this answer is done</small></p><button type="button" class="icon-button" data-take-back="${place}" title="Edit" aria-label="Edit this message">${icon('edit')}</button></li>`
}

/** For the next page of this tab. It is only written as the page ends: whoever copies a tab would else send it twice. */
const leftBehind = 'vexora-sent-during-answer'

function leaveBehind(): void {
  const left = Object.values(state.chats).flatMap((chat) => {
    const orders = ordersOf(chat)
    // Else they stand in the composer again, with their files.
    const isWhole = orders.length > 0 && orders.every(({ files }) => files.length === 0)
    return isWhole
      ? {
          id: chat.id,
          orders: orders.map(({ text, whose, writtenAt, readByThen }) => ({ text, whose, writtenAt, readByThen })),
        }
      : []
  })
  if (left.length > 0) sessionStorage.setItem(leftBehind, JSON.stringify(left))
}

/** A reload cuts off an answer, which is then taken up here: whoever wrote during it waits for it as before. */
function goOnAfterReload(): void {
  window.addEventListener('pagehide', leaveBehind)
  // The very same page has come back, with all that it holds.
  window.addEventListener('pageshow', () => sessionStorage.removeItem(leftBehind))
  const left = sessionStorage.getItem(leftBehind)
  if (!left || !isMainTab()) return
  for (const { id, orders } of listOf(JSON.parse(left)).map(recordOf)) {
    const chat = state.chats[textOf(id)]
    if (!chat) continue
    const waited = listOf(orders).map((order): Order => {
      const { text, whose, writtenAt, readByThen } = recordOf(order)
      const when = { writtenAt: Number(writtenAt), readByThen: textOf(readByThen) }
      const sent = { text: textOf(text), whose: readWhose(whose), ...when }
      return { ...sent, chatId: chat.id, files: [], fresh: true }
    })
    const texts = waited.map(({ text }) => text)
    if (takeUnsent(chat, texts)) waiting.set(chat, waited)
  }
}

/** Into the composer, where it can be changed or deleted. */
function takeBack(place: number): void {
  const chat = openChat()
  const order = ordersOf(chat)[place]
  if (!chat || !order) return
  put(chat, ordersOf(chat).toSpliced(place, 1))
  attachedFiles.push(...order.files)
  addToComposer(order.text, order.whose)
}
