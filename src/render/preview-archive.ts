/*
 * Shows an archive inside the preview sheet, first as a list of names, then one file at a time.
 * `openArchive` keeps the packed bytes and the names on the preview; `openZipEntry53` unpacks a
 * single file from those bytes, and `renderZipList53` leads back to the list by clearing `entry`.
 * After slow steps `isWanted` is asked again, so that an overtaken request doesn't paint over a
 * newer one.
 */
import { guard } from '#core/guard'
import { zipMemberName76 } from '#files/archives/member-name'
import { fmtBytes } from '#files/byte-size'
import { mimeForName } from '#files/downloads'
import { libraries, loadZipReader20 } from '#files/libraries'
import { isTextFileName } from '#files/text-endings'
import { icon } from '#kit/icons'
import { html, paint } from '#kit/markup'
import { byId } from '#kit/page'
import { offerTranslation, put, readText, releaseAddress, say, showContent } from '#render/preview-body'
import { beginShowing, type FilePreview, filePreview, type ZipEntry } from '#render/preview-state'

/** Lists what the archive holds. None of it is unpacked. */
export async function openArchive(preview: FilePreview, blob: Blob, isWanted: () => boolean): Promise<void> {
  const hasReader = await loadZipReader20()
  if (!isWanted()) return
  if (!hasReader) return say(preview, 'Zip preview is unavailable here — Download still works.')
  const archive = new Uint8Array(await blob.arrayBuffer())
  const names: string[] = []
  // The filter serves to collect names: it refuses every file, so nothing is decompressed. Names
  // ending in "/" are folders and are left out.
  await unpack(archive, (name) => {
    if (!name.endsWith('/')) names.push(name)
    return false
  })
  if (!isWanted()) return
  if (names.length === 0) return say(preview, 'The zip is empty.')
  // Both are set before the list is drawn, which returns early without `zipEntries`. The bytes
  // stay packed for later reads.
  preview.zipObj = archive
  preview.zipEntries = names.map((name) => ({ name }))
  renderZipList53()
}

/** The files of the archive that is open. Each can be looked at by itself. */
export function renderZipList53(): void {
  const preview = filePreview
  if (!preview?.zipEntries) return
  beginShowing(preview)
  releaseAddress(preview)
  // Has to be looked up before `entry` is cleared. It lets the focus return to the row the user
  // came from; with no entry it is -1, which matches no row.
  const last = preview.zipEntries.findIndex(({ name }) => name === preview.entry?.name)
  preview.entry = null
  preview.translatedText76 = null
  // On the list, the names themselves are the text of the preview, one to a line.
  preview.text = preview.zipEntries.map(({ name }) => name).join('\n')
  offerTranslation(false)
  byId('fileSheetName').textContent = preview.name
  put(
    preview,
    html`<ul class="viewer-files">${preview.zipEntries.map(
      ({ name, size }, place) =>
        html`<li><button type="button" class="row" data-zip-entry="${place}">${icon('file')}<span class="row-text" dir="auto">${name}</span><span class="row-end">${size === undefined ? '›' : fmtBytes(size)}</span></button></li>`,
    )}</ul><p class="viewer-note">Tap a file to preview it on its own — Download, Copy and Share then act on that one file. While you are on this list, the ⋯ menu still acts on the whole ZIP.</p>`,
  )
  byId('fileSheetBody').querySelector<HTMLElement>(`[data-zip-entry="${last}"]`)?.focus()
}

/** Shows one file of the archive by itself. */
export async function openZipEntry53(place: number): Promise<void> {
  const preview = filePreview
  // `place` is the index that the row carries in `data-zip-entry`. One out of range finds no
  // member, and nothing happens.
  const member = preview?.zipEntries?.[place]
  if (!preview || !member) return
  const isWanted = beginShowing(preview)
  paint(byId('fileSheetBody'), html`<p class="viewer-note">Loading ${member.name}…</p>`)
  const bytes = await guard('Reading a file of an archive', () => read(preview, member), null)
  const isText = bytes && (isTextFileName(member.name) || bytes.type.startsWith('text/'))
  const text = isText ? await readText(bytes) : null
  // Until here only the loading note was painted. The preview's own fields change after this
  // check, so a slow read can't replace an entry opened later.
  if (!isWanted()) return

  releaseAddress(preview)
  offerTranslation(Boolean(text?.trim()))
  byId('fileSheetName').textContent = member.name
  if (bytes) {
    // The heading shows the full path, but the saved name starts from its last part:
    // "docs/a/plan.txt" gives "plan.txt".
    const saveName = zipMemberName76(member.name.split('/').at(-1)!)
    preview.entry = { name: member.name, saveName, blob: bytes, text: text ?? '', translatedText76: null }
    await showContent(preview, preview.entry, bytes, isWanted)
  } else {
    say(preview, 'That file could not be read from the ZIP.', true)
  }
  // `showContent` was awaited too, so the focus moves only if this entry is still wanted.
  if (isWanted()) byId('zipBack53').focus({ preventScroll: true })
}

async function read({ zipObj }: FilePreview, { name, body }: ZipEntry): Promise<Blob | null> {
  const type = mimeForName(name)
  // A body that is already there is used without touching the archive. The test is for undefined,
  // so an empty body counts as well.
  if (body !== undefined) return new Blob([body], { type })
  const files = zipObj && (await unpack(zipObj, (one) => one === name))
  const bytes = files?.[name]
  // An empty file still gives a blob, since a byte array of length zero is truthy. Null means that
  // the name wasn't found or there is no archive.
  return bytes ? new Blob([bytes as Uint8Array<ArrayBuffer>], { type }) : null
}

/** Unpacks the files that are wanted, and no others. */
function unpack(archive: Uint8Array, isWanted: (name: string) => boolean): Promise<Record<string, Uint8Array>> {
  // Turns the callback into a promise. The library must be loaded before, which `openArchive` sees
  // to before it stores `zipObj`. An error rejects, and each caller has to deal with it.
  return new Promise((resolve, reject) => {
    libraries.zip!.unzip(archive, { filter: ({ name }) => isWanted(name) }, (error, files) =>
      error ? reject(error) : resolve(files),
    )
  })
}
