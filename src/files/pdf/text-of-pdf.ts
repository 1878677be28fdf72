import { guard } from '#core/guard'
import { atDesk, type Following } from '#files/desk/call'
import type { DrawnPage } from '#files/pdf/open-pdf'
import type { PdfFacts, PdfLimits } from '#files/pdf/pages-to-text'

/** The text of a PDF, with a mark where each page begins. There are no facts of what is no PDF. */
export async function extractPdfText(
  file: File,
  limits: PdfLimits = {},
  following: Following = {},
): Promise<{ text: string | null; facts?: PdfFacts }> {
  return (await atDesk('readPdf', [file, limits], following)) ?? { text: null }
}

/** An answer waits for it. */
const patienceMs = 12_000

/** Words in it that nobody sees who opens it: of a very long one those of the pages that were looked at in time. */
export async function unseenInPdf(file: Blob, password: string): Promise<string> {
  const found: string[] = []
  const following = { signal: AbortSignal.timeout(patienceMs), tell: (lines: string) => void found.push(lines) }
  await guard(
    'Looking at a PDF as its reader does',
    () => atDesk('unseenInPdf', [file, password], following),
    undefined,
  )
  return found.join(' ')
}

/** Some pages as pictures, at most six unless more are asked for. */
export function renderPdfPagesFor65(
  file: Blob,
  pages: readonly number[],
  most = 6,
  following: Following = {},
  password = '',
): Promise<DrawnPage[]> {
  return guard('Drawing pages of a PDF', () => atDesk('drawPdfPages', [file, pages, most, password], following), [])
}
