import type { PDFDocumentProxy, PDFWorker } from 'pdfjs-dist'
import type { DocumentInitParameters } from 'pdfjs-dist/types/src/display/api'
import { guard } from '#core/guard'
import { NotLoaded } from '#core/late'
import { boxOf } from '#documents/pdf/field-labels'
import { strike } from '#files/as-document'
import { dataUrlOf } from '#files/data-url'
import { libraries, loadPdfReader, openPdf } from '#files/libraries'
import { type LaidPage, markdownOfPages } from '#files/pdf/layout'
import type { Known } from '#files/pdf/other-letters'
import { type PdfLimits, type PdfRead, readPages, typedIn } from '#files/pdf/pages-to-text'
import { isSeen, type Remark, withStrikes } from '#files/pdf/remarks'
import { unseenOn } from '#files/pdf/unseen-words'

interface Reader {
  worker: PDFWorker
  port: Worker | null
}

/** Each step of a change opens its file, and to start a reader takes longer than to read most: the next step gets the last one. */
const resting = new Map<Reader, ReturnType<typeof setTimeout>>()
const restMs = 10_000

function takeReader(pdf: NonNullable<typeof libraries.pdf>): Reader {
  for (const [reader, end] of resting) {
    clearTimeout(end)
    resting.delete(reader)
    return reader
  }
  // Unit tests have no workers.
  const port = typeof Worker === 'undefined' ? null : new Worker(pdf.GlobalWorkerOptions.workerSrc, { type: 'module' })
  return { worker: new pdf.PDFWorker({ port } as never), port }
}

function endReader(reader: Reader): void {
  resting.delete(reader)
  reader.port?.terminate()
}

/** Opens a PDF where there is no page, for as long as the work lasts. */
export async function withPdf<Result>(
  file: Blob,
  options: DocumentInitParameters,
  use: (document: PDFDocumentProxy) => Promise<Result>,
  hear?: (message: MessageEvent) => void,
): Promise<Result> {
  if (!(await loadPdfReader())) throw new NotLoaded('The PDF reader did not load')
  const pdf = libraries.pdf!
  const bytes = new Uint8Array(await file.arrayBuffer())
  const reader = takeReader(pdf)
  const { worker, port } = reader
  const listening = new AbortController()
  const { signal } = listening
  const notStarted = new Promise<never>((_, reject) => {
    port?.addEventListener('error', () => reject(new NotLoaded('The PDF reader did not start')), { signal })
  })
  if (hear) port?.addEventListener('message', hear, { signal })
  const task = openPdf(pdf, bytes, { worker, disableFontFace: true, ...options })
  let isWell = false
  try {
    const result = await use(await Promise.race([task.promise, notStarted]))
    isWell = true
    return result
  } finally {
    await task.destroy()
    listening.abort()
    if (isWell && port) resting.set(reader, setTimeout(endReader, restMs, reader))
    else endReader(reader)
  }
}

const noPages = { pages: 0, totalPages: 0, failedPages: [], complete: false, stoppedEarly: false }

/** Null for what is no PDF at all. */
export async function readPdf(file: File, limits: PdfLimits, tell: (stage: string) => void): Promise<PdfRead | null> {
  try {
    // Pictures have no part in it, and take long to unpack.
    const options = { password: limits.password, maxImageSize: 0 }
    const [read, imagePageList] = await Promise.all([
      withPdf(file, options, (document) => readPages(document as never, file.name, limits, tell)),
      pagesWithPictures(file, limits),
    ])
    return { text: read.text, facts: { ...read.facts, imagePages: imagePageList.length, imagePageList } }
  } catch (error) {
    // Nothing is known of the file then.
    if (error instanceof NotLoaded) throw error
    if ((error as Error).name !== 'PasswordException') return null
    return { text: null, facts: { ...noPages, imagePages: 0, imagePageList: [], passwordProtected: true } }
  }
}

export interface LaidPdf {
  text: string
  /** Some of its words lead somewhere, which the text doesn't tell. */
  hasLinks: boolean
}

/** A PDF as Markdown, as far as it is made of text. Of a scan that is nothing, and null where only some pages have any. */
export function layoutOf(file: Blob): Promise<LaidPdf | null> {
  return withPdf(file, {}, async (document) => {
    const pages: LaidPage[] = []
    const links: string[] = []
    for (let number = 1; number <= document.numPages; number += 1) {
      const page = await document.getPage(number)
      const { items } = await page.getTextContent()
      const notes = await page.getAnnotations()
      const words = items.filter((item) => 'str' in item)
      const own = withStrikes(words, notes, boxOf(page.view))
      const { width, height } = page.getViewport({ scale: 1 })
      for (const { subtype, url } of notes) if (subtype === 'Link') links.push(bareAddress(url))
      pages.push({ items: [...own, ...typedIn(notes, own)], width, height })
      page.cleanup()
    }
    const isScan = pages.every(({ items }) => !items.some(({ str = '' }) => str.trim()))
    const text = isScan ? '' : (markdownOfPages(pages)?.replaceAll(strike, '~~') ?? null)
    return text === null ? null : { text, hasLinks: links.some((link) => !link || !text.includes(link)) }
  }).catch((error) => {
    if (error instanceof NotLoaded) throw error
    return null
  })
}

/** As it stands in a text. Empty for a link to another page. */
const bareAddress = (url = '') => url.replace(/^(?:https?:\/\/|mailto:)(?:www\.)?|\/$/g, '')

/**
 * Which pages carry pictures. Unpacking them all would take longer than all the rest, so the reader is told to refuse
 * each: the first one on a page ends the reading of this page. That it did so stands only in its worker's message.
 */
function pagesWithPictures(file: Blob, { maxPages, password }: PdfLimits): Promise<number[]> {
  let isRefused = false
  const hear = ({ data }: MessageEvent<{ reason?: { message?: string } }>) => {
    isRefused ||= /^image exceeded/i.test(data.reason?.message ?? '')
  }
  const look = async (document: PDFDocumentProxy) => {
    const found: number[] = []
    for (let number = 1; number <= Math.min(document.numPages, maxPages || document.numPages); number += 1) {
      isRefused = false
      try {
        const page = await document.getPage(number)
        await page.getOperatorList()
        // Only whoever looks at the page can tell what a stamp says.
        const notes: Remark[] = await page.getAnnotations()
        isRefused ||= notes.some((one) => one.subtype === 'Stamp' && isSeen(one, boxOf(page.view)))
        page.cleanup()
      } catch {
        // What is wrong with a page is told where its text is read.
      }
      if (isRefused) found.push(number)
    }
    return found
  }
  return withPdf(file, { password, maxImageSize: 0, stopAtErrors: true }, look, hear).catch(() => [])
}

export interface DrawnPage {
  page: number
  url: string
}

const widest = 1100

/** Some pages as pictures, for whoever can look at them. One that can't be drawn is left out. */
export async function drawPages(
  file: Blob,
  list: readonly number[],
  most: number,
  password: string,
): Promise<DrawnPage[]> {
  const drawn: DrawnPage[] = []
  await withPdf(file, { password, ...drawnAlone }, async (document) => {
    for (const number of list.slice(0, most)) {
      if (!(number >= 1 && number <= document.numPages)) continue
      try {
        drawn.push({ page: number, url: await drawPage(document, number) })
      } catch {
        // The others may be fine.
      }
    }
  }).catch(() => undefined)
  return drawn
}

async function drawPage(document: PDFDocumentProxy, number: number): Promise<string> {
  const page = await document.getPage(number)
  const { width } = page.getViewport({ scale: 1 })
  const viewport = page.getViewport({ scale: Math.min(2, widest / (width || 800)) })
  const { width: across, height: down } = viewport
  const surface = new OffscreenCanvas(Math.round(across), Math.round(down))
  await page.render({ canvas: surface as never, viewport, intent: 'print' }).promise
  page.cleanup()
  const picture = await surface.convertToBlob({ type: 'image/jpeg', quality: 0.82 })
  return dataUrlOf(new Uint8Array(await picture.arrayBuffer()), 'image/jpeg')
}

/** Tells words that nobody sees who opens the file. Each page is drawn for it, which takes longer than to read it. */
export function unseenInPdf(file: Blob, password: string, tell: (lines: string) => void): Promise<void> {
  return withPdf(file, { password, ...drawnAlone }, async (document) => {
    const known: Known = new WeakMap()
    for (let number = 1; number <= document.numPages; number += 1) {
      const page = await document.getPage(number)
      // One that can't be drawn is shown to nobody.
      const unseen = await guard('Looking at a page of a PDF', () => unseenOn(page, known), [])
      if (unseen.length > 0) tell(unseen.join(' '))
      page.cleanup()
    }
  })
}

/** The PDF reader asks the page for further surfaces to draw on. Here there is none. */
const surfaces = { createElement: () => new OffscreenCanvas(1, 1) } as unknown as HTMLDocument

/** Only a page has filters. They change colours for readers with poor sight, which no model is. */
class NoFilters {
  addFilter = none
  addHCMFilter = none
  addAlphaFilter = none
  addLuminosityFilter = none
  addKnockoutFilter = none
  addHighlightHCMFilter = none
  addSelectionHCMFilter = none
  addSelectionFilter = none
  createSelectionStyle = () => null
  destroy() {}
}

function none(): string {
  return 'none'
}

export const drawnAlone = { ownerDocument: surfaces, FilterFactory: NoFilters }
