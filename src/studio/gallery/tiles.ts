/*
 * Builds the markup of single tiles: a finished or failed result with its buttons, or one still
 * being made with its clock. Nothing is changed here; the buttons only name a press and an id,
 * which the screen's `presses` act on. The grid keeps each tile and draws it anew only if the
 * values it compares in `tileAt` differ, so anything changeable that a tile shows must be among
 * those values.
 */
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { genElapsed136 } from '#studio/clocks'
import { genArtGrain138 } from '#studio/colours-until-there'
import type { RunningSlot } from '#studio/gallery/slots'
import {
  genGalleryDurationBadge137,
  genGalleryMetaFacts137,
  genGalleryModelLabel137,
  genShortPrompt137,
  genTimeAgo137,
} from '#studio/gallery/texts'
import { saveKey, saves, view } from '#studio/gallery/view'
import { genFailureText136 } from '#studio/order'
import { smallCopy } from '#studio/save-file'
import type { GalleryItem } from '#studio/types'

/**
 * Leaves out an empty layer, because a stray comma would make the whole CSS value invalid.
 */
export const groundOf = ({ art }: GalleryItem): string => [genArtGrain138(), art].filter(Boolean).join(', ')

/** A finished result, or why there is none. Its picture lies over the colours of its run. */
export function genGalleryTile137(item: GalleryItem, folded = 0): Markup {
  const { id, kind, url, status } = item
  const isPicked = view.picked.includes(id)
  const isDone = status === 'completed'
  // Stays empty for a video whose settings hold no duration as a number, and then no badge is
  // drawn.
  const badge = isDone && kind === 'video' ? genGalleryDurationBadge137(item) : ''
  // False for a failure and an empty string for a finished result without a file. In both cases
  // the tile itself gets the class `gallery-art`, which otherwise sits on the picture or video.
  const media = isDone && mediaOf(url, item)
  return html`<div class="gallery-tile${!media && ' gallery-art'}" role="listitem" data-key="${id}" data-gen-row="${id}" data-kind="${kind}" ${isPicked && html`data-picked`} ${!isDone && html`data-failed`} style="--art: ${item.art}">
    ${isDone ? media : failureOf(item)}
    ${isDone && body(item, isPicked)}
    <button type="button" class="gallery-pick" role="checkbox" aria-checked="${String(isPicked)}" aria-label="Select run — ${genShortPrompt137(item.prompt)}" title="${isPicked ? 'Deselect' : 'Select'}" data-press="pick" data-id="${id}">${isPicked && icon('check')}</button>
    ${folded > 0 && html`<button type="button" class="gallery-badge" data-press="failures">+${folded} more</button>`}
    ${badge && html`<span class="gallery-badge">▶ ${badge}</span>`}
    ${isDone && caption(item)}
    ${rail(item)}
  </div>`
}

/**
 * The video is muted because browsers refuse to start one with sound before the user has
 * interacted with the page, and hovering does not count as that. Pictures use the small copy,
 * videos the file itself.
 */
function mediaOf(url: string, { kind, prompt }: GalleryItem): Markup | '' {
  if (!url) return ''
  return kind === 'video'
    ? html`<video class="gallery-art" muted loop playsinline preload="metadata" src="${url}"></video>`
    : html`<img class="gallery-art" src="${smallCopy(url)}" alt="${prompt.slice(0, 140)}" loading="lazy" decoding="async" />`
}

/**
 * Its button uses the same press as the one for reuse in the rail, which is why the rail leaves
 * that out unless the result is completed.
 */
function failureOf(item: GalleryItem): Markup {
  const { id, status, error, prompt } = item
  return html`<div class="gallery-failure">
    <strong>${genGalleryModelLabel137(item)} didn’t deliver</strong>
    <p>${genFailureText136(status, error)}</p>
    <button type="button" class="button quiet" data-press="reuse" data-id="${id}" aria-label="Reuse prompt and settings — ${genShortPrompt137(prompt)}">Retry this run</button>
  </div>`
}

/**
 * The button has no text, so the label is all that a screen reader gets. For a picked tile it says
 * "Deselect", since `open` then drops it from the selection.
 */
function body(item: GalleryItem, isPicked: boolean): Markup {
  const { id, prompt } = item
  const label = isPicked
    ? `Deselect run — ${genShortPrompt137(prompt)}`
    : `Open run — ${genGalleryModelLabel137(item)}: ${prompt}`
  return html`<button type="button" class="gallery-open" data-press="open" data-id="${id}" aria-label="${label}"></button>`
}

/**
 * Facts may be missing altogether, in which case just the model and the age are joined. The age is
 * as of the last drawing and does not tick.
 */
function caption(item: GalleryItem): Markup {
  const facts = [genGalleryModelLabel137(item), ...genGalleryMetaFacts137(item), genTimeAgo137(item.createdAt)]
  return html`<div class="gallery-caption"><p>${item.prompt}</p><span>${facts.join(' · ')}</span></div>`
}

/**
 * Failures get a rail too, since they can be deleted and kept like others. Download shows only
 * where there is a file, and is disabled from the moment `downloadItem` notes the key in `saves`
 * until it removes it.
 */
function rail(item: GalleryItem): Markup {
  const { id, url, status, favorite, prompt } = item
  const short = genShortPrompt137(prompt)
  const isSaving = saves.get(saveKey(item)) === 'saving'
  const keeping = favorite ? 'Remove from favorites' : 'Save to favorites'
  return html`<div class="gallery-rail">
    <button type="button" data-press="delete" data-id="${id}" aria-label="Delete run — ${short}" title="Delete run">${icon('delete')}</button>
    ${status === 'completed' && html`<button type="button" data-press="reuse" data-id="${id}" aria-label="Reuse prompt and settings — ${short}" title="Reuse prompt and settings">${icon('retry')}</button>`}
    ${url && html`<button type="button" data-press="download" data-id="${id}" ${isSaving && html`disabled`} aria-label="Download run — ${short}" title="${isSaving ? 'Saving…' : 'Download'}">${icon('download')}</button>`}
    <button type="button" class="gallery-heart" data-press="favorite" data-id="${id}" aria-pressed="${String(favorite)}" aria-label="${keeping} — ${short}" title="${keeping}">${favorite ? '♥' : '♡'}</button>
  </div>`
}

/**
 * Cancel carries the run's id, not the row's: if a run has four results in the making, each of the
 * four tiles cancels the same run. The elapsed time is written once here, and the grid starts the
 * clock after painting running tiles.
 */
export function genGalleryRunningTile137(slot: RunningSlot): Markup {
  const { id, runId, createdAt } = slot
  const label = genGalleryModelLabel137(slot)
  return html`<div class="gallery-tile gallery-running" role="listitem" data-key="${id}" data-gen-row="${id}" aria-label="${label} rendering">
    <p>${label} · Rendering</p>
    <span class="gen-run-clock136" data-gen-started="${createdAt}">${genElapsed136(createdAt)}</span>
    <button type="button" class="button quiet" data-press="cancel" data-id="${runId}" aria-label="Cancel this generation">Cancel</button>
  </div>`
}
