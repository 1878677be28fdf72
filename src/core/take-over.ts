import { late } from '#core/late'
import type { Chat } from '#core/records'
import { dropGenerations, isAnswering } from '#core/running'
import { fieldNames, fields, put, state } from '#core/state'
import { readChats } from '#core/stored-forms'
import { storedValue, stringify } from '#core/stored-text'
import type { BlobRecord } from '#rules/blob'
import { isRecord, listOf, recordOf } from '#rules/record'

/**
 * Brings in what another tab has changed between two stored texts. What only one of the tabs has changed stands, down
 * to the single message. Where both have changed the same thing, this tab's value stays, but of a chat that nobody
 * works on here the later version wins. Answers the ids of the chats and the names of the fields that have changed.
 */
export function takeOver(before: BlobRecord, theirs: BlobRecord): ReadonlySet<string> {
  const changed = new Set<string>(takeOverChats(recordOf(before.chats), recordOf(theirs.chats)))
  for (const name of fieldNames) {
    // Each tab has a chat of its own open.
    if (name === 'chats' || name === 'currentChatId') continue
    const key = fields[name].stored ?? name
    // A tab that still runs an older version of the app doesn't know every field.
    if (theirs[key] === undefined || isSame(theirs[key], before[key])) continue
    const mine: BlobRecord = { value: storedValue(name) }
    join(mine, { value: before[key] }, { value: theirs[key] }, true)
    put(state, name, fields[name].read(mine.value) ?? fields[name].first())
    changed.add(name)
  }
  return changed
}

function takeOverChats(before: BlobRecord, theirs: BlobRecord): string[] {
  const changed: string[] = []
  for (const id of new Set([...Object.keys(before), ...Object.keys(theirs)])) {
    if (isSame(theirs[id], before[id])) continue
    const was = readChats({ [id]: before[id] })?.[id]
    const next = readChats({ [id]: theirs[id] })?.[id]
    const mine = state.chats[id]
    if (mine && next) {
      const isBusy = isAnswering(id) || late.isBuilding?.(mine)
      join(mine as unknown as BlobRecord, recordOf(was), recordOf(next), isBusy || mine.updated >= next.updated)
    } else if (next) {
      // Deleted here: it comes back only with something that was said since.
      if (was && next.updated <= was.updated) continue
      state.chats[id] = next
    } else if (mine && mine.updated <= (was?.updated ?? 0)) drop(mine)
    else continue
    changed.push(id)
  }
  return changed
}

function drop({ id }: Chat): void {
  dropGenerations(id)
  late.buildStop?.(id)
  delete state.chats[id]
  if (state.currentChatId === id) state.currentChatId = null
}

/** Changes `mine` in place, since running work holds on to the records in it. */
function join(mine: BlobRecord, before: BlobRecord, theirs: BlobRecord, staysMine: boolean): void {
  for (const key of new Set([...Object.keys(before), ...Object.keys(theirs)])) {
    if (key === '__proto__') continue
    const [own, was, next] = [mine, before, theirs].map((record) =>
      Object.hasOwn(record, key) ? record[key] : undefined,
    )
    if (isSame(next, was)) continue
    if (isRecord(own) && isRecord(next)) join(own, recordOf(was), next, staysMine)
    else if (Array.isArray(own) && Array.isArray(next)) joinRows(own, listOf(was), next, staysMine)
    else if (staysMine && !isSame(own, was)) continue
    else if (next === undefined) delete mine[key]
    else mine[key] = next
  }
}

/** A row that one side has added or removed is added or removed; a new one follows the row that it was put behind. */
function joinRows(mine: unknown[], before: unknown[], theirs: unknown[], staysMine: boolean): void {
  const [own, was, next] = [mine, before, theirs].map(byName) as [Rows, Rows, Rows]
  const [lead, other] = staysMine && !isSame(mine, before) ? [mine, theirs] : [theirs, mine]
  const [inLead, inOther] = lead === mine ? [own, next] : [next, own]
  const rows = lead.filter((row) => inOther.has(nameOf(row)) || !was.has(nameOf(row)))
  for (const [place, row] of other.entries()) {
    if (inLead.has(nameOf(row)) || was.has(nameOf(row))) continue
    const previous = place > 0 && nameOf(other[place - 1])
    rows.splice(rows.findLastIndex((one) => nameOf(one) === previous) + 1, 0, row)
  }
  const joined = rows.map((row) => {
    const name = nameOf(row)
    const [kept, changed] = [own.get(name), next.get(name)]
    if (!isRecord(kept)) return row
    if (isRecord(changed)) join(kept, recordOf(was.get(name)), changed, staysMine)
    return kept
  })
  mine.splice(0, mine.length, ...joined)
}

type Rows = Map<string, unknown>

function byName(rows: unknown[]): Rows {
  return new Map(rows.map((row) => [nameOf(row), row]))
}

function nameOf(row: unknown): string {
  const { id20, id } = recordOf(row)
  return String(id20 ?? id ?? stringify(row))
}

function isSame(one: unknown, other: unknown): boolean {
  return one === other || stringify(one) === stringify(other)
}
