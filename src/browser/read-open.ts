import { lvNotePage } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { forgetSession, pageOf } from '#browser/live/session'
import { codeOf, lvAct, whyOf } from '#browser/live/worker'
import type { Chat } from '#core/records'
import { pause } from '#relay/deadline'

/** A page as it stands in the browser at this moment, signed in or not. */
export interface OpenPage {
  url: string
  title: string
  text: string
}

const patience = { reading: 30_000, again: 1500, arriving: 15_000 }

/** Null when the chat has no page, or it doesn't answer: then its address can still be read without it. */
export async function readCurrentBrowserPage20(chat: Chat, signal: AbortSignal): Promise<OpenPage | null> {
  // What is on its way is meant, and not the page before it.
  for (let waited = 0; lv102.heading && waited < patience.arriving; waited += 200) await pause(200, signal)
  for (const isLast of [false, true]) {
    const page = pageOf(chat.id)
    if (!page || signal.aborted) return null
    const { sessionId, targetId } = page
    const tab = { sessionId, ...(targetId && { targetId }) }
    try {
      const ask = { ...tab, action: 'snapshot' } as const
      const { snapshot, state } = await lvAct(ask, { ms: patience.reading, signal })
      lvNotePage(state, sessionId)
      const { url, title, text } = snapshot
      return url && text.trim() ? { url, title, text } : null
    } catch (error) {
      if (signal.aborted) return null
      if (codeOf(error) === 'SESSION_GONE') {
        forgetSession(sessionId, whyOf(error))
        return null
      }
      if (!isLast) await pause(patience.again, signal)
    }
  }
  return null
}
