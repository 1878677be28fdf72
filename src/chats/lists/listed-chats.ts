import type { Chat } from '#core/records'
import { state } from '#core/state'
import { isTemporary, savedChats } from '#core/temporary'

/** When a chat was last touched, for the place that it has in a list. */
export type TouchedAt = (chat: Chat) => number

const touchedAt: TouchedAt = ({ updated }) => updated || 0

/** The one order of chats in every list: pinned ones as the user arranged them, then the latest. */
export function sortChatRows164(a: Chat, b: Chat, at: TouchedAt = touchedAt): number {
  if (a.pinned && b.pinned) return pinOrder(a) - pinOrder(b)
  return Number(Boolean(b.pinned)) - Number(Boolean(a.pinned)) || at(b) - at(a)
}

/** What the lists show apart from projects, which keep their archived chats too. */
export function railPanelChats175(): Chat[] {
  return savedChats()
    .filter(({ archived, mainChat78 }) => !archived && !mainChat78)
    .sort(sortChatRows164)
}

export type Group = 'imagine' | 'projects' | 'normal'

export type Lists = Record<Group | 'archived', Chat[]>

/** Whether the lists are to show it. */
type IsWanted = (chat: Chat) => boolean

/** Each in order. Thousands of chats are looked at here, so after a change `isInPlace` is asked first. */
export function listedChats(isWanted: IsWanted, at?: TouchedAt): Lists {
  const lists: Lists = { imagine: [], projects: [], normal: [], archived: [] }
  for (const chat of Object.values(state.chats)) {
    const name = listOf(chat, isWanted)
    if (name) lists[name].push(chat)
  }
  for (const chats of Object.values(lists)) chats.sort((a, b) => sortChatRows164(a, b, at))
  return lists
}

/** The lists are still right after a change of this chat. */
export function isInPlace(chat: Chat, lists: Lists, isWanted: IsWanted, at?: TouchedAt): boolean {
  const name = state.chats[chat.id] === chat ? listOf(chat, isWanted) : null
  if (!name) return !Object.values(lists).some((chats) => chats.includes(chat))
  const chats = lists[name]
  const place = chats.indexOf(chat)
  const [before = chat, after = chat] = [chats[place - 1], chats[place + 1]]
  return place >= 0 && sortChatRows164(before, chat, at) <= 0 && sortChatRows164(chat, after, at) <= 0
}

/** Null for what stands in none of them. */
export function listOf(chat: Chat, isWanted: IsWanted = () => true): keyof Lists | null {
  if (chat.mainChat78 || chat.deletedAt || isTemporary(chat) || !isWanted(chat)) return null
  if (chat.projectId) return 'projects'
  if (chat.archived) return 'archived'
  return railPanelGroup177(chat)
}

/** A chat stays in its list when a picture is made in it: “Imagine” holds those that were begun there. */
export function railPanelGroup177(chat: Chat | null | undefined): Group {
  if (!chat) return 'normal'
  if (chat.projectId) return 'projects'
  return chat.mode === 'imagine' || chat.title === 'Imagine' ? 'imagine' : 'normal'
}

function pinOrder({ pinOrder164 }: Chat): number {
  return typeof pinOrder164 === 'number' ? pinOrder164 : 0
}
