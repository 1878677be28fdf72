import { isSystemEntry, shownIn } from '#chats/messages/message-row'
import { react } from '#chats/messages/reactions'
import { replyTo } from '#chats/messages/reply-to-message'
import { pressControl } from '#chats/messages/row-parts'
import { selected105, toggleSelect105 } from '#chats/messages/select-messages'
import type { Chat, Message } from '#core/records'
import { icon } from '#kit/icons'
import { paint } from '#kit/markup'
import { byId } from '#kit/page'
import { type Gesture, onPresses, type Trail } from '#kit/presses'
import { exitTime } from '#kit/screen-size'

export const SWIPE_DX105 = 60
export const SWIPE_MAX_DY105 = 30
export const SWIPE_MAX_MS105 = 500
export const LONG_PRESS_MS105 = 500
export const DOUBLE_TAP_MS105 = 300
const furthestPull = 84

/** What does something of its own when it's pressed. */
const controls =
  'button, a, input, textarea, select, label, summary, audio, video, iframe, [contenteditable], .edit-box, .react-chip105, .reply-quote105'

interface Shown {
  row: HTMLElement
  message: Message
  chat: Chat
}

/**
 * A message is answered by a swipe to the right, loved by a double tap, and offers all it can by a long press or a right
 * click. One listener serves all rows.
 */
export function wireRowGestures(): void {
  const list = byId('messages')
  let lastTap: { row: HTMLElement; at: number } | null = null

  onPresses(list, (event) => {
    const pressed = rowAt(event)
    if (!pressed) return null
    const { timeStamp } = event
    const { row, message, chat } = pressed
    const byMouse = event.pointerType === 'mouse'
    const pull = byMouse ? null : pullBy(row)
    return {
      hold: {
        after: LONG_PRESS_MS105,
        act: () => (selected105.length > 0 ? toggleSelect105(message) : openTray(pressed, event.clientY)),
      },
      move: (trail) => pull?.follow(trail),
      cancel: () => pull?.end(),
      end(trail) {
        pull?.end()
        // On a desk, a quick stroke over a line or a double click on a word is how text is selected.
        const selects = byMouse && !window.getSelection()?.isCollapsed
        const isTap = !trail.hasMoved && trail.time < SWIPE_MAX_MS105
        if (isSwipe(trail)) {
          if (!selects) replyTo(chat, message)
        } else if (selected105.length > 0) {
          if (isTap) toggleSelect105(message)
        } else if (isTap) {
          const now = timeStamp + trail.time
          const isSecond = lastTap?.row === row && now - lastTap.at < DOUBLE_TAP_MS105
          lastTap = isSecond ? null : { row, at: now }
          if (isSecond && !selects) react(chat, message, '❤️')
        }
      },
    } satisfies Gesture
  })

  list.addEventListener('contextmenu', (event) => {
    const pressed = rowAt(event)
    if (!pressed) return
    event.preventDefault()
    // A finger that rests has its own way here.
    if ((event as PointerEvent).pointerType === 'touch') return
    openTray(pressed, event.clientY)
  })

  // The user's messages have no menu, so whoever can neither press long nor click right finds this button by Tab. It
  // gets its look when somebody comes there: drawing it in each row would be for nothing.
  list.addEventListener('focusin', ({ target }) => {
    const button = target as HTMLElement
    if (button.childElementCount > 0 || !button.matches('.user [data-open-react105]')) return
    button.classList.add('icon-button')
    paint(button, icon('react'))
  })
}

/** The same menu as that of its button. It comes with the first message. */
const openTray = (shown: Shown, pressedAt: number) => pressControl('data-open-react105', { ...shown, pressedAt })

function isSwipe({ right, down, time }: Trail): boolean {
  return right > SWIPE_DX105 && Math.abs(down) < SWIPE_MAX_DY105 && time < SWIPE_MAX_MS105
}

function rowAt(event: MouseEvent): Shown | null {
  const target = event.target as Element
  const row = target.closest<HTMLElement>('#messages > .message')
  const shown = row && shownIn.get(row)
  if (!shown || isSystemEntry(shown.message) || (target.closest(controls) && !isMenuKey(event))) return null
  return { row, ...shown }
}

/** The key for menus means the message, whichever of its buttons has the focus. */
function isMenuKey({ type, button, ctrlKey, target }: MouseEvent): boolean {
  return type === 'contextmenu' && button < 1 && !ctrlKey && (target as Element).matches('button')
}

/** The row goes along with the finger, and shows what letting go will do. */
function pullBy(row: HTMLElement): { follow(trail: Trail): void; end(): void } {
  let sign: HTMLElement | undefined
  let late: ReturnType<typeof setTimeout> | undefined
  const end = () => {
    if (!sign) return
    clearTimeout(late)
    row.style.removeProperty('--pull')
    delete row.dataset.pulled
    const old = sign
    sign = undefined
    setTimeout(() => old.remove(), exitTime)
  }
  return {
    follow(trail) {
      const { right, down, time } = trail
      if (right <= 10 || Math.abs(down) >= SWIPE_MAX_DY105 || time >= SWIPE_MAX_MS105) return end()
      if (!sign) {
        sign = document.createElement('span')
        sign.className = 'swipe-sign105'
        paint(sign, icon('reply'))
        row.append(sign)
        late = setTimeout(end, SWIPE_MAX_MS105 - time)
      }
      row.dataset.pulled = isSwipe(trail) ? 'far' : 'on'
      row.style.setProperty('--pull', `${Math.min(right, furthestPull)}px`)
    },
    end,
  }
}
