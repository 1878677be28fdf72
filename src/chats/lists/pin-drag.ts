import { movePinnedChat164, movePinnedChatBefore164, pinnedChatsForChannel164 } from '#chats/lists/pinned-chats'
import { state } from '#core/state'
import { type Gesture, onPresses } from '#kit/presses'

/** Pinned chats are brought into another order by their grips: with a mouse, a finger or the arrow keys. */
export function wirePinDrag(): void {
  onPresses(document, drag)
  document.addEventListener('keydown', (event) => {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    const id = grippedBy(event)
    if (!step || !id) return
    event.preventDefault()
    movePinnedChat164(id, step)
  })
}

function drag(event: PointerEvent): Gesture | null {
  const chat = state.chats[grippedBy(event) ?? '']
  if (!chat) return null
  /** The chats that it can change places with, in their order. */
  const group = pinnedChatsForChannel164(chat).map(({ id }) => id)
  let target: HTMLElement | null = null
  const unmark = () => delete target?.dataset.drop
  return {
    slack: 6,
    move({ x, y, hasMoved }) {
      const row = hasMoved && rowOf(document.elementFromPoint(x, y))
      // Between two rows, the last one stays meant.
      if (!row || !group.includes(idOf(row))) return
      unmark()
      target = row
      const isBelow = group.indexOf(idOf(row)) > group.indexOf(chat.id)
      if (idOf(row) !== chat.id) row.dataset.drop = isBelow ? 'after' : 'before'
    },
    end() {
      unmark()
      if (target) movePinnedChatBefore164(chat.id, idOf(target))
    },
    cancel: unmark,
  }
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
