import { lettersOf } from '#files/office/letters'
import type { TableChange } from '#files/office/table-edits'
import { escapePattern } from '#rules/phrases'

/**
 * Small models forget to say on which sheet a cell stands, and it would be changed on the first one. It is on the sheet
 * that the user has named, if the first one doesn't know that word, and there is something in these places there.
 */
export function onMeantSheet(change: TableChange, request: string, whole: string): TableChange {
  const { cells, strips, looks } = change
  const [first = '', ...others] = whole.split(/^(?=\[Sheet )/m)
  const says = (text: string, name: string) =>
    new RegExp(`(?<![\\p{L}\\p{N}])${escapePattern(name)}(?![\\p{L}\\p{N}])`, 'iu').test(text)
  const named = [first, ...others].filter((sheet) => says(request, titleOf(sheet)))
  const [meant = ''] = named
  const title = titleOf(meant)
  const isOpen =
    named.length === 1 &&
    meant !== first &&
    !says(first, title) &&
    [...cells, ...strips, ...looks].every(({ sheet }) => !sheet) &&
    !cells.some(({ value }) => value.includes('!')) &&
    [...cells, ...looks].every(({ cell }) => cell.split(':').every((one) => isFilled(meant, one))) &&
    strips.every(({ along, place }) => isFilled(meant, along === 'rows' ? `A${place}` : `${lettersOf(place - 1)}1`))
  const placed = <Edit extends object>(edits: readonly Edit[]) => edits.map((edit) => ({ ...edit, sheet: title }))
  return isOpen ? { ...change, cells: placed(cells), strips: placed(strips), looks: placed(looks) } : change
}

const titleOf = (sheet: string) => /^\[Sheet (.*)\]/.exec(sheet)?.[1] ?? ''

function isFilled(sheet: string, cell: string): boolean {
  const [, column, row] = /^([A-Z]+)(\d+)$/.exec(cell) ?? []
  const values = new RegExp(`^${row} \\| ?(.*)$`, 'm').exec(sheet)?.[1]?.split(' | ') ?? []
  return values.some((value, place) => value.trim() !== '' && lettersOf(place) === column)
}
