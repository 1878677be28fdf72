import { offer } from '#core/late'
import type { Approval, ListOf } from '#core/records'
import { applyVexoraLayout } from '#settings/appearance'

const settings = { applyVexoraLayout }
type Settings = typeof settings

declare module '#core/records' {
  interface Approval {
    kind?: string
    title?: string
    detail?: string
    chatId?: string
    status?: 'pending' | 'allowed' | 'denied'
    decidedAt?: number
  }
}

declare module '#core/late' {
  interface Offers extends Settings {
    /** Lists a question on the Status screen. The resolver carries out what is decided there, and says whether it was in time. */
    recordApproval105(
      store: ListOf<Approval>,
      raw: Approval,
      resolve: (decision: 'allow' | 'deny') => boolean,
    ): Approval | undefined
    dropResolver105(id: string): void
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
