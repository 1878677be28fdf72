import { closeSidebar } from '#chats/chat'
import { clearSelection105, selected105 } from '#chats/messages/select-messages'
import { late } from '#core/late'
import { state } from '#core/state'
import { closeTopLayer } from '#kit/layers'
import { byId } from '#kit/page'
import { isDesktop19 } from '#kit/screen-size'
import { closeFind103 } from '#shell/find-in-chat'
import { isDrawer } from '#shell/sidebar'

/**
 * Back on a phone, and the last thing that Escape does: closes what lies on top, or takes a step back.
 * Whatever is shown through `raise` closes first by itself; a view that is no layer has its row here.
 * False when there was nothing, and the app around the page does its own Back.
 */
export function __vexoraHandleBack(): boolean {
  return closeTopLayer() || views.some((view) => view())
}

/** A reply that is being written goes on. */
export function endSelection(): boolean {
  const wasOn = selected105.length > 0
  if (wasOn) clearSelection105()
  return wasOn
}

const views: (() => boolean)[] = [
  endSelection,
  closeFind103,
  () => late.leaveBrowserView?.() ?? false,
  () => late.backFromCanvas?.() ?? false,
  () => late.leaveSettings?.() ?? false,
  () => {
    const isOpen = byId('sidebar').classList.contains('open')
    if (isOpen) closeSidebar()
    return isOpen
  },
  () => late.foldBuildLog?.() ?? false,
  () => {
    if (isDesktop19() || !isDrawer() || state.currentChatId === null) return false
    byId('sidebar').classList.add('open')
    return true
  },
]
