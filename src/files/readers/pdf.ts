import { type Found, withoutPassword } from '#files/attachment'
import type { DrawnPage } from '#files/pdf/open-pdf'
import { extractPdfText, renderPdfPagesFor65, unseenInPdf } from '#files/pdf/text-of-pdf'
import type { ReadOrder } from '#files/readers/reader'
import { textInPictures } from '#photos/text-in-pictures'
import { nameInPrompt } from '#rules/safety/paths'

type Draw = (pages: readonly number[], most: number) => Promise<DrawnPage[]>

const noText: Found = { pdfFailed: true, warn: 'no text extracted' }

export async function readPdf(order: ReadOrder): Promise<Found> {
  const { file, signal, tell, askPassword } = order
  let password: string | null | undefined
  let read = await extractPdfText(file, {}, { signal, tell })
  while (read.facts?.passwordProtected) {
    password = await askPassword?.(password !== undefined)
    if (!password) return withoutPassword
    read = await extractPdfText(file, { password }, { signal, tell })
  }
  const { text, facts } = read
  if (!facts) return noText
  const draw: Draw = (pages, most) => renderPdfPagesFor65(file, pages, most, { signal }, password ?? '')
  const counts: Found = {
    pageCount20: facts.totalPages,
    ...(facts.imagePages > 0 && { pdfImagePages65: facts.imagePages }),
  }
  if (!text) return { ...counts, ...(await readScan(order, facts.totalPages, draw)) }
  order.seek?.(unseenInPdf(file, password ?? ''))
  const found: Found = { text, ...counts, ...(!facts.complete && { readPartial20: true }) }
  if (facts.imagePages === 0) return found
  tell('Looking at its pictures…')
  const pages = await draw(facts.imagePageList, 6)
  return pages.length > 0 ? { ...found, pdfDiagramPages65: pages } : found
}

/** Each takes a second or several, and the user is waiting. */
const mostScanned = 10

/** The pages of a scan are pictures, so their text has to be recognised. */
async function readScan({ name, signal, tell }: ReadOrder, total: number, draw: Draw): Promise<Found> {
  const last = Math.min(total, mostScanned)
  if (last === 0) return noText
  tell('Looking at its pages…')
  const list = Array.from({ length: last }, (_, place) => place + 1)
  const drawn = await draw(list, last)
  const begin = (place: number) => tell(`Recognising page ${drawn[place]!.page} of ${total}…`)
  // For a model that can look at them: handwriting is hardly ever recognised.
  const pageImages = drawn.map(({ url }) => url)
  const texts = await textInPictures(pageImages, { signal, begin })
  if (!texts.some(Boolean)) return { ...noText, ...(drawn.length > 0 && { pageImages }) }
  const head = `[PDF ${nameInPrompt(name)} — a scan, pages 1-${last} of ${total}, read by text recognition: some words may be wrong]`
  const pages = drawn.map(
    ({ page }, place) => `[Page ${page}]\n${texts[place] || '(no text could be recognised on this page)'}`,
  )
  const isWhole = last === total && drawn.length === last && texts.every(Boolean)
  return {
    text: [head, ...pages].join('\n'),
    pageImages,
    ...(!isWhole && { readPartial20: true }),
  }
}
