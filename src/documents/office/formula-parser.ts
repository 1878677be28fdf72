/*
 * Turns the text of a formula into a function that gives its value once it is handed a reader of
 * cells. The text is cut into tokens, then a descent through the levels of operators builds
 * functions out of functions. Faults met while reading are kept inside what is built and raised
 * when it runs. The arguments of a call are cut apart first, and each gets a parser of its own
 * that goes on counting the same depth. At the end, computed either hands the arguments on
 * unworked to a function that picks what it needs, or works them out into one flat list of values.
 */
import { parseCellRef116 } from '#documents/office/cell-names'
import { isForExcel } from '#documents/office/excel-functions'
import { dayFunctions } from '#documents/office/formula-days'
import { tableFunctions } from '#documents/office/formula-tables'
import { textFunctions } from '#documents/office/formula-texts'
import {
  bounded,
  type CellReader,
  cellsOf,
  type Fault,
  faults,
  isEqual,
  isList,
  joinable,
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
 * A quoted "(" is a text and a bracket is a sign, so the parser can't take one for the other.
 */
type Token = { kind: 'number'; value: number } | { kind: 'text' | 'name' | 'sign'; value: string }

/**
 * Brackets, leading signs and arguments are read by recursion. Past this depth the formula gets
 * faults.value instead of using up the stack.
 */
const deepest = 200

/**
 * Reads a formula once. What can't be read fails only when it is its turn: what stands before it may fail first, and the
 * branch of an IF that isn't taken not at all.
 */
export function parsed(formula: string, signs: Signs = ownSigns): Part {
  // One sign of equality is taken away. A second one reaches the parser, where no operand can
  // begin with it, and gives faults.value.
  const tokens = tokensOf(formula.trim().replace(/^=/, ''))
  return tokens ? new Parser(tokens, signs).whole() : () => raise(faults.name)
}

/**
 * It matches only exactly where the last match ended. The two-character signs come before the
 * single ones, or "<=" would be read as "<" and "=". A name in quotes counts only with "!" behind
 * it. Blanks are matched outside the four groups.
 */
const token =
  /[ \t]+|(\d+(?:\.\d*)?(?:e[+-]?\d+)?|\.\d+)|"((?:[^"]|"")*)"|((?:[\p{L}_$][\p{L}\p{N}_.$]*)|'(?:[^']|'')+'(?=!))|(<>|<=|>=|[-+*/^%=(),:<>&!])/giuy

function tokensOf(formula: string): Token[] | null {
  const tokens: Token[] = []
  // The pattern is shared by all formulas and keeps its place: after one that was read to its end,
  // the next would start somewhere in its middle.
  token.lastIndex = 0
  while (token.lastIndex < formula.length) {
    const found = token.exec(formula)
    // No kind of token fits here, so the whole text is given up, and parsed answers with
    // faults.name.
    if (!found) return null
    const [, number, text, name, sign] = found
    // Groups are compared with undefined because "" gives an empty text, which must stay a token.
    // Blanks leave all four undefined and add nothing.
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

/**
 * The left side is turned into a number first, so its fault comes before one of the right side.
 */
const numbers =
  (work: (left: number, right: number) => Value): Operation =>
  (left, right) =>
    work(numberOf(left), numberOf(right))

/** What one divides by is looked at first. */
const divided =
  (work: (left: number, right: number) => number): Operation =>
  (left, right) => {
    const by = numberOf(right)
    // With 0 on the right, the left side is never turned into a number: "a"/0 gives faults.zero.
    return by === 0 ? raise(faults.zero) : work(numberOf(left), by)
  }

/** From the loosest to the tightest. */
type Signs = readonly Readonly<Record<string, Operation>>[]

/**
 * The place in this list is the level that the parser goes by. Here "&" binds as "+" does, so
 * 1&2+3 is (1&2)+3, while excelSigns has it looser: 1&(2+3). Equal levels group from the left,
 * also for powers: 2^3^2 is 64.
 */
const ownSigns: Signs = [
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
 * An empty cell may be compared with a number. Two texts, or a truth and a number, end in
 * faults.value, as their order isn't worked out here.
 */
const isCounted = (value: Value) => value === null || typeof value === 'number'

/** Excel puts texts in an order of their own. */
const compared =
  (work: (left: number, right: number) => boolean): Operation =>
  (left, right) =>
    isCounted(left) && isCounted(right) ? work(numberOf(left), numberOf(right)) : raise(faults.value)

/** Large letters are as small ones, no text is a number, and an empty cell is 0, "" and FALSE. */
function isSame(left: Value, right: Value): boolean {
  if (typeof left === 'string' && typeof right === 'string') return left.toLowerCase() === right.toLowerCase()
  if ([left, right].some((value) => typeof value === 'object' && value !== null)) return raise(faults.value)
  // With an empty cell on one side, the other has to be empty, 0, "" or FALSE. Otherwise both kind
  // and value must agree, so 1 and "1" differ.
  return left === null || right === null ? !(left ?? right) : left === right
}

/** As Excel takes them, for what it will show. Where that isn't known, nothing comes of the formula. */
export const excelSigns: Signs = [
  {
    '=': isSame,
    '<>': (left, right) => !isSame(left, right),
    '<': compared((left, right) => left < right),
    '>': compared((left, right) => left > right),
    '<=': compared((left, right) => left <= right),
    '>=': compared((left, right) => left >= right),
  },
  { '&': (left, right) => joinable(left) + joinable(right) },
  { '+': numbers((left, right) => left + right), '-': numbers((left, right) => left - right) },
  { '*': numbers((left, right) => left * right), '/': divided((left, right) => left / right) },
  { '^': numbers((left, right) => left ** right) },
]

/** Some formulas work with lists of cells at once, each with the one in its place: "=SUM(B2:B9*C2:C9)". */
export const overLists = (signs: Signs): Signs =>
  signs.map((level) => Object.fromEntries(Object.entries(level).map(([sign, work]) => [sign, inPairs(work)])))

const inPairs =
  (work: Operation): Operation =>
  (left, right) => {
    // Two single values go the usual way, so these signs also serve the parts of a formula without
    // lists.
    if (!isList(left) && !isList(right)) return work(left, right)
    const count = isList(left) ? left.length : (right as readonly Value[]).length
    if (isList(left) && isList(right) && left.length !== right.length) return raise(faults.later)
    // A single value is used again at every place: the list 2, 3 times 10 gives 20, 30.
    const at = (value: Value, place: number) => (isList(value) ? value[place]! : value)
    return Array.from({ length: count }, (_, place) => work(at(left, place), at(right, place)))
  }

/**
 * Each method reads from the token at this.at and leaves it behind what it has read. The order of
 * precedence lies in level, which calls itself for the tighter signs before it takes an operand.
 */
class Parser {
  private at = 0
  private depth = 0

  constructor(
    private readonly tokens: readonly Token[],
    private readonly signs: Signs,
  ) {}

  whole(): Part {
    const part = this.level(0)
    if (this.at === this.tokens.length) return part
    // Tokens are left over, as in "1 2". What was read runs first, so that a fault of its own goes
    // before this one.
    return (read) => {
      part(read)
      return raise(faults.value)
    }
  }

  /**
   * Gives "" for a token of another kind and past the end, which is no operator and no bracket, so
   * callers need no check of their own.
   */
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
    // From the end no loop finds another sign, and whole sees nothing left over, so it adds no
    // second fault.
    this.at = this.tokens.length
    return () => raise(fault)
  }

  /** A row of operands, as in 1 + 2 - 3, which may be long: so it's walked, not nested. */
  private level(level: number): Part {
    const operations = this.signs[level]
    if (!operations) return this.operand()
    const first = this.level(level + 1)
    const rest: [operation: Operation, operand: Part][] = []
    for (let sign = this.sign(); Object.hasOwn(operations, sign); sign = this.sign()) {
      this.at += 1
      // The right side is read one level tighter. In 10-4-3 the loop therefore gets 4 and 3 by
      // themselves, and the result is 3, not 9.
      rest.push([operations[sign]!, this.level(level + 1)])
    }
    // The operand is passed on as it is, since a new function around it would lose the range that
    // lookups and sums need.
    if (rest.length === 0) return first
    return (read) => rest.reduce((left, [operation, operand]) => operation(left, operand(read)), first(read))
  }

  private operand(): Part {
    const range = this.range()
    // Run by itself, this gives the cells as a list. The range is kept beside it for functions
    // that go by the place of cells and do their own reading.
    if (range) return Object.assign((read: CellReader) => cellsOf(bounded(range), read), { range })
    this.depth += 1
    const part = this.depth > deepest ? this.fail(faults.value) : this.primary()
    this.depth -= 1
    return part
  }

  /**
   * Looks ahead without moving, so that after null the same tokens can still be read by primary.
   * Sheet!B2:C9 has five tokens: the first corner stands at 2, the colon at 3, the other corner at
   * 4.
   */
  private range(): Range | null {
    const hasSheet = this.name() !== '' && this.sign(1) === '!'
    const start = hasSheet ? 2 : 0
    if (this.sign(start + 1) !== ':') return null
    const [one, other] = [this.name(start), this.name(start + 2)].map(cornerOf)
    if (!one || !other) return null
    // This has to be read before this.at moves on, for name() looks at the current token.
    const sheet = hasSheet ? this.name() : null
    this.at += start + 3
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
    // Texts and names have been dealt with above, so a value of "(" or "-" is a sign from here on.
    if (next?.value === '(') return this.closed(this.level(0))
    if (next?.value !== '-' && next?.value !== '+') return this.fail(faults.value)
    this.depth += 1
    // Going straight back to primary makes a leading sign bind tighter than a power: -2^2 is 4. It
    // also passes by operand, so the depth has to be counted here.
    const part = this.depth > deepest ? this.fail(faults.value) : this.primary()
    this.depth -= 1
    const sign = next.value === '-' ? -1 : 1
    return (read) => {
      const value = part(read)
      // A list can come out of brackets or a call: -(B2:B4) over 1, 2, 3 gives -1, -2, -3.
      return isList(value) ? value.map((one) => sign * numberOf(one)) : sign * numberOf(value)
    }
  }

  private closed(part: Part): Part {
    if (this.sign() === ')') {
      this.at += 1
      // The new function carries no range, so a range in brackets is just a list of values. A
      // lookup that needs the place of its cells then raises faults.later.
      return (read) => part(read)
    }
    // The bracket is never closed. What stands inside still runs first, as its own fault has
    // precedence.
    const fault = this.fail(faults.value)
    return (read) => {
      part(read)
      return fault(read)
    }
  }

  private named(name: string): Part {
    if (/^(?:true|false)$/i.test(name)) {
      const truth = name.length === 4
      if (this.sign() !== '(') return () => truth
      this.at += 1
      if (this.sign() !== ')') return this.fail(faults.value)
      this.at += 1
      return () => truth
    }
    // The bracket decides before a cell is thought of: LOG10(5) is a call, though LOG10 could also
    // name a cell. Names are looked up in capitals and without the prefix that workbooks put
    // before newer functions.
    if (this.sign() === '(') return this.call(name.toUpperCase().replace(/^_XLFN\./, ''))
    const isOfSheet = this.sign() === '!'
    if (isOfSheet) this.at += 1
    const reference = isOfSheet ? this.name() : name
    if (!reference) return this.fail(faults.value)
    if (isOfSheet) this.at += 1
    const corner = cornerOf(reference)
    if (!corner) return this.fail(faults.name)
    const sheet = isOfSheet ? name : null
    // The cell is looked up on every run, so one parsed formula can serve several readers.
    return (read) => valueAt(read, sheet, corner.col, corner.row)
  }

  private call(name: string): Part {
    this.at += 1
    const given: Token[][] = []
    while (this.at < this.tokens.length && this.sign() !== ')') {
      // An argument with nothing in it, as in IF(A1,,2), stays as an empty list of tokens. The
      // others keep their places, and it fails only if it is run.
      given.push(this.argument())
      if (this.sign() === ',') this.at += 1
      else break
    }
    if (this.sign() !== ')') return this.fail(faults.value)
    this.at += 1
    const signs = name === 'SUMPRODUCT' ? overLists(this.signs) : this.signs
    const parts = given.map((tokens) => {
      // A failure moves its parser to the end. With one parser for each argument that is only the
      // end of this argument, so the others can still be worked out.
      const inner = new Parser(tokens, signs)
      // Without this, every nested call would start again at 0 and the limit would never be
      // reached.
      inner.depth = this.depth
      return inner.whole()
    })
    // IF must not run both branches, so it doesn't go through computed.
    return name === 'IF' ? chosen(parts) : (read) => computed(name, parts, read)
  }

  private argument(): Token[] {
    const start = this.at
    // Commas inside inner brackets belong to the inner call: MAX(1,MIN(2,3)) has the arguments 1
    // and MIN(2,3). It stops on the comma or bracket, which call then steps over.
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
    if (isList(isTrue)) return raise(faults.later)
    // 0, an empty cell, "" and the text FALSE in capitals lead to the other branch. Without a
    // third argument that gives FALSE.
    if (isTrue && isTrue !== 'FALSE') return yes(read)
    return no ? no(read) : false
  }
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/** Texts are left to the spreadsheet: whether one counts depends on where it comes from. */
const isTrue = (value: Value) => (typeof value === 'string' ? raise(faults.value) : Boolean(value))

/**
 * Each gets the values of all arguments in one flat list, and beside it just the numbers among
 * them.
 */
const functions: Readonly<Record<string, (values: readonly Value[], numbers: readonly number[]) => number | boolean>> =
  {
    // An empty cell is passed over, or it would make the whole FALSE. The search ends at the first
    // FALSE, so a text behind that raises nothing.
    AND: (values) => values.every((value) => value === null || isTrue(value)),
    OR: (values) => values.some(isTrue),
    NOT: ([value = null]) => !isTrue(value),
    SUM: (_, numbers) => sum(numbers),
    AVERAGE: (_, numbers) => (numbers.length > 0 ? sum(numbers) / numbers.length : raise(faults.zero)),
    MIN: (_, numbers) => (numbers.length > 0 ? numbers.reduce((least, one) => Math.min(least, one)) : 0),
    MAX: (_, numbers) => (numbers.length > 0 ? numbers.reduce((most, one) => Math.max(most, one)) : 0),
    COUNT: (_, numbers) => numbers.length,
    ROUND: (_, [value = 0, digits = 0]) => rounded(value, Math.trunc(digits)),
    ABS: (_, [value = 0]) => Math.abs(value),
    PMT: (_, [rate = 0, count = 0, owed = 0, left = 0, isAtStart = 0]) => {
      if (count === 0) return raise(faults.zero)
      // Without interest, growth would be 1 and the formula below would divide by 0.
      if (rate === 0) return -(owed + left) / count
      const growth = (1 + rate) ** count
      // For a rate of 0.1, 2 payments and 100 owed, growth is 1.21, which gives -12.1 / 0.21,
      // about -57.62. Paid at the start of each period, it is divided by 1.1 again.
      return (-(owed * growth + left) * rate) / ((growth - 1) * (isAtStart ? 1 + rate : 1))
    },
    MEDIAN: (_, numbers) => middle(numbers),
    PRODUCT: (_, numbers) => (numbers.length > 0 ? numbers.reduce((product, one) => product * one, 1) : 0),
    INT: (_, [value = 0]) => Math.floor(value),
    // The result has the sign of the divisor: MOD(-7,3) is -7 + 9 = 2, where the operator % of
    // JavaScript gives -1.
    MOD: (_, [value = 0, by = 0]) => (by === 0 ? raise(faults.zero) : value - by * Math.floor(value / by)),
    POWER: (_, [value = 0, by = 0]) => value ** by,
    SQRT: (_, [value = 0]) => Math.sqrt(value),
    ROUNDUP: (_, [value = 0, digits = 0]) => cutOff(value, Math.trunc(digits), Math.ceil),
    ROUNDDOWN: (_, [value = 0, digits = 0]) => cutOff(value, Math.trunc(digits), Math.floor),
    COUNTA: (values) => values.filter((value) => value !== null && value !== '').length,
  }

/**
 * A function whose upper limit is lower than this works with single values, and computed refuses
 * it a list.
 */
const manyValues = 255

/** Excel calls a file damaged in which they get more or less. */
const takes: Readonly<Record<string, readonly [least: number, most: number]>> = {
  AND: [1, 255],
  OR: [1, 255],
  NOT: [1, 1],
  ROUND: [2, 2],
  ABS: [1, 1],
  PMT: [3, 5],
  INT: [1, 1],
  MOD: [2, 2],
  POWER: [2, 2],
  SQRT: [1, 1],
  ROUNDUP: [2, 2],
  ROUNDDOWN: [2, 2],
}

/** Halves go away from zero, and 1.005 is one, whatever is left of it in a processor. */
const rounded = (value: number, digits: number): number => cutOff(value, digits, Math.round)

function cutOff(value: number, digits: number, way: (size: number) => number): number {
  const scale = 10 ** digits
  // The size is rounded and the sign put back, so -2.5 becomes -3. Cutting to 15 digits repairs
  // the product: 1.005 * 100 is 100.49999999999999, becomes 100.5 and then 101, which gives 1.01.
  // Negative digits work too: 1250 with -2 becomes 12.5, 13 and 1300.
  return (Math.sign(value) * way(Number((Math.abs(value) * scale).toPrecision(15)))) / scale
}

function middle(numbers: readonly number[]): number {
  // Sorted as a copy, and by number, since the default order would put 10 before 9.
  const inOrder = numbers.toSorted((one, other) => one - other)
  const half = inOrder.length / 2
  // Of an even number, the two in the middle count.
  const [low, high] = [inOrder[Math.ceil(half) - 1], inOrder[Math.floor(half)]]
  // Five numbers give place 2 twice, four give places 1 and 2. With no number at all both are
  // undefined.
  return low === undefined || high === undefined ? raise(faults.value) : (low + high) / 2
}

/**
 * These get their arguments as functions not yet run, which lets IFERROR catch a fault and VLOOKUP
 * ask for a range.
 */
const own: Readonly<Record<string, TableFunction>> = { ...tableFunctions, ...dayFunctions, ...textFunctions }

function computed(name: string, parts: readonly Part[], read: CellReader): Value {
  const ofTable = Object.hasOwn(own, name) ? own[name]! : null
  const [fewest, all] = ofTable?.takes ?? takes[name] ?? [0, Number.POSITIVE_INFINITY]
  // The count is checked before the work, which takes its required arguments for granted.
  if (ofTable) return parts.length < fewest || parts.length > all ? raise(faults.value) : ofTable.work(parts, read)
  // Known to Excel with this many arguments, so the result is left to it. With another count the
  // name is found nowhere below and ends in faults.name.
  if (isForExcel(name, parts.length)) return raise(faults.later)
  const given = parts.map((part) => (part.range ? cellsOf(withinSheet(part.range, read), read) : part(read)))
  // What works with a single number would give a list of them.
  if (all < manyValues && given.some(isList)) return raise(faults.later)
  // For SUM(A1:A3,5) over 2, "x" and an empty cell this is 2, "x", null, 5. The numbers are 2 and
  // 5, and the sum is 7.
  const values = given.flat()
  const work = Object.hasOwn(functions, name) ? functions[name]! : raise(faults.name)
  if (parts.length < fewest || parts.length > all) raise(faults.value)
  return work(
    values,
    values.filter((value) => typeof value === 'number'),
  )
}
