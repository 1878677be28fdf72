/*
 * Cuts a document into chunks along its headings, and declares the operations on search indexes
 * that adapters carry out. The cutting is done right here: lines are grouped into sections, each
 * section is written out as text again, and its paragraphs are packed up to the size asked for.
 * The other entries are tables for storeRow and workRow: how to read the input, what to check, and
 * what to answer if no adapter is there. Nothing is kept between calls.
 */
import { type Given, numberFrom } from '#operations/kit/read'
import {
  fits,
  invalid,
  mostText,
  needs,
  type Result,
  ready,
  storeRow,
  text,
  textOr,
  tooLong,
  upTo,
  upToTexts,
  workRow,
} from '#operations/search/frame'
import { recordOf } from '#rules/record'
import { cut, inPieces } from '#rules/text'

interface Chunk {
  heading: string
  text: string
}

interface Section {
  heading: string
  level: number
  lines: string[]
}

/**
 * Limits the chunks that are handed back, not the work of making them.
 */
const mostChunks = 2000

/** Along the headings of a document, so that a chunk never tells of two things. */
function chunkDocumentByHeadingR13(
  input: Given<'text' | 'maxChars'>,
): Result<{ chunks: Chunk[]; count: number; maxChars: number; strategy: string }> | Result<never> {
  // Read without a limit, so that the length check below sees the real length. Cut to mostText
  // here, a longer document would pass and lose its end unnoticed.
  const document = text(recordOf(input).text, Number.POSITIVE_INFINITY)
  if (!document.trim()) return invalid('Document text is required.')
  if (document.length > mostText) return invalid(tooLong)
  // There is no default size: a missing, fractional or out-of-range value is refused.
  const maxChars = numberFrom(recordOf(input).maxChars)
  if (!Number.isInteger(maxChars) || maxChars < 400 || maxChars > 30_000) {
    return invalid('An explicit maxChars value from 400 to 30000 is required.')
  }
  // The heading field is cut to 300 characters, but the chunk text starts from the full heading. A
  // section with neither heading nor body packs to no chunk.
  const chunks = sectionsOf(document).flatMap((section) =>
    packed(written(section), maxChars).map((text) => ({ heading: cut(section.heading, 300), text })),
  )
  const strategy = 'markdown-heading-first'
  // The count is taken before the limit. With 2500 chunks, 2000 are returned and count says 2500,
  // which tells the caller that some were left out.
  return ready('chunked', { chunks: chunks.slice(0, mostChunks), count: chunks.length, maxChars, strategy })
}

function sectionsOf(document: string): Section[] {
  // Collects the lines before the first heading. It also guarantees that there is a last section
  // to push a line to.
  const sections: Section[] = [{ heading: '', level: 0, lines: [] }]
  // The pair \r\n is matched as one break, so Windows line ends add no empty lines.
  for (const line of document.split(/\r\n?|\n/)) {
    const heading = headingOf(line)
    // The heading line itself does not go into lines; written puts it back in front.
    if (heading) sections.push({ ...heading, lines: [] })
    else sections.at(-1)?.lines.push(line)
  }
  return sections
}

/** "## Title ##" as well. Read from both ends, since one pattern for it all would take forever on a long line. */
function headingOf(line: string): { heading: string; level: number } | null {
  // The lookahead asks for white space after the marks, so "#tag" and seven marks in a row are no
  // headings.
  const [start, marks] = /^\s{0,3}(#{1,6})(?=\s)/.exec(line) ?? []
  const title = start && line.slice(start.length).trim()
  if (!title || !marks) return null
  // For "## Setup ##" the title is "Setup ##"; the loop moves end from 8 to 6, and trimming leaves
  // "Setup".
  let end = title.length
  while (title[end - 1] === '#') end -= 1
  // A title made of marks alone becomes "#". An empty heading would look like the opening section
  // to written, which would then drop the line.
  return { heading: title.slice(0, end).trimEnd() || '#', level: marks.length }
}

function written({ heading, level, lines }: Section): string {
  const body = lines.join('\n').trim()
  // A single line break ties the heading to the first paragraph, since packed splits at blank
  // lines only.
  return heading ? `${'#'.repeat(level)} ${heading}\n${body}` : body
}

/** As many whole paragraphs as fit; only one that is too long by itself is cut. */
function packed(section: string, most: number): string[] {
  const chunks: string[] = []
  let open = ''
  for (const paragraph of section.split(/\n\s*\n/)) {
    // The 2 is the blank line that joins paragraphs. With a limit of 400, paragraphs of 250 and
    // 148 characters share a chunk, as 250 + 2 + 148 = 400; one more character would start a new
    // one.
    if (open && open.length + 2 + paragraph.length > most) {
      chunks.push(open)
      open = ''
    }
    // By now open is empty, because a paragraph over the limit has made the step above push it.
    // The pieces therefore keep their place in the order.
    if (paragraph.length > most) chunks.push(...inPieces(paragraph, most))
    else open += open ? `\n\n${paragraph}` : paragraph
  }
  return open ? [...chunks, open] : chunks
}

/**
 * In these rows, needs looks at a field after it was read and cut, while fits measures the raw
 * input. An identifier that is too long is therefore refused and not shortened into another one.
 * Where fits is absent, as for question and query, the text is just cut.
 */
export const chunking = {
  chunkDocumentByHeadingR13,

  deduplicateIngestPreflightR13: storeRow({
    adapter: 'deduplicateIngestPreflight',
    reads: { documentId: upTo(180), content: upTo(mostText), metadata: recordOf },
    needs: [needs('documentId', 'A document identifier is required.'), fits('documentId', 180), fits('content')],
    fixed: { requireExistingIndex: true },
    absent: 'The fingerprint store is not available; no ingest is started.',
  }),

  preprocessDocumentsForIndexR13: workRow({
    adapter: 'preprocessDocumentsForIndex',
    reads: { documentText: upTo(mostText), config: recordOf },
    needs: [needs('documentText', 'Document text is required.'), fits('documentText')],
    payload: ({ documentText, config }) => ({ documentText, explicitConfig: config }),
    fixed: { stages: ['partition', 'clean', 'chunk'] },
    absent: 'The preprocessing of documents is not available.',
  }),

  ingestFolderIntoSearchIndexR13: storeRow({
    adapter: 'ingestFolderIntoSearchIndex',
    reads: { folderRef: upTo(240) },
    needs: [
      [({ folderRef }) => folderRef !== '', 'invalid-input', 'A folder reference is required.'],
      fits('folderRef', 240),
    ],
    fixed: { requireR15FileEnumeration: true, requireDurableIndex: true },
    absent: 'The file listing and a durable search index are not available.',
  }),

  managePersistentFileSearchCollectionR13: storeRow({
    adapter: 'managePersistentFileSearchCollection',
    reads: { collectionId: upTo(180), action: textOr('status', 40) },
    needs: [
      [({ collectionId }) => collectionId !== '', 'invalid-input', 'A collection identifier is required.'],
      fits('collectionId', 180),
    ],
    fixed: { requireR14DurableStore: true },
    absent: 'The durable store of file-search collections is not available.',
  }),

  askQuestionsOverCrawledSiteR13: storeRow({
    adapter: 'askQuestionsOverCrawledSite',
    reads: { question: upTo(2000), collectionId: upTo(180) },
    needs: [needs('question', 'A question about the crawled site is required.')],
    fixed: { requirePersistentIndex: true, requirePerPageCitations: true },
    absent: 'The index of the crawled site is not available.',
  }),

  searchMultilingualDocumentsR13: storeRow({
    adapter: 'searchMultilingualDocuments',
    reads: { query: upTo(2000), languages: upToTexts(30, 20) },
    needs: [needs('query', 'A multilingual search query is required.')],
    fixed: { requireEmbeddingIndex: true },
    absent: 'The multilingual embedding index is not available.',
  }),
}
