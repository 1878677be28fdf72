import type { Found } from '#files/attachment'
import { notReadYet } from '#files/read-errors'
import { type Kind, readers } from '#files/readers/by-kind'
import type { ReadOrder } from '#files/readers/reader'

const noArchives = 'Archive files other than ZIP are not read yet — only the file name is kept.'

/** A kind that nobody reads yet is kept by its name, and says so. */
export async function readAs(kind: Kind, order: ReadOrder): Promise<Found> {
  const reader = await readers[kind]?.()
  return reader
    ? reader({ ...order, readAny: readAs })
    : { unsupportedType: kind === 'archive-unsupported' ? noArchives : notReadYet }
}
