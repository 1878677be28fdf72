import type { ChromeTab } from '#browser/chrome/actions'
import { lvHost102 } from '#rules/pages/browser-address'

/** How the user's own Chrome stands, as far as this page knows. Nothing of it is stored. */
export interface HeldChrome {
  /** What the extension has said last: null before it was asked. */
  mcState19: string | null
  mcStatusLine19: string
  /** The tab that was used last, for which chat, and where it was then. */
  mcTabId19: number | null
  chatId: string | null
  url: string
  /** All that may be used: those that were opened from here, and those that the user has given. The latest last. */
  tabs: ChromeTab[]
}

export const held: HeldChrome = {
  ...{ mcState19: null, mcStatusLine19: '', mcTabId19: null, chatId: null, url: '', tabs: [] },
}

/** The tab of the user's that a chat means with "the page". */
export function ownTabOf(chatId: string): { tabId: number; url: string; line: string; isReady: boolean } | null {
  const { mcTabId19: tabId, url, mcStatusLine19: line, mcState19 } = held
  return tabId !== null && held.chatId === chatId ? { tabId, url, line, isReady: mcState19 === 'connected' } : null
}

/** For a model: what is in use there just now. */
export function myChromeContextLine143(): string {
  const sites = held.tabs.map(({ url = '' }) => lvHost102(url)).filter(Boolean)
  return sites.length > 0 ? `[My Chrome: tabs of the user's own browser that you may use: ${sites.join(', ')}]` : ''
}
