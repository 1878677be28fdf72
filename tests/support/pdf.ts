/** A PDF with one line of text on each page. `read` says as which other letters some of them are to be read. */
export function pdfWith(lines: string[], read: Readonly<Record<string, string>> = {}): Uint8Array<ArrayBuffer> {
  // Objects 1 to 3 are the catalogue, the page tree and the font. Each line then takes two
  // numbers, the page and its content, so three lines have their pages at 4, 6 and 8.
  const pages = lines.map((_, place) => 4 + place * 2)
  const codeOf = (text: string) => Array.from(text, (sign) => sign.charCodeAt(0).toString(16).padStart(4, '0')).join('')
  // The font's codes are one byte long, so the first two of four hex digits are cut off: `{ a: 'b'
  // }` becomes `<61> <0062>`.
  const codes = Object.entries(read).map(([shown, other]) => `<${codeOf(shown).slice(2)}> <${codeOf(other)}>`)
  const map = `/CMapName /Own def 1 begincodespacerange <00> <ff> endcodespacerange ${codes.length} beginbfchar ${codes.join(' ')} endbfchar`
  // The layer and the map follow the pages, for one line as 6 and 7. These numbers hold only while
  // `objects` keeps its order.
  const mapped = codes.length > 0 ? `/ToUnicode ${5 + lines.length * 2} 0 R` : ''
  const layer = `${4 + lines.length * 2} 0 R`
  const objects = [
    `<< /Type /Catalog /Pages 2 0 R /OCProperties << /OCGs [${layer}] /D << /OFF [${layer}] >> >> >>`,
    `<< /Type /Pages /Count ${lines.length} /Kids [${pages.map((number) => `${number} 0 R`).join(' ')}] >>`,
    `<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica ${mapped} >>`,
    ...lines.flatMap((line, place) => {
      const drawing = `BT /F1 24 Tf 40 240 Td (${line}) Tj ET`
      const content = `${pages[place]! + 1} 0 R`
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 280] /Resources << /Font << /F1 3 0 R >> /ExtGState << /Marker << /BM /Multiply >> /Faint << /ca 0.05 >> >> /Properties << /Off ${layer} >> >> /Contents ${content} >>`,
        `<< /Length ${drawing.length} >>\nstream\n${drawing}\nendstream`,
      ]
    }),
    '<< /Type /OCG /Name (Off) >>',
    ...(mapped ? [`<< /Length ${map.length} >>\nstream\n${map}\nendstream`] : []),
  ]
  return pdfOf(objects)
}

/** Of its objects in their order. The first one is the catalogue. */
export function pdfOf(objects: readonly string[]): Uint8Array<ArrayBuffer> {
  let text = '%PDF-1.4\n'
  const places = objects.map((object, index) => {
    // Taken before the object is added, as the table needs its start. Characters count as bytes
    // here, which holds for ASCII only.
    const { length } = text
    text += `${index + 1} 0 obj\n${object}\nendobj\n`
    return length
  })
  // The format wants rows of exactly 20 bytes, hence the padding and the space before the line
  // break.
  const rows = places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`)
  const size = objects.length + 1
  text += `xref\n0 ${size}\n0000000000 65535 f \n${rows.join('')}trailer << /Size ${size} /Root 1 0 R >>\nstartxref\n${text.length}\n%%EOF`
  return new TextEncoder().encode(text)
}
