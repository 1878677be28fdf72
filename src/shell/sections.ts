import { pinBottomSettled } from '#chats/list-view'
import { late } from '#core/late'
import { closeLayers } from '#kit/layers'
import { settingNamed } from '#kit/settings-table'

interface Section {
  key: string
  label: string
  /** The screen that it is. */
  screen?: string
}

/**
 * The parts of the app that the rail, the tab strip and the phone's bar lead to. One is built as soon as its screen is
 * among the settings: until then it is shown nowhere.
 */
export const sections: readonly Section[] = [
  { key: 'chat', label: 'Chat' },
  { key: 'feed', label: 'Feed', screen: 'settings-feed104' },
  { key: 'goals', label: 'Goals', screen: 'settings-goals104' },
  { key: 'library', label: 'Library', screen: 'settings-library105' },
  { key: 'ideas', label: 'Ideas', screen: 'settings-ideas105' },
  { key: 'status', label: 'Status', screen: 'settings-status105' },
]

export function isBuilt({ screen }: Section): boolean {
  return !screen || settingNamed(screen) !== undefined
}

/** False when there is no such section. */
export function openTab105(key: string): boolean {
  const section = sections.find((one) => one.key === key)
  if (!section || !isBuilt(section)) return false
  closeLayers()
  if (section.screen) late.openSettingsScreen76?.(section.screen)
  else {
    late.closeSettings76?.()
    pinBottomSettled()
  }
  return true
}
