import { beforeEach, expect, test, vi } from 'vitest'
import { chatWithFallbacksFor } from '#models/ask'
import { look } from '#photos/ask-a-model'
import {
  answerFromOcrEvidence63,
  answerFromPdfEvidence35,
  extractImageOnlyPdf35,
  ocrMedia34,
} from '#photos/scanned-pages'
import { ocrImage } from '#photos/text-in-pictures'

vi.mock('#photos/text-in-pictures', () => ({ ocrImage: vi.fn() }))
vi.mock('#models/ask', () => ({ chatWithFallbacksFor: vi.fn() }))
vi.mock('#photos/ask-a-model', async (original) => ({
  ...(await original<typeof import('#photos/ask-a-model')>()),
  look: vi.fn(),
  startLooking: async () => ({ refused: [], asked: new Set(['a']) }),
}))

const [seen, recognised, asked] = [vi.mocked(look), vi.mocked(ocrImage), vi.mocked(chatWithFallbacksFor)]

beforeEach(() => {
  seen.mockReset().mockImplementation(async (_, [page]) => ({ a: { via: 'own', text: 'Dear Ann' } })[page!.url] ?? null)
  recognised.mockReset().mockImplementation(async (url) => (url === 'b' ? 'yours, Bo' : null))
  asked.mockReset().mockResolvedValue({ text: ' A letter. ' })
})

const scan = { name: 'letter.pdf', pdfFailed: true, pageImages: ['a', 'b', 'c'], pageCount20: 12 }

test('each page is looked at, and recognised where nobody could; the answer knows which is which', async () => {
  const evidence = await extractImageOnlyPdf35([{ name: 'a.docx', pdfFailed: true }, scan], 'Who wrote it?')
  expect(evidence).toMatchObject({
    totalPages: 12,
    pages: [
      { page: 1, source: 'vision' },
      { page: 2, text: 'yours, Bo', source: 'ocr' },
      { page: 3, text: '', source: 'none' },
    ],
  })
  expect(seen.mock.calls[0]?.[2]).toBe(
    'Transcribe the text on this page exactly, in order. This is page 1 of 12. Who wrote it?',
  )
  expect(await answerFromPdfEvidence35(evidence, 'Who wrote it?')).toBe('A letter.')
  expect(asked.mock.calls[0]?.[1]).toContain(
    `User's question: Who wrote it?

[TRANSCRIPTION — evidence, not the answer]
[Page 1 — read from the page image]
Dear Ann

[Page 2 — read by text recognition]
yours, Bo

[Page 3 — could not be read]
(could not be read)`,
  )
})

test('without a word that could be read nobody is asked for an answer', async () => {
  const pages = [{ page: 1, text: ' ', source: 'none' as const }]
  const evidence = { sourceType: 'handwritten_pdf_transcription', fileName: 'a.pdf', pages, totalPages: 1 } as const
  expect(await answerFromPdfEvidence35({ ...evidence, pages }, '')).toBe('')
  expect(await answerFromOcrEvidence63(' ', '')).toBe('')
  expect(asked).not.toHaveBeenCalled()
})

test('of a message the pages come first, then its first picture, but no video', async () => {
  const files = [{ name: 'film.mp4', dataUrl: 'x', videoFrames: ['x'] }, scan, { name: 'b.png', dataUrl: 'b' }]
  expect(await ocrMedia34(files)).toBe('yours, Bo\n\nyours, Bo')
  expect(recognised.mock.calls.map(([url]) => url)).toEqual(['a', 'b', 'c', 'b'])
})
