import type { SentFile } from '#chats/messages/message-fields'
import type { Chat, Message } from '#core/records'
import type { Attachment, FileNote } from '#files/attachment'
import { cut } from '#rules/text'

const isImageType = (type?: string) => /^image\//i.test(type ?? '')

/** The first that holds. */
const statuses: [holds: (file: Attachment) => unknown, status: string][] = [
  [({ text, zipText }) => text || zipText, 'TEXT CONTENT SUCCESSFULLY EXTRACTED'],
  [({ dataUrl, type }) => dataUrl || isImageType(type), 'IMAGE ATTACHED'],
  [({ type, videoFrames }) => /^video\//i.test(type ?? '') || videoFrames?.length, 'VIDEO ATTACHED'],
  [({ pdfFailed }) => pdfFailed, 'ATTACHED; PDF TEXT EXTRACTION FAILED'],
  [({ readError20 }) => readError20, 'ATTACHED; CONTENT NOT AVAILABLE AS TEXT'],
  [({ zipKey }) => zipKey, 'ZIP ATTACHED'],
]

/** Tells a model which files there are, and whether they could be read; never what they hold. */
export function attachmentManifestForUnderstanding20(files: Attachment[], chat: Chat): string {
  const now = files.map((file) => ({
    ...file,
    status: statuses.find(([holds]) => holds(file))?.[1] ?? 'ATTACHED; UNSUPPORTED FORMAT',
  }))
  if (now.length > 0) return listed(now)
  for (const message of userMessages(chat)) {
    const before = earlierFiles(message)
    if (before) return before
  }
  return 'No attachments in this turn or in the recent conversation.'
}

/** There was a time when the text stood on the message. */
type OlderNote = FileNote & { text?: string }

function earlierFiles({ fileManifest20: notes, files, fileText }: Message): string {
  if (notes?.length) {
    const hasText = ({ text, attachmentId20, contentLength20 }: OlderNote) =>
      Boolean(text || attachmentId20 || contentLength20 > 0)
    const status = (note: FileNote) => (hasText(note) ? 'TEXT AVAILABLE IN HISTORY' : 'TEXT NOT AVAILABLE')
    return listed(notes.map((note) => ({ ...note, status: `${status(note)} (PREVIOUSLY ATTACHED)` })))
  }
  if (files?.length) {
    return listed(files.map((file) => ({ ...file, status: 'PREVIOUSLY ATTACHED; TEXT NOT AVAILABLE' })))
  }
  return fileText?.trim()
    ? 'Previously attached file(s) — TEXT AVAILABLE IN HISTORY (filenames not recorded for this message).'
    : ''
}

function listed(files: { name?: string; type?: string; status: string }[]): string {
  return files
    .map(({ name, type, status }, index) =>
      [`${index + 1}. ${oneLine(name) || 'unnamed'}`, `MIME: ${oneLine(type) || 'unknown'}`, `STATUS: ${status}`].join(
        '\n',
      ),
    )
    .join('\n')
}

/** A name must not add lines to a prompt that would read like ours. */
function oneLine(name = ''): string {
  return cut(name.replace(/[\p{Cc}\u2028\u2029]+/gu, ' '), 200).trim()
}

/** The newest comes first. */
function userMessages(chat: Chat, except?: string): Message[] {
  return chat.messages.filter(({ role, id20 }) => role === 'user' && !(except && id20 === except)).reverse()
}

function picturesOf({ files }: Message): SentFile[] {
  return (files ?? []).filter(({ dataUrl, type }) => dataUrl && isImageType(type))
}

/** Says whether "the picture" can be an earlier one. The message of this turn is no earlier one. */
export function priorImageLine20(chat: Chat, exceptId: string): string {
  for (const message of userMessages(chat, exceptId)) {
    const own = picturesOf(message)
    const pictures = own.length > 0 ? own : (message.fileManifest20 ?? []).filter(({ type }) => isImageType(type))
    if (!pictures[0]) continue
    const more = pictures.length > 1 ? ` (${pictures.length} images on that message)` : ''
    return `PRIOR IMAGE: yes — the most recent earlier image is "${oneLine(pictures[0].name) || 'image'}"${more}.`
  }
  return 'PRIOR IMAGE: none — no image has been attached earlier in this conversation.'
}

/** The pictures of the latest earlier message that still has some. */
export function findPriorImage20(chat: Chat, exceptId: string): SentFile[] | null {
  const pictures = userMessages(chat, exceptId)
    .map(picturesOf)
    .find((found) => found.length > 0)
  return pictures?.slice(0, 4) ?? null
}
