import { repaint } from '#core/shows'
import type { PressOutcome } from '#studio/order'
import type { MediaRole } from '#studio/types'

/** What is open in the studio, of which there is one thing at a time. */
export type Panel =
  | { kind: 'models'; query: string }
  | { kind: 'setting'; key: string }
  | { kind: 'assets'; role: MediaRole; shelf: 'uploads' | 'generations'; staged: string[]; isBusy: boolean }

/** What the studio shows beside what is saved. It lasts as long as the page. */
export const composer = {
  panel: null as Panel | null,
  banner: null as PressOutcome | null,
}

/** The first error stays until somebody has seen it. */
export function genShowBanner133(text: string, kind: PressOutcome['kind'] = 'info'): void {
  if (kind === 'error' && composer.banner?.kind === 'error') return
  composer.banner = { kind, text }
  repaint()
}

export function openPanel(panel: Panel | null): void {
  composer.panel = panel
  repaint()
}
