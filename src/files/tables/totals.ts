import { isNumber, numberIn } from '#files/tables/cells'

const total =
  /^(?:(?:grand |sub-? ?|sous-? ?)?totals?|sum|(?:gesamt|zwischen|end)?(?:summe|betrag|ergebnis)|insgesamt|gesamt|total g[ée]n[ée]ral|suma|soma|somme|(?:sub)?totale|(?:sub|tussen)?totaal|razem|łącznie|(?:ara )?toplam|(?:del)?summa|i alt|celkem|összesen|yhteensä|σύνολο|tổng(?: cộng)?|(?:ال)?(?:مجموع|إجمالي)|합계|총계|소계|итого|всего|合计|总计|合計|小計|小计|計)(?!\p{L})/iu

/** More follows below it that belongs to the same list. */
const totalOfPart =
  /^(?:(?:sub|sous)[- ]?tot|zwischen(?:summe|betrag|ergebnis)|tussentot|delsumma|ara toplam|total[ei]? (?:parci|parzi)|소계|小計|小计)/iu

/** What is left to be paid, by its names that no entry has. */
const toPay =
  /^(?:(?:noch )?zu zahlen|to pay|zahlbetrag|rechnungsbetrag|(?:total |amount |balance )(?:due|payable)|(?:net|montant|reste)? ?à payer|(?:importe |total |valor )?a pagar|da pagare|te betalen|do zapłaty|att betala|at betale|к оплате|应付(?:金额)?|應付(?:金額)?)\s*:?$/iu

/** “Subtotal kitchen”: the list may go on below it. */
export const endsPart = (cells: readonly string[]): boolean => totalOfPart.test(firstOf(cells))

const firstOf = (cells: readonly string[]) => cells.find(Boolean) ?? ''
/** “Total:” says nothing else. “Total Shell” may be a company, and “Total net” a sum. */
const isTotalAlone = (cells: readonly string[]) =>
  total.test(firstOf(cells)) && firstOf(cells).replace(total, '').replace(/[\s:]/g, '') === ''

/** A row of the file's own that sums up others. A customer may be called "Total" too, but then the row says more. */
export function isTotal(
  cells: readonly string[],
  isFull: (cells: readonly string[]) => boolean = () => false,
): boolean {
  return isTotalAlone(cells) || endsPart(cells) || (total.test(firstOf(cells)) && !isFull(cells))
}

/** The same where nothing is known of the columns: among other rows, “Total Shell” is a company. */
export const isTotalIn = (rows: readonly (readonly string[])[], place: number): boolean =>
  isTotal(rows[place]!, () => place < rows.length - 1)

/** “Zu zahlen | 210”. In a row with more words it says how things stand: “To pay | Ann | 50”. */
export const isToPay = (cells: readonly string[]): boolean =>
  toPay.test(firstOf(cells)) && cells.filter(Boolean).length > 1 && cells.filter(Boolean).slice(1).every(isNumber)

/** Excel writes “East Total” below the rows of the East. */
export function isTotalOfGroup(cells: readonly string[], above: readonly string[]): boolean {
  const place = cells.findIndex(Boolean)
  const [name = '', group = ''] = [cells[place], above[place]]
  // A “Rent total deposit” is an entry.
  const rest = name.replace(group, '').trim()
  return group !== '' && name.includes(group) && total.test(rest) && rest.replace(total, '') === ''
}

/** Whether a number of this row is the sum of those above it, from one of these rows on: the first one, or the one behind another total. */
export function addsUp(
  rows: readonly (readonly string[])[],
  place: number,
  starts: readonly number[] = [1, rows.slice(0, place).findLastIndex((cells) => isTotal(cells)) + 1],
): boolean {
  return (['point', 'comma'] as const).some((notation) =>
    rows[place]!.some((cell, column) => {
      const stated = numberIn(cell, notation)
      return starts.some((start) => {
        const above = stated ? rows.slice(start, place) : []
        return [isTotal, isTotalAlone].some((isSum) => {
          const entries = above.filter((cells) => !isSum(cells))
          const numbers = entries.map((cells) => numberIn(cells[column] ?? '', notation)).filter((value) => value)
          return numbers.length > 1 && Math.abs(numbers.reduce((sum, value) => sum + value) - stated) < 0.01
        })
      })
    }),
  )
}

/**
 * "Total of all costs" in the last row: a shop may be called so, but its price isn't the sum of all others. Nor is 60,151.50 by chance, whatever
 * "Amount due" is called there, while 3 pieces may well be.
 */
export function isSumOfAll(cells: readonly string[], above: readonly (readonly string[])[]): boolean {
  const isTelling = (cell: string) => above.length > 2 && isNumber(cell) && /(?:\d\D?){5}/.test(cell)
  const sums = isTotal(cells) ? cells : cells.map((cell) => (isTelling(cell) ? cell : ''))
  return addsUp([...above, sums], above.length, [0])
}

/** Bills are no longer than that. */
const mostOfBill = 500
const isClose = (one: number, other: number) => Math.abs(one - other) < 0.01

/**
 * A bill goes on from “Net” or “Base imponible” with its taxes to what is to be paid, and such rows have any name. Each is the sum of those above it,
 * which an entry may be by chance: so what is to be paid has to be right only without them, or with no reading at all.
 */
export function sumsAmong(rows: readonly (readonly string[])[]): ReadonlySet<number> {
  const named = rows.findLastIndex((cells) => isTotal(cells) || isToPay(cells))
  const end = named < 0 ? rows.length - 1 : named
  if (rows.length > mostOfBill || end < 2) return new Set()
  for (const [column, cell] of rows[end]!.entries()) {
    for (const notation of ['point', 'comma'] as const) {
      const stated = numberIn(cell, notation)
      if (!stated) continue
      const values = rows.slice(0, end).map((cells) => numberIn(cells[column] ?? '', notation) || 0)
      if (isClose(sumOf(values), stated)) break
      const isRightWithout = (sums: ReadonlySet<number>) =>
        isClose(sumOf(values.filter((_, place) => !sums.has(place))), stated)
      const sums = runningSums(values, named < 0 ? 2 : 1)
      if (sums.size > 0 && isRightWithout(sums) && (named >= 0 || /(?:\d\D?){5}/.test(cell))) return sums.add(end)
      const likely = [...runningSums(values, 2)].filter((place) => values[place]! >= leastTelling)
      if (named >= 0 && likely.length > 0) return new Set(likely)
    }
  }
  return new Set()
}
/** Three pieces are soon the sum of one and two. */
const leastTelling = 1000

const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0)

/** Places of the values that sum up all before them, or those since the last such one. */
function runningSums(values: readonly number[], least: number): Set<number> {
  const found = new Set<number>()
  let [all, part, count] = [0, 0, 0]
  for (const [place, value] of values.entries()) {
    if (!value) continue
    if (count >= least && (isClose(value, all) || isClose(value, part))) {
      found.add(place)
      ;[part, count] = [0, 0]
    } else [all, part, count] = [all + value, part + value, count + 1]
  }
  return found
}
