import { closeSidebar } from '#chats/chat'
import { removeDevice } from '#core/device-store'
import { openChat } from '#core/state'
import { raise } from '#kit/layers'
import { matches, wantsLessMotion } from '#kit/media'
import { byId } from '#kit/page'

/** The collapse lasts as long as the page. */
const collapsed = 'collapsed161'
const farFromEnd = 300

export function wireSidebar(): void {
  removeDevice('vexora_sidebar161')
  byId('menuBtn').addEventListener('click', toggleSidebar161)
  byId('sidebarScrim').addEventListener('click', closeSidebar)
  syncSidebarBtn176(!isDrawer())
  // On a narrow page the sidebar is a drawer, which a collapse would keep shut.
  window.matchMedia('(max-width: 999px)').addEventListener('change', ({ matches: narrow }) => {
    if (narrow && document.body.classList.contains(collapsed)) toggleCollapse()
  })
  wireScrollDown()
  new MutationObserver(followDrawer).observe(byId('sidebar'), { attributeFilter: ['class'] })
}

const isDrawer = () => !matches('(min-width: 900px)')

export function toggleSidebar161(): void {
  if (isDrawer()) byId('sidebar').classList.toggle('open')
  else toggleCollapse()
}

let lower: (() => void) | undefined

/** The open drawer lies over the page, so it has the keys until it closes. */
function followDrawer(): void {
  const drawer = byId('sidebar')
  const isOpen = drawer.classList.contains('open')
  if (isDrawer()) syncSidebarBtn176(isOpen)
  if (isOpen) {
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

function wireScrollDown(): void {
  const view = byId('chatContainer')
  const button = byId('scrollDownBtn')
  const follow = () => {
    const left = view.scrollHeight - view.scrollTop - view.clientHeight
    button.classList.toggle('show', left > farFromEnd && Boolean(openChat()?.messages.length))
  }
  view.addEventListener('scroll', follow, { passive: true })
  button.addEventListener('click', () => {
    view.scrollTo({ top: view.scrollHeight, behavior: wantsLessMotion() ? 'instant' : 'smooth' })
  })
}
