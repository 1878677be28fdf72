declare module '#core/late' {
  interface Offers {
    syncPrivacyHistory189(): void
    openSettings76(): void
    checkAppUpdates76(quiet: boolean): Promise<void>
    wireSettingsRows76(): void
    applyVexoraLayout(): void
  }
}

export {}
