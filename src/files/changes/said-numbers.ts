import { areaOf } from '#files/office/cells'
import type { SheetEdit, TableChange } from '#files/office/table-edits'
import { anyNumber, readingsOf } from '#files/tables/check-figures'
import { is, said } from '#wishes/said'

/**
 * Models write totals beside what they change, and mostly these are better left to their formulas. But "the total to 500"
 * is an order: the number is the user's own, and stands for no other cell, or the cell is named too.
 */
export function withSaidNumbers(given: TableChange, request: string): TableChange {
  const change = { ...given, cells: [...given.cells, ...leftOut(given, request)] }
  const numbersSaid = new Set(Array.from(request.matchAll(anyNumber)).flatMap(([written]) => readingsOf(written)))
  const numberOf = ({ value }: SheetEdit) => readingsOf(value.replace(/[^\d.,]/g, ''))[0]
  const isNamed = ({ cell }: SheetEdit) => new RegExp(`(?<![A-Z\\d])${cell}(?!\\d)`, 'i').test(request)
  const numbers = change.cells.map(numberOf)
  const cells = change.cells.map((edit, at) => {
    const number = numbers[at]
    if (number === undefined || !numbersSaid.has(number)) return edit
    const isOwn = numbers.indexOf(number) === numbers.lastIndexOf(number)
    return isOwn || isNamed(edit) ? { ...edit, isSaid: true } : edit
  })
  return { ...change, cells }
}

/** "B2 to 5, and the total in B9 to 500": of two changes small models make one. What is said so plainly needs no model. */
function leftOut({ cells }: TableChange, request: string): SheetEdit[] {
  const [sheet = '', ...others] = new Set(cells.map((edit) => edit.sheet))
  if (others.length > 0) return []
  const isDone = (cell: string) => {
    const place = areaOf(cell)
    return cells.some((edit) => {
      const area = areaOf(edit.cell)
      return (
        !place ||
        !area ||
        (area.left <= place.left && area.right >= place.left && area.top <= place.top && area.bottom >= place.top)
      )
    })
  }
  const { pieces, text } = said(request)
  return pieces.flatMap((piece, at): SheetEdit[] => {
    const [link, amount] = [pieces[at + 1], pieces[at + 2]]
    const cell = piece.text.toUpperCase()
    // "By 5" is no new value.
    const isNew = is(link, 'becomes') && is(link, 'onto', 'convert')
    const [, written = ''] = /^([\d.,]*\d)(?![\d.,]*\s?%)/.exec(amount && isNew ? text.slice(amount.start) : '') ?? []
    const [number] = readingsOf(written)
    if (!/^[A-Z]{1,3}\d{1,7}$/.test(cell) || number === undefined || isDone(cell)) return []
    return [{ sheet, cell, value: String(number) }]
  })
}
