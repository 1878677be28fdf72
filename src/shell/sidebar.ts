import { closeSidebar } from '#chats/chat'
import { searchChats } from '#chats/search-panel'
import { removeDevice } from '#core/device-store'
import { openChat } from '#core/state'
import { matches, wantsLessMotion } from '#kit/media'
import { byId } from '#kit/page'

/** The collapse lasts as long as the page. */
const collapsed = 'collapsed161'
const farFromEnd = 300

export function wireSidebar(): void {
  removeDevice('vexora_sidebar161')
  byId('menuBtn').addEventListener('click', toggleSidebar161)
  byId('sidebarScrim').addEventListener('click', closeSidebar)
  syncSidebarBtn176(true)
  // On a narrow page the sidebar is a drawer, which a collapse would keep shut.
  window.matchMedia('(max-width: 999px)').addEventListener('change', ({ matches: narrow }) => {
    if (narrow && document.body.classList.contains(collapsed)) toggleCollapse()
  })
  wireSearch()
  wireScrollDown()
}

export function toggleSidebar161(): void {
  if (matches('(min-width: 900px)')) toggleCollapse()
  else byId('sidebar').classList.toggle('open')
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

function wireSearch(): void {
  const field = byId<HTMLInputElement>('chatSearchInput')
  const clear = byId('chatSearchClear74')
  const search = () => {
    clear.classList.toggle('hidden', !field.value.trim())
    searchChats(field.value)
  }
  field.addEventListener('input', search)
  clear.addEventListener('click', () => {
    field.value = ''
    field.focus()
    search()
  })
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
