/*
 * Checks the way from a description in a build's files to the finished office file or PDF in the
 * same job. A job is filled with descriptions, compiled with the real writers, and then read back:
 * the job itself carries the results, the records and each deck's manifest. The later checks in
 * the second test therefore depend on the compile before them.
 */
import { expect, test } from 'vitest'
import { compileDocumentSpecs116, documentSpecPaths116, slidesLost } from '#builder/delivery/documents'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import { budget, deck, letter } from '#documents/office/samples.fixture'

/**
 * Strings go in as they are, which lets a test pass broken JSON or HTML; everything else is
 * stringified first.
 */
const jobWith = (files: Record<string, unknown>): BuildJob => ({
  ...emptyJob(),
  files: Object.fromEntries(
    Object.entries(files).map(([path, content]) => [
      path,
      typeof content === 'string' ? content : JSON.stringify(content),
    ]),
  ),
})

test('descriptions are found by their endings, and a folder is one PDF only with a page in it', () => {
  // The folder `y.src` has a stylesheet but no page, so it gives no PDF, and `app.json` has none
  // of the endings.
  const paths = ['a.workbook.spec.json', 'B.DECK.SPEC.JSON', 'x/REPORT.SRC/INDEX.HTML', 'y.src/style.css', 'app.json']
  const entries = documentSpecPaths116(jobWith(Object.fromEntries(paths.map((path) => [path, '{}']))))
  expect(entries.map(({ outPath }) => outPath)).toEqual(['a.xlsx', 'B.pptx', 'x/REPORT.pdf'])
})

test('a build has its documents made, and one that fails says why while the others are there', async () => {
  const job = jobWith({
    'budget.workbook.spec.json': budget,
    'pitch.deck.spec.json': deck,
    'more.deck.spec.json': { slides: [{ id: 'z', title: 'Other' }] },
    'offer.document.spec.json': letter,
    'old.document.spec.json': { ...letter, ext: '.DOC' },
    'broken.document.spec.json': '{"blocks": [',
    'report.src/index.html': '<h1>Tea &amp; cake</h1><p>Good</p><ol><li>One</li></ol>',
  })
  const { ok, failures } = await compileDocumentSpecs116(job)
  expect(ok).toBe(false)
  expect(failures).toEqual([
    { path: 'old.docx', err: expect.stringMatching(/^A \.doc file is a binary OLE/) },
    { path: 'broken.docx', err: expect.stringMatching(/^The description is no valid JSON/) },
  ])
  // Office files come first, in the order of the job's files, and PDFs after them; the two
  // failures leave no entry.
  const made = ['budget.xlsx', 'pitch.pptx', 'more.pptx', 'offer.docx', 'report.pdf']
  expect(Object.keys(job.binaryFiles116 ?? {})).toEqual(made)
  expect(atob(job.files!['report.pdf']!).slice(0, 5)).toBe('%PDF-')
  expect(job.compiled116?.at(-1)).toEqual({
    kind: 'pdf',
    spec: 'report.src/index.html',
    out: 'report.pdf',
    pages: 1,
    blocks: 3,
  })

  // Each deck knows its own slides from then on.
  job.files!['pitch.deck.spec.json'] = JSON.stringify({ slides: deck.slides!.slice(1) })
  // Compiling wrote `deck.json` for the first deck and `more.deck.json` for the second, so a slide
  // taken from one isn't missed in the other.
  expect(slidesLost(job, 'pitch.deck.spec.json')).toMatch(/^The deck has lost “[^”]+” \(id a\)\./)
  expect(slidesLost(job, 'more.deck.spec.json')).toBe('')
  expect((await compileDocumentSpecs116(job)).failures).toContainEqual({
    path: 'pitch.pptx',
    err: 'Deck assemble gate failed: Slide "a" vanished without being named in removedSlideIds.',
  })
})
