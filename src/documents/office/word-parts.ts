/*
 * Writes the fixed frame of a Word document: its root with the page setup, the styles, the
 * numbering, the footer, the fonts, the settings and the XML of a picture. Nothing here keeps
 * state; the pieces are constants or follow from their arguments. They hang together with their
 * callers by names and numbers alone: style ids, list numbers and the ids of links have to be the
 * same on both sides. The sizes and fonts are shared with the runs of text, so that both say the
 * same.
 */
import { Xml, xml } from '#documents/office/xml'

/** Text sizes in half points. */
export const sizes: Readonly<Record<string, number>> = { Title: 44, Heading1: 32, Heading2: 26, Heading3: 22, Code: 19 }
/**
 * 11 points. It is the default of the document and also stands in for styles that have no size of
 * their own above.
 */
export const plainSize = 22
/**
 * Word takes the second value for scripts such as Arabic and Hebrew, so both are needed for text
 * of one size.
 */
export const sizeXml = (size: number): Xml => xml`<w:sz w:val="${size}"/><w:szCs w:val="${size}"/>`
export const font: Xml = xml`<w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:cs="Arial"/>`

/**
 * The common beginning of the drawing namespaces. The uri of a picture's data is built from it too
 * and has to match the namespace of pic.
 */
const drawing = 'http://schemas.openxmlformats.org/drawingml/2006'
/**
 * Belongs in the root element of each part that uses the prefix, as every part is an XML file of
 * its own.
 */
export const w: Xml = xml`xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"`

/**
 * Lines of 4 eighths of a point, so half a point, around the table and between its cells.
 */
export const borders: Xml = xml`
  <w:tblBorders>
    ${['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map(
      (side) => new Xml(`<w:${side} w:val="single" w:sz="4" w:space="0" w:color="A6A6A6"/>`),
    )}
  </w:tblBorders>`

/** In twentieths of a point. */
export interface Page {
  /**
   * As the page lies: on a wide page this is the long side.
   */
  width: number
  height: number
  isWide: boolean
  /** Between the margins. */
  room: number
}

/**
 * The short side first, in twentieths of a point: letter is 8.5 by 11 inches at 1440 to the inch.
 */
const sheets = { a4: [11_906, 16_838], letter: [12_240, 15_840] } as const
/**
 * One inch, the same on all four sides.
 */
const margin = 1440

/**
 * Swaps the sides for a wide page and takes both margins off the width: letter leaves 12240 - 2880
 * = 9360 upright and 15840 - 2880 = 12960 when wide.
 */
export function pageOf(paper: keyof typeof sheets, isWide: boolean): Page {
  const [short, long] = sheets[paper]
  const [width, height] = isWide ? [long, short] : [short, long]
  return { width, height, isWide, room: width - 2 * margin }
}

/**
 * The section has to be the last thing in the body. Its titlePg gives the first page a footer of
 * its own, and as none is defined, that page shows no number. The id rIdFooter has to be among the
 * document's relationships. Ignorable lets programs that don't know w14, which the tick boxes use,
 * pass over it.
 */
export function documentOf(body: readonly (Xml | null)[], { width, height, isWide }: Page): Xml {
  return xml`
    <w:document ${w}
      xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"
      xmlns:wp="${drawing}/wordprocessingDrawing"
      xmlns:a="${drawing}/main"
      xmlns:pic="${drawing}/picture"
      xmlns:w14="http://schemas.microsoft.com/office/word/2010/wordml"
      xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"
      mc:Ignorable="w14">
      <w:body>
        ${body}
        <w:sectPr>
          <w:footerReference w:type="default" r:id="rIdFooter"/>
          <w:pgSz w:w="${width}" w:h="${height}"${isWide && xml` w:orient="landscape"`}/>
          <w:pgMar w:top="${margin}" w:right="${margin}" w:bottom="${margin}" w:left="${margin}" w:header="720" w:footer="720" w:gutter="0"/>
          <w:titlePg/>
        </w:sectPr>
      </w:body>
    </w:document>`
}

/** The number of the page, from the second on. */
export const footer: Xml = xml`
  <w:ftr ${w}>
    <w:p>
      <w:pPr><w:jc w:val="center"/></w:pPr>
      <w:fldSimple w:instr=" PAGE "><w:r><w:rPr><w:color w:val="7F7F7F"/>${sizeXml(18)}</w:rPr><w:t>2</w:t></w:r></w:fldSimple>
    </w:p>
  </w:ftr>`

/** A picture in the line, as large as it's told, with words for those who can't see it. */
export function imageXml116(link: string, id: number, said: string, width: number, height: number): Xml {
  // The size stands here twice, for the room in the line and for the picture itself, and both are
  // in the units of drawings, of which 914400 make an inch. The link has to be the id of an image
  // relationship of the document.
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

/** Without a name of its own, Word takes whatever it finds for these languages, mixed. */
export const easternFonts: Readonly<Record<string, string>> = {
  ja: 'Yu Gothic',
  ko: 'Malgun Gothic',
  zh: 'Microsoft YaHei',
}

/** The language is what Word checks the spelling in: with a wrong one, every word is underlined. */
export function styles(language: string): Xml {
  const dark = xml`<w:color w:val="1F3864"/>`
  // Outline levels count from 0, so heading 1 has level 0. It stays on the page of the paragraph
  // that follows. A further level would need its entry in sizes first.
  const heading = (level: number, before: number) => xml`
    <w:style w:type="paragraph" w:styleId="Heading${level}">
      <w:name w:val="heading ${level}"/><w:basedOn w:val="Normal"/><w:next w:val="Normal"/><w:qFormat/>
      <w:pPr><w:keepNext/><w:spacing w:before="${before}" w:after="80"/><w:outlineLvl w:val="${level - 1}"/></w:pPr>
      <w:rPr><w:b/><w:bCs/>${dark}${sizeXml(sizes[`Heading${level}`]!)}</w:rPr>
    </w:style>`
  // Each level is set in by 240 more: 0, 240 and 480.
  const contents = (level: number) => xml`
    <w:style w:type="paragraph" w:styleId="TOC${level}">
      <w:name w:val="toc ${level}"/><w:basedOn w:val="Normal"/><w:next w:val="Normal"/>
      <w:pPr><w:spacing w:after="60"/><w:ind w:left="${(level - 1) * 240}"/></w:pPr>
    </w:style>`
  // Everything rests on Normal, so a look has to say only where it differs.
  const own = (id: string, name: string, look: Xml) => xml`
    <w:style w:type="paragraph" w:styleId="${id}">
      <w:name w:val="${name}"/><w:basedOn w:val="Normal"/><w:qFormat/>${look}
    </w:style>`
  // The first two letters decide, in lower case: "ja-JP" finds the font of "ja". Other languages
  // get the usual fonts, without an eastern one.
  const eastern = easternFonts[language.slice(0, 2)]
  const face = eastern
    ? xml`<w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:eastAsia="${eastern}" w:cs="Arial"/>`
    : font
  // Without a language the setting is left out altogether, rather than written empty.
  const spoken = language && xml`<w:lang w:val="${language}" w:eastAsia="${language}" w:bidi="${language}"/>`
  // Defaults come first, then the styles that the writers name by id. An id changed here has to be
  // changed there too, or the text loses its look.
  return xml`
    <w:styles ${w}>
      <w:docDefaults>
        <w:rPrDefault><w:rPr>${face}${sizeXml(plainSize)}${spoken}</w:rPr></w:rPrDefault>
        <w:pPrDefault><w:pPr><w:spacing w:after="120" w:line="276" w:lineRule="auto"/></w:pPr></w:pPrDefault>
      </w:docDefaults>
      <w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:qFormat/></w:style>
      ${heading(1, 320)}${heading(2, 220)}${heading(3, 180)}
      ${own(
        'Title',
        'Title',
        xml`<w:pPr><w:keepNext/><w:spacing w:after="200" w:line="240" w:lineRule="auto"/></w:pPr><w:rPr><w:b/><w:bCs/>${dark}${sizeXml(sizes.Title!)}</w:rPr>`,
      )}
      ${own('ListParagraph', 'List Paragraph', xml`<w:pPr><w:spacing w:after="140" w:line="288" w:lineRule="auto"/><w:contextualSpacing/></w:pPr>`)}
      ${own('Tick', 'Tick', xml`<w:pPr><w:spacing w:after="140" w:line="300" w:lineRule="auto"/><w:ind w:left="360" w:hanging="360"/><w:contextualSpacing/></w:pPr>`)}
      ${own(
        'Quote',
        'Quote',
        xml`<w:pPr><w:pBdr><w:left w:val="single" w:sz="18" w:space="10" w:color="BFBFBF"/></w:pBdr><w:spacing w:before="120" w:after="160"/><w:ind w:left="360"/></w:pPr><w:rPr><w:color w:val="404040"/></w:rPr>`,
      )}
      ${own(
        'Code',
        'Code',
        xml`<w:pPr><w:shd w:val="clear" w:color="auto" w:fill="F2F2F2"/><w:spacing w:line="240" w:lineRule="auto"/></w:pPr>`,
      )}
      ${[1, 2, 3].map(contents)}
      <w:style w:type="character" w:styleId="CommentReference">
        <w:name w:val="annotation reference"/><w:rPr>${sizeXml(16)}</w:rPr>
      </w:style>
    </w:styles>`
}

/**
 * By level, from 0 to 2, like the forms below.
 */
const signs = ['•', '–', '•']
/**
 * %1 stands for the number of the first level, %2 for that of the second. Each level shows its own
 * alone: 1., then a), then i.
 */
const forms = [
  ['decimal', '%1.'],
  ['lowerLetter', '%2)'],
  ['lowerRoman', '%3.'],
] as const

/** The first is that of all bullets. Each numbered list counts by itself, from where it begins. */
export function numberingOf(lists: readonly { level: number; start: number }[]): Xml {
  // Writes the three levels that bullets and numbers have in common, set in by 720, 1080 and 1440,
  // with 360 of that for the sign.
  const levels = (write: (level: number) => Xml) =>
    [0, 1, 2].map(
      (level) => xml`
      <w:lvl w:ilvl="${level}">
        <w:start w:val="1"/>${write(level)}<w:lvlJc w:val="left"/>
        <w:pPr><w:ind w:left="${720 + 360 * level}" w:hanging="360"/></w:pPr>
      </w:lvl>`,
    )
  // The abstract lists have to stand before the lists that use them. Numbered lists begin at id 2,
  // in the order they were gathered. They share one abstract list, so without the override Word
  // would count on from the list before: starts of 1 and 5 become list 2 from 1 and list 3 from 5.
  return xml`
    <w:numbering ${w}>
      <w:abstractNum w:abstractNumId="0">
        <w:multiLevelType w:val="hybridMultilevel"/>
        ${levels((level) => xml`<w:numFmt w:val="bullet"/><w:lvlText w:val="${signs[level]!}"/>`)}
      </w:abstractNum>
      <w:abstractNum w:abstractNumId="1">
        <w:multiLevelType w:val="hybridMultilevel"/>
        ${levels((level) => xml`<w:numFmt w:val="${forms[level]![0]}"/><w:lvlText w:val="${forms[level]![1]}"/>`)}
      </w:abstractNum>
      <w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>
      ${lists.map(
        ({ level, start }, place) => xml`
        <w:num w:numId="${place + 2}">
          <w:abstractNumId w:val="1"/>
          <w:lvlOverride w:ilvl="${level}"><w:startOverride w:val="${start}"/></w:lvlOverride>
        </w:num>`,
      )}
    </w:numbering>`
}

/**
 * Family and pitch help a program that lacks the font to find one like it.
 */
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
