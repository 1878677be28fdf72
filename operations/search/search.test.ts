/*
 * Checks SearchCoreR13 from outside, with scripted adapters that give set answers and note their
 * calls as a name and a payload. That lets a test look at the result and at what was sent, and see
 * that a refused request went no further. Chunking and citations are tested through the same
 * object; sentencesOf is also tested directly. One group feeds in about a million characters to
 * keep the cutting of texts fast.
 */
import { expect, test } from 'vitest'
import { scripted } from '#operations/kit/double.fixture'
import { SearchCoreR13 } from '#operations/search/library'
import { sentencesOf } from '#operations/search/sentences'
import { expectLittleWork } from '../../tests/support/hostile'

/**
 * Longer than the 20,000 characters to which nested texts are cut, so a cut shows up in a
 * comparison.
 */
const long = 'x'.repeat(25_000)

test('a document goes out whole, what is nested is cut, and secrets stay', async () => {
  const { adapters, calls } = scripted({ evaluateRetrievalAgainstDocument: { score: 1, apiKey: 'x' } })
  const retrievalConfig = { note: long, refreshToken: 'x', list: Array(501).fill(1), tokenCount: 3 }
  // Not awaited yet: the next line checks that no adapter has run by the time the function hands
  // back its promise.
  const answered = SearchCoreR13.evaluateRetrievalAgainstDocumentR13({ documentText: long, retrievalConfig }, adapters)
  expect(calls).toEqual([])
  expect(await answered).toEqual({ ok: true, status: 'completed', data: { score: 1 }, reason: '' })
  // Of the nested values, the text shrinks from 25,000 to 20,000 characters and the list from 501
  // to 500 entries. refreshToken is gone while tokenCount stays, so the word token in a name isn't
  // enough to lose a field.
  const config = { note: long.slice(0, 20_000), list: Array(500).fill(1), tokenCount: 3 }
  expect(calls[0]![1]).toEqual({ documentText: long, retrievalConfig: config, relayOnly: true })
})

test('a report is written from whole pages, and comes back to its end', async () => {
  const { adapters, calls } = scripted({
    planDeepSearchSubquestions: { subquestions: ['Why?'] },
    runParallelRelaySearchQueries: { pages: [long] },
    synthesiseCitedDeepResearchAnswer: { report: long },
  })
  expect(await SearchCoreR13.runDeepSearchModeR13({ topic: 'Lakes' }, adapters)).toMatchObject({
    data: { report: long },
  })
  expect(calls.at(-1)![1]).toMatchObject({ searchResults: { pages: [long] } })
})

// Four forms of answer: a bare refusal gets a default status and reason, a list counts as
// completed, a status of the adapter's own is kept, and an Error ends as adapter-failed.
test.each([
  [{ ok: false }, { ok: false, status: 'adapter-refused', data: null, reason: 'The adapter refused the operation.' }],
  [[1, 2], { ok: true, status: 'completed', data: [1, 2] }],
  [
    { status: 'partial', found: 1 },
    { ok: true, status: 'partial', data: { status: 'partial', found: 1 } },
  ],
  [new Error('x'), { status: 'adapter-failed', data: null }],
])('a search that answers %j', async (answer, expected) => {
  const { adapters } = scripted({ expandRetrievalQuery: answer })
  expect(await SearchCoreR13.expandRetrievalQueryR13({ query: 'a' }, adapters)).toMatchObject(expected)
})

test('what is too far from the question answers nothing', () => {
  const candidates = [{ score: 0.9 }, null, { score: 0.6 }, { score: 0.59 }, {}]
  const near = (minimumSimilarity: unknown) =>
    SearchCoreR13.applyMinimumSimilarityFloorR13({ candidates, minimumSimilarity })
  expect(near(0.6)).toMatchObject({ status: 'above-floor', data: { candidates: [{ score: 0.9 }, { score: 0.6 }] } })
  expect(near(1)).toMatchObject({ ok: true, status: 'not-in-document', data: { answer: 'Not in the document.' } })
  expect([near('0.6'), near(1.2)]).toMatchObject([{ ok: false }, { ok: false }])
})

test.each([
  [0, undefined, [0, 3]],
  [4, undefined, [2, 5]],
  [2, 0, [2, 3]],
  [2, 15, [0, 5]],
  [2, 1.5, [1, 4]],
  [5, undefined, null],
])('the sentences around number %j within %j', (sentenceIndex, radius, window) => {
  // Five sentences: the last starts in lower case and is split off by the empty line alone.
  const text = 'One. Two! Three? Four.\n\nfive'
  const { ok, data } = SearchCoreR13.retrieveSentenceWindowR13({ text, sentenceIndex, radius })
  // A refused window gives ok false, which is compared with the null in the table through window
  // ?? false.
  expect(ok && [data?.startIndex, data?.endIndexExclusive]).toEqual(window ?? false)
})

// Abbreviations before a small letter, the point in 3.5 and a question mark before a closing quote
// end no sentence. Arabic has no capitals, so any of its letters may begin one.
test.each([
  ['Это первое. Это второе.', 2],
  ['这是一句。「这是另一句！」他说。', 2],
  ['هذه جملة. وهذه أخرى.', 2],
  ['Dr. med. habil. wrote 3.5 pages. “Why?” she said.', 2],
])('%s has its sentences', (text, count) => {
  expect(sentencesOf(text)).toHaveLength(count)
})

test('metadata match as texts', () => {
  const documents = [{ metadata: { page: '5', lang: 'en' } }, { metadata: { page: 5, lang: 'EN' } }, {}, 'x']
  const count = (filters: object) =>
    SearchCoreR13.filterRetrievalByDocumentMetadataR13({ documents, filters }).data?.count
  // The 'x' is no record and isn't counted, so the three for author are the records without that
  // field. An empty page fits just the record that has no metadata.
  expect([count({ page: 5 }), count({ lang: 'en' }), count({ author: null }), count({ page: '' })]).toEqual([
    2, 1, 3, 1,
  ])
})

const paragraphs = (...lengths: number[]) => lengths.map((length) => 'a'.repeat(length)).join('\n\n')

// Paragraphs are joined while they fit into 400: three of 100 and two breaks of 2 make 304, but
// 300 + 2 + 300 is too much. A heading alone keeps its line break, so '# One' counts 6. The
// heading of 352 characters stays whole with its body: 352 + 1 + 4 = 357.
test.each([
  [paragraphs(100, 100, 100), [304]],
  [paragraphs(300, 300), [300, 300]],
  [paragraphs(900), [400, 400, 100]],
  ['# One\n## Two ##\n\n\nbody', [6, 11]],
  [`# ${'a'.repeat(350)}\nbody`, [357]],
])('%# a document is cut into pieces', (text, lengths) => {
  const { data } = SearchCoreR13.chunkDocumentByHeadingR13({ text, maxChars: '400' })
  expect(data?.chunks.map((chunk) => chunk.text.length)).toEqual(lengths)
})

test('headings are found however they are written', () => {
  // Three leading blanks still make a heading, four don't, and the # needs a blank after it. The
  // CRLF line ends come out as plain line breaks.
  const lines = ['intro', '   ##   Title ##', 'a', '# Title # more', '    # code', '#none', '## C#', 'b']
  const { data } = SearchCoreR13.chunkDocumentByHeadingR13({ text: lines.join('\r\n'), maxChars: 400 })
  expect(data?.chunks).toEqual([
    { heading: '', text: 'intro' },
    { heading: 'Title', text: '## Title\na' },
    { heading: 'Title # more', text: '# Title # more\n# code\n#none' },
    { heading: 'C', text: '## C\nb' },
  ])
  expect(SearchCoreR13.chunkDocumentByHeadingR13({ text: 'a', maxChars: 512.5 })).toMatchObject({
    reason: 'An explicit maxChars value from 400 to 30000 is required.',
  })
})

test.each([
  ['blanks', ' '.repeat(1_000_000)],
  ['a heading of blanks', `# a${' '.repeat(1_000_000)}b`],
  ['signs', `# ${'#'.repeat(1_000_000)}`],
  ['empty lines', `a${'\n \n'.repeat(300_000)}b`],
  ['stops', '. '.repeat(500_000)],
  ['Chinese', '这是一个句子。'.repeat(140_000)],
  ['Arabic', 'هذه جملة قصيرة. '.repeat(60_000)],
  ['Russian', 'Это предложение. \n\n'.repeat(50_000)],
])('a million characters are cut at once: %s', (_, text) => {
  expectLittleWork(() => {
    // An x at either end keeps a trim from removing the blanks before the patterns meet them.
    SearchCoreR13.chunkDocumentByHeadingR13({ text: `x${text}x`, maxChars: 400 })
    sentencesOf(`x${text}x`)
  })
})

test('a deep search plans, searches and writes, and stops where a step fails', async () => {
  // Forty questions go in; the planning step keeps 30 and the search 20, hence q0 to q19 below.
  // The adapters must stand in the order of the steps, as their keys are compared with the calls.
  const { adapters, calls } = scripted({
    planDeepSearchSubquestions: {
      data: { subquestions: Array.from({ length: 40 }, (_, index) => ({ question: `q${index}` })) },
    },
    runParallelRelaySearchQueries: { ok: true, data: ['found'] },
    synthesiseCitedDeepResearchAnswer: { ok: true, data: 'Because.' },
  })
  const mcpTools = { tools: ['a'] }
  expect(await SearchCoreR13.runDeepSearchModeR13({ query: 'why', mcpTools }, adapters)).toMatchObject({
    data: 'Because.',
  })
  expect(calls.map(([name]) => name)).toEqual(Object.keys(adapters))
  expect(calls[1]![1]).toEqual({
    topic: 'why',
    maxQueries: 20,
    queries: Array.from({ length: 20 }, (_, index) => `q${index}`),
  })
  expect(calls[2]![1]).toMatchObject({ mcpTools, searchResults: ['found'], requireCitations: true })

  const refusing = scripted({ ...adapters, planDeepSearchSubquestions: { ok: false, status: 'busy' } })
  expect(await SearchCoreR13.runDeepSearchModeR13({ topic: 'why' }, refusing.adapters)).toMatchObject({
    status: 'busy',
  })
  // One call: the planner's refusal kept search and writer from running.
  expect(refusing.calls).toHaveLength(1)
  expect(await SearchCoreR13.runDeepResearchModeR13({ topic: 'why' }, adapters)).toMatchObject({ ok: false })
})

test('sources keep their place in the list', () => {
  const sources = [null, { url: 'http://a.org' }, { url: 'https://a.org', quote: 'so' }]
  const { data } = SearchCoreR13.buildWebSearchSourceAnnotationsR13({ sources })
  expect(data?.sources).toMatchObject([{ id: 'source-2', url: 'https://a.org/', quotedSpan: 'so' }])
  const citations = [{ url: 'https://a.org', sentence: 'a', quote: ' ' }]
  expect(SearchCoreR13.buildSentenceLevelResearchCitationsR13({ citations }).status).toBe('no-valid-citations')
  // The nameless file is dropped but its number isn't given away, so the second is file-source-2.
  // A page given as text becomes null.
  const files = [{ page: 3 }, { fileName: 'a.pdf', page: '3' }]
  expect(SearchCoreR13.buildRelevantFileSourcesPanelR13({ sources: files }).data?.sources).toMatchObject([
    { id: 'file-source-2', title: 'a.pdf', page: null },
  ])
})

// Text over the limit is refused whole, not cut. The address has 14 + 180 = 194 characters.
test.each([
  ['deduplicateIngestPreflightR13', { documentId: `https://a.org/${'a'.repeat(180)}` }],
  ['preprocessDocumentsForIndexR13', { documentText: 'a'.repeat(2_000_001) }],
  ['chunkDocumentByHeadingR13', { text: 'a'.repeat(2_000_001), maxChars: 400 }],
] as const)('%s takes in nothing without its end', async (name, input) => {
  expect(await SearchCoreR13[name](input)).toMatchObject({ status: 'invalid-input', reason: 'This text is too long.' })
})

test('open questions keep their numbers, and a view says that nobody has drawn it', () => {
  const questions = ['a', '', 'c']
  expect(SearchCoreR13.trackOpenResearchQuestionsR13({ questions, resolvedIds: ['q-3'] }).data).toEqual({
    questions: [
      { id: 'q-1', question: 'a', status: 'open' },
      { id: 'q-3', question: 'c', status: 'resolved' },
    ],
    openCount: 1,
  })
  const steps = [{ status: 'Completed' }, { status: 'completed' }]
  expect(SearchCoreR13.buildDeepSearchProgressViewR13({ runId: 'r', steps })).toMatchObject({
    ok: false,
    data: { completed: 1, total: 2, steps: [{ label: '', status: 'queued' }, {}] },
  })
})

test('a table that was read comes back with all its rows', async () => {
  // 800 rows of 25,000 characters, 20 million in all: the cuts made to nested request fields must
  // not touch what was read.
  const rows = Array(800).fill(long)
  const { adapters } = scripted({ extractStructuredDataFromFile: { rows } })
  expect((await SearchCoreR13.extractStructuredDataFromFileR13({ fileRef: 'f' }, adapters)).data).toEqual({ rows })
})

test('what was found in a document has the form that was asked for', async () => {
  const schema = { type: 'object', required: ['password'], properties: { password: { type: 'string' } } }
  const extract = (data: unknown) => {
    const { adapters } = scripted({ extractGroundedStructuredDataFromDocument: { ok: true, data } })
    return SearchCoreR13.extractGroundedStructuredDataFromDocumentR13({ documentText: 'a', schema }, adapters)
  }
  expect(await extract({})).toMatchObject({ status: 'schema-invalid', data: { issues: ['$ must be an object'] } })
  expect(await extract({ value: { other: 1 } })).toMatchObject({ data: { issues: ['$.password is required'] } })
})

test('a layout needs the words of all pages first', async () => {
  // At 25,022 characters a page is above the cut for nested texts, so a shortened picture would
  // show.
  const page = `data:image/png;base64,${long}`
  const layout = scripted({ readDocumentLayoutFromPageImages: { ok: true } })
  const read = (pages: number, ocr: unknown) =>
    SearchCoreR13.readDocumentLayoutFromPageImagesR13(
      { pageImages: Array(pages).fill(page) },
      { ...layout.adapters, media: scripted({ ocr }).adapters },
    )
  expect((await read(1, { ok: false })).status).toBe('NEEDS-BUILDER-CHECK')
  expect(await read(101, { ok: true })).toMatchObject({ status: 'invalid-input' })
  // Covers both refusals above: the reads share one list of calls, so this has to come before the
  // read that succeeds.
  expect(layout.calls).toEqual([])
  expect(await read(100, { ok: true, data: [long] })).toMatchObject({ ok: true })
  expect(layout.calls[0]![1]).toMatchObject({ pageImages: Array(100).fill(page), ocrResult: [long] })
})
