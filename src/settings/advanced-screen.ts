import { late } from '#core/late'
import type { Markup } from '#kit/markup'
import { screenRows, settingGroup } from '#kit/setting-rows'

export const draw = (): Markup => settingGroup('', screenRows('settings-advanced'))!

export const presses = { goTo: (id: string): unknown => late.openSettingsScreen76?.(id) }
