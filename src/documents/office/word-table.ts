/*
 * Writes a table as Word XML. All cells are turned into text first, since the widths, the columns
 * of numbers and whether the table is a form to fill in depend on the table as a whole. The rows
 * are then written cell by cell with these answers.
 */
import { columnWidths } from '#documents/office/column-widths'
import { isRightToLeft, plainOf, runsOf } from '#documents/office/rich-text'
import { borders } from '#documents/office/word-parts'
import { type Room, runXml } from '#documents/office/word-text'
import { type Xml, xml } from '#documents/office/xml'
import { isFigure } from '#files/tables/table'
import { isTotal } from '#files/tables/totals'
import { textOf } from '#rules/text'

interface TableLook {
  hasHead: boolean
  isTurned: boolean
  room: Room
}

export function tableXml(rows: readonly (readonly unknown[])[], { hasHead, isTurned, room }: TableLook): Xml {
  const texts = rows.map((cells) => cells.map(textOf))
  const widths = columnWidths(texts, room)
  // The head is left out, as its words would count against a column of numbers.
  const body = hasHead ? texts.slice(1) : texts
  // A column is one of numbers when more than half of its filled cells are: 2 of 3 will do, 2 of 4
  // won't. An empty column isn't one.
  const figures = widths.map((_, column) => {
    const filled = body.flatMap((cells) => plainOf(cells[column] ?? '').trim() || [])
    return filled.length > 0 && filled.filter(isFigure).length > filled.length / 2
  })
  // More than half of the body has to be empty: of 4 rows by 3 columns, 7 cells are enough and 6
  // aren't.
  const isToFill = body.flat().filter((text) => !text.trim()).length > (body.length * widths.length) / 2
  const cell = (text: string, column: number, isHead: boolean, isBold: boolean) => {
    const fill = isHead ? 'D9E2F3' : 'FFFFFF'
    // The head goes along with its numbers, but a word among them keeps to its own side.
    const isRight = figures[column] && (isHead || isFigure(plainOf(text).trim()))
    // In a paragraph that is written from the right, "left" is where it ends.
    const side = isRightToLeft(text, isTurned) ? 'left' : 'right'
    // The elements of a paragraph's properties have a fixed order in the format, so a new one has
    // to go in at its place.
    return xml`
      <w:tc>
        <w:tcPr>
          <w:tcW w:w="${widths[column]}" w:type="dxa"/>
          <w:shd w:val="clear" w:color="auto" w:fill="${fill}"/>
          <w:vAlign w:val="${/_{3,}/.test(text) ? 'bottom' : 'center'}"/>
        </w:tcPr>
        <w:p>
          <w:pPr>
            ${isHead && xml`<w:keepNext/>`}
            ${blankStop(text, widths[column]!)}
            ${isRightToLeft(text, isTurned) && xml`<w:bidi/>`}
            <w:spacing w:before="50" w:after="50" w:line="252" w:lineRule="auto"/>
            ${isRight && xml`<w:jc w:val="${side}"/>`}
          </w:pPr>
          ${runsOf(text).map((run) => runXml(run, { isBold, isTurned }))}
        </w:p>
      </w:tc>`
  }
  // The fixed layout holds Word to the widths of the grid. A total is looked for from the third
  // row on. Heights are the least a row gets: 40 points with a line to write on, 26 in a form.
  return xml`
    <w:tbl>
      <w:tblPr>
        ${isTurned && xml`<w:bidiVisual/>`}
        <w:tblW w:w="${widths.reduce((sum, width) => sum + width, 0)}" w:type="dxa"/>${borders}<w:tblLayout w:type="fixed"/>
      </w:tblPr>
      <w:tblGrid>${widths.map((width) => xml`<w:gridCol w:w="${width}"/>`)}</w:tblGrid>
      ${texts.map((cells, place) => {
        const isHead = hasHead && place === 0
        const isLast = place > 1 && isTotal(cells.map((text) => plainOf(text).trim()))
        // A row without any cell is none to Word, and one with too few ends in the middle of the table.
        const written = widths.map((_, column) => cell(cells[column] ?? '', column, isHead, isHead || isLast))
        // Whoever writes by hand needs room.
        const height = cells.some((text) => /_{3,}/.test(text)) ? 800 : isToFill && !isHead ? 520 : 0
        return xml`
          <w:tr>
            <w:trPr>
              <w:cantSplit/>${height > 0 && xml`<w:trHeight w:val="${height}" w:hRule="atLeast"/>`}${isHead && xml`<w:tblHeader/>`}
            </w:trPr>
            ${written}
          </w:tr>`
      })}
    </w:tbl>`
}

/** A line to write on goes to the end of its cell. */
const blankStop = (text: string, width: number) =>
  /_{3,}/.test(text) &&
  xml`<w:tabs><w:tab w:val="left" w:leader="underscore" w:pos="${Math.max(width - 240, 200)}"/></w:tabs>`
