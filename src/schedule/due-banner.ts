import { switchChat } from '#chats/chat'
import { clearChatNew76 } from '#chats/lists/unseen'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { hideBanner, showBanner } from '#kit/banners'
import { notify20 } from '#kit/notices'
import { tellingOf } from '#rules/language/languages'
import { shorten } from '#rules/text'
import { noticeFiring } from '#schedule/ask-relay'
import { chatTitle102 } from '#schedule/is-posted'
import { isWork } from '#schedule/reminders-here'
import { scheduleSays } from '#schedule/says'
import { finishTask, type Task, taskOfCopy } from '#schedule/tasks'
import { type Firing, isClosed, note } from '#schedule/what-is-due'

const id = 'dueElsewhere'

/** What is due in other chats, as the latest look has found it. */
let waiting: Firing[] = []
const found = new Set<string>()
/** Those that have made their chat one with something new. */
const onlyNews = new Set<string>()

/** It stands in view until somebody goes there or closes it: whoever looked away for a moment would miss it otherwise. */
export function showWaiting(firing: Firing, isOnlyNews: boolean): void {
  if (isOnlyNews) onlyNews.add(firing.id)
  if (isClosed(firing)) return
  found.add(firing.id)
  const known = waiting.find(({ id }) => id === firing.id)
  // Painted anew each minute, it would take the button from under a finger, and be read out again.
  if (known?.firedAt === firing.firedAt) return
  waiting = [...waiting.filter((one) => one !== known), firing]
  void readyToSay(tellingFor(firing)).then(paint)
}

/** To be called after each look: what isn't due any more was told, moved or deleted meanwhile. */
export function endLook(): void {
  const left = waiting.filter(({ id }) => found.has(id))
  found.clear()
  if (left.length === waiting.length) return
  waiting = left
  paint()
}

/** The user is through with it, or wants it later: it waits for them no more. */
export function leaveWaiting(id: string): void {
  const left = waiting.filter((one) => one.id !== id)
  if (left.length === waiting.length) return
  waiting = left
  paint()
}

/** Whoever went there for what is done would find nothing new. */
function takeMark({ id, chatId }: Firing): void {
  const { updated = 0, unreadAt76 = 0 } = state.chats[chatId] ?? {}
  const isAnyLeft = waiting.some((one) => one.chatId === chatId)
  if (onlyNews.delete(id) && !isAnyLeft && updated <= unreadAt76) clearChatNew76(chatId)
}

/** It's told in its own language, or else in that of its chat. */
const tellingFor = ({ text, chatId }: Firing) => tellingOf(text, state.chats[chatId]?.messages ?? [])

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
  // The same as when it is said in a chat: of what repeats only this time is over.
  const task = isWork(firing) ? null : taskOfCopy(firing.entry?.localId ?? '')
  const finish = async (task: Task) => {
    if (await finishTask(task)) {
      leave()
      takeMark(firing)
    } else notify20('fail', says('away', { now: 'open', title: task.title }))
  }
  const chat = state.chats[firing.chatId]
  const says = scheduleSays(tellingFor(firing))
  const text = shorten(firing.text, 120) || says('reminder')
  showBanner({
    id,
    text: says('waits', { text, chat: chatTitle102(chat), others: more.length }),
    buttons: [
      { label: says('close'), press: close },
      ...(task ? [{ label: says('done'), press: () => finish(task) }] : []),
      { label: says('open'), press: open },
    ],
  })
}
