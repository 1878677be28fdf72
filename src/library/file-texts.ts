import { fileStore20, type ListedFile } from '#files/store'

/** By the id of the file. They are read once somebody searches: the list itself needs none of them. */
const texts = new Map<string, string>()

/** In characters. Longer ones would fill the page's memory, as would too many. */
const longest = 20_000
const mostFiles = 200

/** A PDF that was made here lies in the store as letters that say nothing. */
const isEncoded = (id: string) => id.startsWith('pdf76:')

export const textOfFile = (id: string): string => texts.get(id) ?? ''

/** What the latest files say. True when there is more to be found in now. */
export async function readTexts(files: readonly ListedFile[], signal?: AbortSignal): Promise<boolean> {
  const latest = files.toSorted((one, other) => other.ts - one.ts).slice(0, mostFiles)
  const unread = latest.filter(({ id, contentLength }) => !texts.has(id) && contentLength <= longest && !isEncoded(id))
  for (const { id } of unread) {
    if (signal?.aborted) return false
    if (texts.has(id)) continue
    // Whoever types on looks no file up a second time.
    texts.set(id, '')
    texts.set(id, (await fileStore20.get(id))?.text ?? '')
  }
  return unread.length > 0
}
