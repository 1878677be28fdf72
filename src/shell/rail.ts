import { late } from '#core/late'
import { shows } from '#core/shows'
import { state } from '#core/state'
import { byId, onPress } from '#kit/page'
import { onPresses } from '#kit/presses'
import { sectionNames, visibleTabs105 } from '#rules/sections'
import { openGetAppModal175 } from '#shell/get-app'
import { openMore } from '#shell/more-menu'
import { isBuilt, openTab105 } from '#shell/sections'
import { isSidebarShown, toggleSidebar161 } from '#shell/sidebar'

/** What the rail's other buttons do. */
const actions: Record<string, (event: MouseEvent) => void> = {
  search: () => byId('topSearchBtn103').click(),
  more: openMore,
  getapp: openGetAppModal175,
  settings: () => byId('settingsBtn').click(),
}

/** What each bar says that its buttons lead to. */
const bars = { rail173: 'data-rail173', phoneNav175: 'data-phone-nav175' }

/** The rail on a desk and the bar on a phone lead to the same sections, and both show which one is open. */
export function wireRail(): void {
  shows(arrange)
  arrange()
  onPress(byId('rail173'), {
    'data-rail173': (key, _, event) => {
      const act = actions[key]
      if (act) return act(event)
      openSection(key)
      if (key === 'chat' && !isSidebarShown()) toggleSidebar161()
    },
  })
  onPress(byId('phoneNav175'), { 'data-phone-nav175': openSection })
  for (const bar of Object.keys(bars).map((id) => byId(id))) {
    bar.addEventListener('contextmenu', (event) => {
      if (!isOnSection(event)) return
      event.preventDefault()
      openArrangement()
    })
    onPresses(bar, (event) => (isOnSection(event) ? { hold: { after: 500, act: openArrangement } } : null))
  }
}

const isOnSection = ({ target }: Event) =>
  Object.keys(sectionNames).some((key) => buttonsOf(key).some((button) => button.contains(target as Node)))

/** What a long press on a section leads to, or the other button of the mouse. */
export function openArrangement(): void {
  late.openSettingsScreen76?.('settings-sections')
}

let arranged = ''

/** As the user wants them. The chat stays where it is, and the others follow it, or the search behind it. */
function arrange(): void {
  const { nav105 } = state
  const now = JSON.stringify(nav105)
  if (now === arranged) return
  arranged = now
  const visible = visibleTabs105(nav105)
  for (const [bar, name] of Object.entries(bars)) {
    const buttons = byId(bar)
    const buttonOf = (key: string) => buttons.querySelector<HTMLElement>(`[${name}="${key}"]`)
    let last = buttonOf('search') ?? buttonOf('chat')!
    for (const key of nav105.order) {
      const button = buttonOf(key)!
      button.hidden = !visible.includes(key) || !isBuilt(key)
      if (key === 'chat') continue
      if (last.nextElementSibling !== button) last.after(button)
      last = button
    }
  }
}

export function syncPhoneNav175(key: string): void {
  const chosen = buttonsOf(key)
  if (chosen.length === 0) return
  for (const button of Object.keys(sectionNames).flatMap(buttonsOf)) {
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
  return Object.entries(bars).flatMap(([bar, name]) => [
    ...byId(bar).querySelectorAll<HTMLElement>(`[${name}="${key}"]`),
  ])
}
