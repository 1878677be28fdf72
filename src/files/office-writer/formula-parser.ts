/*
 * Turns the text of a formula into a function that works out its value from the cells a CellReader
 * answers for. The text is cut into tokens, and a descent through the levels of precedence builds
 * closures that hold their operands. Reading throws no Fault: what can't be read becomes a closure
 * that throws when it is called. Cells that report an error throw as well, and nothing here
 * catches it, so that is up to the caller. A range keeps its corners in a property of its part, by
 * which functions cut it to the sheet and SUMIF and its like pair up cells.
 */
import { parseCellRef116 } from '#files/office-writer/cell-names'

export type ErrorValue = '#NAME?' | '#VALUE!' | '#DIV/0!' | '#REF!'
/** A list is what a range holds, row by row. */
export type Value = number | string | boolean | null | readonly Value[]

/** Ends the work on a formula, whose result it is. Without a stack, since a sheet may hold thousands. */
export class Fault {
  constructor(readonly error: ErrorValue) {}
}

/** Answers for one cell. Columns and rows count from 0, and a reference without a sheet names none. */
export interface CellReader {
  (sheet: string | null, column: number, row: number): { value: Value; error?: ErrorValue | null }
  /** How far the sheet's cells go. Beyond them all is empty, so that functions needn't look there. */
  extent?(sheet: string | null): { columns: number; rows: number }
  /** Only a sheet that is there can have a name of several words. */
  has?(sheet: string): boolean
}

type Token = { kind: 'number'; value: number } | { kind: 'text' | 'name' | 'sign'; value: string }
/** A part of a formula that is ready to be worked out, as often as it takes. */
type Part = ((read: CellReader) => Value) & { range?: Range }
/**
 * Both ends are included and count from 0. A last below its first means that nothing is left, as
 * withinSheet() gives for a range beyond the sheet's end.
 */
interface Range {
  sheet: string | null
  columns: readonly [first: number, last: number]
  rows: readonly [first: number, last: number]
}

/**
 * How deep brackets, signs and calls may nest before the formula gives #VALUE!, as each takes a
 * few calls on the stack.
 */
const deepest = 200
/**
 * Holds for a range that isn't cut to its sheet's extent. A1:Z50000 would be 26 * 50,000 =
 * 1,300,000 cells and gives #VALUE!.
 */
const mostCells = 1_000_000

/**
 * Made once and thrown as often as needed, since a Fault holds nothing but its error.
 */
const faults = {
  name: new Fault('#NAME?'),
  value: new Fault('#VALUE!'),
  zero: new Fault('#DIV/0!'),
}

/**
 * A throw as a function, so that it can stand inside an expression, behind ?? or in a conditional.
 */
function raise(fault: Fault): never {
  throw fault
}

/**
 * Reads a formula once. What can't be read fails only when it is its turn: what stands before it may fail first, and the
 * branch of an IF that isn't taken not at all.
 */
export function parsed(formula: string): Part {
  const tokens = tokensOf(formula.trim().replace(/^=/, ''))
  return tokens ? new Parser(tokens).whole() : () => raise(faults.name)
}

/**
 * Sticky, so an unknown character ends the reading and isn't skipped. Blanks match without a group
 * and leave no token. A name in single quotes counts only with a ! behind it.
 */
const token =
  /[ \t]+|(\d+(?:\.\d*)?(?:e[+-]?\d+)?|\.\d+)|"((?:[^"]|"")*)"|((?:[\p{L}_$][\p{L}\p{N}_.$]*)|'(?:[^']|'')+'(?=!))|(<>|<=|>=|[-+*/^%=(),:<>&!])/giuy

function tokensOf(formula: string): Token[] | null {
  const tokens: Token[] = []
  // The expression is shared and still stands at the end of the formula read before, so it has to
  // be set back.
  token.lastIndex = 0
  while (token.lastIndex < formula.length) {
    const found = token.exec(formula)
    if (!found) return null
    const [, number, text, name, sign] = found
    // Compared with undefined, because the text "" is captured as an empty string and still has to
    // become a token.
    if (number !== undefined) tokens.push({ kind: 'number', value: Number(number) })
    else if (text !== undefined) tokens.push({ kind: 'text', value: text.replaceAll('""', '"') })
    else if (name !== undefined) {
      // Only a sheet's name with blanks in it is written so.
      tokens.push({ kind: 'name', value: name.replace(/^'|'$/g, '').replaceAll("''", "'") })
    } else if (sign !== undefined) tokens.push({ kind: 'sign', value: sign })
  }
  return tokens
}

type Operation = (left: Value, right: Value) => Value

const numbers =
  (work: (left: number, right: number) => Value): Operation =>
  (left, right) =>
    work(numberOf(left), numberOf(right))

/** What one divides by is looked at first. */
const divided =
  (work: (left: number, right: number) => number): Operation =>
  (left, right) => {
    // So "x"/0 gives #DIV/0! and not the #VALUE! of its left side.
    const by = numberOf(right)
    return by === 0 ? raise(faults.zero) : work(numberOf(left), by)
  }

/** From the loosest to the tightest. */
const levels: readonly Readonly<Record<string, Operation>>[] = [
  {
    '=': isEqual,
    '<>': (left, right) => !isEqual(left, right),
    '<': numbers((left, right) => left < right),
    '>': numbers((left, right) => left > right),
    '<=': numbers((left, right) => left <= right),
    '>=': numbers((left, right) => left >= right),
  },
  {
    '+': numbers((left, right) => left + right),
    '-': numbers((left, right) => left - right),
    '&': (left, right) => textOf(left) + textOf(right),
  },
  {
    '*': numbers((left, right) => left * right),
    '/': divided((left, right) => left / right),
    '%': divided((left, right) => left % right),
  },
  { '^': numbers((left, right) => left ** right) },
]

/**
 * Its methods read from at onwards and leave at behind what they took, while sign() and name()
 * only look ahead. Reading goes through the tokens once, so whole() is called once for each
 * Parser.
 */
class Parser {
  private at = 0
  private depth = 0

  constructor(private readonly tokens: readonly Token[]) {}

  /**
   * Tokens left over make the formula #VALUE!, but what was read is worked out first, so that its
   * own fault wins: "1/0 2" gives #DIV/0!.
   */
  whole(): Part {
    const part = this.level(0)
    if (this.at === this.tokens.length) return part
    return (read) => {
      part(read)
      return raise(faults.value)
    }
  }

  private sign(ahead = 0): string {
    const next = this.tokens[this.at + ahead]
    return next?.kind === 'sign' ? next.value : ''
  }

  private name(ahead = 0): string {
    const next = this.tokens[this.at + ahead]
    return next?.kind === 'name' ? next.value : ''
  }

  /** Nothing after this is ever reached. */
  private fail(fault: Fault): Part {
    // The loops and look-aheads find no more tokens from here, so callers needn't check for a
    // failure. It also brings at back when primary() has stepped past the end, or whole() would
    // take that for tokens left over.
    this.at = this.tokens.length
    return () => raise(fault)
  }

  /** A row of operands, as in 1 + 2 - 3, which may be long: so it's walked, not nested. */
  private level(level: number): Part {
    const operations = levels[level]
    if (!operations) return this.operand()
    const first = this.level(level + 1)
    const rest: [operation: Operation, operand: Part][] = []
    for (let sign = this.sign(); Object.hasOwn(operations, sign); sign = this.sign()) {
      this.at += 1
      rest.push([operations[sign]!, this.level(level + 1)])
    }
    // The part has to be handed on itself: a closure around it would lose its range, and SUMIF
    // would refuse the argument.
    if (rest.length === 0) return first
    // Works from the left on all levels: 10-2-3 gives 5, and 2^3^2 gives 8^2 = 64.
    return (read) => rest.reduce((left, [operation, operand]) => operation(left, operand(read)), first(read))
  }

  private operand(): Part {
    const range = this.range()
    if (range) return Object.assign((read: CellReader) => cellsOf(bounded(range), read), { range })
    this.depth += 1
    const part = this.depth > deepest ? this.fail(faults.value) : this.primary()
    this.depth -= 1
    return part
  }

  /**
   * Moves at only when both corners are read, so that after null primary() starts at the same
   * token.
   */
  private range(): Range | null {
    const hasSheet = this.name() !== '' && this.sign(1) === '!'
    const start = hasSheet ? 2 : 0
    if (this.sign(start + 1) !== ':') return null
    const [one, other] = [this.name(start), this.name(start + 2)].map(cornerOf)
    if (!one || !other) return null
    const sheet = hasSheet ? this.name() : null
    this.at += start + 3
    // The corners may be given in either order: B3:A1 becomes columns 0 to 1 and rows 0 to 2.
    return {
      sheet,
      columns: [Math.min(one.col, other.col), Math.max(one.col, other.col)],
      rows: [Math.min(one.row, other.row), Math.max(one.row, other.row)],
    }
  }

  private primary(): Part {
    const next = this.tokens[this.at]
    this.at += 1
    if (next?.kind === 'number' || next?.kind === 'text') return () => next.value
    if (next?.kind === 'name') return this.named(next.value)
    if (next?.value === '(') return this.closed(this.level(0))
    if (next?.value !== '-' && next?.value !== '+') return this.fail(faults.value)
    // Signs in a row call primary() directly and pass by the count in operand(), so they are
    // counted here.
    this.depth += 1
    const part = this.depth > deepest ? this.fail(faults.value) : this.primary()
    this.depth -= 1
    // A sign binds tighter than the operators, so -2^2 gives (-2)^2 = 4.
    return next.value === '-' ? (read) => -numberOf(part(read)) : (read) => numberOf(part(read))
  }

  private closed(part: Part): Part {
    if (this.sign() === ')') {
      this.at += 1
      // The new closure leaves the range behind: SUMIF((A1:A3),1) gives #VALUE!, while
      // SUM((A1:A3)) still gets the list of values.
      return (read) => part(read)
    }
    const fault = this.fail(faults.value)
    return (read) => {
      part(read)
      return fault(read)
    }
  }

  private named(name: string): Part {
    // Both TRUE and TRUE() are allowed, and anything between those brackets is #VALUE!.
    if (/^(?:true|false)$/i.test(name)) {
      const truth = name.length === 4
      if (this.sign() !== '(') return () => truth
      this.at += 1
      if (this.sign() !== ')') return this.fail(faults.value)
      this.at += 1
      return () => truth
    }
    if (this.sign() === '(') return this.call(name.toUpperCase())
    const isOfSheet = this.sign() === '!'
    if (isOfSheet) this.at += 1
    const reference = isOfSheet ? this.name() : name
    if (!reference) return this.fail(faults.value)
    if (isOfSheet) this.at += 1
    const corner = cornerOf(reference)
    if (!corner) return this.fail(faults.name)
    const sheet = isOfSheet ? name : null
    return (read) => valueAt(read, sheet, corner.col, corner.row)
  }

  /**
   * Cuts out the tokens of each argument and gives them to a Parser of their own, so that a bad
   * one spoils no other: IF(TRUE,1,2 2) gives 1, as its last part is never worked out.
   */
  private call(name: string): Part {
    this.at += 1
    const given: Token[][] = []
    while (this.at < this.tokens.length && this.sign() !== ')') {
      given.push(this.argument())
      if (this.sign() === ',') this.at += 1
      else break
    }
    if (this.sign() !== ')') return this.fail(faults.value)
    this.at += 1
    const parts = given.map((tokens) => {
      const inner = new Parser(tokens)
      // Nesting goes on inside the argument, so a count from 0 would let calls within calls get
      // round the limit.
      inner.depth = this.depth
      return inner.whole()
    })
    return name === 'IF' ? chosen(parts) : (read) => computed(name, parts, read)
  }

  private argument(): Token[] {
    const start = this.at
    // Brackets are counted so that an inner comma doesn't end the argument: in SUM(MAX(1,2),3) the
    // first one is MAX(1,2).
    for (let open = 0; this.at < this.tokens.length; this.at += 1) {
      const sign = this.sign()
      if (open === 0 && (sign === ',' || sign === ')')) break
      if (sign === '(') open += 1
      if (sign === ')') open -= 1
    }
    return this.tokens.slice(start, this.at)
  }
}

const cornerOf = (reference: string) => parseCellRef116(reference.replaceAll('$', ''))

function chosen(parts: readonly Part[]): Part {
  const [condition, yes, no] = parts
  if (!condition || !yes || parts.length > 3) return () => raise(faults.value)
  return (read) => {
    const isTrue = condition(read)
    // Zero, an empty cell, an empty text and the text "FALSE" choose the other branch, which is
    // false where none is given.
    if (isTrue && isTrue !== 'FALSE') return yes(read)
    return no ? no(read) : false
  }
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/**
 * The second list holds only the values of type number, so text and booleans are passed over
 * there: SUM("5",2) gives 2.
 */
const functions: Readonly<Record<string, (values: readonly Value[], numbers: readonly number[]) => number>> = {
  SUM: (_, numbers) => sum(numbers),
  AVERAGE: (_, numbers) => (numbers.length > 0 ? sum(numbers) / numbers.length : raise(faults.zero)),
  // Compared one by one, since a range may hold more values than can be spread into the arguments
  // of one call.
  MIN: (_, numbers) => (numbers.length > 0 ? numbers.reduce((least, one) => Math.min(least, one)) : 0),
  MAX: (_, numbers) => (numbers.length > 0 ? numbers.reduce((most, one) => Math.max(most, one)) : 0),
  COUNT: (_, numbers) => numbers.length,
  ROUND: (_, [value = 0, digits = 0]) => rounded(value, Math.trunc(digits)),
  ABS: (_, [value = 0]) => Math.abs(value),
  PMT: (_, [rate = 0, count = 0, owed = 0, left = 0, isAtStart = 0]) => {
    if (count === 0) return raise(faults.zero)
    // Without interest the formula below would divide 0 by 0. 1200 over 12 payments gives -100,
    // negative as money paid out.
    if (rate === 0) return -(owed + left) / count
    const growth = (1 + rate) ** count
    return (-(owed * growth + left) * rate) / ((growth - 1) * (isAtStart ? 1 + rate : 1))
  },
  COUNTA: (values) => values.filter((value) => value !== null && value !== '').length,
}

/** Excel calls a file damaged in which they get more or less. */
const takes: Readonly<Record<string, readonly [least: number, most: number]>> = {
  ROUND: [2, 2],
  ABS: [1, 1],
  PMT: [3, 5],
  SUMIF: [2, 3],
  AVERAGEIF: [2, 3],
  COUNTIF: [2, 2],
}

/** Halves go away from zero, and 1.005 is one, whatever is left of it in a processor. */
function rounded(value: number, digits: number): number {
  // 1.005 * 100 is 100.49999999999999, which 15 digits turn into 100.5, so the result is 1.01. The
  // sign is put back afterwards, so -2.5 becomes -3. Negative digits work too: 1234 with -2 gives
  // 1200.
  const scale = 10 ** digits
  return (Math.sign(value) * Math.round(Number((Math.abs(value) * scale).toPrecision(15)))) / scale
}

/** They work with the cells of a range, or with those that stand beside them, as far as these are as they have to be. */
const conditional: Readonly<Record<string, (fitting: readonly Value[]) => number>> = {
  SUMIF: (fitting) => sum(fitting.filter((value) => typeof value === 'number')),
  AVERAGEIF(fitting) {
    const numbers = fitting.filter((value) => typeof value === 'number')
    return numbers.length > 0 ? sum(numbers) / numbers.length : raise(faults.zero)
  },
  COUNTIF: (fitting) => fitting.length,
}

/**
 * Both the tested and the counted part have to be ranges, and a single cell such as A1 is none.
 * Without a third argument the tested cells are the counted ones.
 */
function fittingCells([tested, condition, counted = tested]: readonly Part[], read: CellReader): Value[] {
  if (!tested?.range || !counted?.range || !condition) return raise(faults.value)
  const fits = conditionIn(condition(read))
  const { sheet, columns, rows } = withinSheet(tested.range, read)
  // Only the first corner of the counted range matters, not its size: with A1:A3 tested and B2:B4
  // counted, both steps are 1, so A3 leads to B4.
  const [right, down] = [counted.range.columns[0] - columns[0], counted.range.rows[0] - rows[0]]
  const found: Value[] = []
  for (let row = rows[0]; row <= rows[1]; row += 1) {
    for (let column = columns[0]; column <= columns[1]; column += 1) {
      if (fits(valueAt(read, sheet, column, row))) {
        found.push(valueAt(read, counted.range.sheet, column + right, row + down))
      }
    }
  }
  return found
}

/** 7, "Rent", ">400" or "<>". A day or a pattern among them is left to the spreadsheet. */
function conditionIn(condition: Value): (value: Value) => boolean {
  const [, sign = '', wanted = ''] = /^(<>|[<>]=?|=)?([^*?~]*)$/.exec(textOf(condition)) ?? raise(faults.value)
  // A blank has to be kept from Number(), which would make it 0.
  const number = wanted.trim() ? Number(wanted) : Number.NaN
  const isText = Number.isNaN(number)
  // Also refused are a boolean, an empty condition and a text behind < or >, so ">abc" gives
  // #VALUE!.
  if (typeof condition === 'boolean' || (isText && (/^[<>]=?$/.test(sign) || /^[-+\d]/.test(wanted) || !condition))) {
    return raise(faults.value)
  }
  // Text is compared without regard to case. A number also fits a text of the same value, but 0
  // doesn't fit an empty cell.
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
  // No sign and "=" have no entry and mean the same.
  return ways[sign] ?? isSame
}

function computed(name: string, parts: readonly Part[], read: CellReader): Value {
  const [fewest, all] = takes[name] ?? [0, Number.POSITIVE_INFINITY]
  if (Object.hasOwn(conditional, name)) {
    return parts.length < fewest || parts.length > all
      ? raise(faults.value)
      : conditional[name]!(fittingCells(parts, read))
  }
  // Arguments are worked out before the name and their count are looked at, so a fault in them
  // comes first: FOO(1/0) gives #DIV/0! and FOO(1) gives #NAME?.
  const values = parts.flatMap((part) => (part.range ? cellsOf(withinSheet(part.range, read), read) : part(read)))
  const work = Object.hasOwn(functions, name) ? functions[name]! : raise(faults.name)
  if (parts.length < fewest || parts.length > all) raise(faults.value)
  return work(
    values,
    values.filter((value) => typeof value === 'number'),
  )
}

/**
 * The way by which formulas get at cells. The error of a cell is thrown on as a Fault, so it
 * becomes the result of the formula that reads it.
 */
function valueAt(read: CellReader, sheet: string | null, column: number, row: number): Value {
  if (sheet?.includes(' ') && !read.has?.(sheet)) raise(faults.name)
  const { value, error } = read(sheet, column, row)
  return error ? raise(new Fault(error satisfies ErrorValue)) : value
}

/** Functions pass over empty cells, so they needn't see those where the sheet has ended. */
function withinSheet({ sheet, columns, rows }: Range, read: CellReader): Range {
  const extent = read.extent?.(sheet)
  const [right, bottom] = [
    (extent?.columns ?? Number.POSITIVE_INFINITY) - 1,
    (extent?.rows ?? Number.POSITIVE_INFINITY) - 1,
  ]
  const inside = {
    sheet,
    columns: [columns[0], Math.min(columns[1], right)],
    rows: [rows[0], Math.min(rows[1], bottom)],
  } as const
  // Cut to its extent, a range is no larger than the sheet, so the limit applies only where the
  // reader tells none.
  return extent ? inside : bounded(inside)
}

function bounded(range: Range): Range {
  const [width, height] = [range.columns, range.rows].map(([first, last]) => last - first + 1) as [number, number]
  return width * height > mostCells ? raise(faults.value) : range
}

function cellsOf({ sheet, columns: [left, right], rows: [top, bottom] }: Range, read: CellReader): Value[] {
  const values: Value[] = []
  for (let row = top; row <= bottom; row += 1) {
    for (let column = left; column <= right; column += 1) values.push(valueAt(read, sheet, column, row))
  }
  return values
}

const textOf = (value: Value): string => (value === null ? '' : String(value))

function numberOf(value: Value): number {
  if (typeof value === 'number') return value
  // Number("") is 0, so empty cells count as 0. "12" counts as 12 and TRUE as 1, and other text is
  // #VALUE!.
  const number = typeof value === 'boolean' ? Number(value) : Number(textOf(value))
  return Number.isNaN(number) ? raise(faults.value) : number
}

function isEqual(left: Value, right: Value): boolean {
  // biome-ignore lint/suspicious/noDoubleEquals: a text of digits equals the number, and TRUE equals 1, as in a spreadsheet.
  return left == right
}
