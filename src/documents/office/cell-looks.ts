/*
 * Gathers the looks that cells ask for and writes them as the stylesheet of a workbook. The number
 * that of() gives is a place in the list of looks, and xml() writes that list in the same order,
 * so xml() has to come after the last new look. Number formats are kept once in a list of their
 * own, and their places there make their ids.
 */
import { usualDay } from '#documents/office/cell-forms'
import { Xml, xml } from '#documents/office/xml'

export interface CellLook {
  /**
   * Bold on grey by itself, without isBold.
   */
  isHead?: boolean
  /** Above numbers, which stand on the right. */
  isRight?: boolean
  /** It sums up the rows above. */
  isLast?: boolean
  /**
   * Wraps its text and keeps it at the top of the cell.
   */
  isLong?: boolean
  isBold?: boolean
  /** How its number is shown, such as "#,##0.00". */
  format?: string
}

/** How the cells of a workbook look: each look once, by its number. */
export class CellLooks {
  /**
   * Has to agree with the list of looks below: a plain cell is 0 and a head is 1.
   */
  private readonly known = new Map<string, number>([
    [keyOf({}), 0],
    [keyOf({ isHead: true }), 1],
  ])
  private readonly looks: CellLook[] = [{}, { isHead: true }]
  private readonly formats: string[] = []

  of(look: CellLook): number {
    const key = keyOf(look)
    let number = this.known.get(key)
    if (number === undefined) {
      // push gives the new length, so one less is the place.
      number = this.looks.push(look) - 1
      this.known.set(key, number)
      // The usual day is only a word of ours and no format code, so it must not get into the file.
      if (look.format && look.format !== usualDay && !this.formats.includes(look.format)) this.formats.push(look.format)
    }
    return number
  }

  xml(): Xml {
    const font = (more: Xml | false) => xml`<font>${more}<sz val="11"/><name val="Calibri"/></font>`
    const line = xml`<left/><right/>`
    // lookXml points into these lists by place: font 1 is bold, fill 2 grey, border 1 a line on
    // top. Excel keeps the first two fills for itself, so grey has to be third.
    return xml`
      <styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main">
        ${
          this.formats.length > 0 &&
          xml`<numFmts>${this.formats.map((format, place) => xml`<numFmt numFmtId="${ownFormats + place}" formatCode="${format}"/>`)}</numFmts>`
        }
        <fonts>${font(false)}${font(xml`<b/>`)}</fonts>
        <fills>
          <fill><patternFill patternType="none"/></fill>
          <fill><patternFill patternType="gray125"/></fill>
          <fill><patternFill patternType="solid"><fgColor rgb="FFD9D9D9"/><bgColor rgb="FFD9D9D9"/></patternFill></fill>
        </fills>
        <borders>
          <border>${line}<top/><bottom/><diagonal/></border>
          <border>${line}<top style="thin"><color rgb="FF808080"/></top><bottom/><diagonal/></border>
        </borders>
        <cellStyleXfs><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>
        <cellXfs>${this.looks.map((look) => this.lookXml(look))}</cellXfs>
        <cellStyles><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>
      </styleSheet>`
  }

  private lookXml({ isHead, isRight, isLast, isLong, isBold, format }: CellLook): Xml {
    // The second format of our own gets 164 + 1 = 165, and a look without one gets 0.
    const number = format === usualDay ? dayOfExcel : format ? ownFormats + this.formats.indexOf(format) : 0
    const ways = [isRight && ' horizontal="right"', isLong && ' vertical="top" wrapText="1"'].filter(Boolean).join('')
    const hasBold = isHead || isLast || isBold
    const uses = [
      number > 0 && ' applyNumberFormat="1"',
      hasBold && ' applyFont="1"',
      isHead && ' applyFill="1"',
      isLast && ' applyBorder="1"',
      ways && ' applyAlignment="1"',
    ].filter(Boolean)
    const look = `numFmtId="${number}" fontId="${Number(Boolean(hasBold))}" fillId="${isHead ? 2 : 0}" borderId="${Number(Boolean(isLast))}" xfId="0"${uses.join('')}`
    return new Xml(ways ? `<xf ${look}><alignment${ways}/></xf>` : `<xf ${look}/>`)
  }
}

/** Those below belong to Excel. */
const ownFormats = 164
/**
 * Built into Excel, so it needs no entry among the numFmts.
 */
const dayOfExcel = 14

/**
 * Five flags of one digit come before the format, so no two looks share a key: a head with "0%" is
 * "100000%".
 */
const keyOf = ({ isHead, isRight, isLast, isLong, isBold, format = '' }: CellLook) =>
  `${isHead ? 1 : 0}${isRight ? 1 : 0}${isLast ? 1 : 0}${isLong ? 1 : 0}${isBold ? 1 : 0}${format}`
