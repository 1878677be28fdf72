import { textOf } from '#rules/text'

/** So many keys of one category are shown to a model at most. */
export const PROMPT_MAX_PER_CATEGORY = 20

const PAGE = 20

/** How well a key answers a query, by its letters alone. */
export function memoryScore(key: string, query: string): 10 | 6 | 3 | 1 | 0 {
  const [held, wanted] = [textOf(key).toLowerCase(), textOf(query).trim().toLowerCase()]
  if (!wanted) return 0
  if (held === wanted) return 10
  if (held.startsWith(wanted)) return 6
  return held.includes(wanted) ? 3 : 1
}

export interface MemorySearch<Row> {
  rows: Row[]
  /** How many more there are. */
  more: number
  emptyQuery: boolean
}

/** One page of the rows that match, always in the same order. */
export function searchMemoryRows<Row extends { key: string }>(rows: readonly Row[], query: string): MemorySearch<Row> {
  const all = rows ?? []
  const emptyQuery = !textOf(query).trim()
  const found = emptyQuery
    ? all
    : all
        .map((row) => ({ row, key: textOf(row.key), score: memoryScore(row.key, query) }))
        .filter(({ score }) => score > 1)
        .sort((one, other) => other.score - one.score || one.key.localeCompare(other.key))
        .map(({ row }) => row)
  return { rows: found.slice(0, PAGE), more: Math.max(0, found.length - PAGE), emptyQuery }
}

/** Takes the categories in turn, so that a busy one cannot push the keys of all others off the end. */
export function interleaveIndex<Entry>(categories: Readonly<Record<string, readonly Entry[]>>): Entry[] {
  const lists = Object.values(categories ?? {})
  return Array.from({ length: PROMPT_MAX_PER_CATEGORY }, (_, turn) =>
    lists.flatMap((list) => list.slice(turn, turn + 1)),
  ).flat()
}
