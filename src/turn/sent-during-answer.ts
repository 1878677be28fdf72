import { addToComposer } from '#chats/composer'
import { keepUnsent } from '#chats/composer-draft'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { isAnswering } from '#core/running'
import { repaint, shows } from '#core/shows'
import { openChat } from '#core/state'
import { attachedFiles } from '#files/attachment'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { byId, onPress } from '#kit/page'
import { renew } from '#kit/renew'
import type { Order } from '#talk/turn-record'

/** By chat: what was sent while an answer was being written there. It enters the chat when its turn has come. */
const waiting = new WeakMap<Chat, Order[]>()

const ordersOf = (chat: Chat | null) => (chat && waiting.get(chat)) ?? []

/** One question, one answer: the next one waits until the answer before it is complete. */
export function mustWait(chat: Chat): boolean {
  return isAnswering(chat.id) || ordersOf(chat).length > 0
}

export function letWait(chat: Chat, order: Order): void {
  put(chat, [...ordersOf(chat), { ...order, fromComposer: false, writtenAt: Date.now() }])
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
  repaint()
}

export function wireWaiting(): void {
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

/** Into the composer, where it can be changed or deleted. */
function takeBack(place: number): void {
  const chat = openChat()
  const order = ordersOf(chat)[place]
  if (!chat || !order) return
  put(chat, ordersOf(chat).toSpliced(place, 1))
  attachedFiles.push(...order.files)
  addToComposer(order.text)
}
