import { newId } from '#core/ids'
import type { Attachment } from '#files/attachment'

/** Pictures as they were picked, by name of their own. A chat only has room for small copies. */
const originals = new Map<string, File>()
const most = 50

/** For as long as the page lives. Nothing is read or copied for it. */
export function keepOriginal({ file, attachmentId }: Attachment): string | undefined {
  if (!file) return undefined
  const id = attachmentId || newId('pic_', 8)
  originals.delete(id)
  originals.set(id, file)
  if (originals.size > most) originals.delete(originals.keys().next().value!)
  return id
}

export function originalOf(id: string | undefined): File | undefined {
  return id === undefined ? undefined : originals.get(id)
}
