import { guard } from '#core/guard'
import { isTemporary } from '#core/temporary'
import { type Attachment, newAttachmentId20 } from '#files/attachment'
import { blobOf } from '#files/data-url'
import { fileStore20 } from '#files/store'

/**
 * Puts what was read from a file into the store, so that it can be asked about for as long as a message refers to it.
 * What the user took away meanwhile leaves nothing behind.
 */
export async function storeAttachmentText20(item: Attachment): Promise<void> {
  const text = item.zipText || item.text
  if (!text || item.removed20 || item.status === 'error') {
    item.storageStatus20 = 'none'
    return
  }
  if (item.textBegins) {
    item.attachmentId = item.attachmentId20
    if (item.file && hasForm.test(item.name)) await fileStore20.keepFile(item.attachmentId20!, item.file, true)
    return
  }
  const id = item.attachmentId || item.storedBefore || newAttachmentId20()
  Object.assign(item, { attachmentId: id, attachmentId20: id, contentLength20: text.length })
  const record = {
    text,
    name: item.name,
    type: item.type,
    size: item.size,
    status: 'read',
    readStatus: item.readPartial20 ? 'partial' : 'complete',
    pageCount: item.pageCount20,
    memberCount: item.zipManifest?.length,
    partial: Boolean(item.readPartial20),
  }
  const isStored =
    !isTemporary() &&
    (await guard('Storing the text of a file', () => store(id, record, id === item.storedBefore), false))
  if (isTemporary()) fileStore20.keepForNow(id, record)
  else if (!isStored) item.warn ??= 'Only here until you close this page — your browser has no room to keep it.'
  item.storageStatus20 = isStored ? 'stored' : 'session-only'
  const original = item.file && (item.isOnlyCopy || hasForm.test(item.name)) ? item.file : pictureOf(item)
  if (original) await fileStore20.keepFile(id, original, isStored)
}

/** Words in a picture are only to be read in the large one, and the message keeps a small one. */
function pictureOf({ dataUrl, videoFrames }: Attachment): Blob | null {
  return !videoFrames && /^data:image\//i.test(dataUrl ?? '') ? blobOf(dataUrl!) : null
}

/** Their text alone would not be enough to give them back changed. */
const hasForm = /\.(?:docx|xlsx|pptx|zip|csv|pdf)$/i

/** Who stores a text again is one more who refers to it, but for a file that a reload has brought back. */
async function store(id: string, record: { text: string }, isBack: boolean): Promise<boolean> {
  const isKnown = fileStore20.cacheHas(id) || (await fileStore20.ensure(id)) !== null
  const isStored = await fileStore20.put(id, record)
  if (isStored && isKnown && !isBack) await fileStore20.addRef(id)
  return isStored
}
