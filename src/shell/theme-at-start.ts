import { readDeviceText, writeDeviceText } from '#core/device-store'
import { shows } from '#core/shows'
import { applyTheme76, followDeviceTheme, syncTextSize76 } from '#settings/appearance'
import { storedTheme76, themeKey } from '#settings/theme'

const moved = 'vexora_theme_migrated705'

/** Once for each device, everyone begins with the look of the system; a choice made later stays. */
export function applyStoredTheme(): void {
  if (readDeviceText(moved) === null) {
    writeDeviceText(themeKey, 'system')
    writeDeviceText(moved, '1')
  }
  applyTheme76(storedTheme76())
  shows(syncTextSize76)
  syncTextSize76()
  followDeviceTheme()
}
