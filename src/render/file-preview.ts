/*
 * Runs the sheet that shows one file at a time over the chat. Opening records a new preview in
 * shared state, paints a loading note, then finds the bytes and passes them to the archive or the
 * content view. Since finding them takes time, each opening holds a check that tells it whether it
 * is still the wanted one. Listeners are tied once to each sheet element and act on the preview
 * that is current when they fire. Closing undoes it all: address, state, content and layer.
 */
import { late } from '#core/late'
import type { Message } from '#core/records'
import { blobRegistry } from '#files/blobs'
import { raise } from '#kit/layers'
import { html, paint } from '#kit/markup'
import { closeMenu, openMenu } from '#kit/menus'
import { byId, findId, onPress } from '#kit/page'
import { setLabel } from '#kit/say-for'
import { copyShown, downloadShown, shareShown, translateShown } from '#render/preview-actions'
import { openArchive, openZipEntry53, renderZipList53 } from '#render/preview-archive'
import { offerTranslation, orSayWhy, releaseAddress, say, showContent } from '#render/preview-body'
import { beginShowing, type FilePreview, filePreview, type PreviewOptions, setFilePreview } from '#render/preview-state'

/** Shows what a file holds, over the chat. What can be done with it stands in the menu of the sheet. */
export async function openFilePreview(
  name: string,
  url: string | null,
  msg: Message | null = null,
  onSaved: (() => void) | null = null,
  { zipFiles, makeBlob, file }: PreviewOptions = {},
): Promise<void> {
  const sheet = findId('fileSheet')
  const body = findId('fileSheetBody')
  if (!sheet || !body) return
  wire(sheet, body)
  // The former preview is let go of while it is still the current one; after the next assignment
  // nothing here would point to its address.
  if (filePreview) releaseAddress(filePreview)
  const preview: FilePreview = {
    ...{ name: name || 'file', url, msg, onSaved, makeBlob: makeBlob ?? null, file: file ?? null },
    ...{ blob: null, text: '', translatedText76: null },
    ...{ ownUrl: null, zipEntries: null, zipObj: null, entry: null },
  }
  setFilePreview(preview)
  const isWanted = beginShowing(preview)
  byId('fileSheetName').textContent = name || 'File'
  paint(body, html`<p class="viewer-note">Loading preview…</p>`)
  show(sheet)
  void late.VexoraViewer105?.bindViewer105()
  setLabel(byId('fileDownloadBtn'), 'Download')
  offerTranslation(false)

  if (zipFiles) {
    const encoder = new TextEncoder()
    // Counts bytes, not characters: "é" has length 1 but takes 2 bytes. An entry without a body
    // counts as 0.
    const sizeOf = (content: string | Uint8Array = '') =>
      typeof content === 'string' ? encoder.encode(content).length : content.length
    preview.zipEntries = zipFiles.map((one) => ({ ...one, size: sizeOf(one.body) }))
    return renderZipList53()
  }
  const blob = await bytesAt(url)
  // Another file may have been opened, or the sheet closed, during the wait; going on would write
  // over what is there now.
  if (!isWanted()) return
  if (!blob) {
    return say(
      preview,
      'This file was created in an earlier session, so Vexora no longer holds it in memory. Ask for it again and it will be recreated — Download and Share need the live file.',
    )
  }
  preview.blob = blob
  // Either sign is enough, since a held blob may have no type and a fetched one may have a name
  // without .zip.
  const isArchive = /\.zip$/i.test(preview.name) || blob.type.includes('zip')
  if (isArchive) await orSayWhy(preview, isWanted, () => openArchive(preview, blob, isWanted))
  else await showContent(preview, preview, blob, isWanted)
}

/**
 * Looks among the blobs held by the page first, then fetches. No address, a refused answer and a
 * network error all end as null, which the caller explains in the sheet.
 */
async function bytesAt(url: string | null): Promise<Blob | null> {
  if (!url) return null
  const held = blobRegistry.get(url)
  if (held) return held
  try {
    const answer = await fetch(url)
    return answer.ok ? await answer.blob() : null
  } catch {
    return null
  }
}

/**
 * Takes the sheet's layer down again. It is set exactly while the sheet is raised.
 */
let lower: (() => void) | undefined

function show(sheet: HTMLElement): void {
  closeMenu()
  byId('fileScrim').classList.remove('hidden')
  sheet.classList.remove('hidden')
  // Back and Escape lead from a file of an archive to the others first.
  lower ??= raise(sheet, { close: () => (findId('zipBack53') ? renderZipList53() : closeFileSheet()), focus: sheet })
}

export function closeFileSheet(): void {
  closeMenu()
  if (filePreview) releaseAddress(filePreview)
  setFilePreview(null)
  findId('fileScrim')?.classList.add('hidden')
  const sheet = findId('fileSheet')
  sheet?.classList.add('hidden')
  // What it showed may be large.
  if (sheet) paint(byId('fileSheetBody'), [])
  lower?.()
  lower = undefined
}

/**
 * Keyed by element, so a sheet in a newly built page is wired anew, while reopening the same one
 * does not double its listeners.
 */
const wired = new WeakSet<HTMLElement>()

function wire(sheet: HTMLElement, body: HTMLElement): void {
  if (wired.has(sheet)) return
  wired.add(sheet)
  const scrim = byId('fileScrim')
  // Clicks from inside bubble up to the scrim, so just those that land on the scrim itself close
  // the sheet.
  scrim.addEventListener('click', ({ target }) => target === scrim && closeFileSheet())
  byId('fileClose').addEventListener('click', closeFileSheet)
  byId('fileMenuBtn').addEventListener('click', toggleMenu)
  // Listens on the body because its rows are painted anew. The attribute's value is the entry's
  // place in the list, as text.
  onPress(body, {
    'data-zip-entry': (place) => void openZipEntry53(Number(place)),
    'data-viewer-back': renderZipList53,
  })
  const actions = {
    fileCopyBtn: copyShown,
    fileTranslateBtn: translateShown,
    fileShareBtn: shareShown,
    fileDownloadBtn: downloadShown,
  }
  for (const [id, act] of Object.entries(actions)) {
    const button = byId<HTMLButtonElement>(id)
    button.addEventListener('click', () => void act(button))
  }
}

/** It stays open after a press, since its rows say how it went. */
function toggleMenu(): void {
  const menu = byId('fileMenu')
  const button = byId('fileMenuBtn')
  // Read before closeMenu, which would hide an open menu and make every press look like a request
  // to open it.
  const isOpen = !menu.classList.contains('hidden')
  closeMenu()
  if (isOpen) return
  menu.classList.remove('hidden')
  button.ariaExpanded = 'true'
  openMenu(menu, button, () => {
    menu.classList.add('hidden')
    button.ariaExpanded = 'false'
  })
}
