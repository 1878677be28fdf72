import { readDevice, removeDevice, writeDevice } from '#core/device-store'
import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { notify20 } from '#kit/notices'
import { isRecord } from '#rules/record'
import { inQuotes } from '#rules/text'

const key = 'vexora_opening'
/** By then a chat is on the screen, its rows out of sight included. */
const openedAfter = 1000
/** Nobody gives up a page sooner, and another tab may just be opening the same chat. */
const hungAfter = 5000

let forgetting: ReturnType<typeof setTimeout> | undefined

/** Remembers which chat is being opened, until that has gone well. */
export function noteOpening({ id }: Chat): void {
  writeDevice(key, { id, at: Date.now() })
  clearTimeout(forgetting)
  forgetting = setTimeout(forget, openedAfter)
  window.addEventListener('pagehide', forget)
}

function forget(): void {
  removeDevice(key)
  window.removeEventListener('pagehide', forget)
}

/** A chat that held up the page until the user gave up would do so at each start, and nobody could reach the others. */
export function leaveHungChat(): void {
  const { id, at } = readDevice(key, (value) => (isRecord(value) ? value : {}))
  const chat = openChat()
  if (!chat || chat.id !== id || Date.now() - Number(at) < hungAfter) return
  removeDevice(key)
  state.currentChatId = null
  notify20('fail', `${inQuotes(chat.title)} held up the app last time, so it wasn't opened. It is still in the list.`)
}
