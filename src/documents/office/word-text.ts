import { isRightToLeft, type Run, runsOf } from '#documents/office/rich-text'
import { easternFonts, font, plainSize, sizes, sizeXml } from '#documents/office/word-parts'
import { type Xml, xml } from '#documents/office/xml'
import { largestOf } from '#rules/largest'

/** How a piece of text looks, beyond what its own signs say. */
export interface Look {
  style?: string
  isBold?: boolean
  isDeleted?: boolean
  /** The text around it is written from the right. */
  isTurned?: boolean
}

/** In twentieths of a point, from one margin to the other. */
export type Room = number

const blank = /_{3,}/g

/**
 * A paragraph with all that belongs to its style. Lines to write on end together, at the margin, however many signs a
 * model has drawn for them.
 */
export function paragraphXml(
  style: string,
  text: string,
  content: readonly (Xml | '' | false | readonly Xml[])[],
  { isTurned = false, room = 9000, numbering }: { isTurned?: boolean; room?: Room; numbering?: Xml | false } = {},
): Xml {
  const blanks = largestOf(text.split('\n').map((line) => line.match(blank)?.length ?? 0))
  const stops = Array.from({ length: blanks }, (_, place) => {
    const at = Math.round((room * (place + 1)) / blanks)
    return xml`<w:tab w:val="left" w:leader="underscore" w:pos="${at}"/>`
  })
  return xml`
    <w:p>
      <w:pPr>
        <w:pStyle w:val="${style}"/>${numbering}
        ${stops.length > 0 && xml`<w:tabs>${stops}</w:tabs>`}
        ${isRightToLeft(text, isTurned) && xml`<w:bidi/>`}
      </w:pPr>
      ${content}
    </w:p>`
}

/** The same of a text with its signs. */
export function textXml(style: string, text: string, more: Parameters<typeof paragraphXml>[3] = {}): Xml {
  const runs = runsOf(text).map((run) => runXml(run, { style, isTurned: more.isTurned }))
  return paragraphXml(style, text, runs, more)
}

/** What a form is filled in at, and what is still to be filled in. */
const special = /(_{3,})|([☐☑☒])|(\[(?=[\p{Lu}\p{Lo}])[^[\]\d\n]{2,40}\])/gu

export function runXml(run: Run, look: Look = {}): Xml {
  if (look.isDeleted) return plainRun(run, look)
  const pieces: Xml[] = []
  let from = 0
  for (const found of run.text.matchAll(special)) {
    if (found.index > from) pieces.push(plainRun({ ...run, text: run.text.slice(from, found.index) }, look))
    from = found.index + found[0].length
    if (found[1]) pieces.push(field(lookOf(run, look)))
    else if (found[2]) pieces.push(box(found[2] !== '☐', lookOf({ ...run, text: '☐' }, look)))
    else pieces.push(plainRun({ ...run, text: found[0] }, look, xml`<w:highlight w:val="yellow"/>`))
  }
  if (from < run.text.length || from === 0) pieces.push(plainRun({ ...run, text: run.text.slice(from) }, look))
  return xml`${pieces}`
}

function plainRun(run: Run, look: Look, more?: Xml): Xml {
  const lines = run.text.split(/\r\n?|\n/).map((line, place) => {
    const written = look.isDeleted
      ? xml`<w:delText xml:space="preserve">${line}</w:delText>`
      : xml`<w:t xml:space="preserve">${line}</w:t>`
    return place === 0 ? written : xml`<w:br/>${written}`
  })
  return xml`<w:r>${lookOf(run, look, more)}${lines}</w:r>`
}

function lookOf(run: Run, { style = '', isBold, isDeleted, isTurned }: Look, more?: Xml): Xml {
  const bold = (run.isBold || isBold || (/^(?:Heading|Title)/.test(style) && !isDeleted)) && xml`<w:b/><w:bCs/>`
  const italic = run.isItalic && xml`<w:i/><w:iCs/>`
  const struck = run.isStruck && xml`<w:strike/>`
  const link = run.href && xml`<w:color w:val="0563C1"/>`
  const size = style && sizeXml(sizes[style] ?? plainSize)
  const direction = isRightToLeft(run.text, isTurned) && xml`<w:rtl/>`
  const face = run.isCode || style === 'Code' ? code : style && fontFor(run.text)
  return xml`<w:rPr>${face}${bold}${italic}${struck}${link}${size}${more}${run.href && xml`<w:u w:val="single"/>`}${direction}</w:rPr>`
}

const code = xml`<w:rFonts w:ascii="Consolas" w:hAnsi="Consolas" w:cs="Consolas"/>`

function fontFor(text: string): Xml {
  const eastern = [
    [/[\p{Script=Hiragana}\p{Script=Katakana}]/u, 'ja'],
    [/\p{Script=Hangul}/u, 'ko'],
    [/\p{Script=Han}/u, 'zh'],
  ] as const
  const name = easternFonts[eastern.find(([script]) => script.test(text))?.[1] ?? '']
  return name ? xml`<w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:eastAsia="${name}" w:cs="Arial"/>` : font
}

/** A line that is written on by hand, or clicked and typed over. */
const field = (look: Xml) => xml`
  <w:sdt>
    <w:sdtPr><w:showingPlcHdr/><w:text/></w:sdtPr>
    <w:sdtContent><w:r>${look}<w:tab/></w:r></w:sdtContent>
  </w:sdt>`

/** It is ticked by a click. */
const box = (isTicked: boolean, look: Xml) => xml`
  <w:sdt>
    <w:sdtPr>
      <w14:checkbox>
        <w14:checked w14:val="${isTicked ? 1 : 0}"/>
        <w14:checkedState w14:val="2612" w14:font="MS Gothic"/>
        <w14:uncheckedState w14:val="2610" w14:font="MS Gothic"/>
      </w14:checkbox>
    </w:sdtPr>
    <w:sdtContent>
      <w:r>${look}<w:t>${isTicked ? '☒' : '☐'}</w:t></w:r>
    </w:sdtContent>
  </w:sdt>`
