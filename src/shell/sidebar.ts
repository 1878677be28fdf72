import { closeSidebar } from '#chats/chat'
import { letRowsMove } from '#chats/lists/chat-list'
import { removeDevice } from '#core/device-store'
import { raise } from '#kit/layers'
import { byId } from '#kit/page'
import { matches, widths } from '#kit/screen-size'

/** The collapse lasts as long as the page. */
const collapsed = 'collapsed161'

export function wireSidebar(): void {
  removeDevice('vexora_sidebar161')
  byId('menuBtn').addEventListener('click', toggleSidebar161)
  byId('sidebarScrim').addEventListener('click', closeSidebar)
  syncSidebarBtn176(isSidebarShown())
  // What was put away or opened at one width would be stuck at another.
  window.matchMedia('(max-width: 999px)').addEventListener('change', ({ matches: narrow }) => narrow && bringBack())
  window.matchMedia(wide).addEventListener('change', () => {
    closeSidebar()
    bringBack()
  })
  new MutationObserver(followDrawer).observe(byId('sidebar'), { attributeFilter: ['class'] })
}

/** From here on the chats stand beside the conversation; on a narrower page they are in a drawer. */
const wide = `(min-width: ${widths.lists}px)`

export function isDrawer(): boolean {
  return !matches(wide)
}

export function isSidebarShown(): boolean {
  return isDrawer() ? byId('sidebar').classList.contains('open') : !document.body.classList.contains(collapsed)
}

export function toggleSidebar161(): void {
  if (isDrawer()) byId('sidebar').classList.toggle('open')
  else toggleCollapse()
}

function bringBack(): void {
  document.body.classList.remove(collapsed)
  syncSidebarBtn176(isSidebarShown())
}

let lower: (() => void) | undefined

/** The open drawer lies over the page, so it has the keys until it closes. */
function followDrawer(): void {
  const drawer = byId('sidebar')
  syncSidebarBtn176(isSidebarShown())
  if (drawer.classList.contains('open')) {
    if (!lower) letRowsMove()
    lower ??= raise(drawer, { close: closeSidebar, focus: drawer })
  } else {
    lower?.()
    lower = undefined
  }
}

function toggleCollapse(): void {
  syncSidebarBtn176(!document.body.classList.toggle(collapsed))
}

function syncSidebarBtn176(shown: boolean): void {
  const button = byId('menuBtn')
  button.setAttribute('aria-expanded', String(shown))
  button.title = shown ? 'Hide sidebar' : 'Show sidebar'
  button.setAttribute('aria-label', button.title)
}
