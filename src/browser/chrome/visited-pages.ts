import { held } from '#browser/chrome/held'
import { readDevice, writeDevice } from '#core/device-store'
import { guard } from '#core/guard'
import { state } from '#core/state'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/**
 * Which pages were opened in the user's Chrome, and for which chat. It stays on this device, and is told to nobody but
 * the model that reads the next message of the same chat.
 */
export interface ChromeVisit {
  chatId: string | null
  mode: string
  lastUrl: string
  tabId: number | null
  timestamp: number
  destinations: { url: string; ok: boolean }[]
}

export const MC_SESSIONS_KEY143 = 'vexora_mychrome143_v1'
const most = { visits: 50, destinations: 10, told: 5 }

export function mcSaveSession143(visit: Partial<Omit<ChromeVisit, 'timestamp'>>): void {
  const keep = () => {
    const entry: ChromeVisit = {
      chatId: visit.chatId ?? state.currentChatId ?? null,
      mode: visit.mode ?? 'mychrome',
      lastUrl: visit.lastUrl ?? held.url,
      tabId: visit.tabId ?? held.mcTabId19,
      timestamp: Date.now(),
      destinations: (visit.destinations ?? []).slice(0, most.destinations),
    }
    writeDevice(MC_SESSIONS_KEY143, [entry, ...mcSessions143()].slice(0, most.visits))
  }
  guard('Noting a page in the user’s Chrome', keep, undefined)
}

/** The latest first. */
export function mcSessions143(): ChromeVisit[] {
  return readDevice(MC_SESSIONS_KEY143, (value) => listOf(value).filter(isRecord).map(readVisit))
}

function readVisit(value: unknown): ChromeVisit {
  const { chatId, mode, lastUrl, tabId, timestamp, destinations } = recordOf(value)
  return {
    chatId: typeof chatId === 'string' ? chatId : null,
    mode: textOf(mode),
    lastUrl: textOf(lastUrl),
    tabId: typeof tabId === 'number' ? tabId : null,
    timestamp: Number(timestamp) || 0,
    destinations: listOf(destinations)
      .map(recordOf)
      .map(({ url, ok }) => ({ url: textOf(url), ok: ok === true })),
  }
}

/** Empty when there is nothing to tell. What another chat has opened is its own matter. */
export function myChromeHistoryContext143(): string {
  const tell = () => {
    const chatId = state.currentChatId
    const visits = mcSessions143().filter((visit) => !chatId || visit.chatId === chatId)
    const urls = visits.slice(0, most.told).flatMap(({ lastUrl }) => lastUrl || [])
    if (urls.length === 0) return ''
    return `[My Chrome history — pages opened in your Chrome in earlier turns: ${urls.join(', ')}. A follow-up about one of these pages is about the page already open there.]`
  }
  return guard('Telling of pages in the user’s Chrome', tell, '')
}
