import { guard } from '#core/guard'
import { readZip } from '#files/archives/zip'
import { ZIP_MEMBER_MAX20 } from '#files/archives/zip-text'
import type { Found } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import { kindOf } from '#files/kinds'
import type { Kind } from '#files/readers/by-kind'
import type { ReadOrder } from '#files/readers/reader'
import { nameInPrompt } from '#rules/safety/paths'

export const papers: readonly Kind[] = ['pdf', 'docx', 'pptx', 'xlsx']
export const patienceMs = 60_000
/** More of them are read when they are asked for by name. */
const mostPapers = 12

/** Reads a file of any kind. It comes as an argument, since that way leads through the reader of archives. */
export type ReadAny = (kind: Kind, order: ReadOrder) => Promise<Found>

type Following = Pick<ReadOrder, 'signal' | 'tell' | 'seek'>

/** What perhaps nobody sees of the papers, and what of an archive among them could not be read. */
export interface Unseen {
  words: string[]
  rows: string[]
  unread: string[]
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
  isInside = false,
): Promise<[string, string][]> {
  const found: [string, string][] = []
  const end = Date.now() + patienceMs
  for (const path of await atDesk('listMembers', [archive], { signal })) {
    const kind = await kindOf(new File([], path))
    const isArchive = kind === 'zip' && !isInside
    if (!papers.includes(kind) && !isArchive) continue
    tell(`Reading ${nameOf(path)}…`)
    const inTime = AbortSignal.any([signal, AbortSignal.timeout(Math.max(1, end - Date.now()))])
    const read = () =>
      readInside(archive, path, (file): Promise<Found> => {
        const order = { file, name: file.name, signal: inTime, tell, ...(seek && { seek }) }
        return isArchive ? archiveInside(path, readAny, order, unseen) : readAny(kind, order)
      })
    const { text, unseenWords, unseenRows } = (await guard('Reading the papers of an archive', read, null)) ?? {}
    signal.throwIfAborted()
    if (unseenWords) unseen.words.push(unseenWords)
    if (unseenRows) unseen.rows.push(unseenRows)
    if (text) found.push([path, text])
    if (found.length >= mostPapers || Date.now() > end) break
  }
  return found
}

/** “The contract is in the ZIP” holds for one in a ZIP of its own as well. What lies deeper still is told as unread. */
async function archiveInside(path: string, readAny: ReadAny, order: ReadOrder, unseen: Unseen): Promise<Found> {
  const inner = await papersInArchive(order.file, readAny, order, unseen, true)
  const { text, unread = [], unseenRows } = await readZip(order.file, inner, { signal: order.signal })
  if (text.length > ZIP_MEMBER_MAX20) return {}
  unseen.unread.push(...unread.map((name) => `${path}/${name}`))
  const named = text.replace(/^\[Project File: /gm, `$&${nameInPrompt(path).replaceAll('$', '$$$$')}/`)
  return { text: named, ...(unseenRows && { unseenRows }) }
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
