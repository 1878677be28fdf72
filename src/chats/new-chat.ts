import { randomDigits } from '#core/ids'
import type { Chat } from '#core/records'

/** The record of an empty chat. It belongs to the user once it stands in `state.chats`. */
export function newChat(title = 'New Chat', fields: Partial<Chat> = {}): Chat {
  const now = Date.now()
  return {
    id: `c_${now}_${randomDigits(4)}`,
    title,
    messages: [],
    pinned: false,
    projectId: null,
    ephemeral: false,
    model76: null,
    channel76: 'personal',
    created: now,
    updated: now,
    ...fields,
  }
}

/** Stands for the chat that the next message begins, so that something can be chosen for it before it is there. */
export const upcomingChat: Chat = newChat()

export function takeUpcoming(): Partial<Chat> {
  const { model76, tree158, agent129, exploreDepth131, effort129 } = upcomingChat
  const chosen = Object.entries({ tree158, agent129, exploreDepth131, effort129 }).filter(([, value]) => value)
  for (const [name] of chosen) delete upcomingChat[name as keyof Chat]
  upcomingChat.model76 = null
  return { model76, ...Object.fromEntries(chosen) }
}
