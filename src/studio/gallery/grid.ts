import { paintRows } from '#kit/keyed-rows'
import { html, type Markup } from '#kit/markup'
import { genStartClock136 } from '#studio/clocks'
import { foldFailures, isItem, type Place, placesIn, slotAt } from '#studio/gallery/slots'
import { genTimeAgo137 } from '#studio/gallery/texts'
import { genGalleryRunningTile137, genGalleryTile137 } from '#studio/gallery/tiles'
import { saveKey, saves, view } from '#studio/gallery/view'

/**
 * So many tiles lie in a grid of their own, which the browser passes over while it is out of sight: it would lay out all
 * tiles anew at each step of the scrolling. Any number of columns up to six but five fills its last row.
 */
const inGroup = 12
/** In milliseconds. */
const aFrame = 16

/** Each tile as it was drawn last, with what it was drawn from: of thousands, few change at a time. */
const drawn = new Map<string, { from: string; tile: Markup }>()

let next: ReturnType<typeof setTimeout> | undefined

/**
 * Where each result stands, as of the last change. To sort thousands for each few tiles that follow would hold up the
 * scrolling.
 */
let found: Place[] = []

/** The tiles of the open gallery. The rest of the screen is drawn without them. */
export function paintGrid(): void {
  found = placesIn(view.scope)
  paintFrom(0)
}

/** Further tiles while one scrolls. All others stay, as does the rest of the page: to look at it all would take a while. */
export function growGrid(): void {
  const drawnNow = document.querySelectorAll('.gallery-grid .gallery-tile').length
  next ??= setTimeout(() => paintFrom(Math.floor(drawnNow / inGroup)), aFrame)
}

function paintFrom(first: number): void {
  clearTimeout(next)
  next = undefined
  const grid = document.querySelector('.gallery-grid')
  if (!grid) return
  const wanted = found.slice(0, view.shown)
  const all = view.showsFailures ? wanted : foldFailures(wanted)
  // While one scrolls, half a group is added after each frame: forty tiles at once would hold up the scrolling.
  const drawnNow = grid.querySelectorAll('.gallery-tile').length
  const most = drawnNow > 0 ? drawnNow + inGroup / 2 : all.length
  const places = all.slice(0, most)
  // Whoever changes one of those before has them painted anew.
  if (places.length < all.length) next = setTimeout(() => paintFrom(Math.floor(places.length / inGroup)), aFrame)
  const isRunning = places.slice(first * inGroup).some(({ row }) => row.status === 'running')
  const groups = Array.from({ length: Math.ceil(places.length / inGroup) }, (_, group) => String(group))
  const empty = html`<div class="gallery-group" role="presentation"></div>`
  paintRows(
    grid,
    groups.map((group) => [group, empty]),
  )
  for (const [group, element] of Array.from(grid.children).entries()) {
    if (group < first) continue
    const own = places.slice(group * inGroup, (group + 1) * inGroup)
    paintRows(
      element,
      own.map((place) => [place.row.id, tileAt(place)]),
    )
  }
  if (isRunning) genStartClock136()
}

function tileAt(place: Place): Markup {
  const { run, row, folded = 0 } = place
  const { id, status, url, error, favorite } = row
  const isSaving = saves.get(saveKey({ runId: run.id, id }))
  const from = [
    status,
    url,
    error,
    favorite,
    view.picked.includes(id),
    isSaving,
    folded,
    genTimeAgo137(run.createdAt),
  ].join()
  const before = drawn.get(id)
  if (before?.from === from) return before.tile
  const slot = slotAt(place)
  const tile = isItem(slot) ? genGalleryTile137(slot, folded) : genGalleryRunningTile137(slot)
  drawn.set(id, { from, tile })
  return tile
}
