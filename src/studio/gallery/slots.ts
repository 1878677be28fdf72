import { state } from '#core/state'
import { genArtFor138 } from '#studio/art'
import { findModel } from '#studio/catalogue'
import type { GalleryItem, RunRecord, Surface } from '#studio/types'

export const scopes = { image: 'Images', video: 'Videos', assets: 'Assets', favorites: 'Favorites' } as const
export type Scope = keyof typeof scopes

/** A result that is still being made. */
export type RunningSlot = Pick<GalleryItem, 'id' | 'runId' | 'prompt' | 'model' | 'surface' | 'createdAt'> & {
  status: 'running'
}
export type Slot = GalleryItem | RunningSlot

const surfaceOf = ({ surface, model }: RunRecord): Surface => surface || findModel(model)?.surface || 'image'

/** Every result there is, finished or not, as the log has them. */
function allSlots(): Slot[] {
  return state.genRuns136.list.flatMap((run) => {
    const surface = surfaceOf(run)
    const { id: runId, prompt, model, createdAt, settings, meta, ratio, modelLabel } = run
    const shared = { runId, prompt, model, surface, createdAt }
    const more = { settings, kind: surface, art: run.art || genArtFor138(runId, surface), meta, ratio, modelLabel }
    return run.rows.map(({ id, status, url, error, favorite }, offset): Slot => {
      if (status === 'running') return { ...shared, id, status }
      return { ...shared, ...more, id, status, url, error, favorite, offset, index: offset }
    })
  })
}

export const isItem = (slot: Slot): slot is GalleryItem => slot.status !== 'running'

export function genGalleryItems137(): GalleryItem[] {
  return allSlots().filter(isItem)
}

/** What a scope shows, the newest first. Of one press, what is still being made stands in front. */
export function slotsOf(scope: Scope): Slot[] {
  const shown = allSlots().filter((slot) => {
    if (scope === 'favorites') return isItem(slot) && slot.favorite
    return scope === 'assets' || slot.surface === scope
  })
  const inOrder = [...shown.filter((slot) => !isItem(slot)), ...shown.filter(isItem)]
  return inOrder.sort((one, other) => other.createdAt - one.createdAt)
}
