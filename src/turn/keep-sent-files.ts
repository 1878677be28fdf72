import type { SentFile } from '#chats/messages/message-fields'
import { guard } from '#core/guard'
import { onFirstCall } from '#core/late'
import type { Message } from '#core/records'
import { type Attachment, type FileNote, seeking, vxFileRead20 } from '#files/attachment'
import { downscaleImageDataUrl76 } from '#photos/pictures'
import { shorten } from '#rules/text'
import type { AnsweringTurn, TurnWithFiles } from '#talk/turn-record'

declare module '#core/records' {
  interface Message {
    fileManifest20?: FileNote[]
  }
}

type SentTurn = TurnWithFiles & Pick<Partial<AnsweringTurn>, 'filesTold'>

const { keepOriginal } = onFirstCall(() => import('#photos/originals'), 'keepOriginal')

/**
 * Puts on a record what stays of a message's files: small copies, and notes of what could be read. Pictures are full
 * size until this is through, so the record must not be one that is saved meanwhile.
 */
export async function keepFiles(
  message: Partial<Message>,
  readable: Attachment[],
  failed: Attachment[],
): Promise<void> {
  const notes = [...readable.map(note), ...failed.map(noteFailed)]
  if (notes.length > 0) message.fileManifest20 = notes
  if (readable.length > 0) message.files = readable.map(small)
  await Promise.all(readable.map((file, place) => keepPicture(file, message.files![place]!)))
}

/** In characters: so much tells what they are about. */
const mostUnseen = 600

/** Of much that nobody sees, first what somebody could act on: a number, an address. */
function weightiest(unseen: string): string {
  if (unseen.length <= mostUnseen) return unseen
  const isDear = (sentence: string) => /\d{2}|@|\w\.\w{2,}\//.test(sentence)
  const sentences = unseen.split(/(?<=[.!?;。！？])\s*/)
  return shorten([...sentences.filter(isDear), ...sentences.filter((one) => !isDear(one))].join(' '), mostUnseen)
}

/** Until it is known what nobody sees in the files of a message: that is looked for while a model reads them. */
export async function untilSought({ readable, message, filesTold = [] }: SentTurn): Promise<void> {
  for (const file of readable) {
    await seeking.get(file)
    if (!file.unseenWords) continue
    const notes = [...(message?.fileManifest20 ?? []), ...filesTold].filter(({ name }) => name === file.name)
    for (const note of notes) note.unseenWords = weightiest(file.unseenWords)
  }
}

function note(file: Attachment): FileNote {
  const complete = file.text || file.zipText ? 'complete' : ''
  return {
    name: file.name || 'unnamed file',
    type: file.type ?? '',
    status: vxFileRead20(file) ? 'read' : 'unread',
    reason: file.readError20 ?? file.audioError117 ?? (file.pdfPassword65 ? 'locked' : null),
    truncated: Boolean(file.truncated),
    attachmentId20: file.attachmentId20 ?? null,
    storageStatus20: file.storageStatus20 ?? null,
    contentLength20: file.contentLength20 ?? 0,
    readStatus20: file.readPartial20 ? 'partial' : complete,
    pageCount20: file.pageCount20 ?? 0,
    readPartial20: Boolean(file.readPartial20),
    ...(file.unreadParts && { unreadParts: shorten(file.unreadParts, mostUnseen) }),
    ...(file.unseenWords && { unseenWords: weightiest(file.unseenWords) }),
    ...(file.unseenRows && { unseenRows: shorten(file.unseenRows, mostUnseen) }),
  }
}

function noteFailed(file: Attachment): FileNote {
  const reason = file.error ?? file.readError20 ?? null
  return { ...note(file), status: 'unread', reason, readStatus20: 'error', error20: true }
}

/** What stays on the message: the saved state has no room for whole files. */
function small(file: Attachment): SentFile {
  const { name, size, type, dataUrl = null, attachmentId20, storageStatus20, contentLength20, pageCount20 } = file
  return {
    name,
    size,
    type,
    dataUrl,
    attachmentId20,
    storageStatus20,
    contentLength20,
    pageCount20,
    ...(file.readPartial20 && { readPartial20: true }),
    ...(file.videoFrames?.length && {
      videoFrames: file.videoFrames.slice(0, 4),
      videoDuration: file.videoDuration ?? 0,
    }),
    ...(file.zipManifest && { zipManifest: file.zipManifest.slice(0, 300), zipKey: file.zipKey }),
  }
}

async function keepPicture(
  { file: original, convertedFrom76: isOther, attachmentId20: id }: Attachment,
  sent: SentFile,
) {
  if (!/^data:image\//i.test(sent.dataUrl ?? '')) return
  // Beside its text lies what every browser can show.
  const keep = () => original && keepOriginal(original, original.name, isOther ? undefined : id)
  const isPhoto = sent.type?.startsWith('image/')
  const [originalId] = await Promise.all([isPhoto && guard('Keeping a picture', keep, undefined), shrink(sent)])
  if (originalId) sent.originalId = originalId
}

async function shrink(file: SentFile): Promise<void> {
  const smaller = await guard('Making a picture smaller', () => downscaleImageDataUrl76(file.dataUrl!), null)
  if (!smaller) return
  file.dataUrl = smaller
  file.isReduced = true
  file.size = Math.max(1, Math.round(smaller.length * 0.75))
}
