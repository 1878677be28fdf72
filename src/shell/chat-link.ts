import { switchChat } from '#chats/chat'
import { state } from '#core/state'

const mark = '#chat='

/** Opens the chat that a notification's link names, and takes the name out of the address. */
export function openLinkedChat(hash: string = location.hash): void {
  if (!hash.startsWith(mark)) return
  const id = decodeURIComponent(hash.slice(mark.length)).trim()
  if (!id || !Object.hasOwn(state.chats, id)) return
  switchChat(id)
  if (location.hash.startsWith(mark)) history.replaceState(history.state, '', location.pathname + location.search)
}
