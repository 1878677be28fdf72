import { jsPDF } from 'jspdf'

export interface PicturePage {
  /** A PNG or a JPEG, as a data URL. */
  dataUrl: string
  /** Of the page that it fills, in points. */
  width: number
  height: number
}

/** A PDF in which each page is one picture. */
export function bindPictures(pages: readonly PicturePage[]): Blob | null {
  const [first] = pages
  if (!first) return null
  const doc = new jsPDF({ unit: 'pt', compress: true, ...formOf(first) })
  for (const [place, page] of pages.entries()) {
    const { format, orientation } = formOf(page)
    if (place > 0) doc.addPage(format, orientation)
    const type = page.dataUrl.startsWith('data:image/png') ? 'PNG' : 'JPEG'
    doc.addImage(page.dataUrl, type, 0, 0, page.width, page.height, undefined, 'FAST')
  }
  return doc.output('blob')
}

/** The writer turns a page around that is wider than its orientation says. */
function formOf({ width, height }: PicturePage): { format: number[]; orientation: 'landscape' | 'portrait' } {
  return { format: [width, height], orientation: width > height ? 'landscape' : 'portrait' }
}
