/** What is put into cells: a text, a number as digits, or a formula that begins with "=". Empty clears them. */
export interface SheetEdit {
  /** The first sheet when it is empty. */
  sheet: string
  /** Such as "B2", or "B2:B40" for all of them. */
  cell: string
  value: string
  /** The user has named this number for it. */
  isSaid?: boolean
}

/** Words that give way to others in every cell. */
export interface WordEdit {
  old: RegExp
  now: string
}

/** A row or a column that comes behind another one, or goes. Both count from 1. */
export interface Strip {
  sheet: string
  along: 'rows' | 'columns'
  place: number
  kind: 'add' | 'cut'
  /**
   * From the first cell on. An empty one gets what its neighbours tell: in a row the formula that stands above it, in a
   * column that of the last value, or a total.
   */
  values: string[]
}

/** How cells look. What isn't named stays as it is. */
export interface Look {
  /** Such as "FFEE00"; empty for none. */
  fill?: string
  ink?: string
  isBold?: boolean
}

export interface LookEdit extends Look {
  sheet: string
  cell: string
}

/** What is to change in a workbook. All of it goes by the names that its cells had when they were shown. */
export interface TableChange {
  cells: SheetEdit[]
  exchanges: WordEdit[]
  strips: Strip[]
  looks: LookEdit[]
}
