import { paintNow, repaint } from '#core/shows'
import { save } from '#core/storage'
import { isItem, placesIn, type Scope, type Slot, scopes, slotAt } from '#studio/gallery/slots'
import type { GalleryItem, RunRecord, RunRow, Surface } from '#studio/types'
import { genActiveSetSurface139, genSurface133 } from '#studio/what-is-chosen'

export const step = 40

/** What was taken out of the log, for as long as it can come back. */
export interface Deleted {
  run: RunRecord
  rows: { offset: number; row: RunRow }[]
}

/** What the gallery shows. It lasts as long as the page. */
export const view = {
  scope: 'image' as Scope,
  /** So many are drawn; further ones follow as one scrolls. */
  shown: step,
  /** Each failed result, and not only the first of several. */
  showsFailures: false,
  /** In the order in which they were picked. */
  picked: [] as string[],
  /** Where a range begins. */
  anchor: null as number | null,
  deleted: null as Deleted[] | null,
  saving: null as { done: number; total: number } | null,
}

/** How each run's file stands: "saving", "saved" for a moment, or "failed". */
export const saves: Map<string, 'saving' | 'saved' | 'failed'> = new Map()
export const saveKey = ({ runId, id }: Pick<GalleryItem, 'runId' | 'id'>): string => runId || id

export const genGallerySlots137 = (): Slot[] => placesIn(view.scope).map(slotAt)
export const genGalleryVisible137 = (): GalleryItem[] => genGallerySlots137().filter(isItem)

export function genGalleryClear137(): void {
  view.picked = []
  view.anchor = null
}

export function genGallerySwitch137(scope: string): void {
  if (!Object.hasOwn(scopes, scope)) return
  view.scope = scope as Scope
  view.shown = step
  view.showsFailures = false
  genGalleryClear137()
  if ((scope === 'image' || scope === 'video') && scope !== genSurface133()) {
    genActiveSetSurface139(scope)
    save()
  }
  paintNow()
}

/** Whoever comes from the studio sees what was made there. */
export function genGallerySurface137(surface: Surface): void {
  if (view.scope === 'image' || view.scope === 'video') genGallerySwitch137(surface)
}

export function genGalleryLoadMore137(): boolean {
  const { length } = placesIn(view.scope)
  if (view.shown >= length) return false
  view.shown = Math.min(length, view.shown + step)
  // With the last ones, the button for more goes.
  if (view.shown === length) repaint()
  return true
}
