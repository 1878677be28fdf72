/*
 * Moves a chat into or out of the archive and keeps the latest such change reversible for ten
 * seconds. A toggle saves the change, then replaces the pending record, its timer and its toast,
 * which begin and end together. The toast's button and Ctrl+Z or Cmd+Z both use up that one
 * record, while the way back given to `noteUndo` holds its own id and state and needs no record.
 */
import { archiveChat103, isArchived103, restoreChat103 } from '#chats/writing/stored-drafts'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, paint } from '#kit/markup'
import { findId } from '#kit/page'
import { addToast, dismissButton } from '#kit/toasts'
import { noteUndo } from '#kit/undo'

const undoTime = 10_000

/** The latest change, as long as it can be taken back. */
let undo: { id: string; wasArchived: boolean; timer: ReturnType<typeof setTimeout> } | null = null

export function toggleArchive103(id: string): void {
  const chat = state.chats[id]
  if (!chat) return
  const wasArchived = isArchived103(chat)
  setArchived(id, !wasArchived)
  showChatUndo164(id, wasArchived)
}

export function undoChatClose164(): boolean {
  const last = undo
  // The record is cleared before the chat changes, so a second press finds nothing and returns
  // false.
  endUndo()
  if (!last || !state.chats[last.id]) return false
  setArchived(last.id, last.wasArchived)
  return true
}

export function wireUndoKey(): void {
  // Listening in the capture phase lets this run before handlers further down, which `onKey` can
  // then stop.
  document.addEventListener('keydown', onKey, true)
}

function setArchived(id: string, archived: boolean): void {
  const chat = state.chats[id]
  if (archived) archiveChat103(chat)
  else restoreChat103(chat)
  save()
}

function showChatUndo164(id: string, wasArchived: boolean): void {
  // Without this, the timer of the previous change would end the new undo early.
  endUndo()
  undo = { id, wasArchived, timer: setTimeout(endUndo, undoTime) }
  const words = wasArchived ? 'Chat restored' : 'Chat archived'
  const toast = document.createElement('div')
  toast.id = 'chatUndoToast164'
  toast.className = 'notice'
  toast.setAttribute('role', 'status')
  paint(toast, html`<span>${words}</span><button type="button" class="button quiet">Undo</button>${dismissButton}`)
  toast.querySelector('button')!.addEventListener('click', undoChatClose164)
  addToast(toast)
  noteUndo(words, () => setArchived(id, wasArchived))
}

function endUndo(): void {
  clearTimeout(undo?.timer)
  undo = null
  findId('chatUndoToast164')?.remove()
}

/** What is being written has its own undo. */
function onKey(event: KeyboardEvent): void {
  if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'z') return
  const active = document.activeElement as HTMLElement | null
  if (active?.matches('input, textarea, select') || active?.isContentEditable) return
  // With nothing to take back, the key goes on to whoever else listens.
  if (!undoChatClose164()) return
  event.preventDefault()
  event.stopImmediatePropagation()
}
