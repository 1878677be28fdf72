/*
 * Picks results, marks them as favorites, deletes them with a way back, and saves their files.
 * What is picked, the offer to undo and the progress of saving live in `view`, while changes to
 * results go to the rows in `state` and are then stored with `save`. Deleting takes rows out of
 * their runs but holds on to both, and `restore` puts them back from there.
 */
import { guard } from '#core/guard'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { notify20 } from '#kit/notices'
import { noteUndo } from '#kit/undo'
import { isItem } from '#studio/gallery/slots'
import { genGalleryModelLabel137 } from '#studio/gallery/texts'
import {
  type Deleted,
  genGalleryClear137,
  genGallerySlots137,
  genGalleryVisible137,
  saveKey,
  saves,
  view,
} from '#studio/gallery/view'
import { bringBackFiles, dropUnlessShown } from '#studio/made-files'
import { genRunGet136 } from '#studio/order'
import { statusOf } from '#studio/read-runs'
import { genFileName137, genSaveFile137 } from '#studio/save-file'
import type { GalleryItem, RunRecord } from '#studio/types'

const undoMs = 6000
let undoTimer: ReturnType<typeof setTimeout> | undefined

/** A range only adds to what is picked. */
export function genGalleryPick137(id: string, place: number, isRange: boolean): void {
  // Read before it is overwritten, since every pick becomes the next anchor. After a pick at 2,
  // Shift at 5 adds 2 to 5, and Shift at 9 then adds 5 to 9.
  const { anchor } = view
  view.anchor = place
  if (isRange && anchor !== null) {
    const [first, last] = [Math.min(anchor, place), Math.max(anchor, place)]
    // Results still being made within the range are passed over.
    const ids = genGallerySlots137()
      .slice(first, last + 1)
      .flatMap((slot) => (isItem(slot) ? slot.id : []))
    view.picked = [...new Set([...view.picked, ...ids])]
  } else if (view.picked.includes(id)) view.picked = view.picked.filter((one) => one !== id)
  else view.picked = [...view.picked, id]
  repaint()
}

/** Those that are still there to be seen. */
export function genGalleryPickedItems137(): GalleryItem[] {
  if (view.picked.length === 0) return []
  const shown = new Map(genGalleryVisible137().map((item) => [item.id, item]))
  // Keeps the order of picking, on which the chips in the bar rely to show the latest ones.
  return view.picked.flatMap((id) => shown.get(id) ?? [])
}

/**
 * An item is put together anew from run and row, so a change must be made on the row itself to
 * last.
 */
const rowOf = ({ runId, id }: GalleryItem) => genRunGet136(runId)?.rows.find((row) => row.id === id)

export function genGallerySetFavorite137(item: GalleryItem, keep: boolean): boolean {
  const row = rowOf(item)
  if (!row) return false
  row.favorite = keep
  save()
  return true
}

export function genGalleryFavorite137(item: GalleryItem): void {
  genGallerySetFavorite137(item, !item.favorite)
}

export function genGalleryFavoritePicked137(): void {
  const items = genGalleryPickedItems137()
  // A mixed selection is kept as a whole: with 2 of 3 already favorites, all 3 become so. Only if
  // all are favorites are they removed.
  const keep = !items.every(({ favorite }) => favorite)
  for (const item of items) genGallerySetFavorite137(item, keep)
}

/** At once, and without a question: for a while it can be undone. The answer brings back just these, also later. */
export function genGalleryDelete137(items: readonly GalleryItem[]): (() => void) | null {
  // Grouped by run, so that each run's rows are filtered once and come back together.
  const held = new Map<RunRecord, Deleted>()
  for (const item of items) {
    const [run, row] = [genRunGet136(item.runId), rowOf(item)]
    if (!run || !row) continue
    const deleted = held.get(run) ?? { run, rows: [] }
    deleted.rows.push({ offset: item.offset, row })
    held.set(run, deleted)
  }
  if (held.size === 0) return null
  for (const { run, rows } of held.values()) {
    run.rows = run.rows.filter((row) => !rows.some((one) => one.row === row))
  }
  // Runs left without rows leave the list. `held` still has the run object, from which `restore`
  // can list it again.
  state.genRuns136.list = state.genRuns136.list.filter(({ rows }) => rows.length > 0)
  const deleted = [...held.values()]
  view.deleted = deleted
  for (const one of deleted) void guard('Deleting results', () => dropUnlessShown(one.run, rowsIn(one)), undefined)
  noteUndo(`Deleted ${deletedWords(deleted)}`, () => restore(deleted))
  genGalleryClear137()
  // Without this, a deletion 5 seconds after another would lose its offer after 1 second, when the
  // older timer ends. The timer takes away only the offer in the bar: the undo noted above still
  // works.
  clearTimeout(undoTimer)
  undoTimer = setTimeout(genGalleryDismissUndo137, undoMs)
  save()
  return () => restore(deleted)
}

export function genGalleryDismissUndo137(): void {
  clearTimeout(undoTimer)
  view.deleted = null
  repaint()
}

export function genGalleryRestoreDeleted137(): void {
  if (view.deleted) restore(view.deleted)
}

const rowsIn = ({ rows }: Deleted) => rows.map(({ row }) => row)

function restore(deleted: readonly Deleted[]): void {
  // Compared by identity, so that undoing an older deletion leaves the offer for a newer one
  // standing.
  if (view.deleted === deleted) genGalleryDismissUndo137()
  bringBackFiles(deleted.flatMap(rowsIn))
  for (const { run: gone, rows } of deleted) {
    const run = genRunGet136(gone.id) ?? Object.assign(gone, { rows: [] })
    const back = [...run.rows]
    // Lowest offset first, so that each row finds those before it in place. Of a, b, c, d without
    // b and c, b goes in at 1 and c at 2; the other way round, c would end up behind d.
    for (const { offset, row } of rows.toSorted((one, other) => one.offset - other.offset)) {
      // Undo can be reached in more than one way, and the check by id keeps a second one from
      // doubling rows. The offset is capped in case the run has become shorter.
      if (!back.some(({ id }) => id === row.id)) back.splice(Math.min(offset, back.length), 0, row)
    }
    run.rows = back
    run.status = statusOf(back)
    if (!genRunGet136(run.id)) state.genRuns136.list.push(run)
  }
  state.genRuns136.list.sort((one, other) => other.createdAt - one.createdAt)
  save()
}

/** What was deleted, in words. */
export function deletedWords(deleted: readonly Deleted[]): string {
  const count = deleted.reduce((sum, { rows }) => sum + rows.length, 0)
  if (count !== 1) return `${count} runs`
  const { run } = deleted[0]!
  return `“${run.prompt || `${genGalleryModelLabel137(run)} run`}”`
}

/**
 * `genGalleryDownloadPicked137` replaces the words "this run was not" in here, so they must stay
 * as they are.
 */
const refused = 'The file could not be had, so this run was not saved. Open it to save it from the browser instead.'

export async function downloadItem(item: GalleryItem): Promise<void> {
  const key = saveKey(item)
  // A second press while the file is being saved does nothing.
  if (saves.get(key) === 'saving') return
  saves.set(key, 'saving')
  repaint()
  const isSaved = await genSaveFile137(item.url, genFileName137(item, item.index))
  saves.delete(key)
  repaint()
  if (!isSaved) notify20('fail', refused)
}

/** One after another: of a burst of downloads, browsers drop all but the first. */
export async function genGalleryDownloadPicked137(): Promise<void> {
  const items = genGalleryPickedItems137().filter(({ url }) => url)
  if (items.length === 0 || view.saving) return
  let failed = 0
  // `done` counts the files before this one, so the bar starts at 0 of the total. Failures count
  // as done too.
  for (const [done, item] of items.entries()) {
    view.saving = { done, total: items.length }
    repaint()
    if (!(await genSaveFile137(item.url, genFileName137(item, item.index)))) failed += 1
  }
  view.saving = null
  repaint()
  if (failed === items.length) notify20('fail', refused.replace('this run was not', 'nothing was'))
  else if (failed > 0) {
    notify20(
      'fail',
      `${failed} of ${items.length} files could not be saved. Open those runs to save them from the browser.`,
    )
  }
}
