import { offer } from '#core/late'
import type { Chat, Message } from '#core/records'
import { dropTurns, genStop, isAnswering, isAnyTurnRunning } from '#core/running'
import type { MadePicture } from '#documents/offers'
import type { Attachment } from '#files/attachment'
import { sendBackground81 } from '#turn/background'
import { autosizeComposer76 } from '#turn/composer-size'
import type { AnsweringTurn, PreparedTurn } from '#turn/context'
import { logTurnEvent83 } from '#turn/events'
import { flushQueue } from '#turn/flush'
import { hideTyping, showTyping } from '#turn/progress'
import { retrySend20 } from '#turn/retry'
import { sendText } from '#turn/send'
import { settleSendLabels20 } from '#turn/send-label'
import { keepFiles } from '#turn/set-up'
import { seenReply } from '#turn/status'
import { isBusyChat } from '#turn/stop'
import type { Asked } from '#understand/asked'

const turn = {
  autosizeComposer76,
  dropTurns,
  flushQueue,
  genStop,
  hideTyping,
  isAnswering,
  isAnyTurnRunning,
  isBusyChat,
  logTurnEvent83,
  keepFiles,
  retrySend20,
  seenReply,
  sendBackground81,
  sendText,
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
    composeFileReply(turn: AnsweringTurn): void
    blankReplyText(chat: Chat): string
    drainQueuedTurns70(chatId: string): void
    maybeSuggest(chat: Chat, text: string, answer: Message): void
    forgetSummaryOf(chat: Chat, answer: Message): void
    pushDecisionsPickup153(): Promise<void>
    /** Puts what is selected into the composer. */
    quoteSelection20(): boolean
    /** Posts a picture with its caption. Fails when the picture is empty. */
    postLocalImage724(chat: Chat, picture: MadePicture, caption: string): Promise<Message>
    /** Makes what a tool intent asks for, or asks for what is missing. It always completes the turn. */
    runToolFeature724(asked: Asked): Promise<boolean>
  }
}

offer(turn)

export type PasteAnswer = { thread?: { id: string }; restate?: string } & (
  | { action: 'proceed' | 'hold' }
  | { action: 'resume'; text: string; files: Attachment[] }
)
