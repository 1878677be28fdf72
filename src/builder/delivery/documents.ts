/*
 * Turns the descriptions in a build's files into workbooks, decks, documents and PDFs, which are
 * put back into the same job as Base64. The paths alone decide what is made: entries are derived
 * from them, made one after another at the desk, and recorded in the job with their counts. A
 * failure is collected for its entry and doesn't stop the rest. Decks also leave a manifest of
 * their slides in the job, against which the next compile and the check for lost slides compare.
 */
import type { BuildJob } from '#builder/job/job-record'
import type { DeckSpec, Manifest } from '#documents/office/slides'
import type { DocumentSpec } from '#documents/office/word'
import type { WorkbookSpec } from '#documents/office/workbook'
import { asOfficeShows } from '#documents/pictures'
import { atDesk } from '#files/desk/call'
import { messageOf, safely, textOf } from '#rules/text'

type Kind = 'workbook' | 'deck' | 'document' | 'pdf'

/**
 * One file to be made. For a PDF, `specPath` is the path of the HTML page.
 */
export interface SpecEntry {
  kind: Kind
  specPath: string
  /** Of a PDF, whose pages are written in HTML. */
  cssPath: string | null
  outPath: string
}

/**
 * The open index takes the counts that differ by kind, such as sheets and charts for a workbook or
 * pages and blocks for a PDF.
 */
export interface CompiledRecord {
  kind: Kind
  spec: string
  out: string
  [count: string]: unknown
}

/**
 * `compiled` starts with the records that the job already had, so it isn't a list of this run
 * alone. A failure names the file that was to be made, not its description.
 */
export interface CompileOutcome {
  ok: boolean
  compiled: CompiledRecord[]
  failures: { path: string; err: string }[]
}

/**
 * Without the `g` flag `test` keeps no position between calls, so the expression can be shared.
 */
const ofDeck = /\.deck\.spec\.json$/i
const endings = [
  ['workbook', /\.workbook\.spec\.json$/i, '.xlsx'],
  ['deck', ofDeck, '.pptx'],
  ['document', /\.document\.spec\.json$/i, '.docx'],
] as const

/** What a build describes in place of writing it, and the files that come of it. */
export function documentSpecPaths116({ files }: BuildJob): SpecEntry[] {
  const paths = Object.keys(files ?? {})
  const office = paths.flatMap((specPath) =>
    endings.flatMap(([kind, ending, out]) =>
      ending.test(specPath) ? [{ kind, specPath, cssPath: null, outPath: specPath.replace(ending, out) }] : [],
    ),
  )
  // Page and stylesheet are separate paths that can come in either order, so they are gathered by
  // folder before any entry is made.
  const folders = new Map<string, { page?: string; css?: string }>()
  for (const path of paths) {
    // The file must lie directly in the `.src` folder: `report.src/index.html` gives the folder
    // `report`, while `report.src/img/index.html` doesn't match.
    const [, folder, name] = /^(.+)\.src\/(index\.html|style\.css)$/i.exec(path) ?? []
    if (!folder || !name) continue
    const isPage = name.toLowerCase() === 'index.html'
    // Spreading what is there already keeps the page when its stylesheet comes later, and the
    // other way round.
    folders.set(folder, { ...folders.get(folder), [isPage ? 'page' : 'css']: path })
  }
  const pdfs = [...folders].flatMap(([folder, { page, css }]): SpecEntry[] =>
    page ? [{ kind: 'pdf', specPath: page, cssPath: css ?? null, outPath: `${folder}.pdf` }] : [],
  )
  return [...office, ...pdfs]
}

const failed = 'The compiler failed without a reason.'

/**
 * Makes the files of a build that are described: after the model has written, before anybody looks at the project. With
 * `changed`, only those that this one file describes, which the user has edited.
 */
export async function compileDocumentSpecs116(job: BuildJob, changed?: string): Promise<CompileOutcome> {
  // A copy, so the job's own list stays as it was until the loop is through. Making a file again
  // adds a second record for it.
  const compiled = [...(job.compiled116 ?? [])]
  const failures: CompileOutcome['failures'] = []
  // The whole list is needed even for one changed file: the first deck is the first of the build.
  // Looked for among the filtered entries, a second deck edited alone would pass for the first and
  // overwrite `deck.json`.
  const all = documentSpecPaths116(job)
  // An edited stylesheet counts too, and has the PDF of its folder made again.
  const entries = all.filter(({ specPath, cssPath }) => !changed || specPath === changed || cssPath === changed)
  if (entries.length === 0) return { ok: true, compiled, failures }
  const firstDeck = all.find(({ kind }) => kind === 'deck')
  for (const entry of entries) {
    try {
      // The filter keeps the same objects, so comparing by identity finds the first deck.
      // `changed` being given is what marks an edit by hand.
      const { content, counts } = await make(job, entry, entry === firstDeck, changed !== undefined)
      // `job.files` is read after the wait, so the manifest that `make` has just stored is kept,
      // as is anything else written in the meantime.
      job.files = { ...job.files, [entry.outPath]: content }
      job.binaryFiles116 = { ...job.binaryFiles116, [entry.outPath]: true }
      compiled.push({ kind: entry.kind, spec: entry.specPath, out: entry.outPath, ...counts })
    } catch (error) {
      // A refusal is passed on word for word, as its text is meant for the model; other errors get
      // a prefix. The fallback covers a refusal with an empty message.
      const reason = error instanceof Refusal ? error.message : `The compiler failed: ${messageOf(error)}`
      failures.push({ path: entry.outPath, err: reason || failed })
    }
  }
  job.compiled116 = compiled
  return { ok: failures.length === 0, compiled, failures }
}

/** The writer has said what is wrong with a description, in words that its model can act on. */
class Refusal extends Error {}

interface Compiled {
  /** As Base64. */
  content: string
  counts: Record<string, unknown>
}

/**
 * Each entry gets its own minute, since the signal is created anew in every call of `make`.
 */
const longestWaitMs = 60_000

/**
 * Sends one description to the writer for its kind and returns the content with its counts.
 * Problems leave it as exceptions, which the loop in `compileDocumentSpecs116` turns into
 * failures.
 */
async function make(job: BuildJob, entry: SpecEntry, isFirstDeck: boolean, isByHand: boolean): Promise<Compiled> {
  const { kind, specPath, cssPath } = entry
  const text = textOf(job.files?.[specPath])
  // A description can ask for more than any device can work out.
  const signal = AbortSignal.timeout(longestWaitMs)
  if (kind === 'pdf') {
    const css = textOf(cssPath && job.files?.[cssPath])
    const made = taken(await atDesk('layOutPages', [text, css, { footer: 'Page {page} of {pages}' }], { signal }))
    return { content: made.base64, counts: { pages: made.pages, blocks: made.blocks } }
  }
  // The joined type is only a claim that lets each branch pass `spec` on; `parsed` checks the
  // syntax, not the fields.
  const spec: DeckSpec & DocumentSpec & WorkbookSpec & { ext?: unknown } = parsed(text)
  // This changes the parsed object, so the description in the job keeps its pictures as they were
  // written.
  if (Array.isArray(spec.images)) spec.images = await asOfficeShows(spec.images)
  if (kind === 'workbook') {
    const made = taken(await atDesk('makeWorkbook', [spec], { signal }))
    return { content: made.base64, counts: { sheets: made.sheets, charts: made.charts, spotChecks: made.spotChecks } }
  }
  if (kind === 'deck') {
    // With a manifest of the last compile, the writer refuses a deck whose slides have vanished
    // unnamed. Passing null leaves it nothing to compare with.
    const path = manifestOf(specPath, isFirstDeck)
    // Whoever takes a slide out by hand means it.
    const previous = isByHand ? null : earlier(textOf(job.files?.[path]))
    const made = taken(await atDesk('makeDeck', [spec, previous], { signal }))
    // Reached only when the deck was made. After a refusal the old manifest stays, and the next
    // attempt is measured against the same slides.
    job.files = { ...job.files, [path]: JSON.stringify(made.manifest, null, 2) }
    return { content: made.base64, counts: { slides: made.slides } }
  }
  // `.DOC` becomes `.doc`, and a description without an extension is made as `.docx`. The path of
  // the result ends in `.docx` whatever stands here.
  const extension = textOf(spec.ext).toLowerCase() || '.docx'
  const made = taken(await atDesk('makeDocument', [spec, extension], { signal }))
  return { content: made.base64, counts: { blocks: made.blocks, images: made.images } }
}

/**
 * The first deck of a build uses the fixed name, and others their own: `more.deck.spec.json` gives
 * `more.deck.json`. Reading and writing must both go through here, or a deck would be compared
 * with another's slides.
 */
const manifestOf = (specPath: string, isFirstDeck: boolean): string =>
  isFirstDeck ? 'deck.json' : specPath.replace(ofDeck, '.deck.json')

/** Slides that a model has left out of a deck without saying so. It puts them back before the deck is made. */
export function slidesLost(job: BuildJob, specPath: string): string {
  if (!ofDeck.test(specPath)) return ''
  const firstDeck = documentSpecPaths116(job).find(({ kind }) => kind === 'deck')
  const previous = earlier(textOf(job.files?.[manifestOf(specPath, specPath === firstDeck?.specPath)]))
  const spec = safely<DeckSpec | null>(() => JSON.parse(textOf(job.files?.[specPath])), null)
  // Ids are compared as strings, so 1 and "1" are the same slide. Slides named as removed count as
  // accounted for.
  const there = new Set([...(spec?.slides ?? []).map(({ id }) => id), ...(spec?.removedSlideIds ?? [])].map(String))
  // A description that can't be parsed reports nothing lost here; compiling it gives the error
  // about its JSON.
  const gone = spec ? (previous?.slides?.filter(({ id }) => !there.has(String(id))) ?? []) : []
  if (gone.length === 0) return ''
  const names = gone.map(({ id, title }) => `“${title || id}” (id ${id})`).join(', ')
  return `The deck has lost ${names}. A slide that is to go has its id in "removedSlideIds", and all others stay.`
}

/**
 * Turns the desk's answer into either a narrowed success or a thrown `Refusal`, so the branches of
 * `make` can read their fields without checking `ok` themselves.
 */
function taken<Result extends { ok: boolean }>(made: Result): Extract<Result, { ok: true }> {
  if (made.ok) return made as Extract<Result, { ok: true }>
  throw new Refusal('error' in made ? textOf(made.error) : failed)
}

function parsed(text: string): object {
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new Refusal(`The description is no valid JSON: ${messageOf(error)}`)
  }
}

/**
 * Null stands for no earlier deck, which is also the case before a deck is first made.
 */
const earlier = (manifest: string) => safely<Manifest | null>(() => JSON.parse(manifest), null)
