import { switchChat } from '#chats/chat'
import { state } from '#core/state'
import { hideBanner, showBanner } from '#kit/banners'
import { shorten } from '#rules/text'
import { noticeFiring } from '#schedule/client'
import { type Firing, isClosed, note } from '#schedule/firing'
import { chatTitle102 } from '#schedule/landing'
import { wordsFor } from '#schedule/replies'

const id = 'dueElsewhere'

/** What is due in other chats, as the latest look has found it. */
let waiting: Firing[] = []
const found = new Set<string>()

/** It stands in view until somebody goes there or closes it: whoever looked away for a moment would miss it otherwise. */
export function showWaiting(firing: Firing): void {
  if (isClosed(firing)) return
  found.add(firing.id)
  const known = waiting.find(({ id }) => id === firing.id)
  // Painted anew each minute, it would take the button from under a finger, and be read out again.
  if (known?.firedAt === firing.firedAt) return
  waiting = [...waiting.filter((one) => one !== known), firing]
  paint()
}

/** To be called after each look: what isn't due any more was told, moved or deleted meanwhile. */
export function endLook(): void {
  const left = waiting.filter(({ id }) => found.has(id))
  found.clear()
  if (left.length === waiting.length) return
  waiting = left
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
  const chat = state.chats[firing.chatId]
  const { words } = wordsFor(firing.text, chat)
  const text = shorten(firing.text, 120) || words.reminder
  showBanner({
    id,
    text: `⏰ ${words.waits(text, chatTitle102(chat), more.length)}`,
    buttons: [
      { label: words.close, press: close },
      { label: words.open, press: open },
    ],
  })
}
