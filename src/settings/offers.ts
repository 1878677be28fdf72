import { offer } from '#core/late'
import { applyVexoraLayout } from '#settings/appearance'

const settings = { applyVexoraLayout }
type Settings = typeof settings

declare module '#core/late' {
  interface Offers extends Settings {
    /** Fits the composer to its text; true where the text was set rather than typed. */
    autosizeComposer76(force?: boolean): void
    updateSendBtnState(): void
    syncPrivacyHistory189(): void
    openSettings76(): void
    checkAppUpdates76(quiet: boolean): Promise<void>
    wireSettingsRows76(): void
  }
}

offer(settings)
