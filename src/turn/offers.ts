import type { Generation } from '#core/generation'
import { offer } from '#core/late'
import type { Chat, Message } from '#core/records'
import type { Attachment } from '#files/attachment'
import { sendBackground81 } from '#turn/background'
import { autosizeComposer76 } from '#turn/composer-size'
import type { AnsweringTurn, PreparedTurn } from '#turn/context'
import { flushQueue } from '#turn/flush'
import { hideTyping, showTyping } from '#turn/progress'
import { retrySend20 } from '#turn/retry'
import { genStop, isAnswering, isAnyTurnRunning } from '#turn/running'
import { settleSendLabels20 } from '#turn/send-label'
import { seenReply } from '#turn/status'
import { isBusyChat } from '#turn/stop'

const turn = {
  autosizeComposer76,
  flushQueue,
  genStop,
  hideTyping,
  isAnswering,
  isAnyTurnRunning,
  isBusyChat,
  retrySend20,
  seenReply,
  sendBackground81,
  settleSendLabels20,
  showTyping,
}
type TurnOffers = typeof turn

declare module '#core/late' {
  interface Offers extends TurnOffers {
    disambiguatePaste105(chat: Chat, text: string, files: Attachment[]): Promise<PasteAnswer>
    /** Skills and the canvas: true when the gesture was the whole turn. */
    runGesture(chat: Chat, text: string, files: Attachment[]): Promise<boolean> | null
    runBackgroundGesture(turn: PreparedTurn): Promise<boolean>
    runDecisionTurn158(chat: Chat, text: string, generation: Generation): Promise<void>
    shapeReply(turn: AnsweringTurn): Promise<void>
    composeFileReply(turn: AnsweringTurn): void
    blankReplyText(chat: Chat): string
    drainQueuedTurns70(chatId: string): void
    maybeSuggest(chat: Chat, text: string, answer: Message): void
    forgetSummaryOf(chat: Chat, answer: Message): void
    pushDecisionsPickup153(): Promise<void>
  }
}

offer(turn)

export type PasteAnswer = { thread?: { id: string }; restate?: string } & (
  | { action: 'proceed' | 'hold' }
  | { action: 'resume'; text: string; files: Attachment[] }
)
