import type { Chat } from '#core/records'
import { state } from '#core/state'
import { saying } from '#wishes/patterns'

/** Another chat that a message names: "Tell my chat Holiday to …", "say in the Holiday chat that …" */
export function otherNamed(message: string, here?: Chat): boolean {
  if (!namesChat.test(message)) return false
  const said = message.toLowerCase()
  return Object.values(state.chats).some(
    ({ id, title }) => id !== here?.id && title?.trim().length > 2 && said.includes(title.trim().toLowerCase()),
  )
}

const namesChat = saying('chat')
