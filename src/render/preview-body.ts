/*
 * Shows the content of a file in the preview sheet. `showContent` chooses a kind by name or type
 * and runs it inside `orSayWhy`, and the kinds paint through `put`, which fills the body of the
 * sheet. Kinds that wait for bytes ask `isWanted` before they paint, so that a late result doesn't
 * replace what was opened since. Text that was read stays in `item.text` for the other actions,
 * and the address of a picture, sound or video stays in `preview.ownUrl` until `releaseAddress`
 * revokes it.
 */
import { asDocument } from '#files/as-document'
import { atDesk } from '#files/desk/call'
import { asFile, mimeForName } from '#files/downloads'
import { html, type Markup, paint } from '#kit/markup'
import { byId } from '#kit/page'
import { setLabel } from '#kit/say-for'
import { fmt } from '#render/markdown'
import { renderPdfPages54 } from '#render/pdf-pages'
import type { FilePreview, PreviewItem } from '#render/preview-state'

const longestShown = 60_000
const signsLookedAt = 4096

interface Showing {
  preview: FilePreview
  item: PreviewItem
  blob: Blob
  isWanted(): boolean
}

interface Kind {
  ending: RegExp
  type?: RegExp
  show(showing: Showing): unknown
}

/** The first that fits. An archive in an archive fits none. */
const kinds: Kind[] = [
  { ending: /\.pdf$/, type: /pdf/, show: showPdf },
  {
    ending: /\.(?:png|jpe?g|gif|webp|svg)$/,
    type: /^image\//,
    show: (showing) => put(showing.preview, html`<img src="${addressOf(showing)}" alt="file preview">`),
  },
  {
    ending: /\.(?:mp3|wav|ogg|m4a|aac|flac)$/,
    type: /^audio\//,
    show: (showing) => put(showing.preview, html`<audio controls src="${addressOf(showing)}"></audio>`),
  },
  {
    ending: /\.(?:mp4|webm|mov|m4v)$/,
    type: /^video\//,
    show: (showing) => put(showing.preview, html`<video controls playsinline src="${addressOf(showing)}"></video>`),
  },
  { ending: /\.(?:docx|xlsx|pptx)$/, show: showOffice },
]

/** Fills the sheet with what a file holds. */
export async function showContent(
  preview: FilePreview,
  item: PreviewItem,
  blob: Blob,
  isWanted: () => boolean,
): Promise<void> {
  const name = item.name.toLowerCase()
  // The order of `kinds` decides, not the quality of the match: "scan.PDF" with the type image/png
  // is shown as a PDF, since its ending already fits the first kind. What fits none, such as
  // "notes.txt", goes to `showText`.
  const kind = kinds.find((one) => one.ending.test(name) || one.type?.test(blob.type))
  await orSayWhy(preview, isWanted, async () => (kind?.show ?? showText)({ preview, item, blob, isWanted }))
}

/** A file that is broken or in no form that is known here can still be saved. */
export async function orSayWhy(
  preview: FilePreview,
  isWanted: () => boolean,
  work: () => Promise<unknown>,
): Promise<void> {
  try {
    await work()
  } catch {
    // A failure that comes after the sheet has moved on is dropped, or it would cover the newer
    // content.
    if (isWanted()) say(preview, 'Preview failed for this file — Download still works.')
  }
}

/** Puts something into the sheet; a file out of an archive has the way back to the others above it. */
export function put(preview: FilePreview, content: Markup, hasBack = preview.entry !== null): void {
  const back =
    hasBack &&
    html`<button type="button" id="zipBack53" class="button quiet viewer-back" data-viewer-back>← All files</button>`
  paint(byId('fileSheetBody'), html`${back}${content}`)
}

export function say(preview: FilePreview, words: string, hasBack?: boolean): void {
  // An omitted `hasBack` is handed on as undefined, so the default of `put` still applies.
  put(preview, html`<p class="viewer-note">${words}</p>`, hasBack)
}

/** Longer ones are cut: `rest` says so to the reader. */
export function putText(preview: FilePreview, text: string, rest = ''): void {
  // Exactly 60,000 signs are shown whole and without `rest`; of 60,001 the last is left out and
  // `rest` follows.
  const isCut = text.length > longestShown
  put(
    preview,
    html`<pre class="viewer-text" dir="auto" tabindex="0">${text.slice(0, longestShown)}${isCut && rest}</pre>`,
  )
}

export const trimmed = '\n… (preview trimmed — Download gives the full file)'

/** Null for what is no text. */
export async function readText(blob: Blob): Promise<string | null> {
  const text = await blob.text()
  // A NUL among the first 4096 signs marks the file as binary; one further on goes unnoticed. An
  // empty file gives an empty string, which counts as text.
  return text.slice(0, signsLookedAt).includes('\0') ? null : text
}

export function offerTranslation(isOffered: boolean): void {
  const button = byId<HTMLButtonElement>('fileTranslateBtn')
  button.classList.toggle('hidden', !isOffered)
  // The same button serves one file after another, so what a former translation did to its state
  // and label is undone here.
  button.disabled = false
  setLabel(button, 'Translate')
}

export function releaseAddress(preview: FilePreview): void {
  if (preview.ownUrl) URL.revokeObjectURL(preview.ownUrl)
  // Cleared so that a second call revokes nothing.
  preview.ownUrl = null
}

/** Browsers draw a vector picture only when its type says that it is one. */
function addressOf({ preview, item, blob }: Showing): string {
  const known = /^(?:image|audio|video)\//.test(blob.type)
  // There is room for one address only, so the former has to be revoked before its place is taken.
  releaseAddress(preview)
  // A blob with a media type is used as it is. Any other, say "logo.svg" without a type, is
  // wrapped in a new one whose type comes from the name.
  preview.ownUrl = URL.createObjectURL(known ? blob : new Blob([blob], { type: mediaType(item.name) }))
  return preview.ownUrl
}

function mediaType(name: string): string {
  const type = mimeForName(name)
  return type === 'text/plain' ? '' : type
}

async function showPdf({ preview, blob, isWanted }: Showing): Promise<void> {
  const bytes = new Uint8Array(await blob.arrayBuffer())
  // The sheet may have been closed or refilled while the bytes were read.
  if (!isWanted()) return
  put(preview, html`<div class="viewer-pages"></div>`)
  // The pages go into the element that `put` has just painted, so the two steps can't change
  // places.
  await renderPdfPages54(bytes, byId('fileSheetBody').querySelector('.viewer-pages')!)
}

const noPreview = 'No preview for this file type — Download saves it as-is.'

async function showOffice({ preview, item, blob, isWanted }: Showing): Promise<void> {
  // All three endings have four letters, so "Report.DOCX" gives "docx". An ending of another
  // length would need another way to be cut off.
  const ending = item.name.slice(-4).toLowerCase() as 'docx' | 'xlsx' | 'pptx'
  const read = {
    docx: (file: File) => atDesk('readWord', [file]),
    xlsx: (file: File) => atDesk('readSheets', [file, navigator.language]),
    pptx: (file: File) => atDesk('readSlides', [file]),
  }[ending]
  const result = await read(asFile(blob, item.name))
  if (!isWanted()) return
  if (!result.ok) return say(preview, result.error || noPreview)
  item.text = result.text
  // Only the shown part is cut; `item.text` keeps the whole text.
  const { text } = asDocument(item.name, item.text.slice(0, longestShown))
  put(preview, html`<div class="reading" dir="auto" tabindex="0">${fmt(text, { outsideText: true })}</div>`)
  // A file out of an archive gets no offer of translation here.
  if (!preview.entry) offerTranslation(true)
}

/** Of a file in an archive it is known already whether it can be read as text. */
async function showText({ preview, item, blob, isWanted }: Showing): Promise<void> {
  if (preview.entry) {
    if (item.text) return putText(preview, item.text, trimmed)
    return say(preview, 'No preview for this kind of file — Download saves it as-is.')
  }
  const text = await readText(blob)
  if (!isWanted()) return
  // Compared with null, because an empty text is still shown as text.
  if (text === null) return say(preview, noPreview)
  item.text = text
  putText(preview, text, trimmed)
  offerTranslation(true)
}
