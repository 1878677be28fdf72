import { isSame } from '#core/copy-and-compare'
import { isRecord, listOf, recordOf } from '#rules/record'

/**
 * Brings into the record that is `here` what another tab has changed between `before` and `there`. What only one of the two has changed
 * stands; where both have changed the same thing, that of `here` does. It is changed in place, since running work holds on to
 * the records in it.
 */
export function join(here: object, before: unknown, there: object): void {
  const [mine, former, theirs] = [recordOf(here), recordOf(before), recordOf(there)]
  for (const key of new Set([...Object.keys(former), ...Object.keys(theirs)])) {
    if (key === '__proto__') continue
    const [own, was, next] = [mine, former, theirs].map((record) =>
      Object.hasOwn(record, key) ? record[key] : undefined,
    )
    if (isSame(was, next)) continue
    if (isRecord(own) && isRecord(next)) join(own, was, next)
    else if (Array.isArray(own) && Array.isArray(next)) joinRows(own, listOf(was), next)
    else if (!isSame(was, own)) continue
    else if (next === undefined) delete mine[key]
    else mine[key] = next
  }
}

/** A row that one side has added or removed is added or removed; a new one follows the row that it was put behind. */
function joinRows(mine: unknown[], before: unknown[], theirs: unknown[]): void {
  const [own, was, next] = [mine, before, theirs].map(byName) as [Rows, Rows, Rows]
  const [lead, other] = isSame(before, mine) ? [theirs, mine] : [mine, theirs]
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
    if (isRecord(changed)) join(kept, was.get(name), changed)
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
  return String(id20 ?? id ?? JSON.stringify(row))
}
