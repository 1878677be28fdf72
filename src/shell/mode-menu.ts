import { startBuildChat } from '#chats/chat'
import { readDeviceText, writeDeviceText } from '#core/device-store'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { byId, onPress } from '#kit/page'

const modeKey = 'vexora_mode111'
const depthKey = 'vexora_effort68'

interface Mode {
  label: string
  /** How deep answers go from now on; without it the depth stays as it is. */
  depth?: 'fast' | 'deep'
  start?(): void
}

const modes: Record<string, Mode> = {
  fast: { label: 'Fast', depth: 'fast' },
  deep: { label: 'Deep', depth: 'deep' },
  research: { label: 'Research', start: startResearchChat177 },
  build: { label: 'Build', start: startBuildChat },
  expert: { label: 'Expert', depth: 'deep' },
  heavy: { label: 'Heavy', depth: 'deep' },
}

export function wireModeMenu(): void {
  const chip = byId('effortBtn68')
  const menu = byId('effortMenu177')
  chip.addEventListener('click', (event) => {
    event.stopPropagation()
    toggle(menu.classList.contains('hidden'))
  })
  onPress(menu, { 'data-mode111': pickMode111 })
  document.addEventListener('click', (event) => {
    if (!menu.contains(event.target as Node)) toggle(false)
  })
  paintMode111()
}

export function currentMode(): string {
  const stored = readDeviceText(modeKey) ?? ''
  if (Object.hasOwn(modes, stored)) return stored
  return readDeviceText(depthKey) === 'deep' ? 'deep' : 'fast'
}

export function paintMode111(): void {
  const current = currentMode()
  byId('effortLabel68').textContent = modes[current]!.label
  for (const entry of byId('effortMenu177').querySelectorAll<HTMLElement>('[data-mode111]')) {
    const chosen = entry.dataset.mode111 === current
    entry.querySelector('.em-check177')!.textContent = chosen ? '✓' : ''
  }
}

export function pickMode111(name: string): void {
  const mode = modes[name]
  if (!mode) return
  toggle(false)
  const stored = (!mode.depth || writeDeviceText(depthKey, mode.depth)) && writeDeviceText(modeKey, name)
  if (stored) mode.start?.()
  paintMode111()
  syncPlaceholder111()
}

/** What the open chat is for, said in the composer. */
export function syncPlaceholder111(): void {
  byId<HTMLTextAreaElement>('promptInput').placeholder = placeholder()
}

export function placeholder(): string {
  const chat = openChat()
  if (chat?.title === 'Imagine' || chat?.mode === 'imagine') return 'Describe an image…'
  if (chat?.build) return 'Describe the project or paste the spec…'
  return chat?.mode === 'research' ? 'Research a topic…' : 'Message Vexora…'
}

function startResearchChat177(): void {
  const open = openChat()
  if (open?.mode !== 'research' || open.messages.length > 0) {
    const chat = state.chats[late.createChat?.('Research') ?? '']
    if (!chat) return
    chat.mode = 'research'
    save()
  }
  late.renderMessages?.()
  late.renderChatList?.()
  late.closeSidebar?.()
  syncPlaceholder111()
  byId('promptInput').focus()
}

function toggle(open: boolean): void {
  byId('effortMenu177').classList.toggle('hidden', !open)
  byId('effortBtn68').setAttribute('aria-expanded', String(open))
}
