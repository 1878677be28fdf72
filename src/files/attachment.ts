import { newId } from '#core/ids'
import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'

/** A file in the composer, from the moment it is picked. The turn that sends it keeps a small copy on its message. */
export interface Attachment extends Found {
  name: string
  size?: number
  type?: string
  /** What is being done with it, while it loads. */
  stage?: string
  /** The file itself, as long as the page lives. */
  file?: File
  /** Under this name its text was stored before the page was loaded again. */
  storedBefore?: string
  /** What reads it hasn't come, and does once the connection is back. */
  awaitsConnection?: true
  /** The user has taken it out of the composer: whoever still reads it keeps nothing. */
  removed20?: boolean
}

/**
 * What a reader has found in a file. Places stand in the text, each on a line of its own where it begins: "[Page 3]",
 * "[Slide 2]", "[Section: Costs]", "[Project File: src/main.py]". Passages for a question are named after them.
 */
export interface Found {
  /**
   * Nothing means that it was read. "unreadable": it goes along, but nothing of it could be read, for the reason in
   * `readError20`. "error": it can't be sent, and `error` tells the user why.
   */
  status?: 'loading' | 'ready' | 'error' | 'unreadable'
  error?: string
  /** For its size, or for want of room. The error says what would help. */
  isRefused?: true
  /** A key of `readErrors` in `#files/read-errors`. */
  readError20?: string
  /** It can be sent, but the user should know this. */
  warn?: string
  /** A file of this kind is not read at all; the sentence says so. */
  unsupportedType?: string
  text?: string
  /** `text` is only how it begins: all of it lies in the store, since a page can't hold it without a pause. */
  textBegins?: true
  storageStatus20?: string
  contentLength20?: number
  /** Only the beginning was read. */
  truncated?: boolean
  /** Pages, slides or members are missing in the text. */
  readPartial20?: boolean
  /** What of it could not be read: names of members, or numbers of pages such as “3, 7”. */
  unreadParts?: string
  /** They stand in its text, and nobody sees them who opens the file. */
  unseenWords?: string
  /** Rows of a workbook that count, and that nobody sees. */
  unseenRows?: string
  /** Its text could not be taken out, though the kind has one. */
  pdfFailed?: boolean

  /** The picture, or the first frame of a video. */
  dataUrl?: string | null
  /** "sha256:…" of a picture's bytes. A file with text has the name of its stored text here. */
  attachmentId?: string | null
  attachmentId20?: string
  width?: number
  height?: number
  /** The type that a photo had before it was turned into JPEG. */
  convertedFrom76?: string
  imageOriented65?: boolean
  imageScaled65?: boolean
  imageRecompressed74?: boolean

  videoFrames?: string[]
  videoDuration?: number
  /** `text` is what is said in the video. */
  videoTranscript65?: boolean
  /** The video is too long to be listened to. */
  audioSkipped65?: 'long'
  audio?: boolean
  audioTranscribing117?: boolean
  audioFailed65?: boolean
  audioError117?: string
  /** Nobody could listen to it, since no server for that is connected. */
  needsEars?: true
  /** It was made here, so its user has it nowhere else. */
  isOnlyCopy?: true

  pageCount20?: number
  pdfPassword65?: boolean
  /** The first pages of a scan, drawn. */
  pageImages?: string[]
  /** How many pages carry pictures, and some of those pages drawn. */
  pdfImagePages65?: number
  pdfDiagramPages65?: { page: number; url: string }[]

  /** Why an Office file could not be read. */
  docxError20?: string
  docxMedia65?: string[]
  docxImages65?: { name: string; dataUrl: string }[]
  slideCount65?: number
  xlsxStats65?: { sheets: number; rows: number; blankCells: number; errorCells: number }
  csvStats65?: { rows: number; cols: number; blankCells: number; errorCells: number }

  zipText?: string
  zipManifest?: { name: string; size?: number }[]
  zipKey?: string
}

/** What the model is told of a file besides its text. */
export interface FileNote {
  name: string
  type: string
  status: 'read' | 'unread'
  reason: string | null
  truncated: boolean
  attachmentId20: string | null
  storageStatus20: string | null
  contentLength20: number
  readStatus20: '' | 'complete' | 'partial' | 'error'
  pageCount20: number
  readPartial20: boolean
  unreadParts?: string
  unseenWords?: string
  unseenRows?: string
  error20?: true
  /** It was written here while nobody else had had a say: it is no more others' word than any other answer. */
  isOwn?: true
  /** The text of the file that it was before it was changed here. */
  changedFrom?: string
  /** What the user said with it, where another one is called the same. */
  cameWith?: string
}

/** What is known of a PDF whose password the user doesn't tell. */
export const withoutPassword: Found = { pdfFailed: true, pdfPassword65: true, warn: 'needs a password' }

/** What waits in the composer, in the order in which it was added. */
export const attachedFiles: Attachment[] = []

/** Where words that nobody sees are still being looked for, while the user writes and a model reads. */
export const seeking: WeakMap<Attachment, Promise<unknown>> = new WeakMap()

/** What is still being read. Taking the file out of the composer ends it. */
export const reading: WeakMap<Attachment, AbortController> = new WeakMap()

export function clearAttachments(): void {
  if (attachedFiles.length === 0) return
  attachedFiles.length = 0
  repaint()
}

/** What waits beside the words of chats that aren't open. */
const ofOthers = new Map<string, Attachment[]>()

/** The user goes from one chat to another: files stay with the words that were written to them. */
export function changeAttachments(from: string, to: string): void {
  if (from === to) return
  if (attachedFiles.length > 0) ofOthers.set(from, [...attachedFiles])
  const own = ofOthers.get(to) ?? []
  ofOthers.delete(to)
  if (attachedFiles.length + own.length === 0) return
  attachedFiles.splice(0, attachedFiles.length, ...own)
  repaint()
}

export const filesElsewhere = (): [chatId: string, files: readonly Attachment[]][] => [...ofOthers]

export function leaveElsewhere(chatId: string, file: Attachment): void {
  ofOthers.set(chatId, [...(ofOthers.get(chatId) ?? []), file])
}

export const waitsFor = (chatId: string): boolean => ofOthers.has(chatId)
/** Those that nobody can read yet wait for just that: the page is loaded anew, and they are back with it. */
export const isFileWaiting = (): boolean => attachedFiles.some((file) => !file.awaitsConnection) || ofOthers.size > 0

export function dropAttachmentsOf(chatId: string): void {
  ofOthers.delete(chatId)
}

/** Whether a model can use anything of it. */
export function vxFileRead20(file: Attachment): boolean {
  const picture = /^data:image\//i.test(file.dataUrl ?? '')
  return Boolean(file.text || picture || file.zipText || file.zipKey || file.videoFrames?.length)
}

/** More pages than these are read one by one: a model at home would look at them together for many minutes. */
const mostPages = 4

/** The pages of a scan that go with a question as they are. */
export function pagesToShow({ pageImages = [] }: Attachment): readonly string[] {
  return pageImages.length <= mostPages ? pageImages : []
}

/** Names the stored text of a file. */
export function newAttachmentId20(): string {
  return newId('att_', 8)
}

/** The files of a message. One that was changed here is asked about as it is now. */
export const notesOf = ({ changedFile, fileManifest20 = [] }: Message): FileNote[] =>
  changedFile ? [changedFile] : fileManifest20

/** Those that came with the last message that has any. */
export const newestFiles = ({ messages }: Chat): FileNote[] =>
  messages.map(notesOf).findLast(({ length }) => length > 0) ?? []
