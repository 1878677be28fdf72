/*
 * Turns the description of a deck into a PowerPoint file. compileDeck116 checks the description,
 * compares it with the manifest of the version before, and only then gathers the parts and has
 * them packed. Problems in the description come back as a result with a list of issues. Parts
 * refer to each other by relationship ids such as rId3, which are fixed here and written into the
 * XML by the slide code, so neither side can change them alone.
 */
import { type Chart, chartXml } from '#documents/office/chart'
import { withWorkbook } from '#documents/office/chart-data'
import {
  noZip,
  ownZip,
  type Part,
  type Relationship,
  relationships,
  theme,
  writePackage,
  type Zip,
} from '#documents/office/office-package'
import { type ImageEntry, type Picture, picturesOf } from '#documents/office/pictures'
import { isPlaceholder } from '#documents/office/placeholder-text'
import { isMostlyTurned } from '#documents/office/rich-text'
import { type DeckLook, notesXml116, slideXml116 } from '#documents/office/slide'
import {
  layout,
  master,
  notesMaster,
  presentation,
  presentationProperties,
  tableStyles,
} from '#documents/office/slide-parts'
import { isRecord } from '#rules/record'
import { textOf } from '#rules/text'

/**
 * Most fields are unknown because nothing is certain about a description until validateSpec116 has
 * seen it. Texts are therefore read through textOf.
 */
export interface Slide {
  id?: unknown
  title?: unknown
  bullets?: readonly unknown[]
  notes?: unknown
  sources?: readonly unknown[]
  /** The name of a picture of the deck. */
  image?: unknown
  /** What it shows, for those who can't see it. */
  said?: unknown
  chart?: Chart
  /** Its first row names the columns. */
  table?: readonly (readonly unknown[])[]
}

export interface DeckSpec {
  title?: unknown
  slides?: readonly Slide[]
  removedSlideIds?: readonly unknown[]
  images?: readonly ImageEntry[]
  /** Such as "de-DE". */
  language?: unknown
}

/** What a deck remembers of itself, so that its slides keep their names through all changes. */
export interface Manifest {
  title: unknown
  version: 1
  /**
   * In milliseconds, taken anew at each run, so the same description gives a different deck.json
   * each time.
   */
  createdAt: number
  slides: { id: string; title: string; sources: unknown[] }[]
}

/**
 * Made by "judged", so ok is true exactly when there are no issues.
 */
interface Judged {
  ok: boolean
  issues: string[]
}

export type DeckResult =
  | { ok: true; bytes: Uint8Array; base64: string; slides: number; manifest: Manifest }
  | { ok: false; error: string; issues?: string[] }

const judged = (issues: string[]): Judged => ({ ok: issues.length === 0, issues })

export function validateSpec116(spec: unknown): Judged {
  // An array gets past this line too, but has no slides and is refused for that below.
  if (!isRecord(spec) && !Array.isArray(spec)) return judged(['The deck spec is not an object.'])
  const { title, slides } = spec as DeckSpec
  // Shared by all calls of issuesOf, which is how a slide learns of ids used before it.
  const ids = new Set<string>()
  const issues = Array.isArray(slides) && slides.length > 0 ? [] : ['The spec has no slides.']
  for (const [place, slide] of Array.isArray(slides) ? slides.entries() : []) {
    // Slides are counted from 1. "{n} has no id." becomes "Slide 3 has no id.", while an issue
    // without the mark reads 'Slide id "a" is used twice.'
    issues.push(...issuesOf(slide, ids).map((issue) => `Slide ${issue.replace('{n}', String(place + 1))}`))
  }
  if (title !== undefined && title !== null && typeof title !== 'string') {
    issues.push('The deck title must be a string.')
  }
  return judged(issues)
}

function issuesOf({ id, title, bullets = [], notes, sources = [] }: Slide, ids: Set<string>): string[] {
  // An id of 0 counts as missing, just like an empty one. Others are compared as text, so 1 and
  // "1" are the same.
  const name = id ? String(id) : ''
  const issues: string[] = []
  if (!name) issues.push('{n} has no id.')
  else if (ids.has(name)) issues.push(`id "${name}" is used twice.`)
  ids.add(name)
  if (!textOf(title).trim()) issues.push(`{n} (${name || '?'}) has no title.`)
  // Title, points and notes are judged as one text, so a slide gets this issue once, however often
  // it applies.
  if (isPlaceholder([title, bullets.join(' '), notes].map(textOf).join(' '))) {
    issues.push('{n} carries placeholder text.')
  }
  const empty = sources.filter((source) => typeof source !== 'string' || !source.trim())
  return [...issues, ...empty.map(() => '{n} has an empty source.')]
}

/** No slide gets lost or changes its place because a model forgot it. */
export function assembleGate116(previous: Partial<Manifest> | null | undefined, spec: DeckSpec): Judged {
  // Without an earlier version there is nothing to lose, and the deck passes.
  if (!previous) return judged([])
  const before = (previous.slides ?? []).map(({ id }) => String(id))
  const now = (spec.slides ?? []).map(({ id }) => String(id))
  const removed = new Set((spec.removedSlideIds ?? []).map(String))
  // A slide may go only if its id is named in removedSlideIds; the ids are compared as text.
  const gone = before.filter((id) => !now.includes(id) && !removed.has(id))
  const survivors = before.filter((id) => now.includes(id))
  // Both lists hold the ids found in both versions, one in the old order and one in the new. From
  // a, b, c to c, a with b removed they are a, c and c, a, which is refused. New slides are in
  // neither list and may stand anywhere.
  const order = now.filter((id) => before.includes(id))
  const doubles = now.filter((id, place) => now.indexOf(id) !== place)
  return judged([
    ...gone.map((id) => `Slide "${id}" vanished without being named in removedSlideIds.`),
    ...(survivors.join('\n') === order.join('\n')
      ? []
      : ['Surviving slides were reordered without an explicit reorder.']),
    ...doubles.map((id) => `Slide id "${id}" appears twice in the new spec.`),
  ])
}

const mostSlides = 1000

/** Makes a PowerPoint deck of its description. */
export async function compileDeck116(
  spec: DeckSpec,
  zip?: Zip | null,
  previous?: Partial<Manifest> | null,
): Promise<DeckResult> {
  // The order matters: later steps rely on there being slides with ids and titles, which this
  // check makes sure of.
  const valid = validateSpec116(spec)
  if (!valid.ok) return refused('Deck spec invalid', valid.issues)
  const count = spec.slides!.length
  if (count > mostSlides)
    return refused('Deck spec invalid', [`It has ${count} slides, and ${mostSlides} are the most.`])
  const gate = assembleGate116(previous, spec)
  if (!gate.ok) return refused('Deck assemble gate failed', gate.issues)
  // Looked for only after all checks, so a refused description costs no loading.
  const packer = zip ?? (await ownZip())
  if (!packer) return { ok: false, error: noZip }

  const slides = spec.slides!
  const title = textOf(spec.title) || 'Deck'
  // Goes into the file as deck.json and back to the caller, who can hand it in as "previous" next
  // time.
  const manifest: Manifest = {
    title,
    version: 1,
    createdAt: Date.now(),
    slides: slides.map((slide) => ({
      id: String(slide.id),
      title: textOf(slide.title),
      sources: [...(slide.sources ?? [])],
    })),
  }
  // The direction is judged from the titles and points of all slides at once, so that one Arabic
  // slide doesn't turn a whole English deck.
  const parts: Part[] = [
    ...fixedParts(slides.length),
    ...(await slideParts(
      slides,
      picturesOf(spec.images ?? []),
      {
        count: slides.length,
        language: textOf(spec.language),
        isTurned: isMostlyTurned(slides.map(({ title, bullets }) => `${textOf(title)} ${textOf(bullets)}`).join(' ')),
      },
      packer,
    )),
    { path: 'deck.json', content: new TextEncoder().encode(JSON.stringify(manifest, null, 2)) },
  ]
  const written = await writePackage(packer, 'ppt/presentation.xml', title, parts)
  return { ok: true, ...written, slides: slides.length, manifest }
}

/**
 * The issues are given twice: joined into one sentence for display, and as a list.
 */
function refused(what: string, issues: string[]): DeckResult {
  return { ok: false, error: `${what}: ${issues.join(' ')}`, issues }
}

const type = (name: string) => `presentationml.${name}`

/**
 * The numbers must match those in presentation(): the master is 1, slides start at 2, and the
 * notes master comes right after them. With five slides that is rId2 to rId6 and rId7, then rId8
 * to rId10 for the rest.
 */
function fixedParts(count: number): Part[] {
  const slides = Array.from(
    { length: count },
    (_, place): Relationship => [`rId${place + 2}`, 'slide', `slides/slide${place + 1}.xml`],
  )
  // A relationship part carries no type of its own here, unlike the parts it belongs to.
  const links = (path: string, list: readonly Relationship[]): Part => ({ path, content: relationships(list) })
  return [
    { path: 'ppt/presentation.xml', type: type('presentation.main'), content: presentation(count) },
    links('ppt/_rels/presentation.xml.rels', [
      ['rId1', 'slideMaster', 'slideMasters/slideMaster1.xml'],
      ...slides,
      [`rId${count + 2}`, 'notesMaster', 'notesMasters/notesMaster1.xml'],
      [`rId${count + 3}`, 'presProps', 'presProps.xml'],
      [`rId${count + 4}`, 'tableStyles', 'tableStyles.xml'],
      [`rId${count + 5}`, 'theme', 'theme/theme1.xml'],
    ]),
    { path: 'ppt/slideMasters/slideMaster1.xml', type: type('slideMaster'), content: master },
    links('ppt/slideMasters/_rels/slideMaster1.xml.rels', [
      ['rId1', 'slideLayout', '../slideLayouts/slideLayout1.xml'],
      ['rId2', 'theme', '../theme/theme1.xml'],
    ]),
    { path: 'ppt/slideLayouts/slideLayout1.xml', type: type('slideLayout'), content: layout },
    links('ppt/slideLayouts/_rels/slideLayout1.xml.rels', [
      ['rId1', 'slideMaster', '../slideMasters/slideMaster1.xml'],
    ]),
    { path: 'ppt/notesMasters/notesMaster1.xml', type: type('notesMaster'), content: notesMaster },
    // Two masters never share a theme: Keynote refuses such a deck.
    links('ppt/notesMasters/_rels/notesMaster1.xml.rels', [['rId1', 'theme', '../theme/theme2.xml']]),
    { path: 'ppt/theme/theme1.xml', type: 'theme', content: theme() },
    { path: 'ppt/theme/theme2.xml', type: 'theme', content: theme() },
    { path: 'ppt/presProps.xml', type: type('presProps'), content: presentationProperties },
    { path: 'ppt/tableStyles.xml', type: type('tableStyles'), content: tableStyles },
  ]
}

async function chartParts(chart: Chart, heading: string, number: number, zip: Zip): Promise<Part[]> {
  // If no workbook comes back, the chart is written alone, with no relationship to one. Otherwise
  // the chart that came with the workbook replaces the given one, and rId1 ties the two together.
  const found = await withWorkbook(chart, zip)
  const name = `chart${number}.xml`
  const content = chartXml(found?.chart ?? chart, heading, found ? 'rId1' : '')
  const own: Part = { path: `ppt/charts/${name}`, type: 'drawingml.chart', content }
  if (!found) return [own]
  const workbook = `embeddings/Microsoft_Excel_Sheet${number}.xlsx`
  return [
    own,
    { path: `ppt/charts/_rels/${name}.rels`, content: relationships([['rId1', 'package', `../${workbook}`]]) },
    { path: `ppt/${workbook}`, content: found.workbook },
  ]
}

async function slideParts(
  slides: readonly Slide[],
  pictures: ReadonlyMap<string, Picture>,
  look: DeckLook,
  zip: Zip,
): Promise<Part[]> {
  // Files are numbered by their place, so a name such as "größe" doesn't end up in a path.
  const files = new Map([...pictures].map(([name, { ending }], place) => [name, `image${place + 1}.${ending}`]))
  // Each picture is stored once, however many slides show it, and also when none does.
  const parts: Part[] = [...pictures].map(([name, { bytes }]) => ({
    path: `ppt/media/${files.get(name)}`,
    content: bytes,
  }))
  // Counted apart from the slides, since not each of them has a chart: if slides 3 and 5 have one,
  // the files are chart1 and chart2.
  let charts = 0
  for (const [place, slide] of slides.entries()) {
    const name = `slide${place + 1}.xml`
    const notes = `notesSlide${place + 1}.xml`
    const links: Relationship[] = [
      ['rId1', 'slideLayout', '../slideLayouts/slideLayout1.xml'],
      ['rId2', 'notesSlide', `../notesSlides/${notes}`],
    ]
    // A name that no picture has gives a slide without one, not an error.
    const picture = pictures.get(textOf(slide.image))
    // The ids are fixed and not counted up: a slide with a chart but no picture has rId4 and no
    // rId3, as the slide's XML expects.
    if (picture) links.push(['rId3', 'image', `../media/${files.get(textOf(slide.image))}`])
    if (slide.chart) {
      charts += 1
      links.push(['rId4', 'chart', `../charts/chart${charts}.xml`])
      parts.push(...(await chartParts(slide.chart, textOf(slide.title), charts, zip)))
    }
    // Every slide gets a notes page, even without notes. Slide and notes point at each other, and
    // the notes also at their master.
    parts.push(
      { path: `ppt/slides/${name}`, type: type('slide'), content: slideXml116(slide, picture, look, place + 1) },
      { path: `ppt/slides/_rels/${name}.rels`, content: relationships(links) },
      { path: `ppt/notesSlides/${notes}`, type: type('notesSlide'), content: notesXml116(slide, look) },
      {
        path: `ppt/notesSlides/_rels/${notes}.rels`,
        content: relationships([
          ['rId1', 'slide', `../slides/${name}`],
          ['rId2', 'notesMaster', '../notesMasters/notesMaster1.xml'],
        ]),
      },
    )
  }
  return parts
}
