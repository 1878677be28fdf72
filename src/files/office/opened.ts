import { type Archive, openArchive, textOfMember } from '#files/archives/open-archive'
import { withoutResults } from '#files/office/cells'
import { numberedParts, type OfficePackage, officeOrderedParts20, relationsOf } from '#files/office/package'
import { xlsxCellRefCol20 } from '#files/office/sheets'

/** As much of one part as can be changed. */
const mostXml = 50_000_000

export interface Opened {
  office: OfficePackage
  /** The whole of a part. */
  text(path: string): string
  /** What its formulas come to isn't known yet. */
  isUnworked: boolean
  /** Whoever wrote it leaves it to Excel to work out its formulas as soon as it is opened: they may hold what they came to before. */
  isLeftToExcel: boolean
}

/**
 * Some programs write 0 for each formula and leave it to Excel to work them all out. As soon as one has come to something
 * else, they have been.
 */
function isUnworked({ paths }: OfficePackage, text: (path: string) => string): boolean {
  const sheets = paths.filter((path) => /^xl\/worksheets\/[^/]+\.xml$/.test(path))
  const hasFormulas = sheets.some((path) => text(path).includes('</f>') || /<f\b[^<>]*\/>/.test(text(path)))
  return hasFormulas && sheets.every((path) => !/<\/f>\s*<v>(?!0?<)/.test(text(path)))
}

export async function open(file: Blob): Promise<Opened> {
  const archive: Archive = await openArchive(file)
  const members = new Map(archive.members.map((member) => [member.name, member]))
  const find = (path: string) => {
    const member = members.get(path)
    if (!member) throw new Error(`There is no ${path}`)
    return member
  }
  const office: OfficePackage = {
    paths: [...members.keys()],
    has: (path) => members.has(path),
    part: (path) => archive.unpack(find(path)),
    bytes: () => null,
  }
  const text = (path: string) => {
    const found = textOfMember(archive, find(path), mostXml, (bytes) => new TextDecoder().decode(bytes))
    if (found === null) throw new Error(`${path} is too long to be changed`)
    return path.startsWith('xl/') ? withoutPrefix(found) : found
  }
  const book = office.has('xl/workbook.xml') ? text('xl/workbook.xml') : ''
  const isLeftToExcel = /<calcPr\b[^<>]*\sfullCalcOnLoad="(?:1|true)"/.test(book)
  if (!isLeftToExcel || !isUnworked(office, text)) return { office, text, isUnworked: false, isLeftToExcel }
  const known = (path: string) => (path.startsWith('xl/worksheets/') ? withoutResults(text(path)) : text(path))
  return { office, text: known, isUnworked: true, isLeftToExcel }
}

const prefixed =
  /^(?:<\?[^>]*>\s*)?<(\w+):\w+(?![^<>]*\sxmlns=)[^<>]*\sxmlns:\1="(?:http:\/\/schemas\.openxmlformats\.org\/spreadsheetml\/2006|http:\/\/purl\.oclc\.org\/ooxml\/spreadsheetml)\/main"/

/** Exports of many a bank or a till say "x:row" where Excel says "row". */
function withoutPrefix(xml: string): string {
  const prefix = prefixed.exec(xml)?.[1]
  return prefix ? xml.replace(`xmlns:${prefix}=`, 'xmlns=').replace(new RegExp(`<(/?)${prefix}:`, 'g'), '<$1') : xml
}

export interface Sheet {
  name: string
  path: string
}

export function sheetsOf({ office }: Opened): Sheet[] {
  return (
    officeOrderedParts20(office, 'xl/workbook.xml', 'sheet', 'name') ??
    numberedParts(office, /^xl\/worksheets\/sheet\d+\.xml$/)
  )
}

/** The first one when no name is given. */
export function sheetNamed(opened: Opened, name: string = ''): Sheet | undefined {
  const sheets = sheetsOf(opened)
  return name ? sheets.find((one) => one.name.toLowerCase() === name.toLowerCase()) : sheets[0]
}

export interface Table {
  path: string
  xml: string
  /** Its columns, from 0. */
  first: number
  last: number
  /** The row with the names of its columns; 0 for one without. */
  top: number
}

/** The lists of a sheet that Excel knows as such. */
export function tablesOf({ office, text }: Opened, sheet: string): Table[] {
  return Array.from(relationsOf(office, sheet).values()).flatMap(({ path, type }) => {
    if (!type.endsWith('/table') || !office.has(path)) return []
    const xml = text(path)
    const [, left = '', row, right = left] = /<table\b[^<>]*\sref="([A-Z]+)(\d+)(?::([A-Z]+)\d+)?"/.exec(xml) ?? []
    if (!left) return []
    const [first, last] = [xlsxCellRefCol20(`${left}1`), xlsxCellRefCol20(`${right}1`)]
    return [{ path, xml, first, last, top: /<table\b[^<>]*\sheaderRowCount="0"/.test(xml) ? 0 : Number(row) }]
  })
}

/** Excel keeps a list of all formulas in the order in which it works them out. It makes a new one when there is none. */
export function withoutChain({ office, text }: Opened): [string, string | null][] {
  const book = text('xl/workbook.xml')
  const calc = /<calcPr\b([^<>]*?)\/>/.exec(book)
  const anew = (attributes: string) =>
    `<calcPr${attributes.replace(/ fullCalcOnLoad="[^"]*"/, '')} fullCalcOnLoad="1"/>`
  const changes: [string, string | null][] = calc
    ? [['xl/workbook.xml', book.replace(calc[0], () => anew(calc[1]!.trimEnd()))]]
    : []
  if (!office.has('xl/calcChain.xml')) return changes
  const types = text('[Content_Types].xml').replace(/<Override\b[^<>]*calcChain\.xml[^<>]*\/>/, '')
  const relations = 'xl/_rels/workbook.xml.rels'
  const links = text(relations).replace(/<Relationship\b[^<>]*calcChain\.xml[^<>]*\/>/, '')
  return [...changes, ['xl/calcChain.xml', null], ['[Content_Types].xml', types], [relations, links]]
}

/** A part as it is written back. */
export const bytes = (text: string) => new TextEncoder().encode(text)
