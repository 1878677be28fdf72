import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { genEnd81, isAnswering } from '#core/running'
import { state } from '#core/state'
import { save } from '#core/storage'
import { sessionState20 } from '#kit/notices'
import { timingEnabled } from '#rules/connections'
import { refreshComposer } from '#turn/composer'
import type { Turn } from '#turn/context'
import { turnState20 } from '#turn/conversation'
import { holdFlush } from '#turn/flush-lock'
import { unmarkPending } from '#turn/pending-mark'
import { hideTyping } from '#turn/progress'
import { markSendState20, turnAlreadyReplied81 } from '#turn/send-label'
import { setStatus } from '#turn/status'

/** Runs however a turn ended. It posts nothing. */
export function cleanUp(turn: Turn): void {
  holdFlush(false)
  const { message, generation } = turn
  const chat = turn.chatId ? state.chats[turn.chatId] : undefined
  if (generation) genEnd81(generation)
  if (!chat) return
  if (chat.pendingGen57 && turnAlreadyReplied81(chat, message?.id20)) {
    unmarkPending({ chat, message })
    save()
  }
  // The same message may be on its way again, with other words.
  const isOver = !turn.pending && !generation?.dropped
  if (message?.sendState20 === 'sending' && isOver) markSendState20(chat, message)
  if (!isAnswering(chat.id) && state.currentChatId === chat.id) hideTyping()
  if (!turn.ending) turnCleanup20(chat, generation)
  refreshComposer()
}

/** Ends what a turn showed, and leaves one line for whoever measures it. */
export function turnCleanup20(chat: Chat, generation?: Turn['generation']): void {
  const doing = turnState20(chat)
  if (doing === 'browser') return
  setStatus('')
  if (!generation?.turnStart83 || !timingEnabled()) return
  guard(
    'Timing a turn',
    () => {
      const { turnStart83: start, firstToken20: first } = generation
      const firstToken = first ? `first token ${first - start!}ms` : 'no token'
      console.info(`[vexora-timing] turn ${Date.now() - start!}ms, ${firstToken}`)
      sessionState20().set('closed')
    },
    undefined,
  )
}

declare module '#core/generation' {
  interface Generation {
    /** When the first word came back. */
    firstToken20?: number
  }
}
