/*
 * Recolours cells of a workbook by adding styles to its style sheet and pointing the cells at
 * them. changeLooks takes the edits one by one; withLook rewrites the cells of an area and asks
 * the shared Styles object for the number of each new style. Styles adds to the ends of its lists,
 * so the numbers that other cells hold keep their meaning. It is written out after the last edit,
 * since each edit may add to it. One edit that fails makes the whole result null.
 */
import { replaceMembers } from '#files/archives/replace-members'
import { areaOf, attributeOf, rowFor, withRows } from '#files/office/cells'
import { lettersOf } from '#files/office/letters'
import { type Opened, open, sheetNamed } from '#files/office/opened'
import type { Look, LookEdit } from '#files/office/table-edits'

const stylesPath = 'xl/styles.xml'

/** Gives cells other colours. Their numbers keep their form, and frames and fonts stay. Null when that can't be done. */
export async function changeLooks(file: Blob, edits: readonly LookEdit[]): Promise<Blob | null> {
  const opened = await open(file)
  const hasStyles = opened.office.has(stylesPath)
  const styles = new Styles(hasStyles ? opened.text(stylesPath) : plainStyles)
  const changed = new Map(hasStyles ? [] : stylesNamed(opened))
  for (const { sheet, cell, ...look } of edits) {
    const path = sheetNamed(opened, sheet)?.path
    // A second edit on the same sheet has to start from what the first one wrote, not from the
    // opened file, or the first would be lost.
    const xml = path && withLook(changed.get(path) ?? opened.text(path), cell, (style) => styles.with(style, look))
    if (!xml) return null
    changed.set(path, xml)
  }
  changed.set(stylesPath, styles.written())
  return replaceMembers(file, new Map(Array.from(changed, ([path, xml]) => [path, new TextEncoder().encode(xml)])))
}

/** Exports of many a small program come without any styles. */
const plainStyles = `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/></cellXfs></styleSheet>`

/** The two lists of a workbook in which its styles have to stand. */
function stylesNamed({ text }: Opened): [string, string][] {
  const lists = [
    [
      '[Content_Types].xml',
      'Types',
      '<Override PartName="/xl/styles.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.styles+xml"/>',
    ],
    [
      'xl/_rels/workbook.xml.rels',
      'Relationships',
      '<Relationship Id="rIdStyles" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles" Target="styles.xml"/>',
    ],
  ] as const
  // The new entry goes in just before the closing tag, behind the entries that are there.
  return lists.map(([path, list, line]) => [path, text(path).replace(`</${list}>`, `${line}</${list}>`)])
}

function withLook(sheet: string, name: string, styled: (style: number) => number): string | null {
  const area = areaOf(name)
  if (!area) return null
  return withRows(sheet, (rows) => {
    for (let at = area.top; at <= area.bottom; at += 1) {
      const row = rowFor(rows, at)
      for (let column = area.left; column <= area.right; column += 1) {
        // A place without a cell gets one, so that empty cells can be coloured too: column 1 in
        // row 3 becomes r="B3".
        const { attributes = ` r="${lettersOf(column)}${at}"`, inner = '' } = row.cells.get(column) ?? {}
        // The style of the row counts where the cell names none itself.
        const style = styled(Number(attributeOf(attributes, 's') || attributeOf(row.attributes, 's')))
        // The old style goes, and so does the stroke that closes a cell without content: r="B2"
        // s="3"/ with style 7 becomes r="B2" s="7".
        const now = `${attributes.replace(/\ss="[^"]*"|\s*\/$/g, '')} s="${style}"`
        row.cells.set(column, { attributes: now, inner, xml: `<c${now}${inner ? `>${inner}</c>` : '/>'}` })
      }
    }
  })
}

/** A cell names its style by a number, and that its font and its ground by theirs. */
class Styles {
  private readonly fonts: string[]
  private readonly fills: string[]
  private readonly styles: string[]
  /**
   * By the old style and the look together, so that an area of cells with one style is worked out
   * once.
   */
  private readonly made = new Map<string, number>()

  constructor(private readonly xml: string) {
    this.fonts = this.listed('fonts', 'font')
    this.fills = this.listed('fills', 'fill')
    this.styles = this.listed('cellXfs', 'xf')
  }

  private listed(list: string, element: string): string[] {
    const inner = new RegExp(`<${list}\\b[^<>]*>([\\s\\S]*?)</${list}>`).exec(this.xml)?.[1] ?? ''
    // The form that closes itself is tried first; otherwise a short xf would run on to the end tag
    // of a later one.
    return inner.match(new RegExp(`<${element}\\b(?:[^<>]*/>|[\\s\\S]*?</${element}>)`, 'g')) ?? []
  }

  /** The number of a style that is like this one but for the look. */
  with(style: number, look: Look): number {
    const key = JSON.stringify([style, look])
    const known = this.made.get(key)
    if (known !== undefined) return known
    // A number that the list doesn't have falls back to the first style.
    const before = this.styles[style] ?? this.styles[0] ?? '<xf numFmtId="0" fontId="0" fillId="0" borderId="0"/>'
    let now = before
    // An undefined part stays as it is, while an empty colour takes the ground away.
    if (look.fill !== undefined) now = withPart(now, 'Fill', added(this.fills, fillOf(look.fill)))
    if (look.ink !== undefined || look.isBold !== undefined) {
      const font =
        this.fonts[Number(attributeOf(before, 'fontId'))] ?? '<font><sz val="11"/><name val="Calibri"/></font>'
      now = withPart(now, 'Font', added(this.fonts, fontOf(font, look)))
    }
    const number = added(this.styles, now)
    this.made.set(key, number)
    return number
  }

  written(): string {
    const lists: [string, readonly string[]][] = [
      ['fonts', this.fonts],
      ['fills', this.fills],
      ['cellXfs', this.styles],
    ]
    // Just the insides of these three lists and their counts change. The replacement is a
    // function, so a $ in a font's name isn't read as a pattern.
    return lists.reduce(
      (xml, [list, items]) =>
        xml.replace(
          new RegExp(`(<${list}\\b[^<>]*>)[\\s\\S]*?(?=</${list}>)`),
          (_, start: string) => start.replace(/(?<=\scount=")\d+/, String(items.length)) + items.join(''),
        ),
      this.xml,
    )
  }
}

/** The place of it in the list, which gets it if need be. */
function added(list: string[], one: string): number {
  // Equal text shares one number. Since push gives the new length, a third entry gets number 2.
  const known = list.indexOf(one)
  return known < 0 ? list.push(one) - 1 : known
}

/**
 * The old attributes go first, as XML allows each just once in a tag: with fill 2, numFmtId="4"
 * fillId="0" becomes fillId="2" applyFill="1" numFmtId="4".
 */
const withPart = (style: string, part: 'Fill' | 'Font', number: number) =>
  style
    .replace(new RegExp(`\\s(?:${part.toLowerCase()}Id|apply${part})="[^"]*"`, 'g'), '')
    .replace(/^<xf/, `<xf ${part.toLowerCase()}Id="${number}" apply${part}="1"`)

const fillOf = (colour: string) =>
  colour
    ? `<fill><patternFill patternType="solid"><fgColor rgb="FF${colour}"/><bgColor indexed="64"/></patternFill></fill>`
    : '<fill><patternFill patternType="none"/></fill>'

/** What a font is made of has its order: first how thick it is, then its size, its colour and its name. */
function fontOf(font: string, { ink, isBold }: Look): string {
  let inner = font.replace(/^<font\b[^<>]*>|<\/font>$/g, '')
  if (isBold !== undefined) inner = `${isBold ? '<b/>' : ''}${inner.replace(/<b\b[^<>]*\/>/, '')}`
  if (ink !== undefined) {
    const colour = ink ? `<color rgb="FF${ink}"/>` : ''
    const bare = inner.replace(/<color\b[^<>]*\/>/, '')
    // Sought in the text without the old colour, whose removal shifts places. With ink C00000, a
    // font of sz and name becomes sz, color FFC00000, name; without any of these four, the colour
    // goes last.
    const name = /<(?:name|family|charset|scheme)\b/.exec(bare)?.index ?? bare.length
    inner = bare.slice(0, name) + colour + bare.slice(name)
  }
  return `<font>${inner}</font>`
}
