/*
 * Carries out copy, translate, share and download for the preview that is open. Each action takes
 * `filePreview` once at the press and lets `itemOf` choose what to act on, because the shared
 * state may change during an await. Copying and translating work on the item's text; sharing and
 * downloading get their bytes through `bytesOf`. The outcome is told on the pressed button.
 */
import { translateForUser } from '#chats/messages/translation'
import { guard } from '#core/guard'
import { save } from '#core/storage'
import { asFile, downloadBlob } from '#files/downloads'
import { isTextFileName } from '#files/text-endings'
import { copyText } from '#kit/clipboard'
import { notify20 } from '#kit/notices'
import { sayFor, setLabel } from '#kit/say-for'
import { canShareFile, handOn } from '#kit/share-sheet'
import { putText, trimmed } from '#render/preview-body'
import { type FilePreview, filePreview, itemOf, type PreviewItem } from '#render/preview-state'
import { messageOf } from '#rules/text'

// What the menu of the preview sheet does, with the file or with the one out of an archive that is shown.

const briefly = 1400

export function nameOf({ name, saveName }: PreviewItem): string {
  return saveName || name
}

/** All of the text, also where the sheet shows only its beginning. */
export async function copyShown(button: HTMLElement): Promise<void> {
  if (!filePreview) return
  const item = itemOf(filePreview)
  const isReadable = item.blob && isTextFileName(item.name)
  // A translation on show wins over the original. The blob is decoded only when there is no text
  // and the name is that of a text file.
  const text = item.translatedText76 || item.text || (isReadable ? await item.blob!.text() : '')
  if (!text) return sayFor(button, 'No text in file', briefly)
  sayFor(button, (await copyText(text)) ? 'Copied ✓' : 'Copy failed', briefly)
}

/** A second press brings the text itself back. */
export async function translateShown(button: HTMLButtonElement): Promise<void> {
  const preview = filePreview
  if (!preview || button.disabled) return
  const item = itemOf(preview)
  if (item.translatedText76) {
    item.translatedText76 = null
    setLabel(button, 'Translate')
    return putText(preview, item.text, trimmed)
  }
  // Another file may be opened while the translation runs. Comparing both preview and item keeps a
  // late result or error from being written over what is shown by then.
  const isShown = () => filePreview === preview && itemOf(preview) === item
  button.disabled = true
  setLabel(button, 'Translating…')
  try {
    const { text } = await translatePreviewText76(preview)
    if (!isShown()) return
    item.translatedText76 = text
    putText(preview, text, '\n… (preview trimmed)')
    setLabel(button, 'Show original')
  } catch (error) {
    if (!isShown()) return
    setLabel(button, 'Translate')
    notify20(messageOf(error) || 'Translation is unavailable right now.')
  } finally {
    if (isShown()) button.disabled = false
  }
}

export async function translatePreviewText76(
  preview: FilePreview,
): Promise<{ text: string; lang?: string; same?: boolean }> {
  const { text } = itemOf(preview)
  const translation = await translateForUser(text)
  if (!translation) throw new Error('There is no readable text to translate.')
  // `text` stands after the spread so that it replaces the translated one: with `same` set, the
  // original is returned unchanged.
  return { ...translation, text: (translation.same ? text : translation.text) ?? '' }
}

export async function shareShown(button: HTMLElement): Promise<void> {
  const preview = filePreview
  if (!preview) return
  const item = itemOf(preview)
  const blob = await bytesOf(preview, item)
  const file = blob && asFile(blob, nameOf(item))
  const text = item.text || nameOf(item)
  // Without bytes, or where this file can't be shared, the text goes out instead, or the name if
  // there is no text.
  const sheet = file && canShareFile(file) ? { files: [file] } : { text }
  if ((await handOn({ text, sheet })) === 'copied') sayFor(button, 'Copied ✓', briefly)
}

export async function downloadShown(button: HTMLElement): Promise<void> {
  const preview = filePreview
  const item = preview && itemOf(preview)
  if (!item || item.isJustSaved) return
  // A file out of an archive is an item of its own, so saving it doesn't mark the whole attachment
  // as saved.
  const isWhole = item === preview
  // Blocks further presses while saving and for 1.6 seconds after, as long as the outcome stands
  // on the button.
  item.isJustSaved = true
  setLabel(button, 'Saving…')
  const saved = await guard(
    'Saving a file from its preview',
    async () => {
      // With no blob to be had, the address of the preview is downloaded instead.
      const blob = (await bytesOf(preview, item)) ?? preview.url
      return blob ? downloadBlob(blob, nameOf(item)) : null
    },
    null,
  )
  if (saved?.ok && isWhole) noteSaved(preview)
  setLabel(button, 'Download')
  sayFor(button, saved?.ok ? 'Saved ✓' : 'Failed — retry', 1600)
  setTimeout(() => delete item.isJustSaved, 1600)
}

function noteSaved({ msg, name, onSaved }: FilePreview): void {
  if (msg) {
    msg.savedFiles = { ...msg.savedFiles, [name]: true }
    save()
  }
  onSaved?.()
}

/** The bytes of the whole file may have to be made first. */
export async function bytesOf(preview: FilePreview, item: PreviewItem): Promise<Blob | null> {
  // `makeBlob` makes the whole file, so an archive entry must never reach it: it would be saved
  // under the entry's name with the wrong bytes. A failure ends as null.
  if (item.blob || item !== preview) return item.blob
  return guard('Making a file for its preview', async () => (await preview.makeBlob?.()) ?? null, null)
}
