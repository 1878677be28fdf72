import { offer } from '#core/late'
import { applyVexoraLayout } from '#settings/appearance'

const settings = { applyVexoraLayout }
type Settings = typeof settings

declare module '#core/late' {
  interface Offers extends Settings {
    leaveSettings(): boolean
    syncPrivacyHistory189(): void
    openSettings76(): void
    /** Closes Settings with every screen of theirs. */
    closeSettings76(): void
    checkAppUpdates76(quiet: boolean): Promise<void>
    wireSettingsRows76(): void
    /** Shows what a report would say, for the user to copy. */
    openProblemReport(text: string): void
  }
}

offer(settings)
