import type { Message } from '#core/records'

declare module '#core/late' {
  interface Offers {
    lvTaskWorking33(message: Message): boolean
    hasBrowserTask(message: Message): boolean
    applyLoaded(saved: unknown): void
    resetLiveState(): void
    startStaleTimer(): void
    agentStatusPersist28(): unknown
    syncMyChrome19(): void
    mcCheckInstalled19(): void
    resumeLongJobs45(): void
    resumeChatTasks76(): void
  }
}
