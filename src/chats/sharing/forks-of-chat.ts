import type { Chat } from '#core/records'
import { state } from '#core/state'

/** The chats that were taken from this one, the one that was used last first. */
export function forksOf129(parentId: string): Chat[] {
  return Object.values(state.chats)
    .filter(({ parentChatId }) => parentChatId === parentId)
    .sort((one, other) => (other.updated || 0) - (one.updated || 0))
}

export function forkCount129(parentId: string): number {
  return forksOf129(parentId).length
}
