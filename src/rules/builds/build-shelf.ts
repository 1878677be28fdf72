import { sha256hex20 } from '#rules/hash'
import { isRecord } from '#rules/record'
import { textOf, withoutAccents } from '#rules/text'

/** Where copies of a built page lie: one on the relay, and one on another server. */
export interface PageCopies {
  workerUrl: string | null
  nodeUrl: string | null
  hostedId: string | null
  nodeId: string | null
  nodeBase75: string | null
}

/** A finished build, as it is found again by its name. */
export interface ShelfRecord extends PageCopies {
  /** The build job's id. */
  id: string | null
  name: string
  at: number
  files: string[]
  zipName: string | null
  /** The text of each file, when all of them together are short. */
  fileBodies: Record<string, string> | null
  binaryFiles116: Record<string, unknown> | null
  /** By it a chat that comes back turns out to hold this very app, also where its files aren't kept here. */
  print?: string
  versions116?: number
  chatId: string | null
  /** The user has taken its page offline. */
  keptOffline?: boolean
  /** Sites that its page may use, also once its chat is gone. */
  mayReach?: string[]
  pinned: boolean
}

/** So many keep their files here as well. Of older ones the name and the way to their page are enough: their chats have the files. */
export const SHELF_CAP = 20
const mostKnown = 2000

/** Puts a finished build in front of the list that is given. An earlier record of the same build goes, but not its pin. */
export function shelfPush(
  shelf: ShelfRecord[] | null | undefined,
  build: Partial<ShelfRecord> | null | undefined,
  now: number,
): ShelfRecord[] {
  const records = Array.isArray(shelf) ? shelf : []
  if (!isRecord(build)) return records
  const record = recordOf(build, now)
  const earlier = record.id === null ? -1 : records.findIndex(({ id }) => id === record.id)
  if (earlier >= 0) {
    const [replaced] = records.splice(earlier, 1)
    record.pinned ||= replaced!.pinned
  }
  records.unshift(record)
  for (const older of records.slice(SHELF_CAP)) Object.assign(older, { fileBodies: null, binaryFiles116: null })
  records.splice(mostKnown)
  return records
}

export const printOfApp = (files: unknown): string => sha256hex20(JSON.stringify(files))

/** What a stored record lacks is as here. */
export const emptyShelfRecord = (): ShelfRecord => recordOf({}, 0)

function recordOf(build: Partial<ShelfRecord>, now: number): ShelfRecord {
  return {
    id: build.id ?? null,
    name: textOf(build.name),
    at: build.at ?? now,
    files: Array.isArray(build.files) ? [...build.files] : [],
    zipName: build.zipName ?? null,
    fileBodies: build.fileBodies ?? null,
    binaryFiles116: build.binaryFiles116 ?? null,
    ...(build.print && { print: build.print }),
    ...(typeof build.versions116 === 'number' && { versions116: build.versions116 }),
    chatId: build.chatId ?? null,
    workerUrl: build.workerUrl ?? null,
    nodeUrl: build.nodeUrl ?? null,
    hostedId: build.hostedId ?? null,
    nodeId: build.nodeId ?? null,
    nodeBase75: build.nodeBase75 ?? null,
    ...(build.keptOffline && { keptOffline: true }),
    ...(build.mayReach && { mayReach: build.mayReach }),
    pinned: Boolean(build.pinned),
  }
}

export type ShelfMatch<T> = { record: T } | { ambiguous: string[] } | { none: true }

/** The build that a user means by a name. Where several could be meant, their names are the answer. */
export function shelfFind<T extends { name: string }>(
  shelf: readonly T[] | null | undefined,
  name: string,
): ShelfMatch<T> {
  const records = Array.isArray(shelf) ? (shelf as readonly T[]) : []
  const query = textOf(name).trim()
  const exact = query && records.find((record) => record.name === query)
  if (exact) return { record: exact }
  const folded = foldTitle(query)
  if (!folded) return { none: true }
  const titles = records.map((record) => ({ record, title: foldTitle(record.name) }))
  const same = titles.filter(({ title }) => title === folded)
  const found = same.length ? same : titles.filter(({ title }) => title.includes(folded))
  if (found.length > 1) return { ambiguous: found.map(({ record }) => record.name) }
  return found[0] ? { record: found[0].record } : { none: true }
}

/** Letters of every script stay: without them "Сад 2" and "Лес 2" would be one build, and the wrong one deleted. */
export function foldTitle(text: string): string {
  return withoutAccents(textOf(text))
    .replace(/[^\p{L}\p{M}\p{N}]/gu, '')
    .toLowerCase()
}
