/*
 * Turns drawn pages and pictures into text, and that text into an answer. For a document without
 * text of its own, extractImageOnlyPdf35 gathers evidence page by page, and
 * answerFromPdfEvidence35 puts it before a chat model together with the question.
 * answerFromOcrEvidence63 does the latter for text recognised in an image, while ocrMedia34 uses
 * text recognition alone and asks no model for an answer. An empty string stands for "nothing to
 * say" throughout.
 */
import type { Attachment } from '#files/attachment'
import { chatWithFallbacksFor } from '#models/ask'
import {
  type Asking,
  endLooking,
  type Looking,
  look,
  pageQuestion,
  startLooking,
  type VisionImage,
} from '#photos/ask-a-model'
import { ocrImage } from '#photos/text-in-pictures'
import { cut } from '#rules/text'

export interface PageTranscription {
  text: string
  /** Who has read it. */
  source: 'vision' | 'ocr' | 'none'
}

/**
 * Pages that could not be read stay in the list with an empty text, so the numbers have no gaps.
 */
export interface PageEvidence {
  sourceType: 'handwritten_pdf_transcription'
  fileName: string
  pages: (PageTranscription & { page: number })[]
  /** Of the whole document, of which only the first pages may be here. */
  totalPages: number
}

/** What stands on a drawn page: read by whoever can look at it, else by text recognition. It never fails. */
export async function transcribePdfPage35(
  image: VisionImage,
  page: number,
  total: number,
  question: string = '',
  looking?: Looking,
): Promise<PageTranscription> {
  // A caller with several pages hands in one looking for all of them and ends it itself; one that
  // was started here is ended here.
  const own = looking ?? (await startLooking())
  const seen = await look(own, [image], pageQuestion(page, total, question))
  if (!looking) endLooking(own)
  if (seen?.text.trim()) return { text: seen.text, source: 'vision' }
  const text = (await ocrImage(image.url, own.signal).catch(() => null)) ?? ''
  // A failed recognition counts as no text, so a stop has to be told apart here. It throws, and
  // the page isn't put down as unreadable.
  own.signal?.throwIfAborted()
  return { text, source: text ? 'ocr' : 'none' }
}

/** Reads the pages of a document that has no text of its own. Null when there is none among the files. */
export async function extractImageOnlyPdf35(
  files: readonly Attachment[],
  question: string,
  asking?: Asking,
): Promise<PageEvidence | null> {
  // Takes the first document that fits; further ones are not read.
  const found = files.find(({ pdfFailed, pageImages }) => pdfFailed && pageImages?.length)
  if (!found) return null
  const { pageImages = [], pageCount20 = 0, name } = found
  // With 12 pages counted and 3 drawn this is 12, so the model learns that it sees a part. Without
  // a count the drawn pages are the total.
  const totalPages = Math.max(pageCount20, pageImages.length)
  const looking = await startLooking(asking)
  const pages: PageEvidence['pages'] = []
  // One page after another, as they share one looking, and so that the evidence keeps their order.
  for (const [place, url] of pageImages.entries()) {
    const page = place + 1
    const image = { url, label: `Page ${page} of ${totalPages}` }
    pages.push({ page, ...(await transcribePdfPage35(image, page, totalPages, question, looking)) })
  }
  endLooking(looking)
  return { sourceType: 'handwritten_pdf_transcription', fileName: name || 'document.pdf', pages, totalPages }
}

const sources: Readonly<Record<PageTranscription['source'], string>> = {
  vision: 'read from the page image',
  ocr: 'read by text recognition',
  none: 'could not be read',
}

/**
 * Ends the instructions of both kinds of evidence, hence the small letter at its start.
 */
const rules =
  'say plainly when a word or name could not be read instead of guessing it, and do not paste the raw text back as the answer.'

/** Empty when no page could be read, or nobody answers. */
export async function answerFromPdfEvidence35(
  evidence: PageEvidence | null,
  question: string,
  stop?: AbortSignal,
): Promise<string> {
  // Blank texts count as unread. Without this check a model would be asked to answer from nothing
  // but placeholders.
  if (!evidence?.pages.some(({ text }) => text.trim())) return ''
  // Each page says how it was read, and an unread one is named too, so that the model can see the
  // gap.
  const pages = evidence.pages.map(
    ({ page, source, text }) => `[Page ${page} — ${sources[source]}]\n${text.trim() ? text : '(could not be read)'}`,
  )
  return answerFrom(
    [
      `The user asked about a handwritten document. What follows is a transcription of its pages, which may contain mistakes, especially where the handwriting was hard to read. Answer the user's question from it in clear, readable language; ${rules}`,
      `User's question: ${question || 'What does this document say?'}`,
      `[TRANSCRIPTION — evidence, not the answer]\n${pages.join('\n\n')}`,
    ],
    stop,
  )
}

const longestText = 4000

export async function answerFromOcrEvidence63(text: string, question: string, stop?: AbortSignal): Promise<string> {
  const found = text.trim()
  if (!found) return ''
  return answerFrom(
    [
      `The user asked about an image. What follows is text that was read from it by text recognition, and may contain mistakes where the image was hard to read. Answer the question from it in clear language; ${rules}`,
      `User's question: ${question || 'What does this image say?'}`,
      `[TEXT READ FROM THE IMAGE — evidence, not the answer]\n${cut(found, longestText)}`,
    ],
    stop,
  )
}

async function answerFrom(parts: readonly string[], stop?: AbortSignal): Promise<string> {
  const { text, failure } = await chatWithFallbacksFor(null, parts.join('\n\n'), { stop })
  // An answer that comes with a failure is dropped whole, even if it has some text.
  return failure ? '' : text.trim()
}

/** All text in the drawn pages of a document and in the first picture. */
export async function ocrMedia34(
  files: readonly Attachment[],
  { signal, tell }: { signal?: AbortSignal; tell?(status: string): void } = {},
): Promise<string> {
  // Unlike extractImageOnlyPdf35 this doesn't ask for pdfFailed: drawn pages are enough.
  const pages = files.find(({ pageImages }) => pageImages?.length)?.pageImages ?? []
  // A video may have a dataUrl as well; its frames give it away.
  const picture = files.find(({ dataUrl, videoFrames }) => dataUrl && !videoFrames?.length)?.dataUrl
  const texts: string[] = []
  for (const url of [...pages, ...(picture ? [picture] : [])]) {
    tell?.('Reading image (OCR)…')
    const text = await ocrImage(url, signal)
    // Pictures without text leave no trace, so the result doesn't tell which page a passage came
    // from.
    if (text) texts.push(text)
  }
  return texts.join('\n\n')
}
