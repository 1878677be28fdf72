import { byId, onPress } from '#kit/page'
import { openGetAppModal175 } from '#shell/get-app'
import { isBuilt, openTab105, sections } from '#shell/sections'
import { isSidebarShown, toggleSidebar161 } from '#shell/sidebar'

/** What the rail's other buttons do. */
const actions: Record<string, () => void> = {
  search: () => byId('topSearchBtn103').click(),
  getapp: openGetAppModal175,
  settings: () => byId('settingsBtn').click(),
}

/** The rail on a desk and the bar on a phone lead to the same sections, and both show which one is open. */
export function wireRail(): void {
  for (const section of sections) for (const button of buttonsOf(section)) button.hidden = !isBuilt(section)
  onPress(byId('rail173'), {
    'data-rail173': (key) => {
      const act = actions[key]
      if (act) return act()
      openSection(key)
      if (key === 'chat' && !isSidebarShown()) toggleSidebar161()
    },
  })
  onPress(byId('phoneNav175'), { 'data-phone-nav175': openSection })
}

export function syncPhoneNav175(key: string): void {
  const chosen = buttonsOf(key)
  if (chosen.length === 0) return
  for (const button of sections.flatMap(buttonsOf)) {
    const isActive = chosen.includes(button)
    button.classList.toggle('is-active', isActive)
    if (isActive) button.setAttribute('aria-current', 'page')
    else button.removeAttribute('aria-current')
  }
}

function openSection(key: string): void {
  openTab105(key)
  // Afterwards, since the section that it closes leads back to the chats.
  syncPhoneNav175(key)
}

function buttonsOf(key: string): HTMLElement[] {
  const bars = { rail173: 'data-rail173', phoneNav175: 'data-phone-nav175' }
  return Object.entries(bars).flatMap(([bar, name]) => [
    ...byId(bar).querySelectorAll<HTMLElement>(`[${name}="${key}"]`),
  ])
}
