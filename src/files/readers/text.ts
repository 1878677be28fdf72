/*
 * Has plain text and CSV files read at the desk and turns the answer into a `Found`. Both readers
 * pass one `Keeping` record to the desk and again to `found`, so what the desk keeps and what the
 * attachment points to go by the same id. A reason for failure becomes an unreadable state and not
 * an exception.
 */
import { isTemporary } from '#core/temporary'
import { type Found, newAttachmentId20 } from '#files/attachment'
import { atDesk, type Keeping, type Kept } from '#files/desk/call'
import { notReadYet } from '#files/read-errors'
import type { ReadOrder } from '#files/readers/reader'

export async function readText({ file, signal, tell }: ReadOrder): Promise<Found> {
  const keep = keepingOf(file)
  const read = await atDesk('readText', [file], { signal, tell, keep })
  if (!read.ok) return unreadable(read.reason)
  const { unseen, unread } = read
  return { ...found(read, keep), ...(unseen && { unseenWords: unseen }), ...(unread && { unreadParts: unread }) }
}

export async function readCsv({ file, signal, tell }: ReadOrder): Promise<Found> {
  const keep = keepingOf(file)
  const read = await atDesk('readTable', [file], { signal, tell, keep })
  const { reason, stats, unseenRows } = read
  return reason ? unreadable(reason) : { ...found(read, keep), csvStats65: stats, ...(unseenRows && { unseenRows }) }
}

/** Nothing of a temporary chat is stored. */
function keepingOf({ name, type, size }: File): Keeping | undefined {
  // Makes a new id on each call, so call it once for each read.
  return isTemporary() ? undefined : { id: newAttachmentId20(), name, type, size }
}

function found({ text, kept }: { text: string } & Kept, keep?: Keeping): Found {
  // With `kept` at 0 or absent, the id made beforehand is dropped and only the text returned.
  if (!kept || !keep) return { text }
  return { text, textBegins: true, attachmentId20: keep.id, contentLength20: kept, storageStatus20: 'stored' }
}

function unreadable(reason: string): Found {
  const isBinary = reason === 'binary-content' || reason === 'binary-file'
  return { status: 'unreadable', readError20: reason, ...(isBinary && { unsupportedType: notReadYet }) }
}
