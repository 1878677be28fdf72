import { pinBottomSettled } from '#chats/messages/scrolling'
import { late } from '#core/late'
import { closeLayers } from '#kit/layers'
import { clearNotices } from '#kit/notices'
import { screenOfSection } from '#kit/settings-table'
import { isSection } from '#rules/sections'

/** One shows as soon as its screen is there. */
export function isBuilt(section: string): boolean {
  return section === 'chat' || screenOfSection(section) !== undefined
}

/** False when there is no such section. */
export function openTab105(section: string): boolean {
  if (!isSection(section) || !isBuilt(section)) return false
  closeLayers()
  clearNotices()
  const screen = screenOfSection(section)
  if (screen) late.openSettingsScreen76?.(screen.id)
  else {
    late.closeSettings76?.()
    pinBottomSettled()
  }
  return true
}
