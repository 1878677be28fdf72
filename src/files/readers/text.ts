import type { Found } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import { notReadYet } from '#files/read-errors'
import type { ReadOrder } from '#files/readers/reader'

export async function readText({ file, signal, tell }: ReadOrder): Promise<Found> {
  const { ok, text, reason } = await atDesk('readText', [file], { signal, tell })
  return ok ? { text } : unreadable(reason)
}

export async function readCsv({ file, signal, tell }: ReadOrder): Promise<Found> {
  const { text, stats, reason } = await atDesk('readTable', [file], { signal, tell })
  return reason ? unreadable(reason) : { text, csvStats65: stats }
}

function unreadable(reason: string): Found {
  const isBinary = reason === 'binary-content' || reason === 'binary-file'
  return { status: 'unreadable', readError20: reason, ...(isBinary && { unsupportedType: notReadYet }) }
}
