/*
 * Draws the files waiting in the composer as a row of tiles and handles the buttons on them.
 * `renderPreview` turns `attachedFiles` into markup and keeps a copy of the list per box; the
 * buttons carry only a place number, which is looked up in that copy. Removing a file changes the
 * shared list, lets go of what the file held and draws again. The size of tiles for sent files is
 * worked out here too, apart from the rest.
 */
import { composerField } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { shows } from '#core/shows'
import { releaseAttachmentZip20 } from '#files/archives/zip'
import { type Attachment, attachedFiles, reading } from '#files/attachment'
import { attachmentStatsLine65 } from '#files/found-in-file'
import { vxReadErrorText20 } from '#files/read-errors'
import { forgetUnread } from '#files/unread-files'
import { keepWaiting } from '#files/waiting-files'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { findId, onPress } from '#kit/page'
import { renew } from '#kit/renew'
import { pickedModelReadsImages160 } from '#models/picked-model'
import { previewIcon76 } from '#render/file-cards'

shows(renderPreview)

/** Shows the files that wait in the composer, each with how far it could be read. */
export function renderPreview(): void {
  keepWaiting()
  const box = findId('filePreview')
  // With nothing attached there is still work to do if tiles were drawn before: the box has to be
  // emptied after the last removal.
  if (!box || (attachedFiles.length === 0 && !drawn.get(box)?.length)) return
  // Must come before `drawn.set`, because `wire` takes an entry in `drawn` as the sign that the
  // box already has its handlers.
  wire(box)
  const before = drawn.get(box)?.length ?? 0
  // A copy, so that the place numbers in the markup keep pointing at the files they were drawn for
  // when the list is spliced later.
  drawn.set(box, [...attachedFiles])
  const hasPicture = attachedFiles.some(({ dataUrl }) => dataUrl)
  // Only a plain `false` brings the note; any other answer keeps quiet.
  const isBlind = hasPicture && pickedModelReadsImages160() === false
  // Too long for a tile, and the same for each recording.
  const notes = new Set([
    isBlind && "This model can't read images.",
    ...attachedFiles.map(({ audioError117 }) => audioError117),
  ])
  renew(
    box,
    html`${attachedFiles.length > 0 && html`<ul class="tiles">${attachedFiles.map(tile)}</ul>`}${[...notes].map(
      (note) => note && html`<p class="tiles-note" role="status">${note}</p>`,
    )}${
      attachedFiles.some(({ needsEars }) => needsEars) &&
      html`<button type="button" class="button tiles-deed" data-connect-ears>Connect a server</button>`
    }`,
  )
  // A new tile may stand beyond the edge.
  const list = box.querySelector('.tiles')
  // Only when the list has grown: a removal or a change of status leaves the scroll position
  // alone.
  if (list && attachedFiles.length > before) list.scrollLeft = list.scrollWidth
}

function tile(file: Attachment, place: number): Markup {
  const { name, dataUrl, status, readError20, unsupportedType } = file
  const line = lineOf(file)
  // The longer reason goes into the title of the line, so it shows only where `line` is not null.
  const reason = unsupportedType || (status === 'unreadable' && readError20 && vxReadErrorText20(readError20))
  return html`<li class="tile"><div class="tile-view">${
    dataUrl && html`<img src="${dataUrl}" alt="${name || 'Attached image'}">`
  }${
    file.audio && file.file
      ? html`<button type="button" class="tile-play" data-hear="${place}" title="Listen" aria-label="Listen to ${name}">${icon('play')}</button>`
      : html`<span class="tile-kind" aria-hidden="true">${previewIcon76(file)}</span>`
  }${
    status === 'loading' &&
    html`<span class="tile-loading" role="status"><span class="spinner" aria-hidden="true"></span>${statusOf(file)}</span>`
  }<button type="button" class="tile-remove" data-remove="${place}" title="Remove" aria-label="Remove ${name || 'file'}">${icon('close')}</button></div><span class="tile-name" title="${name}" dir="auto">${name || 'Unnamed file'}</span>${
    line &&
    html`<span class="tile-line${line.isError && ' error'}"${reason && html` title="${reason}"`}>${line.text}</span>`
  }</li>`
}

/**
 * The order decides: loading and failure hide all else, and an archive read in part names its
 * count before the general sentence for partial files is reached. An empty string means there is
 * nothing special to say.
 */
function statusOf(file: Attachment): string {
  const { status, stage, error, readError20, readPartial20, zipKey, warn, truncated } = file
  if (status === 'loading') return stage || 'Reading…'
  if (status === 'error') return error || 'Failed'
  // Who has a phone can't hover to read why.
  const cure = readError20 === 'heic-unreadable' ? ' — send it as JPG' : ''
  if (status === 'unreadable') return `Attached, not read${cure}`
  if (readPartial20 && zipKey) return `${membersOf(file)} · read in part`
  if (readPartial20) return 'Partial — some pages could not be read'
  if (zipKey) return `${membersOf(file)}`
  return warn || (truncated ? 'Partial' : '')
}

/**
 * An archive without a manifest counts as empty and reads "0 files".
 */
function membersOf({ zipManifest = [] }: Attachment): string {
  return zipManifest.length === 1 ? '1 file' : `${zipManifest.length} files`
}

/** A check mark stands only where something has been read. */
function lineOf(file: Attachment): { text: string; isError?: true } | null {
  const { status, warn, readPartial20, zipKey, truncated } = file
  const text = statusOf(file)
  if (status === 'error') return { text: `× ${text}`, isError: true }
  if (status === 'unreadable') return { text: `! ${text}` }
  if (file.unsupportedType && status === 'ready') return { text: '! Attached, not read' }
  // A warning outranks the check marks below. While the file is loading, the stage is shown
  // instead of the warning, so "Slow" with the stage "Unzipping…" reads "⚠ Unzipping…".
  if (warn) return { text: `⚠ ${status === 'loading' ? text : warn}`, isError: true }
  if (status === 'loading') return null
  if (readPartial20 || zipKey) return { text: `✓ ${text}` }
  if (truncated) return { text: '✓ Partial' }
  if (status !== 'ready') return null
  // Only the first two parts fit. An empty line splits into one empty part, which the filter
  // drops, leaving a bare "✓ Ready".
  const found = attachmentStatsLine65(file).split(' · ').slice(0, 2)
  return { text: ['✓ Ready', ...found.filter(Boolean)].join(' · ') }
}

/** The files as the box shows them: the list may have changed since. */
const drawn = new WeakMap<HTMLElement, Attachment[]>()

function wire(box: HTMLElement): void {
  if (drawn.has(box)) return
  onPress(box, {
    'data-connect-ears': () => late.openEarsForm?.(),
    'data-hear': (place) => void hear(drawn.get(box)?.[Number(place)]),
    'data-remove': (place) => {
      const file = drawn.get(box)?.[Number(place)]
      if (!file) return
      // Draws again before it returns, so the buttons queried next are those that remain. Taking
      // out place 2 of three leaves two, and min(2, 1) focuses the last; with none left the index
      // is -1 and the composer's field gets the focus.
      remove(file)
      // Whoever removes several with the keys goes on with the next.
      const buttons = box.querySelectorAll<HTMLElement>('[data-remove]')
      ;(buttons[Math.min(Number(place), buttons.length - 1)] ?? composerField())?.focus()
    },
  })
}

/**
 * The address is given back only after the preview's promise has settled, as the preview needs it
 * until then.
 */
async function hear({ file, name }: Partial<Attachment> = {}): Promise<void> {
  if (!file) return
  const address = URL.createObjectURL(file)
  await late.openFilePreview?.(name ?? file.name, address)
  URL.revokeObjectURL(address)
}

function remove(file: Attachment): void {
  // Found by identity. A file no longer in the list is not spliced, but the rest of the clearing
  // up still runs.
  const place = attachedFiles.indexOf(file)
  if (place >= 0) attachedFiles.splice(place, 1)
  // Set before the abort, so that whatever the abort sets off can already see the mark.
  file.removed20 = true
  reading.get(file)?.abort()
  void forgetUnread([file])
  const { attachmentId20, zipKey } = file
  if (attachmentId20) {
    void guard('Releasing the text of a file', async () => late.fileStore20?.releaseRef?.(attachmentId20) ?? null, null)
  }
  // Runs after the splice, so the file doesn't count itself. Two attachments may share one
  // archive, and the last to go releases it.
  if (zipKey && !attachedFiles.some((one) => one.zipKey === zipKey)) releaseAttachmentZip20(zipKey)
  renderPreview()
}

/** Up to how many sent files stand in which part of the usual size. */
const sizes = [
  [2, 1],
  [3, 0.85],
  [4, 0.75],
  [6, 0.64],
  [8, 0.56],
  [12, 0.48],
] as const

/** The more files a message has, the smaller they are shown. */
export function tileSizeFor76(count: number, base: number): number {
  // Takes the first step that is large enough, so the steps must stay in rising order. Seven files
  // fall under 8: 88 × 0.56 = 49.28, so 49. More than twelve get 0.42.
  const [, part] = sizes.find(([most]) => count <= most) ?? [0, 0.42]
  return Math.round(base * part)
}
