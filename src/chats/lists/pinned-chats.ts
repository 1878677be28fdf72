import { listOf, sortChatRows164 } from '#chats/lists/listed-chats'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'

/** The pinned chats that the user sees as one group, in their order. Work and Personal stand in the same list. */
export function pinnedChatsForChannel164(chat: Chat): Chat[] {
  const list = listOf(chat)
  const project = chat.projectId || null
  return Object.values(state.chats)
    .filter((one) => one.pinned && list && listOf(one) === list && (one.projectId || null) === project)
    .sort(sortChatRows164)
}

/** One place up (-1) or down (1). False at the end of the group. */
export function movePinnedChat164(id: string, delta: number): boolean {
  const chat = state.chats[id]
  if (!chat?.pinned) return false
  const group = pinnedChatsForChannel164(chat)
  return move(group, group.indexOf(chat), group.indexOf(chat) + delta)
}

/** Gives a chat the place of another one of its group, which makes room. */
export function movePinnedChatBefore164(sourceId: string, targetId: string): boolean {
  const source = state.chats[sourceId]
  const target = state.chats[targetId]
  if (!source?.pinned || !target?.pinned || source === target) return false
  const group = pinnedChatsForChannel164(source)
  return move(group, group.indexOf(source), group.indexOf(target))
}

function move(group: Chat[], from: number, to: number): boolean {
  if (!group[from] || !group[to]) return false
  group.splice(to, 0, ...group.splice(from, 1))
  for (const [place, chat] of group.entries()) chat.pinOrder164 = place
  save()
  return true
}
