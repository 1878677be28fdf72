/*
 * Runs the menu beside the composer that sets how answers are made. A pick is written to the
 * device as a mode and, where the mode has one, a depth; currentMode works out from both and from
 * the open chat what holds now, and paintMode111 shows it. Since the open chat has a say, the
 * label is painted again with every repaint and not only after a pick.
 */
import { closeSidebar, createChat, startBuildChat } from '#chats/chat'
import { focusComposer } from '#chats/writing/composer'
import { readDeviceText, writeDeviceText } from '#core/device-store'
import { repaint, shows } from '#core/shows'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { closeMenu } from '#kit/menus'
import { byId, onPress, setText } from '#kit/page'
import { openAbove } from '#shell/composer-menu'

const modeKey = 'vexora_mode111'
const depthKey = 'vexora_effort68'

interface Mode {
  label: string
  /** How deep answers go from now on; without it the depth stays as it is. */
  depth?: 'fast' | 'deep'
  start?(): void
}

/**
 * Deep, Expert and Heavy share one depth, so only the stored name tells them apart.
 */
const modes: Record<string, Mode> = {
  fast: { label: 'Fast', depth: 'fast' },
  deep: { label: 'Deep', depth: 'deep' },
  research: { label: 'Research', start: startResearchChat177 },
  build: { label: 'Build', start: startBuildChat },
  expert: { label: 'Expert', depth: 'deep' },
  heavy: { label: 'Heavy', depth: 'deep' },
}

export function wireModeMenu(): void {
  const menu = byId('effortMenu177')
  openAbove(byId('effortBtn68'), menu)
  onPress(menu, { 'data-mode111': pickMode111 })
  shows(paintMode111)
  paintMode111()
}

/** Research and Build belong to their chats, the others to the device. */
export function currentMode(): string {
  const open = openChat()
  if (open?.mode === 'research') return 'research'
  const stored = readDeviceText(modeKey) ?? ''
  // Outside their own chats, Research and Build give way to the stored depth. After Heavy and then
  // Build, a chat without a build shows Deep: the name is "build", but the depth is still "deep".
  const isHere = stored !== 'research' && (stored !== 'build' || open?.build)
  if (isHere && Object.hasOwn(modes, stored)) return stored
  return readDeviceText(depthKey) === 'deep' ? 'deep' : 'fast'
}

export function paintMode111(): void {
  const current = currentMode()
  setText('effortLabel68', modes[current]!.label)
  for (const entry of byId('effortMenu177').querySelectorAll<HTMLElement>('[data-mode111]')) {
    const chosen = entry.dataset.mode111 === current
    // An entry that is already right is left alone, as this runs on every repaint.
    if (entry.getAttribute('aria-checked') === String(chosen)) continue
    entry.setAttribute('aria-checked', String(chosen))
    entry.querySelector('.em-check177')!.textContent = chosen ? '✓' : ''
  }
}

export function pickMode111(name: string): void {
  const mode = modes[name]
  if (!mode) return
  closeMenu()
  // The depth is written first, and the name only if that worked. If either write fails, no chat
  // is started or changed.
  const stored = (!mode.depth || writeDeviceText(depthKey, mode.depth)) && writeDeviceText(modeKey, name)
  if (stored) mode.start?.()
  const open = openChat()
  if (stored && mode.depth && open?.mode === 'research') {
    // From now on it is a chat like any other.
    delete open.mode
    save(open)
  }
  repaint()
}

function startResearchChat177(): void {
  const open = openChat()
  // An open research chat without messages is used again, so repeated picks don't pile up empty
  // ones.
  if (open?.mode !== 'research' || open.messages.length > 0) {
    state.chats[createChat('Research')]!.mode = 'research'
    save()
  }
  closeSidebar()
  focusComposer()
}
