import type { jsPDF } from 'jspdf'
import { type DrawnText, deviceHas, deviceWidth, drawText } from '#documents/pdf/device-text'
import { lettersOf } from '#rules/media/base64'
import { once } from '#rules/worked-out-once'

export interface Face {
  bold?: boolean
  italic?: boolean
  code?: boolean
}

/**
 * Who sets a piece of text. The writer's own fonts have Western letters. The font that is put into the file has Greek,
 * Cyrillic and many signs besides. The rest is drawn with the fonts of this device, as a picture with hidden text over it.
 */
export type Setter = 'own' | 'embedded' | 'device'

const western = /^[\n\r\t\x20-\x7E\xA0-\xFF€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]*$/
/** Letters that stand one after another from left to right, each in one form. */
const plainScripts =
  /^[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Armenian}\p{Script=Georgian}\p{Script=Common}]+$/u
const pictograph = /\p{Emoji_Presentation}|\uFE0F/u
const letter = /\p{L}/u
export const rightToLeft: RegExp = /^[^\p{L}]*[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}]/u

const graphemes = once(() => new Intl.Segmenter(undefined, { granularity: 'grapheme' }))

const files = {
  normal: () => import('dejavu-fonts-ttf/ttf/DejaVuSans.ttf?url'),
  bold: () => import('dejavu-fonts-ttf/ttf/DejaVuSans-Bold.ttf?url'),
  italic: () => import('dejavu-fonts-ttf/ttf/DejaVuSans-Oblique.ttf?url'),
  code: () => import('dejavu-fonts-ttf/ttf/DejaVuSansMono.ttf?url'),
}
type Cut = keyof typeof files

/** What the writer knows of a font, beyond what it tells. */
interface WriterFont {
  id: string
  encoding: string
  objectNumber?: number
  isAlreadyPutted?: boolean
  metadata: {
    characterToGlyph(code: number): number
    subset: { encode(glyphs: number[], indexToLocation: number): number[] }
  }
}

interface Inside {
  /** The operators of each page, from 1. */
  pages: string[][]
  getCurrentPageInfo(): { pageNumber: number }
  getFont(name: string, style: string): WriterFont
  write(...operators: string[]): void
  events: {
    subscribe(topic: 'putFont', hear: (order: PutFont) => void): void
    getTopics(): Record<string, unknown>
  }
}

interface PutFont {
  font: WriterFont
  out(line: string): void
  newObject(): number
  putStream(stream: { data: string; addLength1?: boolean; objectId: number }): void
}

const insideOf = (doc: jsPDF) => doc.internal as unknown as Inside

/** The letters of one document. */
export class Letters {
  private readonly embedded = new Set<Cut>()
  private readonly setters = new Map<string, Setter | null>()
  /** Most words of a text come again and again. */
  private readonly widths = new Map<string, number>()
  private readonly drawn = new Map<string, DrawnText | null>()
  /** The whole text in one font looks better than a mix. */
  private first: Setter = 'own'
  private hidden?: WriterFont

  private constructor(private readonly doc: jsPDF) {}

  /** Null when the text has letters that can't be set or drawn here: a PDF without them would be wrong. */
  static async for(doc: jsPDF, text: string, faces: readonly Face[]): Promise<Letters | null> {
    const letters = new Letters(doc)
    if (western.test(text)) {
      // The writer would look at each line for Arabic and for embedded fonts, which takes a third of its time.
      const topics = insideOf(doc).events.getTopics()
      delete topics.preProcessText
      delete topics.postProcessText
      return letters
    }
    const cuts: Cut[] = ['normal', 'bold']
    if (faces.some(({ italic }) => italic)) cuts.push('italic')
    if (faces.some(({ code }) => code)) cuts.push('code')
    await Promise.all(cuts.map((cut) => letters.embed(cut)))
    const others = new Set(Array.from(graphemes().segment(text), ({ segment }) => segment))
    for (const sign of others) {
      const setter = letters.setterOf(sign)
      if (setter === null && letter.test(sign)) return null
      if (setter === 'embedded' && letter.test(sign)) letters.first = 'embedded'
    }
    letters.setters.clear()
    return letters
  }

  private async embed(cut: Cut): Promise<void> {
    const answer = await fetch((await files[cut]()).default)
    if (!answer.ok) throw new Error(`The font "${cut}" did not arrive`)
    const name = `DejaVu-${cut}.ttf`
    this.doc.addFileToVFS(name, lettersOf(new Uint8Array(await answer.arrayBuffer())))
    this.doc.addFont(name, `DejaVu-${cut}`, 'normal')
    this.embedded.add(cut)
  }

  /** Null for a sign that is left out, since nothing here has it. */
  private setterOf(sign: string): Setter | null {
    let setter = this.setters.get(sign)
    if (setter === undefined) {
      setter = this.findSetter(sign)
      this.setters.set(sign, setter)
    }
    return setter
  }

  private findSetter(sign: string): Setter | null {
    if (western.test(sign)) return this.first
    if (!pictograph.test(sign) && plainScripts.test(sign) && this.hasGlyphs(sign)) return 'embedded'
    return deviceHas(sign) ? 'device' : null
  }

  private hasGlyphs(sign: string): boolean {
    const { metadata } = insideOf(this.doc).getFont('DejaVu-normal', 'normal')
    // The writer takes a sign beyond the first 65,536 for two.
    return sign.length === 1 && metadata.characterToGlyph(sign.charCodeAt(0)) > 0
  }

  /** A text in pieces that are set in one way each. What can't be set at all is gone. */
  pieces(text: string): { text: string; by: Setter }[] {
    if (this.embedded.size === 0) return [{ text, by: 'own' }]
    const pieces: { text: string; by: Setter }[] = []
    const isTurned = rightToLeft.test(text)
    for (const { segment } of graphemes().segment(text)) {
      const by = this.setterOf(segment)
      if (!by) continue
      const last = pieces.at(-1)
      // The device knows how words of both directions stand in one line.
      if (last && (last.by === by || isTurned)) last.text += segment
      else pieces.push({ text: segment, by: isTurned ? 'device' : by })
    }
    return pieces
  }

  width(text: string, by: Setter, size: number, face: Face): number {
    if (by === 'device') return deviceWidth(text, size, face)
    const { bold = false, italic = false, code = false } = face
    const key = `${by} ${size} ${bold} ${italic} ${code} ${text}`
    const known = this.widths.get(key)
    if (known !== undefined) return known
    this.take(by, size, face)
    const width = this.doc.getTextWidth(text)
    // Whole lines come but once.
    if (text.length < 25) this.widths.set(key, width)
    return width
  }

  private take(by: Setter, size: number, face: Face): void {
    const { bold, italic, code } = face
    this.doc.setFontSize(size)
    if (by === 'embedded') {
      const wanted: Cut = code ? 'code' : bold ? 'bold' : italic ? 'italic' : 'normal'
      this.doc.setFont(`DejaVu-${this.embedded.has(wanted) ? wanted : 'normal'}`, 'normal')
    } else {
      const style = `${bold ? 'bold' : ''}${italic ? 'italic' : ''}` || 'normal'
      this.doc.setFont(code ? 'courier' : 'helvetica', style)
    }
  }

  async write(
    text: string,
    by: Setter,
    place: { x: number; y: number },
    size: number,
    face: Face,
    color: string,
  ): Promise<void> {
    const { x, y } = place
    if (by !== 'device') {
      this.take(by, size, face)
      this.doc.setTextColor(color)
      this.doc.text(text, x, y)
      return
    }
    const key = JSON.stringify([text, size, face, color])
    let drawn = this.drawn.get(key)
    if (drawn === undefined) {
      drawn = await drawText(text, size, face, color, rightToLeft.test(text))
      this.drawn.set(key, drawn)
    }
    if (!drawn) return
    const { png, width, height, baseline } = drawn
    this.doc.addImage(png, 'PNG', x, y - baseline, width, height, key, 'FAST')
    this.hide(text, x, y, width, size)
  }

  /** Text that is not seen, so that what is drawn can be found, marked and copied. */
  private hide(words: string, x: number, y: number, width: number, size: number): void {
    this.hidden ??= this.hiddenFont()
    // A code has two bytes, which leaves out little more than emoji. Readers turn around what stands from right to left.
    const signs = Array.from(words.replace(/\u200D|\uFE0F|[\u{10000}-\u{10FFFF}]/gu, ''))
    if (signs.length === 0) return
    if (rightToLeft.test(words)) signs.reverse()
    const codes = signs.map((sign) => sign.charCodeAt(0).toString(16).padStart(4, '0'))
    const stretch = ((width / (signs.length * size)) * 100).toFixed(2)
    const bottom = this.doc.internal.pageSize.getHeight() - y
    insideOf(this.doc).write(
      `BT /${this.hidden.id} ${size} Tf 3 Tr ${stretch} Tz ${x.toFixed(2)} ${bottom.toFixed(2)} Td <${codes.join('')}> Tj 0 Tr 100 Tz ET`,
    )
  }

  /** A font without any letters, in which each code stands for the sign of the same number. */
  private hiddenFont(): WriterFont {
    this.doc.addFont('DejaVu-normal.ttf', 'Hidden', 'normal')
    const inside = insideOf(this.doc)
    // Only fonts in which the writer itself has set something come into the file.
    const page = inside.pages[inside.getCurrentPageInfo().pageNumber]!
    const { length } = page
    this.doc.setFont('Hidden', 'normal').text(' ', 0, 0)
    page.length = length
    const font = inside.getFont('Hidden', 'normal')
    const empty = font.metadata.subset.encode([0], 1)
    // Otherwise the writer would put it into the file in its own way.
    font.encoding = 'Hidden'
    inside.events.subscribe('putFont', (order) => {
      if (order.font === font) putHidden(order, lettersOf(Uint8Array.from(empty)))
    })
    return font
  }
}

const codesAsText = `/CIDInit /ProcSet findresource begin 12 dict begin begincmap
/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def
/CMapName /Adobe-Identity-UCS def /CMapType 2 def
1 begincodespacerange <0000> <FFFF> endcodespacerange
1 beginbfrange <0000> <FFFF> <0000> endbfrange
endcmap CMapName currentdict /CMap defineresource pop end end`

function putHidden({ font, out, newObject, putStream }: PutFont, empty: string): void {
  const object = (lines: string) => {
    const number = newObject()
    out(lines)
    out('endobj')
    return number
  }
  const stream = (data: string) => {
    const number = newObject()
    putStream({ data, addLength1: true, objectId: number })
    out('endobj')
    return number
  }
  const letters = stream(empty)
  const text = stream(codesAsText)
  const descriptor = object(
    `<< /Type /FontDescriptor /FontName /Hidden /FontFile2 ${letters} 0 R /FontBBox [0 -250 1000 1000] /Flags 4 /StemV 80 /ItalicAngle 0 /Ascent 1000 /Descent -250 /CapHeight 700 >>`,
  )
  const below = object(
    `<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Hidden /FontDescriptor ${descriptor} 0 R /DW 1000 /CIDToGIDMap /Identity /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>`,
  )
  font.objectNumber = object(
    `<< /Type /Font /Subtype /Type0 /BaseFont /Hidden /Encoding /Identity-H /ToUnicode ${text} 0 R /DescendantFonts [${below} 0 R] >>`,
  )
  font.isAlreadyPutted = true
}
