/*
 * Opens a PDF with pdfjs and gives, for each page, its pieces of text with rounded positions;
 * pieces that are blank or no text are left out.
 */
import './newer-node'

export interface PdfLine {
  text: string
  x: number
  /** From the upper edge. */
  y: number
}

/** What stands on each page, as a reader finds it. */
export async function linesOfPdf(blob: Blob | null | undefined): Promise<PdfLine[][]> {
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  const opening = getDocument({ data: new Uint8Array(await blob!.arrayBuffer()), verbosity: 0 })
  const document = await opening.promise
  const pages: PdfLine[][] = []
  for (let number = 1; number <= document.numPages; number += 1) {
    const { items } = await (await document.getPage(number)).getTextContent()
    pages.push(
      items.flatMap((item) => {
        if (!('str' in item) || !item.str.trim()) return []
        // PDF measures from the lower edge, so this turns it round for a page 842 points high:
        // text at 800 gets `y` 42.
        return { text: item.str, x: Math.round(item.transform[4]), y: Math.round(842 - item.transform[5]) }
      }),
    )
  }
  await opening.destroy()
  return pages
}

export const wordsOfPdf = (pages: PdfLine[][]): string[] => pages.flat().map(({ text }) => text)
