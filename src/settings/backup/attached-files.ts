import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { fileIdOf, filesOf, textsNamedIn } from '#settings/backup/merge-chats'

/** In characters. */
const most = { text: 20_000_000, all: 40_000_000 }

interface Restored {
  /** By the id in the file: under which one the text lies here. */
  ids: Map<string, string>
  restored: number
  lost: number
  /** Gives back what was taken, when the chats can't be kept. */
  undo(): Promise<void>
}

/** How many messages refer to each attached file. What was made here, or is named besides, stays whatever becomes of them. */
function referencesIn(chats: Iterable<Chat>, besides: readonly string[]): Map<string, number> {
  const references = new Map(besides.map((id) => [id, 0]))
  for (const { messages } of chats) {
    for (const message of messages) {
      for (const id of new Set(filesOf(message).map(fileIdOf)))
        if (id) references.set(id, (references.get(id) ?? 0) + 1)
    }
    for (const id of textsNamedIn(messages)) if (!references.has(id)) references.set(id, 0)
  }
  return references
}

/** Pictures as they were sent or made, where they don't lie with a text. No file holds them, and this device may. */
function picturesIn(chats: Iterable<Chat>): string[] {
  const all = Array.from(chats).flatMap(({ messages }) => messages)
  return all
    .flatMap(({ files, madePicture }) => [...listOf(files), madePicture])
    .map(recordOf)
    .flatMap(({ originalId: id, attachmentId20 }) => (typeof id === 'string' && id !== attachmentId20 ? [id] : []))
}

/**
 * What was read from the attached files, and the PDFs that were made here, as far as there is room after these. `isWhole` is
 * false when some of it was too large or couldn't be had.
 */
export async function collectFiles(
  chats: Iterable<Chat>,
  besides: readonly string[] = [],
  room: number = Number.POSITIVE_INFINITY,
): Promise<{ records: Record<string, unknown>; isWhole: boolean }> {
  const records: Record<string, unknown> = {}
  const wanted = referencesIn(chats, besides)
  let [length, isWhole] = [0, true]
  const collect = async () => {
    const rows = ((await late.fileStore20?.listAll?.()) ?? []).filter(({ id }) => wanted.has(id))
    for (const row of rows.sort((one, other) => wanted.get(other.id)! - wanted.get(one.id)!)) {
      const record = recordOf(await late.fileStore20?.get(row.id))
      const { text } = record
      if (typeof text !== 'string' || text.length > most.text || length + text.length > Math.min(most.all, room))
        isWhole = false
      else {
        length += text.length
        records[row.id] = { text, ...describe({ ...row, ...record }) }
      }
    }
    return isWhole
  }
  isWhole = await guard('Collecting attached files', collect, false)
  return { records, isWhole }
}

function describe(record: Record<string, unknown>): Record<string, unknown> {
  const { name, type, size, status, readStatus, pageCount, memberCount, partial } = record
  return {
    name: textOf(name),
    type: textOf(type),
    size: Number(size) || 0,
    status: textOf(status) || 'read',
    readStatus: textOf(readStatus),
    pageCount: Number(pageCount) || 0,
    memberCount: Number(memberCount) || 0,
    partial: partial === true,
  }
}

/** A text that is here already gains references; another one under the same id gets a new id. */
export async function restoreFiles(
  chats: Iterable<Chat>,
  file: unknown,
  besides: readonly string[] = [],
): Promise<Restored> {
  const records = recordOf(file)
  const ids = new Map<string, string>()
  const taken: string[] = []
  let [length, restored, lost] = [0, 0, 0]
  for (const [id, count] of referencesIn(chats, besides)) {
    const record = Object.hasOwn(records, id) && isRecord(records[id]) ? records[id] : {}
    const { text } = record
    const fits = typeof text === 'string' && text.length <= most.text && length + text.length <= most.all
    if (fits) length += text.length
    const restore = async () => {
      const store = late.fileStore20
      if (!store?.put || !store.addRef) return false
      const present = await store.get(id)
      // One that had no room in the file may still be here.
      if (!fits && !present) return false
      const isOther = fits && present && present.text !== text
      const kind = id.startsWith('pdf76:') ? 'pdf76:' : ''
      const target = isOther ? `${kind}${newId('imp_', 9).replaceAll('-', '_')}` : id
      ids.set(id, target)
      const isNew = target !== id || !present
      if (isNew && !(await store.put(target, { text: textOf(text), ...describe(record) }))) return false
      for (let more = isNew ? 1 : 0; more < count; more++) await store.addRef(target)
      taken.push(...Array<string>(Math.max(count, isNew ? 1 : 0)).fill(target))
      return true
    }
    if (await guard('Restoring an attached file', restore, false)) restored += 1
    else lost += 1
  }
  // The chat that is deleted first would take them from the other one.
  for (const id of picturesIn(chats)) if (await late.fileStore20?.addRef?.(id)) taken.push(id)
  const undo = async () => {
    for (const id of taken) await late.fileStore20?.releaseRef?.(id)
  }
  return { ids, restored, lost, undo }
}
