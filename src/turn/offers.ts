import type { Chat } from '#core/records'

declare module '#core/late' {
  interface Offers {
    /** A reply or a build is under way in the chat. */
    isBusyChat(chat: Chat): boolean
    isAnyTurnRunning(): boolean
    settleSendLabels20(): void
    pushDecisionsPickup153(): Promise<void>
  }
}
