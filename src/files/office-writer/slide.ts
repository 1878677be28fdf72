/*
 * Draws one slide, and the notes to it, as the XML of PowerPoint. slideXml116 shares out the area
 * below the title between words and sight, and the functions for the single shapes fill the boxes
 * they are given. Text takes one path: sizeFor chooses a size for the box, para116 writes the
 * paragraphs and shape puts them into a placeholder. Pictures and charts are only referred to, by
 * rId3 and rId4, so the slide's relationships must use these same ids.
 */
import { emu, fitted, type Picture } from '#files/office-writer/pictures'
import { isRightToLeft, runsOf, withoutLead } from '#files/office-writer/rich-text'
import { shapeTree, slideHeight, slideWidth, spaces } from '#files/office-writer/slide-parts'
import type { Slide } from '#files/office-writer/slides'
import { type Xml, xml } from '#files/office-writer/xml'
import { textOf } from '#rules/text'

/**
 * Measured in EMU, of which 914,400 make an inch.
 */
interface Box {
  x: number
  y: number
  width: number
  height: number
}

/**
 * A point is 1/72 inch, hence 914,400 / 72 = 12,700.
 */
const point = 12_700
const margin = 548_640
const inner = slideWidth - 2 * margin
const titleBox: Box = { x: margin, y: 420_000, width: inner, height: 960_000 }
/**
 * The title ends at 420,000 + 960,000 = 1,380,000, so the body begins at 1,580,000. The thin line
 * lies in the gap between them.
 */
const below = titleBox.y + titleBox.height + 200_000
const bodyBox: Box = { x: margin, y: below, width: inner, height: slideHeight - below - 420_000 }

/** One slide: its title, its points, and a picture or a chart beside them. */
export function slideXml116(slide: Slide, picture?: Picture): Xml {
  const bullets = (slide.bullets ?? []).map((bullet) => withoutLead(textOf(bullet)))
  const hasSight = Boolean(picture || slide.chart)
  // A slide with nothing but a title gets it larger and near the middle.
  const isOpening = bullets.length === 0 && !hasSight
  // The body is split only if there are both words and something to see. Otherwise whichever is
  // there has all of it.
  const [words, sight] = hasSight && bullets.length > 0 ? halves(bodyBox) : [bodyBox, bodyBox]
  const title = withoutLead(textOf(slide.title))
  const shapes = [
    titleShape(title, isOpening ? { ...titleBox, y: 2_400_000, height: 1_500_000 } : titleBox, isOpening),
    line(isOpening ? 4_000_000 : titleBox.y + titleBox.height + 60_000),
    bullets.length > 0 ? bodyShape(bullets, words) : null,
    picture ? pictureShape(picture, title, sight) : null,
    slide.chart
      ? chartShape(title, picture ? { ...sight, y: sight.y + sight.height / 2, height: sight.height / 2 } : sight)
      : null,
  ]
  return xml`
    <p:sld ${spaces}>
      <p:cSld>${shapeTree(shapes)}</p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>
    </p:sld>`
}

/**
 * The gap of 300,000 is taken off before halving, so both halves together with it are exactly as
 * wide as the box.
 */
function halves({ x, y, width, height }: Box): [Box, Box] {
  const half = (width - 300_000) / 2
  return [
    { x, y, width: half, height },
    { x: x + half + 300_000, y, width: half, height },
  ]
}

/** What one says to the slide, and where it comes from. */
export function notesXml116({ title, notes, sources = [] }: Slide): Xml {
  // Empty lines are dropped, so a slide without notes still gives its title and sources.
  const lines = [textOf(title), textOf(notes), ...sources.map((source) => `Source: ${textOf(source)}`)].filter(Boolean)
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
            lines.map((text) => para116(text)),
          ),
        ])}
      </p:cSld>
      <p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>
    </p:notes>`
}

function titleShape(title: string, box: Box, isOpening: boolean): Xml {
  // Sizes are in hundredths of a point, largest first: 4000 is 40 points.
  const size = sizeFor([title], box, isOpening ? [4000, 3600, 3200, 2800, 2400] : [3000, 2800, 2400, 2000, 1800])
  return shape(2, 'Title', xml`<p:ph type="title"/>`, box, [para116(title, { bold: true, size })], 'b')
}

function bodyShape(bullets: readonly string[], box: Box): Xml {
  // All points share one size, so a single long one makes the others smaller too.
  const size = sizeFor(bullets, box, [2400, 2200, 2000, 1800, 1600, 1400, 1200, 1000])
  const written = bullets.map((bullet) => para116(bullet, { bullet: true, size }))
  return shape(3, 'Points', xml`<p:ph type="body" idx="1"/>`, box, written)
}

/** PowerPoint makes text smaller only once somebody edits it, so the first size at which all of it fits is chosen here. */
function sizeFor(texts: readonly string[], { width, height }: Box, sizes: readonly number[]): number {
  // An estimate. The title box is 960,000 / 12,700 = 75.6 points high. A title of two lines needs
  // 2 × 1.2 + 0.5 = 2.9 times its size: 87 points at size 30 and 81.2 at 28, which is too much,
  // but 69.6 at 24, which fits.
  const fits = (size: number) => {
    const letter = size / 100
    const inLine = width / point / letter
    // The width of a line is counted in letters of this size. One letter is added to each text as
    // a reserve, since words don't fill lines exactly.
    const lines = texts.flatMap((text) => text.split('\n')).map((text) => Math.ceil((widthOf(text) + 1) / inLine) || 1)
    const room = lines.reduce((sum, count) => sum + count * 1.2, 0) + texts.length * 0.5
    return room * letter * point <= height
  }
  // If not even the smallest size fits, it is taken all the same.
  return sizes.find(fits) ?? sizes.at(-1)!
}

/** In letters as wide as they are high, which Chinese ones are. */
const widthOf = (text: string) =>
  Array.from(text).reduce((sum, letter) => sum + (/[\u1100-\u11FF\u2E80-\uFFEF]/.test(letter) ? 1 : 0.52), 0)

interface Look {
  bold?: boolean
  /**
   * In hundredths of a point, as the attribute sz wants it.
   */
  size?: number
  bullet?: boolean
}

function para116(text: string, { bold, size, bullet }: Look = {}): Xml {
  // The first letter of the text decides the direction for the whole paragraph, including its
  // later lines.
  const direction = isRightToLeft(text) ? xml` algn="r" rtl="1"` : xml` algn="l" rtl="0"`
  // Line breaks stay within one paragraph, as separate paragraphs would each get a bullet of their
  // own.
  const lines = text.split(/\r\n?|\n/).map((line, place) => {
    const runs = runsOf(line).map((run) => {
      const look = xml`${size && xml` sz="${size}"`}${(bold || run.isBold) && xml` b="1"`}${run.isItalic && xml` i="1"`}`
      return xml`<a:r><a:rPr lang="en-GB"${look} dirty="0"/><a:t>${run.text}</a:t></a:r>`
    })
    return place === 0 ? runs : [xml`<a:br/>`, ...runs]
  })
  // The negative indent hangs the bullet to the left of the text, so that wrapped lines align with
  // the first. Other paragraphs say buNone, or they could inherit a bullet from the layout.
  const mark = bullet
    ? xml`<a:pPr marL="285750" indent="-285750"${direction}><a:spcAft><a:spcPts val="600"/></a:spcAft><a:buChar char="•"/></a:pPr>`
    : xml`<a:pPr${direction}><a:buNone/></a:pPr>`
  return xml`<a:p>${mark}${lines}</a:p>`
}

/**
 * Halving and centring can leave fractions, but these attributes take whole numbers only.
 */
const placeOf = ({ x, y, width, height }: Box) =>
  xml`<a:off x="${Math.round(x)}" y="${Math.round(y)}"/><a:ext cx="${Math.round(width)}" cy="${Math.round(height)}"/>`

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

/** A thin line below the title. */
function line(y: number): Xml {
  // One inch wide and three points high, starting at the same margin as the title.
  return xml`
    <p:sp>
      <p:nvSpPr><p:cNvPr id="7" name="Line"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr>
      <p:spPr>
        <a:xfrm>${placeOf({ x: margin, y, width: 914_400, height: 38_100 })}</a:xfrm>
        <a:prstGeom prst="rect"><a:avLst/></a:prstGeom>
        <a:solidFill><a:schemeClr val="accent1"/></a:solidFill>
        <a:ln><a:noFill/></a:ln>
      </p:spPr>
    </p:sp>`
}

/**
 * Sizes are reckoned in pixels, 9,525 EMU each at 96 to the inch. In a room of 600 by 600, a
 * picture of 400 by 300 may grow 1.5 times, to 600 by 450. Growth stops at three times and is
 * never below 1, so making a large picture smaller is left to fitted.
 */
function pictureShape(picture: Picture, said: string, box: Box): Xml {
  const room = { width: box.width / 9525, height: box.height / 9525 }
  // A small one is shown larger: on a slide nobody comes closer.
  const grown = Math.max(1, Math.min(room.width / picture.width, room.height / picture.height, 3))
  const size = fitted(picture, { width: picture.width * grown, height: picture.height * grown }, room)
  const [width, height] = [emu(size.width), emu(size.height)]
  // Half of the space left over goes to each side, which centres the picture in its box.
  const at = { x: box.x + (box.width - width) / 2, y: box.y + (box.height - height) / 2, width, height }
  return xml`
    <p:pic>
      <p:nvPicPr><p:cNvPr id="4" name="Picture" descr="${said}"/><p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr><p:nvPr/></p:nvPicPr>
      <p:blipFill><a:blip r:embed="rId3"/><a:stretch><a:fillRect/></a:stretch></p:blipFill>
      <p:spPr><a:xfrm>${placeOf(at)}</a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr>
    </p:pic>`
}

/**
 * Only the frame stands on the slide. The chart is a part of its own, found through rId4, and the
 * title serves as its description for those who can't see it.
 */
function chartShape(said: string, box: Box): Xml {
  const { x, y, width, height } = box
  const kind = 'http://schemas.openxmlformats.org/drawingml/2006/chart'
  return xml`
    <p:graphicFrame>
      <p:nvGraphicFramePr><p:cNvPr id="5" name="Chart" descr="${said}"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>
      <p:xfrm>${placeOf({ x, y, width, height })}</p:xfrm>
      <a:graphic><a:graphicData uri="${kind}"><c:chart xmlns:c="${kind}" r:id="rId4"/></a:graphicData></a:graphic>
    </p:graphicFrame>`
}
