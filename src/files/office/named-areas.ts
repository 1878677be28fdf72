import { lettersOf } from '#files/office/letters'
import { decode, encode } from '#files/office/paragraphs'

/** A list that Excel knows by a name, by its rows that count from 1 and its columns that count from 0. */
export interface NamedTable {
  name: string
  sheet: string
  first: number
  /** With the names of the columns, and with the totals; 0 for none. */
  head: number
  total: number
  /** Of what stands between them. */
  rows: readonly [top: number, bottom: number]
  columns: readonly string[]
}

export interface NamedAreas {
  /** Such as "costs" for "'My list'!$B$2:$B$9". */
  names: ReadonlyMap<string, string>
  tables: readonly NamedTable[]
}

const named =
  /"(?:[^"]|"")*"|'(?:[^']|'')*'!?|([\p{L}_][\p{L}\p{N}_.]*)?\[((?:[^[\]']|\[[^[\]']*\])*)\]|(?<![\p{L}\p{N}_.$!:])[\p{L}_][\p{L}\p{N}_.]*(?![\p{L}\p{N}_.(!:[])/gu

/** A formula with the cells themselves in the place of names: "Sales[Euro]" is 'Sheet'!$C$2:$C$9. What isn't known stays. */
export function withAreas(formula: string, { names, tables }: NamedAreas, sheet: string, row: number): string {
  return formula.replace(named, (whole: string, name?: string, inner?: string) => {
    if (inner === undefined) return names.get(whole.toLowerCase()) ?? whole
    const isOwn = (one: NamedTable) =>
      one.sheet === sheet && row >= (one.head || one.rows[0]) && row <= (one.total || one.rows[1])
    const table = tables.find((one) => (name ? one.name.toLowerCase() === name.toLowerCase() : isOwn(one)))
    return (table && areaIn(table, inner, row)) ?? whole
  })
}

/** "Euro", "[#This Row],[Euro]" or "[#Totals],[Jan]:[Mar]" */
function areaIn({ sheet, first, head, total, rows, columns }: NamedTable, inner: string, row: number): string | null {
  const parts = inner.startsWith('[') ? Array.from(inner.matchAll(/\[([^\]]*)\]/g), ([, part]) => part!) : [inner]
  const [which = '', ...more] = parts.filter((part) => part.startsWith('#'))
  const places = parts.flatMap((part) => (part.startsWith('#') ? [] : columns.indexOf(part)))
  const ways: Readonly<Record<string, readonly [number, number]>> = {
    '': rows,
    '#data': rows,
    '#this row': [row, row],
    '#totals': [total, total],
    '#headers': [head, head],
  }
  const [top = 0, bottom = 0] = ways[which.toLowerCase()] ?? []
  const isRange = places.length === 2 && /\]:\[/.test(inner)
  if (more.length > 0 || top < 1 || places.includes(-1) || (places.length > 1 && !isRange)) return null
  const [left = 0, right = places.length > 0 ? left : columns.length - 1] = places
  const cell = (column: number, at: number) => `$${lettersOf(first + column)}$${at}`
  const [start, end] = [cell(left, top), cell(right, bottom)]
  return `'${sheet.replaceAll("'", "''")}'!${start === end ? start : `${start}:${end}`}`
}

/** A column of a list that is called otherwise now. */
export interface ColumnName {
  table: string
  old: string
  now: string
}

/** The parts of a workbook whose formulas may read columns by their names. */
export const namesColumns: RegExp = /^xl\/(?:worksheets|tables)\/[^/]+\.xml$/

const formulas = /(<(f|formula|calculatedColumnFormula|totalsRowFormula)\b[^<>]*(?<!\/)>)([^<]*\[[^<]*)(?=<\/\2>)/g

/** Excel calls a file damaged in which a formula reads a column that its list doesn't have. */
export function withColumnNames(xml: string, renames: readonly ColumnName[]): string {
  const renamed = (formula: string) =>
    formula.replace(named, (whole: string, name?: string, inner?: string) => {
      const own = renames.filter(({ table }) => !name || table.toLowerCase() === name.toLowerCase())
      const nameOf = (part: string) => escaped(own.find(({ old }) => escaped(old) === part)?.now) ?? part
      if (inner === undefined || own.length === 0) return whole
      const now = inner.startsWith('[') ? inner.replace(/[^[\]]+(?=\])/g, nameOf) : nameOf(inner)
      return `${name ?? ''}[${now}]`
    })
  return xml.replace(formulas, (_, start: string, __, formula: string) => start + encode(renamed(decode(formula))))
}

const escaped = (name?: string) => name?.replace(/['[\]#]/g, "'$&")
