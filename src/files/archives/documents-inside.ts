import { guard } from '#core/guard'
import type { Found } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import { kindOf } from '#files/kinds'
import type { Kind } from '#files/readers/by-kind'
import type { ReadOrder } from '#files/readers/reader'

export const papers: readonly Kind[] = ['pdf', 'docx', 'pptx', 'xlsx']
export const patienceMs = 60_000
/** More of them are read when they are asked for by name. */
const mostPapers = 12

/** Reads a file of any kind. It comes as an argument, since that way leads through the reader of archives. */
export type ReadAny = (kind: Kind, order: ReadOrder) => Promise<Found>

type Following = Pick<ReadOrder, 'signal' | 'tell' | 'seek'>

/** What perhaps nobody sees of the papers. */
export interface Unseen {
  words: string[]
  rows: string[]
}

const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)

/**
 * What the papers in an archive say, with their paths. People ask "Who signed the contract?", and not for a file by its name.
 */
export async function papersInArchive(
  archive: Blob,
  readAny: ReadAny,
  { signal, tell, seek }: Following,
  unseen: Unseen,
): Promise<[string, string][]> {
  const found: [string, string][] = []
  const end = Date.now() + patienceMs
  for (const path of await atDesk('listMembers', [archive], { signal })) {
    const kind = await kindOf(new File([], path))
    if (!papers.includes(kind)) continue
    tell(`Reading ${nameOf(path)}…`)
    const inTime = AbortSignal.any([signal, AbortSignal.timeout(Math.max(1, end - Date.now()))])
    const read = () =>
      readInside(archive, path, (file) =>
        readAny(kind, { file, name: file.name, signal: inTime, tell, ...(seek && { seek }) }),
      )
    const { text, unseenWords, unseenRows } = (await guard('Reading the papers of an archive', read, null)) ?? {}
    signal.throwIfAborted()
    if (unseenWords) unseen.words.push(unseenWords)
    if (unseenRows) unseen.rows.push(unseenRows)
    if (text) found.push([path, text])
    if (found.length >= mostPapers || Date.now() > end) break
  }
  return found
}

/** Null for what can't be unpacked. */
export async function readInside<Result>(
  archive: Blob,
  path: string,
  read: (file: File) => Promise<Result>,
): Promise<Result | null> {
  const bytes = await atDesk('unpackMember', [archive, path])
  return bytes && read(new File([bytes], nameOf(path)))
}
