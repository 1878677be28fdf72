import { offer } from '#core/late'
import { applyVexoraLayout } from '#settings/appearance'

const settings = { applyVexoraLayout }
type Settings = typeof settings

declare module '#core/late' {
  interface Offers extends Settings {
    syncPrivacyHistory189(): void
    openSettings76(): void
    checkAppUpdates76(quiet: boolean): Promise<void>
    wireSettingsRows76(): void
  }
}

offer(settings)
