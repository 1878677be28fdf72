import { listOf, recordOf } from '#rules/record'

/** A chat's log grows with every step of a turn. So it is stored in pieces, of which only the last one changes. */
export type Pieces = ReadonlyMap<number, unknown>

const pieceLength = 20
/** What a log says of itself, beside its records. */
const rest = -1

export function piecesOf(log: unknown): Pieces {
  if (!log) return new Map()
  const { records, ...more } = recordOf(log)
  const pieces = new Map<number, unknown[]>()
  for (const record of listOf(records)) {
    const place = Math.max(0, Math.floor((Number(recordOf(record).seq) || 0) / pieceLength))
    pieces.set(place, [...(pieces.get(place) ?? []), record])
  }
  return new Map<number, unknown>([[rest, more], ...pieces])
}

export function logOf(pieces: Pieces): Record<string, unknown> | undefined {
  if (!pieces.has(rest)) return undefined
  const places = [...pieces.keys()].filter((place) => place !== rest).sort((one, other) => one - other)
  return { ...recordOf(pieces.get(rest)), records: places.flatMap((place) => listOf(pieces.get(place))) }
}
