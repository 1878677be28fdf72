import { pinBottomSettled } from '#chats/list-view'
import { late } from '#core/late'
import { closeLayers } from '#kit/layers'
import { findId } from '#kit/page'

interface Section {
  key: string
  label: string
  /** The row of Settings that opens it. */
  row?: string
}

/**
 * The parts of the app that the rail, the tab strip and the phone's bar lead to. One is built as soon as the page has
 * its row: until then it is shown nowhere.
 */
export const sections: readonly Section[] = [
  { key: 'chat', label: 'Chat' },
  { key: 'feed', label: 'Feed', row: 'feedRow104' },
  { key: 'goals', label: 'Goals', row: 'goalsRow104' },
  { key: 'library', label: 'Library', row: 'libraryRow105' },
  { key: 'ideas', label: 'Ideas', row: 'ideasRow105' },
  { key: 'status', label: 'Status', row: 'statusRow105' },
]

export function isBuilt({ row }: Section): boolean {
  return !row || findId(row)?.hidden === false
}

/** False when there is no such section. */
export function openTab105(key: string): boolean {
  const section = sections.find((one) => one.key === key)
  if (!section || !isBuilt(section)) return false
  closeLayers()
  if (key !== 'goals') document.body.classList.remove('goals-docked175')
  if (section.row) findId(section.row)!.click()
  else {
    late.closeSettings76?.()
    pinBottomSettled()
  }
  return true
}
