import type { Chat } from '#core/records'
import { runningGenerations } from '#core/running'
import { openChat, session, state } from '#core/state'

/**
 * A temporary chat is shown and never saved, and nothing of it stays anywhere: no title, no fact, no file, no copy, no line
 * on a server. Whoever keeps, learns, lists or passes on something asks here. Without a chat, the open one is meant, or else
 * the one that the next message begins.
 */
export function isTemporary(chat: Pick<Chat, 'ephemeral'> | null = openChat()): boolean {
  return chat ? chat.ephemeral === true : session.isTemporary
}

/** For what can't know for which chat it is done: the user may have gone elsewhere while a temporary one is answered. */
export function mayBeTemporary(): boolean {
  return isTemporary() || runningGenerations().some(({ chatId }) => isTemporary(state.chats[chatId]))
}

/** All but the temporary ones. */
export function savedChats(): Chat[] {
  return Object.values(state.chats).filter((chat) => !isTemporary(chat))
}
