import type { Chat } from '#core/records'
import { state } from '#core/state'

/** The one order of chats in every list: pinned ones as the user arranged them, then the latest. */
export function sortChatRows164(a: Chat, b: Chat): number {
  if (a.pinned && b.pinned) return pinOrder(a) - pinOrder(b)
  return Number(Boolean(b.pinned)) - Number(Boolean(a.pinned)) || (b.updated || 0) - (a.updated || 0)
}

/** What the lists show apart from projects, which keep their archived chats too. */
export function railPanelChats175(): Chat[] {
  return Object.values(state.chats)
    .filter(({ archived, mainChat78, ephemeral }) => !archived && !mainChat78 && !ephemeral)
    .sort(sortChatRows164)
}

export type Group = 'imagine' | 'projects' | 'normal'

/**
 * What each list shows, in order. Since this follows every change, and there may be thousands of chats, it looks at each
 * of them once.
 */
export function listedChats(
  isWanted: (chat: Chat) => boolean,
  { hasImagine = true } = {},
): Record<Group | 'archived', Chat[]> {
  const lists: Record<Group | 'archived', Chat[]> = { imagine: [], projects: [], normal: [], archived: [] }
  for (const chat of Object.values(state.chats)) {
    if (chat.mainChat78 || chat.ephemeral || !isWanted(chat)) continue
    if (chat.projectId) lists.projects.push(chat)
    else if (chat.archived) lists.archived.push(chat)
    else lists[hasImagine ? railPanelGroup177(chat) : 'normal'].push(chat)
  }
  for (const chats of Object.values(lists)) chats.sort(sortChatRows164)
  return lists
}

export function railPanelGroup177(chat: Chat | null | undefined): Group {
  if (!chat) return 'normal'
  if (chat.projectId) return 'projects'
  return chat.mode === 'imagine' || chat.title === 'Imagine' || hasGeneratedImage177(chat) ? 'imagine' : 'normal'
}

const pictures = new WeakMap<Chat, { among: number; found: boolean }>()

/** The title may change and the mode may be lost; a made picture stays. */
function hasGeneratedImage177(chat: Chat): boolean {
  const among = chat.messages.length
  const known = pictures.get(chat)
  if (known?.among === among) return known.found
  const found = chat.messages.some(({ imageSourceUrl }) => imageSourceUrl)
  pictures.set(chat, { among, found })
  return found
}

function pinOrder({ pinOrder164 }: Chat): number {
  return typeof pinOrder164 === 'number' ? pinOrder164 : 0
}
