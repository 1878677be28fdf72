import { catalogOf, pagesOf, parsePdfObjects116, serialized } from '#documents/pdf/objects'
import { dictionaryOf, entriesOf } from '#documents/pdf/values'

/** Turns each page clockwise by so many degrees, in the order of the pages. Null for a file that is locked or packed. */
export function withTurnedPages(
  file: Uint8Array<ArrayBuffer>,
  degrees: readonly number[],
): Uint8Array<ArrayBuffer> | null {
  const read = parsePdfObjects116(file)
  const catalog = read.ok && catalogOf(read.objects)
  if (!catalog) return null
  for (const [place, page] of pagesOf(read.objects).entries()) {
    const entries = entriesOf(page.dict)
    const now = Number(entries.get('Rotate') ?? 0) + (degrees[place] ?? 0)
    entries.set('Rotate', String(((now % 360) + 360) % 360))
    read.objects.set(page.num, { ...page, dict: dictionaryOf(entries) })
  }
  return serialized(read.objects, catalog.num)
}
