import type { Chat } from '#core/records'

declare module '#core/late' {
  interface Offers {
    cancelNodeTurn86(chatId: string, messageId: string): Promise<void>
    pendingAckDrain20(chat: Chat): Promise<void>
    announceResult150(chatId: string, outcome: 'success' | 'empty' | 'failure'): void
    /** Delivers the reminders of a chat that have come due. */
    schedulerPoll20(chat: Chat): Promise<void>
    startJobs(): void
    noteBackgroundJobs(live: boolean): void
  }
}
