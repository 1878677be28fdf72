import { composerField, focusComposer, isSendKey } from '#chats/writing/composer'
import { late } from '#core/late'
import { openChat } from '#core/state'
import { hasLayer, topLayer } from '#kit/layers'
import { closeMenu } from '#kit/menus'
import { findId } from '#kit/page'
import { isDesktop19 } from '#kit/screen-size'
import { __vexoraHandleBack, endSelection } from '#shell/back'
import { openFind103 } from '#shell/find-in-chat'
import { closePalette103, openPalette103 } from '#shell/palette'
import { closeShortcuts103, openShortcuts103, type ShortcutRow } from '#shell/shortcuts-list'
import { toggleSidebar161 } from '#shell/sidebar'
import { send } from '#turn/sending/send'
import { isBusyChat, stopChat } from '#turn/stop'

interface Shortcut extends ShortcutRow {
  key: string
  shift?: true
  act(): void
}

/** With Ctrl or Cmd held, in the order of their list. Nothing else takes a key from whoever is typing. */
const shortcuts: Shortcut[] = [
  {
    key: 'k',
    keys: 'Ctrl/⌘ + K',
    does: 'Quick search (conversations, builds, files, commands)',
    act: () => openPalette103(),
  },
  { key: 'k', shift: true, keys: 'Ctrl/⌘ + Shift + K', does: 'Search inside this chat', act: openFind103 },
  { key: 'j', keys: 'Ctrl/⌘ + J', does: 'Jump to a chat', act: () => openPalette103('jump') },
  { key: 'p', keys: 'Ctrl/⌘ + P', does: 'Open a file (Enter attaches it)', act: openFiles },
  { key: '/', keys: 'Ctrl/⌘ + /', does: 'Show this shortcuts list', act: showShortcuts },
  { key: 'b', keys: 'Ctrl/⌘ + B', does: 'Toggle the sidebar', act: toggleSidebar161 },
]

const hasFiles = () => Boolean(late.fileStore20?.listAll)

function openFiles(): void {
  openPalette103(hasFiles() ? 'files' : 'palette')
}

function showShortcuts(): void {
  const built = shortcuts.filter(({ act }) => act !== openFiles || hasFiles())
  openShortcuts103([...built, { keys: 'Shift + Esc', does: 'Write a message' }])
}

export function wireShortcuts(): void {
  document.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') onEscape(event)
    else if ((event.ctrlKey || event.metaKey) && !event.altKey) onShortcut(event)
    else typeIntoComposer(event)
  })
}

/** Before any other handler of the page, so that Enter means one thing. */
export function wireEnterKey(): void {
  document.addEventListener('keydown', onEnter, true)
}

function onEnter(event: KeyboardEvent): void {
  if (event.target !== composerField() || !isSendKey(event)) return
  event.preventDefault()
  // Held down, it sends once.
  if (!event.repeat) void send()
}

/** Whoever begins to type where nothing takes letters means the composer. The letter itself arrives there too. */
function typeIntoComposer(event: KeyboardEvent): void {
  const isLetter = event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey
  const target = event.target as Element
  if (!isLetter || event.defaultPrevented || hasLayer() || target.closest(takesLetters)) return
  focusComposer()
}

const takesLetters = 'input, textarea, select, [contenteditable]'

function onShortcut(event: KeyboardEvent): void {
  const pressed = letterOf(event)
  // On some keyboards the slash itself needs Shift.
  const shortcut = shortcuts.find(
    ({ key, shift }) => key === pressed && (key === '/' || event.shiftKey === Boolean(shift)),
  )
  if (!shortcut) return
  event.preventDefault()
  closeMenu()
  closePalette103()
  closeShortcuts103()
  // A question is answered before anything else is opened.
  if (!topLayer()?.closest('.backdrop')) shortcut.act()
}

/** Where the keyboard writes another script, the key counts that has the letter elsewhere. */
function letterOf({ key, code }: KeyboardEvent): string {
  return /^[ -~]$/.test(key) ? key.toLowerCase() : code.replace('Key', '').toLowerCase()
}

/** One press, one thing: what lies on top closes, else a running reply stops, else the way back is taken. */
function onEscape(event: KeyboardEvent): void {
  if (event.defaultPrevented || event.target === findId('projectNameInput')) return
  if (endSelection()) return
  const chat = openChat()
  if (event.shiftKey) {
    if (isDesktop19()) focusComposer()
  } else if (chat && isBusyChat(chat)) stopChat(chat)
  else __vexoraHandleBack()
}
