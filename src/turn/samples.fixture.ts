const { MESSAGES: chosen } = process.env
export const isWhole = chosen === 'all'

/** One of so many. `MESSAGES=all` takes all of them, and any other words those that hold them. */
export const sampleOf = <Row extends readonly (string | undefined)[]>(rows: readonly Row[], each: number): Row[] =>
  rows.filter((row, at) => (chosen ? isWhole || row.join('\n').includes(chosen) : at % each === 0))

/** The rows of a table, without its head. */
export const rowsIn = <Row extends readonly (string | undefined)[]>(table: string): Row[] =>
  table
    .trim()
    .split('\n')
    .slice(1)
    .map((line) => line.split('\t') as readonly string[] as Row)

/** Each of these with one of the others, in turn. `MESSAGES=all` takes all pairs. */
export const inTurn = <One, Other>(ones: readonly One[], others: readonly Other[]): (readonly [Other, One])[] =>
  ones.flatMap((one, at) =>
    others.filter((_, place) => isWhole || place === at % others.length).map((other) => [other, one] as const),
  )
