/*
 * Draws one slide, and the notes that go with it, as XML. Text is first turned into points, then
 * the room below the title is divided among points, picture, chart and table, and each shape is
 * written into its box. Since nothing here can measure real letters, text is estimated from a
 * rough letter width, and the first size that fits is taken. pagesOf uses the same boxes and
 * estimates to cut an overfull slide into several, so a change to the layout must reach both.
 */
import { columnWidths, lettersIn } from '#documents/office/column-widths'
import { emu, fitted, type Picture } from '#documents/office/pictures'
import { isRightToLeft, plainOf, runsOf, withoutLead } from '#documents/office/rich-text'
import { shapeTree, slideHeight, slideWidth, spaces } from '#documents/office/slide-parts'
import type { Slide } from '#documents/office/slides'
import { type Xml, xml } from '#documents/office/xml'
import { isFigure } from '#files/tables/table'
import { isTotal } from '#files/tables/totals'
import { isRecord } from '#rules/record'
import { textOf } from '#rules/text'

/**
 * In EMU, the unit of the file format: 914,400 to the inch. Values may be fractions until placeOf
 * rounds them.
 */
interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** What the slides of a deck have in common. */
export interface DeckLook {
  /** Such as "de-DE": with a wrong one, every word is underlined. */
  language?: string
  /**
   * True when the deck as a whole reads from right to left. Columns then change sides, and single
   * texts may still run the other way.
   */
  isTurned?: boolean
  /** How many slides there are. */
  count?: number
}

/**
 * EMU in one point, which turns letter sizes into the unit of the boxes.
 */
const point = 12_700
const margin = 640_080
const inner = slideWidth - 2 * margin
const titleBox: Box = { x: margin, y: 380_000, width: inner, height: 860_000 }
/**
 * 380,000 + 860,000 + 240,000 = 1,480,000, which leaves the body a height of 6,858,000 - 1,480,000
 * - 520,000 = 4,858,000. The strip of 520,000 at the bottom holds the slide number.
 */
const below = titleBox.y + titleBox.height + 240_000
const bodyBox: Box = { x: margin, y: below, width: inner, height: slideHeight - below - 520_000 }
const opening = {
  title: { x: margin, y: 1_500_000, width: inner, height: 1_900_000 },
  words: { x: margin, y: 3_760_000, width: inner, height: 1_700_000 },
}

/**
 * A bullet once its shape is settled, so that the drawing code needn't ask again whether it was a
 * plain text or a record.
 */
interface Point {
  text: string
  level: number
  /** Its number in a list that has some. */
  number?: number
}

function pointOf(bullet: unknown): Point {
  // A bullet is either a record with a text or the text itself. Levels are held between 0 and 2,
  // so 5 becomes 2, and a level that is no number becomes 0. A number counts only if it is one
  // already: "3" as a string is dropped.
  const { text, level, number } = isRecord(bullet) && 'text' in bullet ? bullet : { text: bullet }
  const about = { text: withoutLead(textOf(text)), level: Math.min(Math.max(Number(level) || 0, 0), 2) }
  return typeof number === 'number' ? { ...about, number } : about
}

/** One slide: its title, its points, and a picture, a chart or a table beside them. Its number is left out of the first. */
export function slideXml116(slide: Slide, picture?: Picture, look: DeckLook = {}, number: number = 0): Xml {
  // Without points, picture, chart or table the title gets a dark slide to itself. The same goes
  // for a first or last slide with few words.
  const points = (slide.bullets ?? []).map(pointOf)
  const table = slide.table?.map((cells) => cells.map(textOf)) ?? []
  const title = withoutLead(textOf(slide.title))
  const hasSight = Boolean(picture || slide.chart)
  const letters = points.reduce((sum, { text }) => sum + text.length, 0)
  // The first slide may carry up to three points with fewer than 200 letters in all, the last one
  // a single point with fewer than 60. With the default number 0 neither case applies.
  const isEdge =
    (number === 1 && letters < 200) || (number > 1 && number === look.count && points.length < 2 && letters < 60)
  const isBare = points.length === 0 || (isEdge && points.length <= 3)
  if (isBare && !hasSight && table.length === 0) {
    return sheet(
      [
        titleShape(title, opening.title, look, true),
        line(title, look, { y: 3_560_000, width: 1_200_000, height: 45_720 }, 'bg1'),
        points.length > 0 ? bodyShape(points, opening.words, look, true) : null,
      ],
      true,
    )
  }
  const hasBoth = points.length > 0 && (hasSight || table.length > 0)
  // Points stand beside a picture or chart but above a table, which needs the full width. If there
  // is just one kind of content, it gets the whole body.
  const [words, rest] = !hasBoth ? [bodyBox, bodyBox] : hasSight ? halves(bodyBox, look) : above(bodyBox, points)
  // A picture and a chart on one slide share what is left, the picture on top. The two boxes are
  // the same when only one of them is there.
  const [upper, lower] = picture && slide.chart ? stacked(rest) : [rest, rest]
  // A table is drawn only where there is neither picture nor chart. Null entries keep the order of
  // the shapes readable, and the number is left off for 0 as well as for 1.
  return sheet([
    titleShape(title, titleBox, look),
    line(title, look, { y: titleBox.y + titleBox.height + 70_000, width: 900_000, height: 38_100 }, 'accent1'),
    points.length > 0 ? bodyShape(points, words, look) : null,
    picture ? pictureShape(picture, textOf(slide.said) || title, upper) : null,
    slide.chart ? chartShape(title, lower) : null,
    table.length > 0 && !hasSight ? tableShape(table, rest, look) : null,
    number > 1 ? numberShape(number) : null,
  ])
}

/** Nobody reads smaller letters from the last row. */
const least = { points: 1400, table: 1200 }

/** A slide with more on it than it has room for goes on as others of the same name. Each has at least one point or row. */
export function pagesOf(slide: Slide): Slide[] {
  // What stays in "more", such as the id, the notes and the sources, goes to the first page alone,
  // so no id is repeated when a slide is cut.
  const { bullets = [], table = [], chart, image, ...more } = slide
  const points = bullets.map(pointOf)
  const hasSight = Boolean(chart || image)
  const words = points.map(({ text }) => text)
  // The direction of the deck doesn't matter here: both halves are equally large, and only width
  // and height are used for measuring.
  const [pointBox, tableBox] =
    points.length === 0 ? [bodyBox, bodyBox] : hasSight ? halves(bodyBox, {}) : above(bodyBox, points)
  // Measured at the smallest size a table may have, so a table that fails here would need letters
  // below 12 points.
  const hasRoom = (rows: Slide['table'] = [], box: Box = bodyBox) =>
    heightOf(
      tableHeights(
        rows.map((cells) => cells.map(textOf)),
        box,
        least.table,
      ),
    ) <= box.height
  // Beside a picture or chart the table isn't measured, because slideXml116 doesn't draw it there.
  const isWhole =
    textFits(words, hasSight || table.length > 0 ? pointBox : bodyBox, least.points) &&
    (hasSight || hasRoom(table, tableBox))
  if (isWhole) return [slide]
  // Each new page holds points and nothing else, so they are measured against the whole body and
  // not against the half or the upper part they had before.
  const pages: Slide[] = chunks(bullets, (some) =>
    textFits(
      some.map((one) => pointOf(one).text),
      bodyBox,
      least.points,
    ),
  ).map((some) => ({ bullets: some }))
  if (hasSight) pages.push({ ...(chart && { chart }), ...(image !== undefined && { image }) })
  else if (table.length > 0) {
    // The first row names the columns and is repeated on each page, which is why it is counted in
    // whenever a further row is tried.
    const [head = [], ...rows] = table
    pages.push(...chunks(rows, (some) => hasRoom([head, ...some])).map((some) => ({ table: [head, ...some] })))
  }
  // The page is spread last, so its share of the content stands. Later pages get the title again,
  // but no notes.
  return pages.map((page, place) => ({ ...(place === 0 ? more : { title: slide.title }), said: slide.said, ...page }))
}

/**
 * Fills each group in order until the next item no longer fits. If two fit, three items become
 * [[1, 2], [3]].
 */
function chunks<Item>(items: readonly Item[], fits: (some: readonly Item[]) => boolean): Item[][] {
  const found: Item[][] = []
  for (const item of items) {
    // The first item of a group isn't tested, so one that is too large on its own still gets a
    // group and the loop goes on.
    const last = found.at(-1)
    if (last && fits([...last, item])) last.push(item)
    else found.push([item])
  }
  return found
}

/**
 * A dark slide brings its own background in the theme colour tx2, the others show the white one of
 * the master. Words on a dark one therefore need bg1.
 */
function sheet(shapes: readonly (Xml | null)[], isDark = false): Xml {
  const back =
    isDark && xml`<p:bg><p:bgPr><a:solidFill><a:schemeClr val="tx2"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>`
  return xml`
    <p:sld ${spaces}>
      <p:cSld>${back}${shapeTree(shapes)}</p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>
    </p:sld>`
}

/** Words stand where one begins to read. */
function halves({ x, y, width, height }: Box, { isTurned }: DeckLook): [Box, Box] {
  // 360,000 is the gap between the columns: 10,911,840 wide gives two halves of 5,275,920. In a
  // deck that reads from right to left the first box returned is the right one.
  const half = (width - 360_000) / 2
  const sides: [Box, Box] = [
    { x, y, width: half, height },
    { x: x + half + 360_000, y, width: half, height },
  ]
  return isTurned ? [sides[1], sides[0]] : sides
}

function above(box: Box, points: readonly Point[]): [Box, Box] {
  // Each point is given 420,000, up to 45% of the box. Four points get 1,780,000; five would need
  // 2,200,000 and are held at 2,186,100, so the table keeps more than half.
  const height = Math.min(box.height * 0.45, points.length * 420_000 + 100_000)
  return [
    { ...box, height },
    { ...box, y: box.y + height, height: box.height - height },
  ]
}

function stacked(box: Box): [Box, Box] {
  // Each half gives up 60,000, which leaves a gap of 120,000 between them. The lower one is placed
  // from the bottom edge.
  const height = box.height / 2 - 60_000
  return [
    { ...box, height },
    { ...box, y: box.y + box.height - height, height },
  ]
}

/** What one says to the slide, and where it comes from. */
export function notesXml116({ title, notes, sources = [] }: Slide, look: DeckLook = {}): Xml {
  // An empty title or empty notes leave no blank line. The title comes first, then the notes, then
  // one line for each source.
  const lines = [textOf(title), textOf(notes), ...sources.map((source) => `Source: ${textOf(source)}`)].filter(Boolean)
  // Measured for the notes page, which stands upright and is 6,858,000 wide: 685,800 stay free on
  // either side.
  const box = { x: 685_800, y: 4_400_000, width: 5_486_400, height: 3_600_000 }
  return xml`
    <p:notes ${spaces}>
      <p:cSld>
        ${shapeTree([
          shape(
            2,
            'Notes',
            xml`<p:ph type="body" idx="1"/>`,
            box,
            lines.map((text) => para116(text, look)),
          ),
        ])}
      </p:cSld>
      <p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>
    </p:notes>`
}

function titleShape(title: string, box: Box, look: DeckLook, isOpening = false): Xml {
  // The text stands at the bottom of its box, so a short title stays close to the line drawn below
  // it.
  const size = sizeFor([title], box, isOpening ? [4800, 4400, 4000, 3600, 3200, 2800] : [3200, 2800, 2400, 2000, 1800])
  const color = isOpening ? 'bg1' : 'tx2'
  return shape(2, 'Title', xml`<p:ph type="title"/>`, box, [para116(title, look, { bold: true, size, color })], 'b')
}

function bodyShape(points: readonly Point[], box: Box, look: DeckLook, isOpening = false): Xml {
  // One size is found for all points together. Smaller levels are then set 2 points below it, but
  // not under 10. On an opening slide level and number are left out, which also takes away the
  // bullet signs.
  const sizes = isOpening ? [2400, 2000, 1800] : [2800, 2600, 2400, 2200, 2000, 1800, 1600, 1400, 1200, 1000]
  const texts = points.map(({ text }) => text)
  const size = sizeFor(texts, box, sizes)
  const written = points.map(({ text, level, number }) =>
    isOpening
      ? para116(text, look, { size, color: 'bg1' })
      : para116(text, look, { level, number, size: level > 0 ? Math.max(size - 200, 1000) : size }),
  )
  return shape(3, 'Points', xml`<p:ph type="body" idx="1"/>`, box, written)
}

/** PowerPoint makes text smaller only once somebody edits it, so the first size at which all of it fits is chosen here. */
function sizeFor(texts: readonly string[], box: Box, sizes: readonly number[]): number {
  // The sizes must run from large to small, because the first that fits wins. If none does, the
  // last is used and the text may run over its box.
  return sizes.find((size) => textFits(texts, box, size)) ?? sizes.at(-1)!
}

/**
 * At 28 points the body is 10,911,840 / 12,700 / 28 = 30.7 letter heights wide. A text of width 47
 * then needs (47 + 1) / 30.7, rounded up to 2 lines. With 1.2 for each line and 0.5 after the text
 * that makes 2.9 × 28 points, or 1,031,240 EMU, to compare with the height.
 */
function textFits(texts: readonly string[], { width, height }: Box, size: number): boolean {
  const letter = size / 100
  const inLine = width / point / letter
  const lines = texts.flatMap((text) => text.split('\n')).map((text) => Math.ceil((widthOf(text) + 1) / inLine) || 1)
  const room = lines.reduce((sum, count) => sum + count * 1.2, 0) + texts.length * 0.5
  return room * letter * point <= height
}

/** In letters as wide as they are high, which Chinese ones are. */
const widthOf = (text: string) => lettersIn(plainOf(text)) * 0.47

/**
 * How a paragraph is to look. Without a level it has no bullet and no indent, so level 0 and no
 * level are two different things.
 */
interface Look {
  bold?: boolean
  size?: number
  /** Of a point, from 0. */
  level?: number
  number?: number
  /** By its name in the theme. */
  color?: string
  /**
   * Set on the side where reading ends, as figures in a table are.
   */
  isEnd?: boolean
}

function para116(text: string, deck: DeckLook, { bold, size, level, number, color, isEnd }: Look = {}): Xml {
  const isTurned = isRightToLeft(text, deck.isTurned)
  // Text that reads from left to right stands left, and right when it belongs at the end; for the
  // other direction both are swapped.
  const side = isTurned === Boolean(isEnd) ? 'l' : 'r'
  const direction = xml` algn="${side}" rtl="${Number(isTurned)}"`
  const fill = color && xml`<a:solidFill><a:schemeClr val="${color}"/></a:solidFill>`
  const language = deck.language || 'en-GB'
  // Line breaks stay inside one paragraph, so "Two\nlines" gets one bullet and not two.
  const lines = text.split(/\r\n?|\n/).map((line, place) => {
    const runs = runsOf(line).map((run) => {
      const look = xml`${size && xml` sz="${size}"`}${(bold || run.isBold) && xml` b="1"`}${run.isItalic && xml` i="1"`}${run.isStruck && xml` strike="sngStrike"`}`
      return xml`<a:r><a:rPr lang="${language}"${look} dirty="0">${fill}</a:rPr><a:t>${run.text}</a:t></a:r>`
    })
    return place === 0 ? runs : [xml`<a:br/>`, ...runs]
  })
  // PowerPoint counts by itself, so only a start above 1 is written. The number 3 shows as "3." on
  // level 0 and as "c)" on level 1.
  const sign =
    number === undefined
      ? xml`<a:buChar char="${level === 1 ? '–' : '•'}"/>`
      : xml`<a:buFont typeface="+mj-lt"/><a:buAutoNum type="${level === 1 ? 'alphaLcParenR' : 'arabicPeriod'}"${number > 1 && xml` startAt="${number}"`}/>`
  // Numbers need more room than a dot. The text starts at inset + 342,900 for each level and the
  // sign hangs back by the inset: a dot on level 1 stands at 342,900, its text at 628,650.
  const inset = number === undefined ? 285_750 : 457_200
  const mark =
    level === undefined
      ? xml`<a:pPr${direction}><a:buNone/></a:pPr>`
      : xml`<a:pPr marL="${inset + 342_900 * level}" indent="-${inset}"${direction}><a:spcAft><a:spcPts val="900"/></a:spcAft>${sign}</a:pPr>`
  return xml`<a:p>${mark}${lines}</a:p>`
}

/**
 * The format takes whole numbers only, and halves or shares of a box can leave fractions.
 */
const placeOf = ({ x, y, width, height }: Box) =>
  xml`<a:off x="${Math.round(x)}" y="${Math.round(y)}"/><a:ext cx="${Math.round(width)}" cy="${Math.round(height)}"/>`

/**
 * Ids must differ within a slide: 2 is the title, 3 the points, 4 the picture, 5 the chart, 6 the
 * table, 7 the line and 8 the number. The inner margins are 0 because textFits counts on the full
 * width of the box.
 */
function shape(id: number, name: string, kind: Xml, box: Box, paragraphs: readonly Xml[], anchor: string = 't'): Xml {
  return xml`
    <p:sp>
      <p:nvSpPr>
        <p:cNvPr id="${id}" name="${name}"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr>${kind}</p:nvPr>
      </p:nvSpPr>
      <p:spPr><a:xfrm>${placeOf(box)}</a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr>
      <p:txBody>
        <a:bodyPr wrap="square" lIns="0" tIns="0" rIns="0" bIns="0" anchor="${anchor}"><a:normAutofit/></a:bodyPr>
        <a:lstStyle/>
        ${paragraphs}
      </p:txBody>
    </p:sp>`
}

/** A thin line below the title, where that begins. */
function line(title: string, { isTurned }: DeckLook, size: Omit<Box, 'x'>, color: string): Xml {
  // The side follows the title's own direction, not just that of the deck, so the line starts
  // where the title does.
  const box = { ...size, x: isRightToLeft(title, isTurned) ? slideWidth - margin - size.width : margin }
  return xml`
    <p:sp>
      <p:nvSpPr><p:cNvPr id="7" name="Line"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr>
      <p:spPr>
        <a:xfrm>${placeOf(box)}</a:xfrm>
        <a:prstGeom prst="rect"><a:avLst/></a:prstGeom>
        <a:solidFill><a:schemeClr val="${color}"/></a:solidFill>
        <a:ln><a:noFill/></a:ln>
      </p:spPr>
    </p:sp>`
}

/** It follows the slide when that is moved. */
function numberShape(number: number): Xml {
  // It stands at 6,438,000, below the body, which ends at 6,338,000. The text inside the field is
  // just what is shown until PowerPoint fills in the current number.
  const box = { x: slideWidth - margin - 600_000, y: slideHeight - 420_000, width: 600_000, height: 240_000 }
  return xml`
    <p:sp>
      <p:nvSpPr><p:cNvPr id="8" name="Number"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr>
      <p:spPr><a:xfrm>${placeOf(box)}</a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr>
      <p:txBody>
        <a:bodyPr wrap="square" lIns="0" tIns="0" rIns="0" bIns="0" anchor="ctr"/><a:lstStyle/>
        <a:p>
          <a:pPr algn="r"/>
          <a:fld id="{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" type="slidenum">
            <a:rPr lang="en-GB" sz="1100"><a:solidFill><a:srgbClr val="7F7F7F"/></a:solidFill></a:rPr><a:t>${number}</a:t>
          </a:fld>
        </a:p>
      </p:txBody>
    </p:sp>`
}

function pictureShape(picture: Picture, said: string, box: Box): Xml {
  // 9525 EMU make one pixel at 96 to the inch, so the room is compared with the picture in pixels.
  const room = { width: box.width / 9525, height: box.height / 9525 }
  // A small one is shown larger: on a slide nobody comes closer.
  const grown = Math.max(1, Math.min(room.width / picture.width, room.height / picture.height, 3))
  // A picture of 100 × 50 in half a body has room for 5.5 times its width, but is held at three
  // times: 300 × 150. One larger than the box keeps the factor 1 and is left to "fitted".
  const size = fitted(picture, { width: picture.width * grown, height: picture.height * grown }, room)
  const [width, height] = [emu(size.width), emu(size.height)]
  // Centred from side to side, but level with the top of the box, where the points beside it
  // begin.
  const at = { x: box.x + (box.width - width) / 2, y: box.y, width, height }
  return xml`
    <p:pic>
      <p:nvPicPr><p:cNvPr id="4" name="Picture" descr="${said}"/><p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr><p:nvPr/></p:nvPicPr>
      <p:blipFill><a:blip r:embed="rId3"/><a:stretch><a:fillRect/></a:stretch></p:blipFill>
      <p:spPr><a:xfrm>${placeOf(at)}</a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr>
    </p:pic>`
}

/**
 * Charts and tables share this wrapper; the uri tells the reader which of the two the content is.
 */
function frame(id: number, name: string, said: string, box: Box, uri: string, content: Xml): Xml {
  return xml`
    <p:graphicFrame>
      <p:nvGraphicFramePr><p:cNvPr id="${id}" name="${name}" descr="${said}"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>
      <p:xfrm>${placeOf(box)}</p:xfrm>
      <a:graphic><a:graphicData uri="${uri}">${content}</a:graphicData></a:graphic>
    </p:graphicFrame>`
}

const drawing = 'http://schemas.openxmlformats.org/drawingml/2006'

/**
 * The id rId4 is the one that slideParts gives to a chart, as rId3 in pictureShape is the one for
 * a picture.
 */
const chartShape = (said: string, box: Box) =>
  frame(5, 'Chart', said, box, `${drawing}/chart`, xml`<c:chart xmlns:c="${drawing}/chart" r:id="rId4"/>`)

/**
 * The space left and right in a cell that the format assumes when none is given. The cells here
 * give none, so it has to be taken off each width.
 */
const padding = 91_440

/** Of each row, as it will be in letters of that size. */
function tableHeights(rows: readonly (readonly string[])[], box: Box, size: number): number[] {
  // The highest cell decides the height of its row, and a missing cell counts as one line. A row
  // of one line at 18 points is 1.2 × 18 × 12,700 = 274,320 high, plus 60,000 above and below:
  // 394,320. Those two margins repeat marT and marB of the cells.
  const widths = columnWidths(rows, box.width)
  return rows.map((cells) => {
    const lines = widths.map((width, column) => {
      const inLine = (width - 2 * padding) / point / (size / 100)
      return Math.max(1, Math.ceil(widthOf(cells[column] ?? '') / inLine))
    })
    return Math.round((Math.max(...lines) * 1.2 * size * point) / 100 + 2 * 60_000)
  })
}

const heightOf = (heights: readonly number[]) => heights.reduce((sum, height) => sum + height, 0)

function tableShape(rows: readonly (readonly string[])[], box: Box, look: DeckLook): Xml {
  const widths = columnWidths(rows, box.width)
  // The largest size whose rows fit the box. 9 points is what remains when none does, and there
  // the fit isn't tested.
  const size = [1800, 1600, 1400, 1200, 1000].find((one) => heightOf(tableHeights(rows, box, one)) <= box.height) ?? 900
  const heights = tableHeights(rows, box, size)
  const side = (name: string, width: number) =>
    xml`<a:${name} w="${width}"><a:solidFill><a:srgbClr val="BFBFBF"/></a:solidFill></a:${name}>`
  const isNumber = (text = '') => isFigure(plainOf(text).trim())
  // A column counts as figures when about half the rows below its head are. With a head and four
  // rows the limit is 5 / 2 - 1 = 1.5, so two figures are enough.
  const figures = widths.map(
    (_, column) => rows.slice(1).filter((cells) => isNumber(cells[column])).length > rows.length / 2 - 1,
  )
  const cell = (text: string, column: number, isHead: boolean, isBold: boolean) => {
    // A head goes with its column, so it stands above its figures. Other cells go by their own
    // text, which leaves a word in a column of figures at the start.
    const isEnd = isHead ? figures[column] : isNumber(text)
    const fill = isHead ? xml`<a:solidFill><a:schemeClr val="tx2"/></a:solidFill>` : xml`<a:noFill/>`
    return xml`
      <a:tc>
        <a:txBody>
          <a:bodyPr/><a:lstStyle/>
          ${para116(text, look, { size, isEnd, bold: isBold, color: isHead ? 'bg1' : 'tx1' })}
        </a:txBody>
        <a:tcPr marT="60000" marB="60000" anchor="ctr">${side('lnB', 9525)}${fill}</a:tcPr>
      </a:tc>`
  }
  // Rows are filled up to the number of columns, since each needs a cell for every column of the
  // grid. A total is set in bold, except directly below the head.
  const table = xml`
    <a:tbl>
      <a:tblPr firstRow="1"${look.isTurned && xml` rtl="1"`}/>
      <a:tblGrid>${widths.map((width) => xml`<a:gridCol w="${width}"/>`)}</a:tblGrid>
      ${rows.map((cells, place) => {
        const isBold = place === 0 || (place > 1 && isTotal(cells.map((text) => plainOf(text).trim())))
        return xml`<a:tr h="${heights[place]}">${widths.map((_, column) => cell(cells[column] ?? '', column, place === 0, isBold))}</a:tr>`
      })}
    </a:tbl>`
  // The frame is as high as its rows and not as the box, so a short table isn't stretched.
  return frame(6, 'Table', '', { ...box, height: heightOf(heights) }, `${drawing}/table`, table)
}
