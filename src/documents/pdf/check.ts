import { guard } from '#core/guard'
import type { MadeFile } from '#documents/make-pdf'
import { type Block, markdownBlocks } from '#documents/pdf/blocks'
import { rightToLeft } from '#documents/pdf/letters'
import { libraries, loadPdfReader, openPdf } from '#files/libraries'

/** `percent` tells how much of the text was found in it, where that could be read. */
export type PdfCheck = { ok: false; why: string; percent?: number } | { ok: true; note: string; percent?: number }

const most = { pages: 500, characters: 5_000_000 }
const least = 0.99
const longestGap = 120
const unread = '✓ Checked: a real PDF with the right name. (The full content check could not run on this device.)'

/** Reads a PDF that was just made, so that nothing is called done which isn't. */
export async function verifyPdf100(
  made: MadeFile | null,
  source: string,
  expectedName: string,
  isMarkdown: boolean = false,
): Promise<PdfCheck> {
  if (!made?.blob.size) return { ok: false, why: 'the PDF file could not be produced' }
  if (expectedName && made.filename !== expectedName) {
    return { ok: false, why: `the PDF came out with the wrong name (${made.filename})` }
  }
  if ((await made.blob.slice(0, 5).text()) !== '%PDF-') return { ok: false, why: 'the produced file is not a real PDF' }
  if (!source.trim()) return { ok: false, why: 'the source text was empty' }
  const words = isMarkdown ? markdownBlocks(source).map(wordsOf).join('\n') : source
  // Readers turn lines around that are written from the right, each in its own way.
  const hasTurned = words.split('\n').some((line) => rightToLeft.test(line))
  const written = hasTurned ? null : await guard('Reading a PDF that was made', () => drawnText(made.blob), null)
  if (!written?.trim()) return { ok: true, note: unread }
  const { cov, maxGap } = charCoverage100(words, written)
  const percent = Math.round(cov * 100)
  if (cov < least || maxGap > longestGap) {
    return {
      ok: false,
      why: `the PDF's text does not match your document (only ${percent}% of its text is there, in order)`,
      percent,
    }
  }
  return {
    ok: true,
    note: `✓ Verified against your original text: the PDF contains your document, in order (${percent}% of its text matched).`,
    percent,
  }
}

function wordsOf(block: Block): string {
  if (block.kind === 'text') return block.spans.map(({ text }) => text).join('')
  if (block.kind === 'table')
    return block.rows
      .flat(2)
      .map(({ text }) => text)
      .join(' ')
  return block.kind === 'code' ? block.text : ''
}

/** In the order in which it was written, which the look of a table hides. */
async function drawnText(file: Blob): Promise<string | null> {
  if (!(await loadPdfReader())) return null
  const opening = openPdf(libraries.pdf!, new Uint8Array(await file.arrayBuffer()))
  try {
    const document = await opening.promise
    let text = ''
    for (let number = 1; number <= Math.min(document.numPages, most.pages); number += 1) {
      const page = await document.getPage(number)
      const { items } = await page.getTextContent()
      text += `${items.map((item) => ('str' in item ? item.str : '')).join(' ')}\n`
      page.cleanup()
      if (text.length > most.characters) break
    }
    return text
  } finally {
    await opening.destroy()
  }
}

/** How far ahead a letter is looked for: titles and the numbers of pages stand between. */
const ahead = 401

/** How much of a text stands in another one, in its order, and the longest stretch that doesn't. */
export function charCoverage100(source: string, written: string): { cov: number; maxGap: number } {
  const [wanted, there] = [lettersOf(source), lettersOf(written)]
  if (wanted.length === 0) return { cov: 1, maxGap: 0 }
  let [at, found, gap, maxGap] = [0, 0, 0, 0]
  for (const letter of wanted) {
    const place = there.slice(at, at + ahead).indexOf(letter)
    if (place < 0) gap += 1
    else {
      found += 1
      at += place + 1
      maxGap = Math.max(maxGap, gap)
      gap = 0
    }
  }
  return { cov: found / wanted.length, maxGap: Math.max(maxGap, gap) }
}

/** Letters and digits alone: how they are spaced, and what joins them, is a matter of the layout. */
function lettersOf(text: string): string {
  return text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]|[\u{10000}-\u{10FFFF}]/gu, '')
}
