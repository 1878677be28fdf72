import type { SentFile } from '#chats/message-fields'
import type { Chat } from '#core/records'

declare module '#core/late' {
  interface Offers {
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
