/*
 * Fills and opens the overlay that lists keyboard shortcuts, and closes it by its button, a click
 * beside the dialog or the layer it was raised as.
 */
import { raise } from '#kit/layers'
import { html, paint } from '#kit/markup'
import { byId } from '#kit/page'

export interface ShortcutRow {
  keys: string
  does: string
}

let lower: (() => void) | undefined

export function wireShortcutsList(): void {
  const overlay = byId('shortcuts103')
  // Clicks inside the dialog bubble up here too, but with another target.
  overlay.addEventListener('click', ({ target }) => target === overlay && closeShortcuts103())
  byId('shortcutsClose').addEventListener('click', closeShortcuts103)
}

export function openShortcuts103(rows: readonly ShortcutRow[]): void {
  const overlay = byId('shortcuts103')
  paint(
    byId('shortcutsList103'),
    rows.map(({ keys, does }) => html`<div><dt><kbd>${keys}</kbd></dt><dd>${does}</dd></div>`),
  )
  overlay.classList.remove('hidden')
  // Opened twice, it gets new rows but is raised once.
  lower ??= raise(overlay, { close: closeShortcuts103, focus: overlay.querySelector<HTMLElement>('.dialog') })
}

export function closeShortcuts103(): void {
  byId('shortcuts103').classList.add('hidden')
  lower?.()
  // Forgotten here, so that the next opening raises it again.
  lower = undefined
}
