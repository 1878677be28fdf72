import type { Chat } from '#core/records'
import { cut } from '#rules/text'

export const DRAFT_KEY103 = 'vexora_drafts103_v1'
export const MAX_DRAFTS103 = 50
export const MAX_DRAFT_LEN103 = 20_000

/** By chat id, in the order in which they were first stored. */
export type Drafts = Record<string, string>
export type DraftStore = Pick<Storage, 'getItem' | 'setItem'>

/** What another version or a curious user may have left under the key reads as no drafts. */
export function loadDrafts103(store?: DraftStore | null): Drafts {
  try {
    const stored: unknown = JSON.parse(store?.getItem(DRAFT_KEY103) ?? 'null')
    return stored && typeof stored === 'object' && !Array.isArray(stored) ? (stored as Drafts) : {}
  } catch {
    return {}
  }
}

/** False when the store is full or locked. */
export function saveDrafts103(store: DraftStore | null | undefined, drafts: Drafts): boolean {
  try {
    store?.setItem(DRAFT_KEY103, JSON.stringify(drafts))
    return Boolean(store)
  } catch {
    return false
  }
}

export function getDraft103(drafts: Drafts, chatId: string): string {
  const draft: unknown = Object.hasOwn(drafts, chatId) ? drafts[chatId] : ''
  return typeof draft === 'string' ? draft : ''
}

/** Changes the drafts without writing them. */
export function putDraft(drafts: Drafts, chatId: string, text: string): void {
  if (text.trim()) drafts[chatId] = cut(text, MAX_DRAFT_LEN103)
  else delete drafts[chatId]
  const ids = Object.keys(drafts)
  for (const id of ids.slice(0, Math.max(0, ids.length - MAX_DRAFTS103))) delete drafts[id]
}

export function isArchived103(chat?: Chat | null): boolean {
  return Boolean(chat?.archived)
}

export function archiveChat103(chat: Chat | null | undefined): boolean {
  if (!chat) return false
  chat.archived = true
  chat.updated = Date.now()
  return true
}

export function restoreChat103(chat: Chat | null | undefined): boolean {
  if (!chat) return false
  delete chat.archived
  chat.updated = Date.now()
  return true
}
