import { movePinnedChat164, movePinnedChatBefore164, pinnedChatsForChannel164 } from '#chats/pinned-chats'
import { state } from '#core/state'

/** Less than this is a finger that rests. */
const leastMove = 6

interface Drag {
  id: string
  x: number
  y: number
  hasMoved: boolean
  /** The chats that it can change places with, in their order. */
  group: string[]
  target: HTMLElement | null
}

let drag: Drag | null = null

/** Pinned chats are brought into another order by their grips: with a mouse, a finger or the arrow keys. */
export function wirePinDrag(): void {
  document.addEventListener('pointerdown', start)
  document.addEventListener('pointermove', follow, { passive: true })
  document.addEventListener('pointerup', drop)
  document.addEventListener('pointercancel', end)
  document.addEventListener('keydown', (event) => {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    const id = grippedBy(event)
    if (!step || !id) return
    event.preventDefault()
    movePinnedChat164(id, step)
  })
}

function start(event: PointerEvent): void {
  const id = grippedBy(event)
  const chat = state.chats[id ?? '']
  if (!chat) return
  const group = pinnedChatsForChannel164(chat).map((one) => one.id)
  drag = { id: chat.id, x: event.clientX, y: event.clientY, hasMoved: false, group, target: null }
}

function follow({ clientX: x, clientY: y }: PointerEvent): void {
  if (!drag) return
  drag.hasMoved ||= Math.abs(x - drag.x) > leastMove || Math.abs(y - drag.y) > leastMove
  const row = drag.hasMoved && rowOf(document.elementFromPoint(x, y))
  // Between two rows, the last one stays meant.
  if (!row || !drag.group.includes(idOf(row))) return
  unmark()
  drag.target = row
  const isBelow = drag.group.indexOf(idOf(row)) > drag.group.indexOf(drag.id)
  if (idOf(row) !== drag.id) row.dataset.drop = isBelow ? 'after' : 'before'
}

function drop(): void {
  const done = drag
  end()
  if (done?.target) movePinnedChatBefore164(done.id, idOf(done.target))
}

function end(): void {
  unmark()
  drag = null
}

function unmark(): void {
  if (drag?.target) delete drag.target.dataset.drop
}

function grippedBy({ target }: Event): string | null {
  const row = target instanceof Element && target.closest('.chat-drag164') ? rowOf(target) : null
  return row && idOf(row)
}

function rowOf(element: Element | null): HTMLElement | null {
  return element?.closest<HTMLElement>('[data-panel-chat175]') ?? null
}

function idOf(row: HTMLElement): string {
  return row.dataset.panelChat175 ?? ''
}
