import type { SentFile } from '#chats/messages/message-fields'
import type { Message } from '#core/records'

/** What the actions of the preview sheet work on: the file, or the one out of an archive that is shown by itself. */
export interface PreviewItem {
  name: string
  /** The name that it's saved and shared under, where that differs. */
  saveName?: string
  blob: Blob | null
  /** Empty for what can't be read as text. */
  text: string
  translatedText76: string | null
  /** Or is being saved. A second tap saves it no second time, while the next file can be saved at once. */
  isJustSaved?: true
}

/** A file in an archive. Those that exist in memory alone bring their content along. */
export interface ZipEntry {
  name: string
  body?: string | Uint8Array<ArrayBuffer>
  size?: number
}

export interface PreviewOptions {
  /** An archive that is made only when somebody wants to have it. */
  zipFiles?: ZipEntry[] | undefined
  /** Makes the bytes of a file that the page doesn't hold. */
  makeBlob?: (() => Promise<Blob | null>) | undefined
  /** The entry of the message that the file is, for Delete. */
  file?: SentFile | undefined
}

export interface FilePreview extends PreviewItem {
  url: string | null
  msg: Message | null
  /** Runs once the whole file has been saved. */
  onSaved: (() => void) | null
  makeBlob: (() => Promise<Blob | null>) | null
  file: SentFile | null
  /** The address under which the sheet shows a picture, sound or video. */
  ownUrl: string | null
  zipEntries: ZipEntry[] | null
  /** The archive, of which a file is unpacked when it is opened. */
  zipObj: Uint8Array | null
  entry: PreviewItem | null
}

/** What the sheet shows; null while it is closed. */
export let filePreview: FilePreview | null = null

export function setFilePreview(preview: FilePreview | null): void {
  filePreview = preview
}

export function itemOf(preview: FilePreview): PreviewItem {
  return preview.entry ?? preview
}

let lastShown = 0

/**
 * For work that fills the sheet after a wait: the answer says whether what it was begun for is still wanted, or the
 * sheet has been closed or shows something else by now.
 */
export function beginShowing(preview: FilePreview): () => boolean {
  lastShown += 1
  const mine = lastShown
  return () => filePreview === preview && lastShown === mine
}
