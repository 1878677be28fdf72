import { offer } from '#core/late'
import { applyVexoraLayout } from '#settings/appearance'
import { dropResolver105, recordApproval105 } from '#settings/status/records'

const settings = { applyVexoraLayout, dropResolver105, recordApproval105 }
type Settings = typeof settings

declare module '#core/late' {
  interface Offers extends Settings {
    leaveSettings(): boolean
    syncPrivacyHistory189(): void
    openSettings76(): void
    openSettingsScreen76(id: string): void
    /** Hands the user a file with everything that another device needs. */
    exportChats76(): void
    /** Asks, merges and tells how it went. False when it could not be read. */
    importChats76(data: unknown): Promise<boolean>
    /** Closes Settings with every screen of theirs. */
    closeSettings76(): void
    checkAppUpdates76(quiet: boolean): Promise<void>
    wireSettingsRows76(): void
    /** Shows what a report would say, for the user to copy. */
    openProblemReport(text: string): void
  }
}

offer(settings)
