import type { Chat } from '#core/records'

declare module '#core/late' {
  interface Offers {
    /** Delivers the reminders of a chat that have come due. */
    schedulerPoll20(chat: Chat): Promise<void>
    startJobs(): void
  }
}
