/*
 * Holds the long jobs that `atDesk` runs by name, in a worker or, in unit tests, on the page.
 * Either runner passes `tell` first and then the caller's arguments, and sends back what the job
 * returns or the message of its error. From the worker, results travel by `postMessage`, so they
 * must be of a kind that can be cloned. Most jobs import their module only when they run, which
 * keeps the start of each new worker short.
 */
import type { Frame, OfficeKind } from '#documents/office/of-answer'
import type { DeckSpec, Manifest } from '#documents/office/slides'
import type { DocumentSpec } from '#documents/office/word'
import type { WorkbookSpec } from '#documents/office/workbook'
import type { PageOptions } from '#documents/pdf/html-to-pdf'
import type { PicturePage } from '#documents/pdf/picture-pages'
import type { Manuscript } from '#documents/pdf/write-pdf'
import type { Packing } from '#files/archives/pack'
import type { LineEdit } from '#files/changes/line-edits'
import type { SheetEdit, TableChange } from '#files/office/table-edits'
import { filePassagesForQuestion20, linesForQuestion } from '#files/passages'
import type { Turns } from '#files/pdf/forms-and-pages'
import type { PdfLimits } from '#files/pdf/pages-to-text'
import { vxReadTextAttachment20 } from '#files/read-text'
import { fileStore20 } from '#files/store'
import { verifyCalc65 } from '#files/tables/check-figures'
import { csvToTableText65 } from '#files/tables/csv'
import type { Ground } from '#photos/prepare-picture'
import type { PhotoChange } from '#rules/asks/photo-asks'
import type { Day } from '#rules/time/calendar'

/** Tells the user what is being done. */
export type Tell = (stage: string) => void

/**
 * What can be done beside the page. No document, no state and no `late` here: what comes in and goes out are plain
 * records, texts, files and bytes. Large libraries are imported by the work that needs them.
 */
export const work = {
  // The worker drops a stage that comes within 200 ms of the last one sent. Stages may thus get
  // lost, and nothing that the page depends on may travel by `tell`.
  async lookAtPicture(tell: Tell, base: string, picture: string, question: string) {
    return (await import('#photos/on-device/look')).lookAtPicture(tell, base, picture, question)
  },
  // `_tell` has to stay though it is unused: the runners pass it first, and `Given` in `call.ts`
  // strips the first parameter. The result has a `text`, so with `keep` the worker can shorten it:
  // of 1,500,000 characters the page gets the beginning and `kept: 1500000`, once the store has
  // taken the whole.
  readText: (_tell: Tell, file: File) => vxReadTextAttachment20(file),
  async readTable(_tell: Tell, file: File) {
    const { text, reason } = await vxReadTextAttachment20(file)
    // The spread comes last, so a `reason` from the table would replace the one from reading.
    return { reason, ...csvToTableText65(file, text) }
  },
  // Whether this gives a promise or a plain value makes no difference to callers: both runners
  // wait for it, and `Answer` unwraps it.
  checkFigures: (_tell: Tell, answer: string, texts: string[], told: string) => verifyCalc65(answer, texts, told),
  // The text is read here by its id, so a long one need not cross to the page; only the passages
  // do.
  async findInStore(_tell: Tell, id: string, question: string, budget: number) {
    const stored = await fileStore20.get(id)
    // Where the store has nothing under this id, that empty value comes back, so callers must
    // check before they read `text`. `total` is the length of the whole stored text, not of the
    // passages.
    return stored && { text: filePassagesForQuestion20(stored.text, question, budget), total: stored.text.length }
  },
  // For a text that the caller already holds. The passages come back by themselves, without a
  // `total`.
  findPassages: (_tell: Tell, text: string, question: string, budget: number) =>
    filePassagesForQuestion20(text, question, budget),
  findLines: (_tell: Tell, text: string, question: string, budget: number) => linesForQuestion(text, question, budget),
  /** Of a text that lies in the store, or of one that is given. */
  async findFigures(
    _tell: Tell,
    source: { id: string } | { text: string },
    question: string,
    room: number,
    today: Day,
  ) {
    // A given text counts even when it is empty. An id that the store does not know becomes an
    // empty text, not an error.
    const text = 'text' in source ? source.text : ((await fileStore20.get(source.id))?.text ?? '')
    return (await import('#files/tables/figures')).figuresFor(text, question, room, today)
  },
  /** Of two texts in the store, the older first. */
  async findDifferences(_tell: Tell, versions: readonly { id: string; name: string }[], room: number) {
    // `Promise.all` keeps the order of `versions`, whichever is read first, so the older one stays
    // `old`. Any after the second are read but not compared.
    const [old, now] = await Promise.all(
      versions.map(async ({ id, name }) => ({ name, text: (await fileStore20.get(id))?.text ?? '' })),
    )
    // Null where either text is missing or empty: a comparison would then show the other one as
    // wholly added or removed.
    return old?.text && now?.text ? (await import('#files/changes/differences')).differencesOf(old, now, room) : null
  },
  listMembers: async (_: Tell, file: Blob) => (await import('#files/archives/zip-text')).listMembers(file),
  // `tell` changes its place here: the reader takes the file first. The PDF, slide and sheet
  // readers differ in this too, so check the order when adding an argument.
  readZip: async (tell: Tell, file: File, papers: readonly [string, string][]) =>
    (await import('#files/archives/zip-text')).readZipText(file, tell, papers),
  readZipEntry: async (_: Tell, file: Blob, name: string) =>
    (await import('#files/archives/zip-text')).readMember(file, name),
  unpackMember: async (_: Tell, file: Blob, name: string) =>
    (await import('#files/archives/zip-text')).unpackMember(file, name),
  readWorkspace: async (_: Tell, file: Blob) => (await import('#files/archives/zip-text')).readWorkspace(file),
  readPdf: async (tell: Tell, file: File, limits: PdfLimits) =>
    (await import('#files/pdf/open-pdf')).readPdf(file, limits, tell),
  unseenInPdf: async (tell: Tell, file: Blob, password: string) =>
    (await import('#files/pdf/open-pdf')).unseenInPdf(file, password, tell),
  // `contentOf` calls this under a guard that falls back to null, and then goes on with the text
  // it already knows.
  layoutOfPdf: async (_: Tell, file: Blob) => (await import('#files/pdf/open-pdf')).layoutOf(file),
  drawPdfPages: async (_: Tell, file: Blob, list: readonly number[], most: number, password: string) =>
    (await import('#files/pdf/open-pdf')).drawPages(file, list, most, password),
  listParagraphs: async (_: Tell, file: Blob) => (await import('#files/office/change-text')).listParagraphs(file),
  changeText: async (_: Tell, file: Blob, edits: LineEdit[], author: string) =>
    (await import('#files/office/change-text')).changeText(file, edits, author),
  sentOnOpening: async (_: Tell, file: Blob) => (await import('#files/sent-on-opening')).sentOnOpening(file),
  askedOnOpening: async (_: Tell, file: Blob) => (await import('#files/sent-on-opening')).askedOnOpening(file),
  listCells: async (_: Tell, file: Blob) => (await import('#files/office/change-workbook')).listCells(file),
  /** `left` are cells that kept their formulas, though another number was to stand there. */
  async changeTable(_: Tell, file: Blob, change: TableChange) {
    const left: SheetEdit[] = []
    // The cells come through a callback, possibly in several batches. The change must be awaited
    // before `left` is returned, since sending copies the list as it is at that moment.
    const made = await (await import('#files/office/table-change')).changeTable(file, change, (cells) =>
      left.push(...cells),
    )
    return { made, left }
  },
  /** What a project holds, with the lines that a request may be about. */
  async outlineProject(_: Tell, archive: Blob, request: string, room: number, among?: readonly string[]) {
    // Unpacked and searched in the same worker, so the page gets the outline and not the files.
    const { files } = await (await import('#files/archives/zip-text')).readWorkspace(archive)
    const { outlineOf } = await import('#files/changes/archived-project-search')
    // Paths must match exactly: `src/a.ts` keeps that file, while `src` keeps nothing inside the
    // folder. Leaving `among` out keeps all files, but an empty list keeps none.
    return outlineOf(among ? files.filter(([path]) => among.includes(path)) : files, request, room)
  },
  // `moved` comes as pairs and becomes a Map here. Left out, it gives an empty one; of two pairs
  // with the same `from`, the later counts.
  rezip: async (
    _: Tell,
    archive: Blob,
    texts: readonly (readonly [path: string, text: string | null])[],
    moved?: readonly (readonly [from: string, to: string])[],
  ) => (await import('#files/archives/replace-members')).withTexts(archive, texts, new Map(moved)),
  packFiles: async (_tell: Tell, members: [string, Blob][], packing?: Packing) =>
    (await import('#files/archives/pack')).packFiles(members, packing),
  officeOf: async (_: Tell, kind: OfficeKind, markdown: string, frame: Frame) =>
    (await import('#documents/office/of-answer')).officeOf(kind, markdown, frame),
  withResults: async (_: Tell, markdown: string, hasGaps?: boolean, areWhole?: boolean) =>
    (await import('#documents/office/results-in-text')).withResults(markdown, hasGaps, areWhole),
  slideStarts: async (_: Tell, markdown: string) =>
    (await import('#documents/office/from-markdown')).slideStarts(markdown),
  makeDocument: async (_: Tell, spec: DocumentSpec, extension: string) =>
    (await import('#documents/office/word')).compileDocument116(spec, null, extension),
  makeDeck: async (_: Tell, spec: DeckSpec, previous: Manifest | null) =>
    (await import('#documents/office/slides')).compileDeck116(spec, null, previous),
  makeWorkbook: async (_: Tell, spec: WorkbookSpec) =>
    (await import('#documents/office/workbook')).compileWorkbook116(spec),
  bindPictures: async (_tell: Tell, pages: PicturePage[]) =>
    (await import('#documents/pdf/picture-pages')).bindPictures(pages),
  writePdf: async (_tell: Tell, manuscript: Manuscript) =>
    (await import('#documents/pdf/write-pdf')).writeSheet(manuscript),
  joinPdfs: async (_: Tell, files: readonly Blob[]) => (await import('#files/pdf/forms-and-pages')).joinPdfs(files),
  // `lightened` works on bytes, so the whole file is loaded into the worker's memory, which is
  // freed when the call ends.
  lightenPdf: async (_: Tell, file: Blob, limit: number) =>
    (await import('#documents/pdf/lighter')).lightened(await bytesIn(file), limit),
  partsOfPdf: async (_: Tell, file: Blob, password?: string) =>
    (await import('#files/pdf/forms-and-pages')).partsOfPdf(file, password),
  headsOfPages: async (_: Tell, file: Blob, password?: string) =>
    (await import('#files/pdf/forms-and-pages')).headsOfPages(file, password),
  // Arguments go by position: to turn pages of a file without a password, pass undefined before
  // `turns`.
  keepPages: async (_: Tell, file: Blob, wanted: readonly number[], password?: string, turns?: Turns) =>
    (await import('#files/pdf/forms-and-pages')).keepPages(file, wanted, password, turns),
  fillForm: async (_: Tell, file: Blob, values: Readonly<Record<string, string>>, password?: string) =>
    (await import('#files/pdf/forms-and-pages')).fillForm(file, values, password),
  layOutPages: async (_: Tell, html: string, css: string, options: PageOptions) =>
    (await import('#documents/pdf/html-to-pdf')).buildPdfFromHtml116(html, css, options),
  preparePicture: async (_: Tell, file: File, ground?: Ground) =>
    (await import('#photos/prepare-picture')).preparePicture(file, ground),
  changePhoto: async (_: Tell, picture: Blob, change: PhotoChange) =>
    (await import('#photos/change-photo')).changePhoto(picture, change),
  readWord: async (_: Tell, file: File) => (await import('#files/office/word')).readWord(file),
  readPrintedWord: async (_: Tell, file: File) => (await import('#files/office/word')).readPrintedWord(file),
  // `printedOf` sets `isForPrint`; other callers may leave it out.
  readSlides: async (tell: Tell, file: File, isForPrint?: boolean) =>
    (await import('#files/office/slides')).readSlides(file, tell, isForPrint),
  readSheets: async (tell: Tell, file: File, language?: string) =>
    (await import('#files/office/worked-out')).readWorkedOut(file, tell, language),
}

/**
 * May stand below `work`, because it is not called until a job runs, when the module has been
 * evaluated.
 */
const bytesIn = async (file: Blob) => new Uint8Array(await file.arrayBuffer())

/**
 * `call.ts` derives the arguments and answers of `atDesk` from this type, so a changed signature
 * shows up at its callers when types are checked. The worker itself casts and checks nothing.
 */
export type Work = typeof work
