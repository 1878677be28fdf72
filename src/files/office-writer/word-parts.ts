/*
 * Supplies the unchanging markup of a Word package, namely styles, bullet numbering, font table
 * and settings, together with builders that wrap a finished body as a document and a picture as an
 * inline drawing. The pieces hold together by ids: a paragraph's style id has to occur in the
 * styles, and the numId 1 that the list style names has to occur in the numbering. Font and sizes
 * are shared values, so that single runs can repeat what the styles say.
 */
import { Xml, xml } from '#files/office-writer/xml'

/** Text sizes in half points. */
export const sizes: Readonly<Record<string, number>> = { Heading1: 32, Heading2: 26, Heading3: 22 }
/**
 * Half points as well, so 22 is 11 point. It is the default of the document and the fallback for
 * styles that have no entry in sizes.
 */
export const plainSize = 22
/**
 * Word reads the second element for complex scripts such as Arabic and Hebrew, so both have to
 * carry the same size.
 */
export const sizeXml = (size: number): Xml => xml`<w:sz w:val="${size}"/><w:szCs w:val="${size}"/>`
export const font: Xml = xml`<w:rFonts w:ascii="Calibri" w:hAnsi="Calibri"/>`

const drawing = 'http://schemas.openxmlformats.org/drawingml/2006'
export const w: Xml = xml`xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"`

/**
 * Line widths count in eighths of a point, so 4 draws half a point. The sides are wrapped as Xml
 * to go in as markup rather than as text.
 */
export const borders: Xml = xml`
  <w:tblBorders>
    ${['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map(
      (side) => new Xml(`<w:${side} w:val="single" w:sz="4" w:space="0" w:color="808080"/>`),
    )}
  </w:tblBorders>`

/**
 * Page measures are twentieths of a point: 12240 by 15840 is 8.5 by 11 inches, and margins of 1440
 * take an inch from each side, which leaves 9360 for the text. The section properties have to stay
 * the last child of the body.
 */
export function documentOf(body: readonly (Xml | null)[]): Xml {
  return xml`
    <w:document ${w}
      xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"
      xmlns:wp="${drawing}/wordprocessingDrawing"
      xmlns:a="${drawing}/main"
      xmlns:pic="${drawing}/picture">
      <w:body>
        ${body}
        <w:sectPr>
          <w:pgSz w:w="12240" w:h="15840"/>
          <w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="720" w:footer="720" w:gutter="0"/>
        </w:sectPr>
      </w:body>
    </w:document>`
}

/** A picture in the line, as large as it's told, with words for those who can't see it. */
export function imageXml116(link: string, id: number, said: string, width: number, height: number): Xml {
  // Width and height are in EMU, 914400 to the inch. They stand twice, once for the room kept in
  // the line and once for the shape itself, and should agree. The link is a relationship id of the
  // document part, not a path.
  return xml`
    <w:drawing>
      <wp:inline distT="0" distB="0" distL="0" distR="0">
        <wp:extent cx="${width}" cy="${height}"/>
        <wp:docPr id="${id}" name="Picture ${id}" descr="${said}"/>
        <a:graphic>
          <a:graphicData uri="${drawing}/picture">
            <pic:pic>
              <pic:nvPicPr><pic:cNvPr id="${id}" name="image"/><pic:cNvPicPr/></pic:nvPicPr>
              <pic:blipFill><a:blip r:embed="${link}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill>
              <pic:spPr>
                <a:xfrm><a:off x="0" y="0"/><a:ext cx="${width}" cy="${height}"/></a:xfrm>
                <a:prstGeom prst="rect"><a:avLst/></a:prstGeom>
              </pic:spPr>
            </pic:pic>
          </a:graphicData>
        </a:graphic>
      </wp:inline>
    </w:drawing>`
}

export function styles(): Xml {
  // Takes levels 1 to 3 only, since sizes knows no others. Outline levels count from zero, so
  // level 1 is written as 0. With keepNext a heading doesn't stay behind alone at the foot of a
  // page.
  const heading = (level: number, before: number) => xml`
    <w:style w:type="paragraph" w:styleId="Heading${level}">
      <w:name w:val="heading ${level}"/><w:basedOn w:val="Normal"/><w:next w:val="Normal"/><w:qFormat/>
      <w:pPr><w:keepNext/><w:spacing w:before="${before}" w:after="120"/><w:outlineLvl w:val="${level - 1}"/></w:pPr>
      <w:rPr><w:b/><w:bCs/>${sizeXml(sizes[`Heading${level}`]!)}</w:rPr>
    </w:style>`
  // Each level moves in by 240 twentieths of a point: 0, 240 and 480.
  const contents = (level: number) => xml`
    <w:style w:type="paragraph" w:styleId="TOC${level}">
      <w:name w:val="toc ${level}"/><w:basedOn w:val="Normal"/><w:next w:val="Normal"/>
      <w:pPr><w:spacing w:after="60"/><w:ind w:left="${(level - 1) * 240}"/></w:pPr>
    </w:style>`
  return xml`
    <w:styles ${w}>
      <w:docDefaults>
        <w:rPrDefault><w:rPr>${font}${sizeXml(plainSize)}</w:rPr></w:rPrDefault>
        <w:pPrDefault><w:pPr><w:spacing w:after="120" w:line="276" w:lineRule="auto"/></w:pPr></w:pPrDefault>
      </w:docDefaults>
      <w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:qFormat/></w:style>
      ${heading(1, 480)}${heading(2, 360)}${heading(3, 240)}
      <w:style w:type="paragraph" w:styleId="ListParagraph">
        <w:name w:val="List Paragraph"/><w:basedOn w:val="Normal"/><w:qFormat/>
        <w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr><w:spacing w:after="60"/></w:pPr>
      </w:style>
      ${[1, 2, 3].map(contents)}
      <w:style w:type="character" w:styleId="CommentReference">
        <w:name w:val="annotation reference"/><w:rPr>${sizeXml(16)}</w:rPr>
      </w:style>
    </w:styles>`
}

/**
 * The abstract definition has to come before the num that points to it. The text starts at 720 and
 * the bullet hangs 360 before it, so it stands at 360.
 */
export const numbering: Xml = xml`
  <w:numbering ${w}>
    <w:abstractNum w:abstractNumId="0">
      <w:multiLevelType w:val="hybridMultilevel"/>
      <w:lvl w:ilvl="0">
        <w:start w:val="1"/><w:numFmt w:val="bullet"/><w:lvlText w:val="•"/><w:lvlJc w:val="left"/>
        <w:pPr><w:ind w:left="720" w:hanging="360"/></w:pPr>
      </w:lvl>
    </w:abstractNum>
    <w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>
  </w:numbering>`

export const fonts: Xml = xml`
  <w:fonts ${w}><w:font w:name="Calibri"><w:family w:val="swiss"/><w:pitch w:val="variable"/></w:font></w:fonts>`

/** Without the mode, Word opens the document as one of twenty years ago, and says so in its title. */
export const settings: Xml = xml`
  <w:settings ${w}>
    <w:zoom w:percent="100"/>
    <w:compat>
      <w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/>
    </w:compat>
  </w:settings>`
