/*
 * Gets layouts, structured values, themes, summaries and answers out of documents by way of reader
 * adapters. Two functions need more than one step: the layout is asked for after OCR has
 * succeeded, and a grounded extraction is checked against its schema before it goes out. The other
 * entries are rows that read, check and pass on one request. A failed step comes back as a Result
 * and ends the work.
 */
import { validateStructuredOutputR2 } from '#operations/agent-r2/results'
import { type Adapters, ask, siblingOf } from '#operations/kit/adapters'
import { type Given, textFrom } from '#operations/kit/read'
import { MediaCoreR12 } from '#operations/media/library'
import {
  askReader,
  clone,
  first,
  fits,
  invalid,
  mostText,
  needs,
  needsList,
  type Result,
  readRow,
  ready,
  refuse,
  result,
  text,
  tooLong,
  upTo,
  upToEntries,
  upToTexts,
  within,
} from '#operations/search/frame'
import { isRecord, listOf, recordOf } from '#rules/record'

/** The words of the pages first, then where they stand. */
async function readDocumentLayoutFromPageImagesR13(
  input?: Given<'pageImages'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const given = listOf(recordOf(input).pageImages)
  if (given.length === 0) return invalid('Page images are required.')
  const pageImages = first(given)
  // The call to first uses its own limit, which has to stay above 100: otherwise page 101 would
  // vanish unnoticed instead of being refused.
  if (pageImages.length > 100) return invalid('Up to 100 page images can be read at once.')
  const library = siblingOf(adapters, 'mediaCoreR12', MediaCoreR12)
  // The OCR library gets the adapters nested under media, while the layout reader below gets the
  // outer ones.
  const media = recordOf(adapters).media as Adapters
  const ocr = () => library.extractTypedFieldsWithOcrR12({ pageImages, mode: 'layout-source' }, media)
  const read = await ask<Record<string, unknown>>(ocr, [], recordOf, () => ({}))
  // An empty record, as the last argument of ask returns, has no ok and is refused here too, so
  // the reader doesn't run without the words.
  if (read.ok !== true) {
    return refuse('NEEDS-BUILDER-CHECK', 'The OCR step did not complete; the layout cannot be read from page images.')
  }
  // Whole: a picture that was cut shows nothing.
  const pages = { pageImages, ocrResult: read.data, preservePageGeometry: true }
  return askReader(adapters, 'readDocumentLayoutFromPageImages', {}, pages, 'The layout reading is not available.')
}

/** What was found has to have the form that was asked for; else it isn't handed on. */
async function extractGroundedStructuredDataFromDocumentR13(
  input?: Given<'fileRef' | 'documentText' | 'schema'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const { fileRef, documentText, schema } = recordOf(input)
  const source = { fileRef: text(fileRef, 240), documentText: text(documentText, mostText) }
  if (!(source.fileRef || source.documentText) || !isRecord(schema)) {
    return invalid('A file/document and JSON schema are required.')
  }
  // The lengths are taken from the raw values, as source has already passed through the limits. A
  // fileRef of 241 characters is refused here rather than looked up under a shortened name.
  if (textFrom(fileRef).length > 240 || textFrom(documentText).length > mostText) return invalid(tooLong)
  const found = await askReader(
    adapters,
    'extractGroundedStructuredDataFromDocument',
    { ...source, schema },
    { requireSourceSpans: true },
    'The grounded extraction is not available.',
  )
  if (!found.ok) return found
  // The schema applies to the value field of the answer, not to the whole answer: {} gives '$ must
  // be an object' for an object schema. On success the whole answer goes out, with whatever stands
  // beside value.
  const validation = validateStructuredOutputR2(recordOf(found.data).value, schema)
  if (validation.ok) return ready('validated', { extraction: found.data, validation: clone(validation) })
  const issues = clone(validation.details.errors)
  return result(false, 'schema-invalid', { issues }, 'The extracted value failed structured-output validation.')
}

export const reading = {
  readDocumentLayoutFromPageImagesR13,
  extractGroundedStructuredDataFromDocumentR13,

  extractStructuredDataFromFileR13: readRow({
    adapter: 'extractStructuredDataFromFile',
    reads: { fileRef: upTo(240), fileId: upTo(240), schema: recordOf },
    needs: [
      [({ fileRef, fileId }) => Boolean(fileRef || fileId), 'invalid-input', 'A file reference is required.'],
      fits('fileRef', 240),
      fits('fileId', 240),
    ],
    // Either field will do, and fileRef wins: with an empty fileRef and fileId 'f1' the adapter
    // gets fileRef 'f1'. The schema isn't among the needs.
    payload: ({ fileRef, fileId, schema }) => ({ fileRef: fileRef || fileId, schema }),
    fixed: { outputPresentation: 'table-or-cards', relayOnly: true },
    absent: 'The extraction from files is not available.',
  }),

  extractThemesFromDocumentSetR13: readRow({
    adapter: 'extractThemesFromDocumentSet',
    reads: { documents: upToEntries(200) },
    needs: [needsList('documents', 'A non-empty document set is required.')],
    fixed: { requireSourceEvidence: true, relayOnly: true },
    absent: 'The extraction of themes is not available.',
  }),

  summariseLongDocumentWithRefineTreeR13: readRow({
    adapter: 'summariseLongDocumentWithRefineTree',
    reads: { documentText: upTo(mostText), targetLength: within(200, 20_000, 3000) },
    needs: [needs('documentText', 'Document text is required.'), fits('documentText')],
    fixed: { strategy: 'refine-tree', relayOnly: true },
    absent: 'The summary of long documents is not available.',
  }),

  answerParallelLongDocumentQuestionsR13: readRow({
    adapter: 'answerParallelLongDocumentQuestions',
    reads: { documentRef: upTo(240), documentText: upTo(mostText), questions: upToTexts(30, 1000) },
    needs: [
      [
        ({ documentRef, documentText }, { questions }) =>
          Boolean(documentRef || documentText) && listOf(questions).length > 0,
        'invalid-input',
        'A document reference/text and question list are required.',
      ],
      fits('documentText'),
    ],
    fixed: { requireCitations: true },
    absent: 'The answering of questions over a long document is not available.',
  }),
}
