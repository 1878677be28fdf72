import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { runningGenerations } from '#core/running'
import { state } from '#core/state'
import { sessionState20 } from '#kit/notices'
import type { StallRecord } from '#rules/answers/stall'

declare module '#core/generation' {
  interface Generation {
    /** The attempt under way: its own abort, and the watch over its silence. */
    attemptCtrl176?: AbortController | null
    stall?: StallRecord
  }
}

const look = 2000
const quiet = "The connection has gone quiet for 30 seconds — I'm trying the next way to reach the service."

let watch: ReturnType<typeof setInterval> | undefined

/** An attempt that nobody answers is given up, so that the next service is asked. The turn itself goes on. */
export function startStallWatcher(): void {
  if (watch) return
  watch = setInterval(() => guard('Watching for silence', lookAtTurns, undefined), look)
}

function lookAtTurns(): void {
  for (const { stall, attemptCtrl176: attempt, chatId } of runningGenerations()) {
    if (!stall?.deadline || Date.now() <= stall.deadline) continue
    stall.deadline = null
    stall.stalled = true
    if (chatId === state.currentChatId) sessionState20().set('interrupted')
    attempt?.abort()
    console.warn('[vexora] stall: no response for 30 s — failing over to the next route.')
    const chat = state.chats[chatId]
    if (chat) void postAssistant20(chat, quiet, { narration76: true })
  }
}
