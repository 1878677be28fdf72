/*
 * Looks things up in ranges, adds or counts the cells that meet conditions, and replaces expected
 * faults. The arguments arrive as functions not yet run, so a range can be used by its place and
 * an alternative is worked out only when it is needed. Lookups get a place from placeOf, counted
 * from 0, and most then read one cell through cellIn. The conditional sums, averages and counts
 * all go through fitting. What can't be decided here raises faults.later, while a search without a
 * hit raises faults.missing, which IFNA, IFERROR and XLOOKUP can replace.
 */
import {
  bounded,
  type CellReader,
  cellsOf,
  Fault,
  faults,
  numberOf,
  type Part,
  type Range,
  raise,
  type TableFunction,
  textOf,
  type Value,
  valueAt,
  withinSheet,
} from '#documents/office/formula-values'

/**
 * This counts arguments, not pairs: COUNTIFS gets at most 127 ranges, each with its condition.
 */
const manyPairs = 254

/** What looks something up in a range, or works with those of its cells that are as they have to be. */
export const tableFunctions: Readonly<Record<string, TableFunction>> = {
  SUMIF: {
    takes: [2, 3],
    // Without a third argument the tested cells themselves are added up.
    work: ([tested, fits, counted = tested], read) => sum(fitting(counted, [tested, fits], read)),
  },
  AVERAGEIF: {
    takes: [2, 3],
    work: ([tested, fits, counted = tested], read) => average(fitting(counted, [tested, fits], read)),
  },
  COUNTIF: { takes: [2, 2], work: (tests, read) => fitting(tests[0], tests, read, true).length },
  SUMIFS: { takes: [3, manyPairs], work: ([counted, ...tests], read) => sum(fittingRows(counted, tests, read)) },
  AVERAGEIFS: {
    takes: [3, manyPairs],
    work: ([counted, ...tests], read) => average(fittingRows(counted, tests, read)),
  },
  COUNTIFS: { takes: [2, manyPairs], work: (tests, read) => fittingRows(tests[0], tests, read, true).length },
  MATCH: {
    takes: [2, 3],
    work([wanted, among, order], read) {
      // Without a third argument the list has to rise, and the last number not above the wanted
      // one is taken: 25 among 10, 20, 30 gives 2. With 0 only an equal cell will do.
      const way = order ? numberOf(order(read)) : 1
      return way < 0 ? raise(faults.later) : placeOf(wanted!(read), lineOf(among!, read), way === 0) + 1
    },
  },
  VLOOKUP: {
    takes: [3, 4],
    work([wanted, table, column, isNear], read) {
      const range = rangeOf(table)
      const first = { ...range, columns: [range.columns[0], range.columns[0]] } as const
      // A missing fourth argument means the nearest value; one that counts as 0 asks for an equal
      // one.
      const isExact = isNear !== undefined && numberOf(isNear(read)) === 0
      const row = placeOf(wanted!(read), cellsOf(withinSheet(first, read), read), isExact)
      // For a hit in A3 of A2:C4 and column 3, the row is 1 and the column 2, which is C3.
      return cellIn(range, row, numberOf(column!(read)) - 1, read)
    },
  },
  XLOOKUP: {
    takes: [3, 4],
    work([wanted, among, from, otherwise], read) {
      const look = () => {
        const place = placeOf(wanted!(read), lineOf(among!, read), true)
        const range = rangeOf(from)
        // The place found goes across if the results stand in one row, and down otherwise.
        return isRow(range) ? cellIn(range, 0, place, read) : cellIn(range, place, 0, read)
      }
      // Just a missing hit calls for the alternative. Other faults go on to the caller.
      return otherwise ? unless(look, [faults.missing], () => otherwise(read)) : look()
    },
  },
  INDEX: {
    takes: [2, 3],
    work([table, row, column], read) {
      const range = rangeOf(table)
      const [one, other] = [row!, column].map((part) => (part ? numberOf(part(read)) - 1 : 0)) as [number, number]
      // In a single row, one number alone counts across: INDEX(B2:F2,3) is D2. A missing column
      // otherwise means the first.
      return !column && isRow(range) ? cellIn(range, 0, one, read) : cellIn(range, one, other, read)
    },
  },
  SUMPRODUCT: {
    takes: [1, 255],
    work(lists, read) {
      // A single value becomes a list of one, so it can be treated as the others.
      const [first, ...others] = lists.map((part) => [part(read)].flat())
      if (others.some(({ length }) => length !== first!.length)) return raise(faults.value)
      const factor = (value: Value = null) => (typeof value === 'number' ? value : 0)
      // The products of each place are added: 2, 3 and 4, 5 give 8 + 15 = 23. Anything that isn't
      // a number counts as 0.
      return sum(first!.map((value, at) => others.reduce((product, list) => product * factor(list[at]), factor(value))))
    },
  },
  IFERROR: {
    takes: [2, 2],
    work: ([value, otherwise], read) =>
      unless(
        () => value!(read),
        [faults.missing, faults.zero],
        () => otherwise!(read),
      ),
  },
  IFNA: {
    takes: [2, 2],
    work: ([value, otherwise], read) =>
      unless(
        () => value!(read),
        [faults.missing],
        () => otherwise!(read),
      ),
  },
}

/** Other faults may only mean that something can't be worked out here. */
function unless(work: () => Value, expected: readonly Fault[], otherwise: () => Value): Value {
  try {
    return work()
  } catch (fault) {
    // Errors that are no Fault at all are thrown on as well. A fault raised by the alternative
    // isn't caught here.
    if (!(fault instanceof Fault && expected.some(({ error }) => error === fault.error))) throw fault
    return otherwise()
  }
}

const isNumber = (value: Value) => typeof value === 'number'
const sum = (values: readonly Value[]) => values.filter(isNumber).reduce((total, value) => total + value, 0)

function average(values: readonly Value[]): number {
  // Divides by how many numbers there are, not by the cells: 4, "x" and 8 give 6.
  const { length } = values.filter(isNumber)
  return length > 0 ? sum(values) / length : raise(faults.zero)
}

/**
 * A single cell such as A1, or a range in brackets, carries no range and is left to the
 * spreadsheet.
 */
const rangeOf = (part?: Part): Range => part?.range ?? raise(faults.later)
const isRow = ({ rows }: Range) => rows[0] === rows[1]

function lineOf(part: Part, read: CellReader): Value[] {
  const range = rangeOf(part)
  // In a block of several rows and columns, a place in the list would say nothing about a row or a
  // column.
  return isRow(range) || range.columns[0] === range.columns[1]
    ? cellsOf(withinSheet(range, read), read)
    : raise(faults.value)
}

function cellIn({ sheet, columns, rows }: Range, row: number, column: number, read: CellReader): Value {
  const [down, right] = [Math.trunc(row), Math.trunc(column)]
  // Row and column are steps from the upper left corner, so 0 is the first. A step out of the
  // range is a fault, even if the sheet has a cell there.
  const isInside = down >= 0 && right >= 0 && rows[0] + down <= rows[1] && columns[0] + right <= columns[1]
  return isInside ? valueAt(read, sheet, columns[0] + right, rows[0] + down) : raise(faults.value)
}

const folded = (value: Value) => (typeof value === 'string' ? value.toLowerCase() : value)

/** A pattern, and what is near a text, are left to the spreadsheet, as is a list that isn't in order. */
function placeOf(wanted: Value, cells: readonly Value[], isExact: boolean): number {
  if (wanted === null || typeof wanted === 'object' || /[*?~]/.test(textOf(wanted))) return raise(faults.later)
  let place = -1
  // The kinds must agree, so 1 doesn't find the text "1". Of several equal cells the first is
  // taken.
  if (isExact) place = cells.findIndex((cell) => typeof cell === typeof wanted && folded(cell) === folded(wanted))
  else {
    // Other cells are left out, but each number keeps its place in the whole list, so a heading
    // above them doesn't shift the result.
    const known = cells.flatMap((value, at) => (typeof value === 'number' ? [{ value, at }] : []))
    const isOrdered = known.every(({ value }, at) => at === 0 || known[at - 1]!.value <= value)
    if (typeof wanted !== 'number' || !isOrdered) return raise(faults.later)
    // Of equal numbers the last is taken: 25 among 10, 20, 20, 30 gives place 2. If all are
    // greater, nothing is found.
    place = known.findLast(({ value }) => value <= wanted)?.at ?? -1
  }
  return place < 0 ? raise(faults.missing) : place
}

/** Their ranges are of one size. */
function fittingRows(counted: Part | undefined, tests: readonly Part[], read: CellReader, isCount = false): Value[] {
  const sizeOf = ({ columns, rows }: Range) => `${columns[1] - columns[0]} ${rows[1] - rows[0]}`
  const size = sizeOf(rangeOf(counted))
  // Ranges stand at the even places and conditions at the odd ones. Width and height must both
  // agree, not just the number of cells.
  const isEven = tests.every((part, at) => at % 2 > 0 || sizeOf(rangeOf(part)) === size)
  return isEven ? fitting(counted, tests, read, isCount) : raise(faults.value)
}

/** The cells that stand where all conditions hold; each follows its range. */
function fitting(
  counted: Part | undefined,
  tests: readonly (Part | undefined)[],
  read: CellReader,
  isCount: boolean = false,
): Value[] {
  const from = rangeOf(counted)
  const conditions = tests.flatMap((part, at) => {
    const condition = tests[at + 1]
    return at % 2 > 0
      ? []
      : { range: rangeOf(part), fits: conditionIn(condition ? condition(read) : raise(faults.value)) }
  })
  const { range: first } = conditions[0]!
  // Where empty cells fit, those count too that stand where the sheet has ended.
  const isOpen = conditions.every(({ fits }) => fits(null)) && (isCount || from.sheet !== first.sheet)
  // Counting empty cells needs the whole range, even past the end of the sheet. A sum on the same
  // sheet gains nothing there and takes the shorter way.
  const { columns, rows } = isOpen ? bounded(first) : withinSheet(first, read)
  const found: Value[] = []
  for (let row = rows[0]; row <= rows[1]; row += 1) {
    for (let column = columns[0]; column <= columns[1]; column += 1) {
      const [right, down] = [column - first.columns[0], row - first.rows[0]]
      // Every range is read at the same distance from its own corner: with A2:A9 tested and C5:C12
      // counted, A4 belongs to C7.
      const at = (range: Range) => valueAt(read, range.sheet, range.columns[0] + right, range.rows[0] + down)
      if (conditions.every(({ range, fits }) => fits(at(range)))) found.push(at(from))
    }
  }
  return found
}

/** 7, "Rent", ">400" or "<>". A day or a pattern among them is left to the spreadsheet. */
function conditionIn(condition: Value): (value: Value) => boolean {
  const [, sign = '', wanted = ''] = /^(<>|[<>]=?|=)?([^*?~]*)$/.exec(textOf(condition)) ?? raise(faults.later)
  // Number("") would be 0, so an empty rest is made no number by hand.
  const number = wanted.trim() ? Number(wanted) : Number.NaN
  const isText = Number.isNaN(number)
  // A text can't be compared by size here, and one that begins with a digit or sign but is no
  // number, such as 2024-01-31, may be a day.
  if (typeof condition === 'boolean' || (isText && (/^[<>]=?$/.test(sign) || /^[-+\d]/.test(wanted) || !condition))) {
    return raise(faults.later)
  }
  const isSame = (value: Value) =>
    isText
      ? textOf(value).toLowerCase() === wanted.toLowerCase()
      : textOf(value).trim() !== '' && Number(textOf(value)) === number
  const ways: Readonly<Record<string, (value: Value) => boolean>> = {
    '<>': (value) => !isSame(value),
    '<': (value) => typeof value === 'number' && value < number,
    '>': (value) => typeof value === 'number' && value > number,
    '<=': (value) => typeof value === 'number' && value <= number,
    '>=': (value) => typeof value === 'number' && value >= number,
  }
  // No sign and "=" both mean equality.
  return ways[sign] ?? isSame
}
