import type { Found } from '#files/attachment'
import { extractPdfText, renderPdfPagesFor65 } from '#files/pdf'
import type { ReadOrder } from '#files/readers/reader'

export async function readPdf({ file, signal, tell }: ReadOrder): Promise<Found> {
  const { text, facts } = await extractPdfText(file, {}, { signal, tell })
  const why = facts?.passwordProtected ? 'needs a password to be read' : 'no text extracted'
  const found: Found = text ? { text } : { pdfFailed: true, warn: why }
  if (!facts) return found
  found.pageCount20 = facts.totalPages
  if (text && !facts.complete) found.readPartial20 = true
  if (facts.passwordProtected) found.pdfPassword65 = true
  if (facts.imagePages > 0) found.pdfImagePages65 = facts.imagePages
  if (!text || facts.imagePages === 0) return found
  tell('Looking at its pictures…')
  const pages = await renderPdfPagesFor65(file, facts.imagePageList, 6, { signal })
  return pages.length > 0 ? { ...found, pdfDiagramPages65: pages } : found
}
