import { isNumber, numberIn } from '#files/tables/cells'

const total =
  /^(?:(?:grand |sub-? ?|sous-? ?)?totals?|sum|(?:gesamt|zwischen|end)?(?:summe|betrag|ergebnis)|insgesamt|gesamt|total g[ée]n[ée]ral|suma|soma|somme|(?:sub)?totale|(?:sub|tussen)?totaal|razem|łącznie|(?:ara )?toplam|(?:del)?summa|i alt|celkem|összesen|yhteensä|σύνολο|tổng(?: cộng)?|(?:ال)?(?:مجموع|إجمالي)|합계|총계|소계|итого|всего|合计|总计|合計|小計|小计|計)(?!\p{L})/iu

/** More follows below it that belongs to the same list. */
const totalOfPart =
  /^(?:(?:sub|sous)[- ]?tot|zwischen(?:summe|betrag|ergebnis)|tussentot|delsumma|ara toplam|total[ei]? (?:parci|parzi)|소계|小計|小计)/iu

/** One of them may be a thing that costs as much as all others. */
export const leftOutAsSums = 'Not counted, since each is as much as rows above it together:'

/** What is left to be paid, by its names that no entry has. */
const toPay =
  /^(?:(?:noch )?zu zahlen|to pay|zahlbetrag|rechnungsbetrag|(?:total |amount |balance )(?:due|payable)|(?:net|montant|reste)? ?à payer|(?:importe |total |valor )?a pagar|da pagare|te betalen|(?:(?:kwota|razem|suma|łącznie) )?do zapłaty|(?:(?:belopp|summa|totalt) )?att betala|at betale|к оплате|应付(?:金额)?|應付(?:金額)?)\s*:?$/iu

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

/** What a bill says beside that word. Anything else tells whose total it is. */
const besideTotal =
  /(?<!\p{L})(?:the|is|ist|es|est|è|é|all|in|amount|price|invoice|bill|order|today|due|payable|costs?|incl(?:uding|\.)?|with|vat|tax(?:es)?|gross|brutto|rechnung|inkl\.?|mit|mwst\.?|ust\.?|eur|euros?|montant|prix|facture|ttc|à payer|importe|precio|factura|con|iva|incluido|a pagar|importo|prezzo|fattura|ivato|da pagare|valor|preço|fatura|com|te betalen|金额|费用)(?!\p{L})/giu
const inOneWord = /^(?:gesamt|end|rechnungs|brutto|zahl)(?:preis|kosten|summe|betrag)(?!\p{L})/iu

/** “Total: 240”, “Montant total TTC” or “To pay”, which ask for all that stands above them. “Total deposit” does not. */
export function asksFor(label: string): boolean {
  const bare = label.replace(/[\s:：]+$/, '')
  if (bare.length > longestLabel || endsPart([bare])) return false
  const rest = bare
    .replace(inOneWord, '')
    .replace(besideTotal, ' ')
    .replace(/\d+\s?%/g, '')
    .trim()
  return toPay.test(bare) || (rest !== bare && rest === '' && inOneWord.test(bare)) || isTotalAlone([rest])
}
const longestLabel = 60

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

/** “Tagessumme”, “Week total”: what is a sum only if it adds up. */
const mentionsTotal = new RegExp(total.source.slice(1), 'iu')
const isCalledSum = (cells: readonly string[]) => mentionsTotal.test(firstOf(cells)) || isToPay(cells)

/**
 * The rows that sum up others, whatever they are called: a bill goes on from “Net” or “Base imponible” with its taxes to what is to be paid. Where its last
 * sum is too high, only those on the way there are told.
 */
export function sumsAmong(rows: readonly (readonly string[])[]): ReadonlySet<number> {
  const named = rows.findLastIndex((cells) => isTotal(cells) || isToPay(cells))
  const ends = [...new Set([rows.length - 1, rows.length - 2, named])].filter((end) => end > 1)
  // The sum of a thousand prices is a long number, and reading all that stands above a short one takes time.
  const isLikely = (cell: string) => (rows.length < 1000 || /(?:\d\D?){6}/.test(cell)) && isNumber(cell)
  const columns = new Set(ends.flatMap((end) => rows[end]!.flatMap((cell, column) => (isLikely(cell) ? column : []))))
  const readings = [...columns].flatMap((column) =>
    (['point', 'comma'] as const).map((notation) =>
      rows.map((cells) => Math.round((numberIn(cells[column] ?? '', notation) || 0) * 100)),
    ),
  )
  for (const end of ends) {
    const isNamed = isCalledSum(rows[end]!)
    for (const values of readings) {
      const sums = sumsUpTo(values.slice(0, end + 1), isNamed)
      if (sums) return sums
    }
  }
  const likely = readings.map((values) => runningSums(values.slice(0, Math.max(named, 0)), 2, leastLikely))
  return likely.find(({ size }) => size > 0) ?? new Set()
}

/** In cents. */
const leastLikely = 100_000

/** The last value, if it is the sum of all before it but those that are sums as well. */
function sumsUpTo(values: readonly number[], isNamed: boolean): Set<number> | null {
  const [above, stated] = [values.slice(0, -1), values.at(-1)!]
  const count = above.filter(Boolean).length
  if (stated <= 0 || count < 2) return null
  const isEntry = sumOf(above) === stated
  // A boat, a trailer, and the boat with the trailer.
  if (isEntry && (isNamed || count > 2))
    return isNamed || isTelling(values, [stated], leastUnnamed) ? new Set([above.length]) : null
  for (const least of [2, 1]) {
    const sums = runningSums(above, least)
    const isRight = sums.size > 0 && sumOf(above.filter((_, place) => !sums.has(place))) === stated
    const found = [...sums].map((place) => above[place]!)
    if (isRight && isTelling(values, [...(least > 1 ? found : []), stated], isNamed ? leastNamed : leastUnnamed))
      return sums.add(above.length)
  }
  return null
}

/** So improbable must it be that an entry is the sum of those above it by chance. */
const [leastNamed, leastUnnamed] = [20, 200]

/** Three pieces are soon the sum of one and two, and 100 euros that of 50 and 50, but hardly 1,230.15 that of others. */
function isTelling(values: readonly number[], sums: readonly number[], least: number): boolean {
  const step = values.reduce(commonStep)
  return sums.reduce((chance, sum) => chance * Math.abs(sum / step), 1) >= least
}
const commonStep = (one: number, other: number): number =>
  other === 0 ? Math.abs(one) : commonStep(other, one % other)

const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0)

/** Places of the values that sum up all before them, or those since the last such one. */
function runningSums(values: readonly number[], least: number, lowest = 0): Set<number> {
  const found = new Set<number>()
  let [all, part, count] = [0, 0, 0]
  for (const [place, value] of values.entries()) {
    if (!value) continue
    if (count >= least && value >= lowest && (value === all || value === part)) {
      found.add(place)
      ;[part, count] = [0, 0]
    } else [all, part, count] = [all + value, part + value, count + 1]
  }
  return found
}
