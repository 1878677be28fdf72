import { anyNumber, readingsOf } from '#files/figures'
import type { SheetEdit, TableChange } from '#files/office/table-change'

/**
 * Models write totals beside what they change, and mostly these are better left to their formulas. But "the total to 500"
 * is an order: the number is the user's own, and stands for no other cell, or the cell is named too.
 */
export function withSaidNumbers(change: TableChange, request: string): TableChange {
  const said = new Set(Array.from(request.matchAll(anyNumber)).flatMap(([written]) => readingsOf(written)))
  const numberOf = ({ value }: SheetEdit) => readingsOf(value.replace(/[^\d.,]/g, ''))[0]
  const isNamed = ({ cell }: SheetEdit) => new RegExp(`(?<![A-Z\\d])${cell}(?!\\d)`, 'i').test(request)
  const numbers = change.cells.map(numberOf)
  const cells = change.cells.map((edit, at) => {
    const number = numbers[at]
    if (number === undefined || !said.has(number)) return edit
    const isOwn = numbers.indexOf(number) === numbers.lastIndexOf(number)
    return isOwn || isNamed(edit) ? { ...edit, isSaid: true } : edit
  })
  return { ...change, cells }
}
