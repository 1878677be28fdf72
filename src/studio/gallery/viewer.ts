/*
 * Shows one gallery result at a time in a modal dialog, from which it can be reused, copied,
 * downloaded or added to the chat. All of it hangs on the variable `open`: opening stores a
 * snapshot of the visible items there, `draw` paints the sheet from it, and clicks and arrow keys
 * end in functions that read it again. How a download stands is kept outside, in the shared
 * `saves` map, so it outlasts the dialog and the tiles can show it too. There are two ways to
 * close, at once or after an animation, and both end by clearing `open`.
 */
import { repaint } from '#core/shows'
import { copyText } from '#kit/clipboard'
import { icon } from '#kit/icons'
import { raise } from '#kit/layers'
import { html, type Markup, paint } from '#kit/markup'
import { findModel } from '#studio/find-model'
import { genGalleryReuse137 } from '#studio/gallery/reuse'
import {
  genGalleryDurationBadge137,
  genGalleryModelLabel137,
  genShortPrompt137,
  genTimeAgo137,
} from '#studio/gallery/texts'
import { groundOf } from '#studio/gallery/tiles'
import { genGalleryVisible137, saveKey, saves } from '#studio/gallery/view'
import { metaOf134, settingLabel134, settingValueLabel134 } from '#studio/model-settings'
import { addToChat } from '#studio/order'
import { genFileName137, genSaveFile137 } from '#studio/save-file'
import type { GalleryItem } from '#studio/types'

/**
 * The longest wait for the closing animation. If no `animationend` arrives, for instance because
 * animations are turned off, the dialog still goes after 420 ms.
 */
const exitMs = 420
const copiedMs = 1600
const savedMs = 1200

/** The results of the scope from which it was opened, as they were then. */
let open: { dialog: HTMLElement; items: readonly GalleryItem[]; current: GalleryItem; lower(): void } | null = null

/**
 * An id that isn't among the visible items changes nothing, and a viewer that is already open
 * stays. Otherwise the former one is removed first, so two dialogs never share the id.
 */
export function genGalleryOpenViewer137(id: string): void {
  const items = genGalleryVisible137()
  const current = items.find((item) => item.id === id)
  if (!current) return
  genGalleryCloseViewer137()
  const dialog = document.createElement('div')
  Object.assign(dialog, { id: 'genViewer137', className: 'gallery-viewer', tabIndex: -1 })
  dialog.setAttribute('role', 'dialog')
  dialog.setAttribute('aria-modal', 'true')
  dialog.setAttribute('aria-label', 'Run')
  dialog.addEventListener('click', onClick)
  dialog.addEventListener('keydown', onKey)
  // `load` doesn't bubble, so the dialog can hear it from a picture inside only in the capture
  // phase. Set once here, it also serves the pictures that later repaints bring.
  dialog.addEventListener('load', ({ target }) => noteSize(target as HTMLImageElement), true)
  document.body.append(dialog)
  // `lower` does nothing yet: `raise` can only be called after `draw`, since the close button that
  // it is to focus doesn't exist before.
  open = { dialog, items, current, lower: () => undefined }
  draw()
  open.lower = raise(dialog, { close: genGalleryViewerClose137, focus: dialog.querySelector('[data-do=close]') })
}

function draw(): void {
  if (!open) return
  const { dialog, items, current } = open
  // Found by identity, which works because `current` is always taken out of this same array. The
  // place decides which arrow is disabled: 0 turns off the previous one, `items.length - 1` the
  // next one.
  const place = items.indexOf(current)
  const button = (act: string, label: string, sign: Markup, isOff: boolean) =>
    html`<button type="button" class="icon-button" data-do="${act}" aria-label="${label}" ${isOff && html`disabled`}>${sign}</button>`
  paint(
    dialog,
    html`<div class="gallery-viewer-sheet">
      <div class="gallery-stage" style="background-image: ${groundOf(current)}">
        ${mediaOf(current)}
        ${button('previous', 'Previous run', icon('back'), place === 0)}
        ${button('next', 'Next run', icon('forward'), place === items.length - 1)}
        ${button('close', 'Close viewer', icon('close'), false)}
      </div>
      <div class="gallery-details">${detailsOf(current)}</div>
      <div class="gallery-actions">${actionsOf(current)}</div>
    </div>`,
  )
}

function mediaOf(item: GalleryItem): Markup | '' {
  const { url, kind, prompt } = item
  // Without a file there is nothing to load, and only the background of the stage is seen.
  if (!url) return ''
  if (kind === 'image') return html`<img src="${url}" alt="${prompt}" />`
  const badge = genGalleryDurationBadge137(item)
  return html`<video src="${url}" controls autoplay playsinline></video>${badge && html`<span class="gallery-badge">▶ ${badge}</span>`}`
}

function detailsOf(item: GalleryItem): Markup {
  const { prompt, createdAt, model, meta, settings } = item
  // The stored facts come first, then what the settings tell, then a dash. For a picture,
  // `noteSize` replaces them once it has loaded.
  const facts = meta || metaOf134(findModel(model), settings) || '—'
  const pairs = Object.entries(settings).map(([key, value]) => [settingLabel134(key), settingValueLabel134(key, value)])
  const at = new Date(createdAt)
  return html`
    <p class="gallery-words">${prompt}</p>
    <p>${genGalleryModelLabel137(item)} · <span data-size>${facts}</span></p>
    <dl>${(pairs.length > 0 ? pairs : [['Settings', 'Default']]).map(([name, value]) => html`<dt>${name}</dt><dd>${value}</dd>`)}</dl>
    <p>${genTimeAgo137(createdAt)} · <time datetime="${at.toISOString()}">${at.toLocaleString()}</time></p>`
}

/**
 * After a failure the button says "Open file", because `download` then opens the address in place
 * of saving once more.
 */
const saveWords = { saving: 'Saving…', saved: 'Saved ✓', failed: 'Open file' } as const

function actionsOf(item: GalleryItem): Markup {
  const short = genShortPrompt137(item.prompt)
  // Looked up by run where there is one, so results with the same `runId` share one state.
  const how = saves.get(saveKey(item))
  return html`
    <button type="button" class="button" data-do="reuse" aria-label="Reuse prompt and settings — ${short}">${icon('retry')} Reuse</button>
    <button type="button" class="button" data-do="copy" aria-label="Copy prompt — ${short}">${icon('copy')} <span>Copy prompt</span></button>
    ${item.url && html`<button type="button" class="button" data-do="download" aria-label="Download run — ${short}" ${how === 'saving' && html`disabled`}>${icon('download')} ${how ? saveWords[how] : 'Download'}</button>`}
    ${item.url && html`<button type="button" class="button" data-do="chat">${icon('chat')} Add to chat</button>`}
    <button type="button" class="button quiet" data-do="close">Close</button>`
}

/** As it was delivered, which may be another size than was asked for. */
function noteSize({ naturalWidth: width, naturalHeight: height }: HTMLImageElement): void {
  // A picture may load after the viewer has closed, and then there is nowhere to write. A size of
  // 0 leaves the earlier facts in place.
  const size = open?.dialog.querySelector('[data-size]')
  if (size && width && height) size.textContent = `${width} × ${height}`
}

/**
 * Stops at both ends and doesn't wrap around: from place 0 a step of -1 reads `items[-1]`, which
 * is undefined, and nothing happens.
 */
export function genGalleryViewerStep137(by: -1 | 1): void {
  const next = open?.items[open.items.indexOf(open.current) + by]
  if (!open || !next) return
  open.current = next
  draw()
  // Painting may have disabled the arrow that was pressed. The focus has to stay inside the
  // dialog, or `onKey` would hear no further arrow keys.
  open.dialog.querySelector<HTMLElement>('[data-do=close]')?.focus()
}

/**
 * The keys are the values of `data-do` in the markup. A new button needs an entry here, or its
 * press does nothing.
 */
const acts: Readonly<Record<string, (item: GalleryItem, button: HTMLElement) => unknown>> = {
  previous: () => genGalleryViewerStep137(-1),
  next: () => genGalleryViewerStep137(1),
  close: genGalleryViewerClose137,
  reuse(item) {
    // Removed at once and without the animation, so that the dialog is gone before the prompt is
    // taken up elsewhere.
    genGalleryCloseViewer137()
    genGalleryReuse137(item)
  },
  async copy({ prompt }, button) {
    const words = button.querySelector('span')!
    if (!(await copyText(prompt))) return
    words.textContent = 'Copied ✓'
    setTimeout(() => {
      words.textContent = 'Copy prompt'
    }, copiedMs)
  },
  download: (item) => void download(item),
  chat(item) {
    genGalleryCloseViewer137()
    addToChat(item)
  },
}

function onClick({ target }: MouseEvent): void {
  // The press may land on the icon or the words within a button, so the button is searched for
  // upwards. The dialog itself is the target only beside the sheet, and that closes it.
  const button = (target as Element).closest<HTMLElement>('[data-do]')
  if (target === open?.dialog) genGalleryViewerClose137()
  else if (open && button) acts[button.dataset.do!]?.(open.current, button)
}

function onKey(event: KeyboardEvent): void {
  const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key] as -1 | 1 | undefined
  // A focused video keeps the arrow keys for itself, as players use them for seeking. Other keys
  // leave here too, before their default is prevented.
  if (!by || (event.target as Element).matches('video')) return
  event.preventDefault()
  genGalleryViewerStep137(by)
}

async function download(item: GalleryItem): Promise<void> {
  const key = saveKey(item)
  // The entry "failed" isn't removed here, so each further press opens the file again.
  if (saves.get(key) === 'failed') {
    window.open(item.url, '_blank', 'noopener')
    return
  }
  // Writes the state first and paints afterwards. Only the row of actions is painted, so a playing
  // video isn't disturbed, and it is painted for the item shown now, which may be another one than
  // the one being saved.
  const become = (how: 'saving' | 'saved' | 'failed' | null) => {
    if (how) saves.set(key, how)
    else saves.delete(key)
    const actions = open?.dialog.querySelector('.gallery-actions')
    if (open && actions) paint(actions, actionsOf(open.current))
    repaint()
  }
  become('saving')
  const isSaved = await genSaveFile137(item.url, genFileName137(item, item.index))
  become(isSaved ? 'saved' : 'failed')
  if (isSaved) setTimeout(() => become(null), savedMs)
}

/** At once. With its dialog goes a video that plays. */
export function genGalleryCloseViewer137(): void {
  // `open` is emptied before the layer is lowered, so a call that comes back here meanwhile finds
  // nothing left to close.
  const closed = open
  open = null
  closed?.lower()
  closed?.dialog.remove()
}

/**
 * Only marks the dialog and leaves the removal to whichever comes first, the end of the animation
 * or the timer. The mark makes a second press harmless.
 */
export function genGalleryViewerClose137(): void {
  const closing = open
  if (!closing || closing.dialog.dataset.closing) return
  closing.dialog.dataset.closing = 'true'
  // Runs up to twice, and another viewer may have been opened in between. The comparison keeps the
  // late call from closing that one.
  const finish = () => open === closing && genGalleryCloseViewer137()
  closing.dialog.addEventListener('animationend', finish, { once: true })
  setTimeout(finish, exitMs)
}
