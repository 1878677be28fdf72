import type { SentFile } from '#chats/message-fields'
import type { Generation } from '#core/generation'
import type { Chat, Message } from '#core/records'
import type { Attachment } from '#files/attachment'
import type { AnsweringTurn, PreparedTurn } from '#turn/context'

declare module '#core/late' {
  interface Offers {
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
    /** A reply is being made in the chat. */
    isAnswering(chatId: string): boolean
    showTyping(): void
    hideTyping(): void
    genStop(chatId: string): void
    /** The chat has been opened: a notice that its reply is ready has done its work. */
    seenReply(chatId: string): void
    /** A reply or a build is under way in the chat. */
    isBusyChat(chat: Chat): boolean
    isAnyTurnRunning(): boolean
    settleSendLabels20(): void
    /** Runs a text as a turn of a chat that need not be open. True when a turn runs there now. */
    sendBackground81(
      chatId: string,
      text: string,
      messageId: string | null,
      files: SentFile[],
      origin: 'user' | 'scheduled' | 'proactive',
    ): boolean
    pushDecisionsPickup153(): Promise<void>
  }
}

export type PasteAnswer = { thread?: { id: string }; restate?: string } & (
  | { action: 'proceed' | 'hold' }
  | { action: 'resume'; text: string; files: Attachment[] }
)
