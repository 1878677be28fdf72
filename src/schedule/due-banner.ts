import { switchChat } from '#chats/chat'
import { state } from '#core/state'
import { hideBanner, showBanner } from '#kit/banners'
import { shorten } from '#rules/text'
import { noticeFiring } from '#schedule/client'
import { type Firing, isClosed, note } from '#schedule/firing'
import { chatTitle102 } from '#schedule/landing'

const id = 'dueElsewhere'

/** What is due in other chats, as the latest look has found it. */
let waiting: Firing[] = []
const found = new Set<string>()

/** It stands in view until somebody goes there or closes it: whoever looked away for a moment would miss it otherwise. */
export function showWaiting(firing: Firing): void {
  if (isClosed(firing)) return
  found.add(firing.id)
  if (!waiting.some((one) => one.id === firing.id)) waiting.push(firing)
  paint()
}

/** To be called after each look: what isn't due any more was told, moved or deleted meanwhile. */
export function endLook(): void {
  waiting = waiting.filter(({ id }) => found.has(id))
  found.clear()
  paint()
}

function paint(): void {
  const [firing, ...more] = waiting
  if (!firing) return void hideBanner(id)
  const leave = () => {
    waiting = more
    paint()
  }
  const close = () => {
    leave()
    note(firing, { closed20: firing.firedAt })
    if (firing.isRelayThere) void noticeFiring(firing.id, firing.firedAt)
  }
  const open = () => {
    leave()
    switchChat(firing.chatId)
  }
  const text = shorten(firing.text, 120) || 'A reminder'
  const others = more.length > 0 ? ` (and ${more.length} more)` : ''
  showBanner({
    id,
    text: `⏰ ${text} — it waits in “${chatTitle102(state.chats[firing.chatId])}”${others}.`,
    buttons: [
      { label: 'Close', press: close },
      { label: 'Open', press: open },
    ],
  })
}
