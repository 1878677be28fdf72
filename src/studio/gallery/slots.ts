import { state } from '#core/state'
import { madeFileHere } from '#relay/made-file'
import { genArtFor138 } from '#studio/colours-until-there'
import { findModel } from '#studio/find-model'
import type { GalleryItem, RunRecord, RunRow, Surface } from '#studio/types'

export const scopes = { image: 'Images', video: 'Videos', assets: 'Assets', favorites: 'Favorites' } as const
export type Scope = keyof typeof scopes

/** A result that is still being made. */
export type RunningSlot = Pick<
  GalleryItem,
  'id' | 'runId' | 'prompt' | 'model' | 'modelLabel' | 'surface' | 'createdAt'
> & {
  status: 'running'
}
export type Slot = GalleryItem | RunningSlot

const surfaceOf = ({ surface, model }: RunRecord): Surface => surface || findModel(model)?.surface || 'image'

/** Where a result stands in the log. Thousands of them are sorted and counted for each few that are shown. */
export interface Place {
  run: RunRecord
  row: RunRow
  offset: number
  /** So many failed ones behind it are not shown. */
  folded?: number
}

/** Of failures that follow each other, only the first one takes up room. */
export function foldFailures(places: readonly Place[]): Place[] {
  const shown: Place[] = []
  const isFailed = ({ row }: Place) => row.status !== 'completed' && row.status !== 'running'
  for (const place of places) {
    const before = shown.at(-1)
    if (before && isFailed(before) && isFailed(place))
      shown.splice(-1, 1, { ...before, folded: (before.folded ?? 0) + 1 })
    else shown.push(place)
  }
  return shown
}

export function slotAt({ run, row, offset }: Place): Slot {
  const surface = surfaceOf(run)
  const { id: runId, prompt, model, modelLabel, createdAt, settings, meta, ratio } = run
  const { id, status, error, favorite } = row
  const url = madeFileHere(row.url)
  const shared = { runId, prompt, model, modelLabel, surface, createdAt }
  if (status === 'running') return { ...shared, id, status }
  const art = run.art || genArtFor138(runId, surface)
  const more = { settings, kind: surface, art, meta, ratio, offset, index: offset }
  return { ...shared, ...more, id, status, url, error, favorite }
}

export const isItem = (slot: Slot): slot is GalleryItem => slot.status !== 'running'

export function genGalleryItems137(): GalleryItem[] {
  return placesIn('assets').map(slotAt).filter(isItem)
}

/** What a scope shows, the newest first. Of one press, what is still being made stands in front. */
export function placesIn(scope: Scope): Place[] {
  const isRunning = ({ row }: Place) => Number(row.status === 'running')
  return state.genRuns136.list
    .flatMap((run) => {
      if (run.isTemporary || ((scope === 'image' || scope === 'video') && surfaceOf(run) !== scope)) return []
      return run.rows.map((row, offset): Place => ({ run, row, offset }))
    })
    .filter(({ row }) => scope !== 'favorites' || (row.favorite && row.status !== 'running'))
    .sort((one, other) => other.run.createdAt - one.run.createdAt || isRunning(other) - isRunning(one))
}
