declare module '#core/late' {
  interface Offers {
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

export {}
