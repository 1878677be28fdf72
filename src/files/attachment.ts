import { newId } from '#core/ids'
import { late } from '#core/late'

/** A file in the composer, from the moment it is picked. The turn that sends it keeps a small copy on its message. */
export interface Attachment {
  name: string
  size?: number
  type?: string
  /** "unreadable": it goes along, but nothing of it could be read. */
  status?: 'loading' | 'ready' | 'error' | 'unreadable'
  /** What is being done with it, while it loads. */
  stage?: string
  error?: string
  /** It can be sent, but the user should know this. */
  warn?: string
  /** The file itself, as long as the page lives. */
  file?: File
  /** The user has taken it out of the composer: whoever still reads it keeps nothing. */
  removed20?: boolean
  /** Why its content could not be read, though the file itself is there. */
  readError20?: string
  /** It's a PDF or Word document whose text could not be taken out. */
  pdfFailed?: boolean
  text?: string
  truncated?: boolean
  dataUrl?: string | null
  attachmentId20?: string
  storageStatus20?: string
  contentLength20?: number
  pageCount20?: number
  readPartial20?: boolean
  zipText?: string
  zipKey?: string
  zipManifest?: { name: string; size?: number }[]
  videoFrames?: string[]
  videoDuration?: number
}

/** What waits in the composer, in the order in which it was added. */
export const attachedFiles: Attachment[] = []

export function clearAttachments(): void {
  if (attachedFiles.length === 0) return
  attachedFiles.length = 0
  late.renderPreview?.()
}

/** Whether a model can use anything of it. */
export function vxFileRead20(file: Attachment): boolean {
  const picture = /^data:image\//i.test(file.dataUrl ?? '')
  return Boolean(file.text || picture || file.zipText || file.zipKey || file.videoFrames?.length)
}

/** Names the stored text of a file. */
export function newAttachmentId20(): string {
  return newId('att_', 8)
}
