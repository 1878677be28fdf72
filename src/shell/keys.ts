import { late } from '#core/late'
import { isAnswering } from '#core/running'
import { openChat, state } from '#core/state'
import { isDesktop19, matches } from '#kit/media'
import { notify20 } from '#kit/notices'
import { byId, findId } from '#kit/page'
import { __vexoraHandleBack } from '#shell/back'
import { toggleSidebar161 } from '#shell/sidebar'
import { send } from '#turn/send'
import { isBusyChat, stopChat } from '#turn/stop'

interface Shortcut {
  key: string
  shift?: true
  /** As the list of shortcuts says it. */
  does: string
  act(): void
}

/** With Ctrl or Cmd held. Nothing else takes a key from whoever is typing. */
export const shortcuts: Shortcut[] = [
  { key: 'k', shift: true, does: 'Find in this chat', act: () => late.openFind103?.() },
  { key: 'k', does: 'Search everything', act: () => late.openPalette103?.('palette') },
  { key: 'j', does: 'Jump to a chat', act: () => late.openPalette103?.('jump') },
  { key: 'p', does: 'Find a file', act: () => late.openPalette103?.('files') },
  { key: '/', does: 'Show shortcuts', act: () => late.openShortcuts103?.() },
  { key: 'b', does: 'Show or hide the sidebar', act: toggleSidebar161 },
]

export function wireShortcuts(): void {
  document.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') onEscape(event)
    else if (event.ctrlKey || event.metaKey) onShortcut(event)
  })
}

/** Before any other handler of the page, so that Enter means one thing. */
export function wireEnterKey(): void {
  document.addEventListener('keydown', onEnter, true)
}

function onEnter(event: KeyboardEvent): void {
  if (event.key !== 'Enter' || event.isComposing || event.target !== byId('promptInput')) return
  const withModifier = event.ctrlKey || event.metaKey
  if (isAnswering(state.currentChatId) && !event.shiftKey) {
    event.preventDefault()
    notify20('action', 'Still answering in this chat — wait for it, or tap Stop.')
  } else if (
    withModifier ||
    (!event.shiftKey && isDesktop19() && !matches('(pointer: coarse) and (not (any-pointer: fine))'))
  ) {
    event.preventDefault()
    void send()
  }
}

function onShortcut(event: KeyboardEvent): void {
  const shortcut = shortcuts.find(({ key, shift }) => key === event.key.toLowerCase() && (!shift || event.shiftKey))
  if (!shortcut) return
  event.preventDefault()
  shortcut.act()
}

/** One press, one thing: what lies on top closes, else a running reply stops, else the way back is taken. */
function onEscape(event: KeyboardEvent): void {
  if (event.defaultPrevented || event.target === findId('projectNameInput')) return
  const chat = openChat()
  if (event.shiftKey) {
    if (isDesktop19()) byId('promptInput').focus()
  } else if (chat && isBusyChat(chat)) stopChat(chat)
  else __vexoraHandleBack()
}
