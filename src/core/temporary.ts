import type { Chat } from '#core/records'
import { runningGenerations } from '#core/running'
import { openChat, session, state } from '#core/state'

/**
 * A temporary chat is shown and never saved, and nothing of it stays anywhere: no title, no fact, no file, no copy, no line
 * on a server. Whoever keeps, learns, lists or passes on something asks here. Without a chat, the open one is meant, or else
 * the one that the next message begins. A chat that may be gone is asked for by its id, or the answer would be that of another.
 */
export function isTemporary(...asked: [] | [chat: Pick<Chat, 'ephemeral'> | null]): boolean {
  const [chat = openChat()] = asked
  return chat ? chat.ephemeral === true : session.isTemporary
}

/** Of a chat that is gone nothing stays either. Without an id, the open one is meant. */
export function isOfTemporary(chatId: string | null | undefined): boolean {
  const chat = chatId && state.chats[chatId]
  return chatId ? !chat || isTemporary(chat) : isTemporary()
}

/** For what can't know for which chat it is done: the user may have gone elsewhere while a temporary one is answered. */
export function mayBeTemporary(): boolean {
  return isTemporary() || runningGenerations().some(({ chatId }) => isOfTemporary(chatId))
}

/** All but the temporary ones, and what has just been deleted. */
export function savedChats(): Chat[] {
  return Object.values(state.chats).filter((chat) => !isTemporary(chat) && !chat.deletedAt)
}
