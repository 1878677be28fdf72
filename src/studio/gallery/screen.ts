/*
 * Draws the gallery screen around its tiles and answers what is done there. `draw` leaves the grid
 * empty and asks `paintGrid` to fill it in a microtask. Buttons name their action in `data-press`
 * and its argument in `data-id`, and `presses` maps those names to functions that mostly change
 * `view` or the runs. `opened` adds what single presses cannot cover: tab keys, videos that play
 * under the pointer, and loading on scroll. Its listeners hang on one abort signal, which `closed`
 * or the next `opened` ends.
 */
import './gallery.late.css'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import type { ScreenView } from '#kit/settings-table'
import { genArtGrain138 } from '#studio/colours-until-there'
import { growGrid, paintGrid } from '#studio/gallery/grid'
import { genGalleryReuse137 } from '#studio/gallery/reuse'
import {
  deletedWords,
  downloadItem,
  genGalleryDelete137,
  genGalleryDismissUndo137,
  genGalleryDownloadPicked137,
  genGalleryFavorite137,
  genGalleryFavoritePicked137,
  genGalleryPick137,
  genGalleryPickedItems137,
  genGalleryRestoreDeleted137,
} from '#studio/gallery/selection'
import { placesIn, type Scope, scopes } from '#studio/gallery/slots'
import {
  genGalleryClear137,
  genGalleryLoadMore137,
  genGallerySwitch137,
  genGalleryVisible137,
  view,
} from '#studio/gallery/view'
import { genGalleryOpenViewer137 } from '#studio/gallery/viewer'
import { genCancelRun136 } from '#studio/order'
import { smallCopy } from '#studio/save-file'
import type { GalleryItem } from '#studio/types'
import { genActiveSetSurface139, genPromptSet139 } from '#studio/what-is-chosen'

export function draw(): Markup {
  const places = placesIn(view.scope)
  if (view.picked.length > 0) {
    // Ids that no longer stand in this scope drop out of the selection before the bar below counts
    // it. The array is replaced only if one is really missing.
    const there = new Set(places.map(({ row }) => row.id))
    if (!view.picked.every((id) => there.has(id))) view.picked = view.picked.filter((id) => there.has(id))
  }
  return html`<div class="gallery" data-scope="${view.scope}">
    <div class="gallery-scopes" role="tablist" aria-label="Gallery scope">${(Object.keys(scopes) as Scope[]).map(tab)}</div>
    ${places.length === 0 ? nothingYet(view.scope) : grid(places.length)}
    <div class="gallery-bar">${bar(places.length)}</div>
  </div>`
}

function tab(scope: Scope): Markup {
  const isOn = scope === view.scope
  return html`<button type="button" role="tab" id="gen-gallery-tab-${scope}" aria-selected="${String(isOn)}" tabindex="${isOn ? 0 : -1}" data-press="scope" data-id="${scope}">${scopes[scope]}</button>`
}

/**
 * `count` is the number of results before failures are folded, so "Load more" stands as long as
 * `view.shown` is below that, even if fewer tiles are seen.
 */
function grid(count: number): Markup {
  // As soon as what is drawn here stands there.
  queueMicrotask(() => paintGrid())
  return html`
    <div class="gallery-grid" role="list" data-key="grid-${view.scope}" style="--grain: ${genArtGrain138()}" data-own></div>
    ${
      view.shown < count &&
      html`<p class="gallery-more"><button type="button" class="button" data-press="more">Load more</button></p>`
    }`
}

const empty: Readonly<Record<Scope, readonly [title: string, hint: string, starters: readonly string[]]>> = {
  image: [
    'Your image runs land here',
    'Describe a subject in the studio, pick a model, press Generate. Every finished run stays in this browser.',
    ['A red kite over a grey sea', 'A fox reading by a window, ink drawing', 'A tiny house in a teacup, soft light'],
  ],
  video: [
    'Your video runs land here',
    'Describe the shot in the studio, pick a model, press Generate. Every finished run stays in this browser.',
    ['A paper boat drifting down a rainy street', 'Slow pan over a mountain lake at dawn', 'A cat jumps onto a piano'],
  ],
  assets: ['Nothing generated yet', 'Image and video runs both land in this grid and stay in this browser.', []],
  favorites: [
    'Nothing kept yet',
    'Press a run’s heart to keep it here. Kept runs stay put when older ones age out of the history.',
    [],
  ],
}

/**
 * A starter's whole text travels as `data-id`, which is how `presses.starter` gets it. Scopes with
 * an empty list show just title and hint.
 */
function nothingYet(scope: Scope): Markup {
  const [title, hint, starters] = empty[scope]
  return html`<div class="gallery-empty">
    <h2>${title}</h2><p>${hint}</p>
    ${starters.map((text) => html`<button type="button" class="button" data-press="starter" data-id="${text}">${text}</button>`)}
  </div>`
}

const runs = (count: number) => (count === 0 ? 'No runs yet' : count === 1 ? '1 run' : `${count} runs`)

/**
 * One bar for three uses, in this order: the offer to undo hides the selection, and the selection
 * hides the plain count.
 */
function bar(count: number): Markup {
  const { deleted } = view
  if (deleted) {
    return html`<p role="status">Deleted ${deletedWords(deleted)}</p>
      <button type="button" class="button" data-press="undo">${icon('undo')} Undo</button>
      <button type="button" class="icon-button" data-press="dismiss" aria-label="Dismiss">${icon('close')}</button>`
  }
  const picked = genGalleryPickedItems137()
  return picked.length > 0 ? selectionBar(picked) : html`<p>${runs(count)}</p>`
}

/** The last ones that were picked, in small. */
const mostChips = 3

const chip = ({ id, kind, url }: GalleryItem) =>
  html`<span data-key="${id}">${kind === 'video' ? '▶' : url && html`<img src="${smallCopy(url)}" alt="" />`}</span>`

/**
 * With 5 picked of which 3 have a file, the label reads "Download 3 of 5". The heart counts as
 * pressed only if all picked ones are favorites, the same test by which
 * `genGalleryFavoritePicked137` decides whether to keep or to remove.
 */
function selectionBar(picked: readonly GalleryItem[]): Markup {
  const count = picked.length
  const savable = picked.filter(({ url }) => url).length
  const areKept = picked.every(({ favorite }) => favorite)
  const { saving } = view
  const saves = saving
    ? `Saving ${saving.done} of ${saving.total}`
    : savable === 0
      ? 'Nothing here to download'
      : savable < count
        ? `Download ${savable} of ${count}`
        : 'Download'
  const keeps = areKept ? `Remove ${runs(count)} from favorites` : `Save ${runs(count)} to favorites`
  return html`<span class="gallery-stack" aria-hidden="true">${picked.slice(-mostChips).map(chip)}</span>
    <p role="status">${count} selected</p>
    <button type="button" class="button" data-press="downloadPicked" aria-label="${saves}" title="${saves}" ${(savable === 0 || saving) && html`disabled`}>${icon('download')} ${saving ? `${saving.done}/${saving.total}` : html`<span>Download</span>`}</button>
    <button type="button" class="icon-button gallery-heart" data-press="favoritePicked" aria-pressed="${String(areKept)}" aria-label="${keeps}" title="${keeps}">${areKept ? '♥' : '♡'}</button>
    <button type="button" class="icon-button" data-press="deletePicked" aria-label="Delete ${runs(count)}" title="Delete ${runs(count)}">${icon('delete')}</button>
    <button type="button" class="icon-button" data-press="clear" aria-label="Clear selection" title="Clear selection · Esc">${icon('close')}</button>`
}

/**
 * Tiles carry only an id, so the item is looked up afresh at each press. If it is no longer
 * visible, `withItem` does nothing.
 */
const itemWith = (id: string) => genGalleryVisible137().find((item) => item.id === id)
const withItem = (act: (item: GalleryItem) => unknown) => (id: string) => {
  const item = itemWith(id)
  return item && act(item)
}

/** Whether Shift was held at the latest press. */
let isRange = false
/**
 * The place is counted in the full list of the scope, not among the tiles on screen, where folded
 * failures would shift it.
 */
const pick = (id: string) =>
  genGalleryPick137(
    id,
    placesIn(view.scope).findIndex(({ row }) => row.id === id),
    isRange,
  )

/**
 * The keys must match the `data-press` names in the markup, here and in the tiles. The argument is
 * mostly a result's id, but `scope` gets a scope's name, `starter` a prompt and `cancel` the id of
 * a run.
 */
export const presses: NonNullable<ScreenView['presses']> = {
  pick,
  // While anything is picked, a press on a tile picks or drops it instead of opening the viewer.
  open: (id) => (view.picked.length > 0 ? pick(id) : genGalleryOpenViewer137(id)),
  scope: genGallerySwitch137,
  more: genGalleryLoadMore137,
  failures() {
    view.showsFailures = true
    repaint()
  },
  reuse: withItem(genGalleryReuse137),
  favorite: withItem(genGalleryFavorite137),
  download: withItem((item) => void downloadItem(item)),
  delete: withItem((item) => genGalleryDelete137([item])),
  cancel: genCancelRun136,
  // Not awaited: progress reaches the bar through `view.saving` and a repaint before each file.
  downloadPicked: () => void genGalleryDownloadPicked137(),
  favoritePicked: genGalleryFavoritePicked137,
  deletePicked: () => genGalleryDelete137(genGalleryPickedItems137()),
  clear: genGalleryClear137,
  undo: genGalleryRestoreDeleted137,
  dismiss: genGalleryDismissUndo137,
  starter(text) {
    genPromptSet139(genActiveSetSurface139(view.scope), text)
    late.openSettingsScreen76?.('genStudio133')
  },
}

/**
 * From the chosen tab's place and the last place to the new one. The arrows wrap: with four tabs,
 * ArrowRight at 3 gives 0 and ArrowLeft at 0 gives 3.
 */
const scopeKeys: Readonly<Record<string, (place: number, last: number) => number>> = {
  ArrowRight: (place, last) => (place === last ? 0 : place + 1),
  ArrowLeft: (place, last) => (place === 0 ? last : place - 1),
  Home: () => 0,
  End: (_, last) => last,
}

let stop: AbortController | undefined

export function opened(screen: HTMLElement): void {
  // Opening again without closing would otherwise leave two sets of listeners, the older of them
  // on `document` as well.
  stop?.abort()
  stop = new AbortController()
  const { signal } = stop
  const hear = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    act: (event: HTMLElementEventMap[Name]) => void,
    capture = true,
  ) => screen.addEventListener(name, act, { signal, capture })
  // Presses are handed only an id, so Shift is noted here. Capturing hears the click on its way
  // down, before listeners that wait for it to bubble up.
  hear('click', ({ shiftKey }) => {
    isRange = shiftKey
  })
  hear('keydown', (event) => {
    // Keys count only while the focus is within a tab. Any key missing from the table gives
    // undefined and keeps its usual effect.
    const move = (event.target as Element).closest('[role=tab]') && scopeKeys[event.key]
    if (move) {
      event.preventDefault()
      const all = Object.keys(scopes)
      genGallerySwitch137(all[move(all.indexOf(view.scope), all.length - 1)]!)
      // Only the chosen tab has `tabindex` 0, so the focus has to move along with the choice. The
      // tab is looked up by its mark, which means the switch must have been drawn by then.
      screen.querySelector<HTMLElement>('[role=tab][aria-selected=true]')?.focus()
    }
  })
  const videoOf = ({ target }: Event) => (target as Element).closest('.gallery-tile')?.querySelector('video')
  // `play()` rejects if the pointer leaves before playback has begun, because `pause()` interrupts
  // it. That is expected, so the rejection is swallowed.
  hear(
    'mouseover',
    (event) =>
      void videoOf(event)
        ?.play()
        .catch(() => undefined),
  )
  hear('mouseout', (event) => {
    const video = videoOf(event)
    // `mouseout` also fires between two elements of the same tile. If the pointer went to
    // something in the tile that holds this video, it plays on; if it left the window,
    // `relatedTarget` is null and the video stops and rewinds.
    const isInside = (event.relatedTarget as Element | null)?.closest?.('.gallery-tile')?.contains(video ?? null)
    if (!video || isInside) return
    video.pause()
    video.currentTime = 0
  })
  // Loads ahead of need: in a window 800 pixels high, as soon as the "Load more" line is less than
  // 1400 from the top. `growGrid` then adds tiles without a repaint of the screen.
  const look = () => {
    const more = screen.querySelector('.gallery-more')
    if (more && more.getBoundingClientRect().top < innerHeight + 600 && genGalleryLoadMore137()) growGrid()
  }
  // Scroll events of inner elements do not bubble, but capturing on `document` hears them
  // whichever element scrolls. Passive, so that the browser need not wait for the handler.
  document.addEventListener('scroll', look, { signal, capture: true, passive: true })
}

/** First the offer to undo, then the selection. */
export function back(): boolean {
  // Read before the two calls below, which empty the very fields it looks at. False tells the
  // caller that there was nothing to close.
  const isOpen = view.deleted !== null || view.picked.length > 0
  if (view.deleted) genGalleryDismissUndo137()
  else genGalleryClear137()
  if (isOpen) repaint()
  return isOpen
}

export function closed(): void {
  stop?.abort()
}
