import { offer } from '#core/late'
import { applyVexoraLayout } from '#settings/appearance'
import { dropResolver105, recordApproval105 } from '#settings/status/records'

const quietAfter = 1500

/** Its file comes in a quiet moment, or when it is first needed. Until then nothing of Settings can be open. */
let frame: typeof import('#settings/frame') | undefined

async function load(): Promise<typeof import('#settings/frame')> {
  const loaded = await import('#settings/frame')
  if (!frame) loaded.wireSettings()
  frame = loaded
  return loaded
}

const settings = {
  applyVexoraLayout,
  dropResolver105,
  recordApproval105,
  closeSettings76: () => frame?.closeSettings76(),
  closeSettingsScreen76: (id: string) => frame?.closeSettingsScreen76(id),
  leaveSettings: () => frame?.leaveSettings() ?? false,
  openSettings76: () => void load().then(({ openSettings76 }) => openSettings76()),
  openSettingsScreen76: (id: string) => void load().then(({ openSettingsScreen76 }) => openSettingsScreen76(id)),
  syncSettingsHome76: () => frame?.syncSettingsHome76(),
  wireSettingsRows76: () => void setTimeout(load, quietAfter),
}
type Settings = typeof settings

declare module '#core/late' {
  interface Offers extends Settings {
    syncPrivacyHistory189(): void
    /** Hands the user a file with everything that another device needs. */
    exportChats76(): void
    /** Asks, merges and tells how it went. False when it could not be read. */
    importChats76(data: unknown): Promise<boolean>
    checkAppUpdates76(quiet: boolean): Promise<void>
    /** Shows what a report would say, for the user to copy. */
    openProblemReport(text: string): void
  }
}

offer(settings)
