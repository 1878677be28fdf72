/*
 * Turns a PDF into text for a prompt, along with page counts and a list of what stayed unread.
 * Text is extracted first, asking for a password as long as the file is locked. A file without any
 * text goes to `readScan`, which draws its first pages and has them recognised. In a file with
 * text, pages that hold pictures are drawn as well, and recognised words are put in where such a
 * page had none.
 */
import { type Found, withoutPassword } from '#files/attachment'
import type { DrawnPage } from '#files/pdf/open-pdf'
import type { PdfFacts } from '#files/pdf/pages-to-text'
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
    // The argument is false at the first question and true once a password has failed. An empty
    // answer, or no `askPassword` at all, ends the loop.
    password = await askPassword?.(password !== undefined)
    if (!password) return withoutPassword
    read = await extractPdfText(file, { password }, { signal, tell })
  }
  const { text, facts } = read
  if (!facts) return noText
  // Drawing opens the file anew, so it needs the password that worked.
  const draw: Draw = (pages, most) => renderPdfPagesFor65(file, pages, most, { signal }, password ?? '')
  const counts: Found = {
    pageCount20: facts.totalPages,
    ...(facts.imagePages > 0 && { pdfImagePages65: facts.imagePages }),
  }
  if (!text) return { ...counts, ...(await readScan(order, facts.totalPages, draw)) }
  order.seek?.(unseenInPdf(file, password ?? ''))
  const found = (said: string, failedPages: readonly number[]): Found => {
    const unread = unreadIn({ ...facts, failedPages })
    return { text: said, ...counts, ...(unread && { readPartial20: true, unreadParts: unread }) }
  }
  if (facts.imagePages === 0) return found(text, facts.failedPages)
  tell('Looking at its pictures…')
  const pages = await draw(facts.imagePageList, 6)
  // A page is wordless if only blanks stand between its mark and the next mark or the end of the
  // text, as page 2 in "[Page 2]\n\n[Page 3]".
  const wordless = facts.imagePageList.filter((page) => new RegExp(`\\[Page ${page}\\]\\s*(?:\\[Page |$)`).test(text))
  const recognised = await wordsOn(
    pages.filter(({ page }) => wordless.includes(page)),
    order,
  )
  const whole = text.replace(/^\[Page (\d+)\]$/gm, (mark, page) =>
    [mark, ...(recognised.get(Number(page)) ?? [])].join('\n'),
  )
  // Wordless pages that were not drawn or gave no words count as unread. Sorted by number, as the
  // default order would put 10 before 9.
  const unread = [...facts.failedPages, ...wordless.filter((page) => !recognised.has(page))].sort(
    (one, other) => one - other,
  )
  return { ...found(whole, unread), ...(pages.length > 0 && { pdfDiagramPages65: pages }) }
}

/** The second page of an offer may be a picture of its terms. */
async function wordsOn(pages: readonly DrawnPage[], { signal }: ReadOrder): Promise<Map<number, [string, string]>> {
  const texts =
    pages.length > 0
      ? await textInPictures(
          pages.map(({ url }) => url),
          { signal },
        )
      : []
  return new Map(
    pages.flatMap(({ page }, at) =>
      texts[at] ? [[page, ['[Read by text recognition: some words may be wrong]', texts[at]]]] : [],
    ),
  )
}

interface Unread extends Pick<PdfFacts, 'pages' | 'totalPages'> {
  failedPages: readonly number[]
}

/** “3, 7, 201–300” */
function unreadIn({ failedPages, pages, totalPages }: Unread): string {
  // With 200 of 300 pages read this gives "201–300", with 299 of 300 just "300".
  const rest = pages < totalPages ? [pages + 1 === totalPages ? `${totalPages}` : `${pages + 1}–${totalPages}`] : []
  return [...failedPages, ...rest].join(', ')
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
  // `place` counts the drawn pictures, so the page number is taken from the picture itself.
  const begin = (place: number) => tell(`Recognising page ${drawn[place]!.page} of ${total}…`)
  // For a model that can look at them: handwriting is hardly ever recognised.
  const pageImages = drawn.map(({ url }) => url)
  const texts = await textInPictures(pageImages, { signal, begin })
  // Without a single word it counts as failed, but the pictures still go along.
  if (!texts.some(Boolean)) return { ...noText, ...(drawn.length > 0 && { pageImages }) }
  const head = `[PDF ${nameInPrompt(name)} — a scan, pages 1-${last} of ${total}, read by text recognition: some words may be wrong]`
  const pages = drawn.map(
    ({ page }, place) => `[Page ${page}]\n${texts[place] || '(no text could be recognised on this page)'}`,
  )
  // A page that was not drawn has index -1 and so no text, which makes it unread as well.
  const failedPages = list.filter((page) => !texts[drawn.findIndex((one) => one.page === page)])
  // `last` stands for the pages read: of 25 pages, "11–25" is added to the failed ones.
  const unread = unreadIn({ failedPages, pages: last, totalPages: total })
  return {
    text: [head, ...pages].join('\n'),
    pageImages,
    ...(unread && { readPartial20: true, unreadParts: unread }),
  }
}
