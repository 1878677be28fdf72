/*
 * Joins PDFs, cuts page ranges out of them and reads their text, working on objects kept as raw
 * text. Merging and splitting both parse, list the pages in reading order and hand the object map
 * to one shared step, which builds a new page tree, drops what is no longer reachable and writes
 * the file. That step changes the map it gets, so it needs one that nobody else still reads. Text
 * extraction ends after parsing and looks for show operators in the page streams. Input that can't
 * be read this way comes back as a refusal.
 */
import {
  contentOf,
  isOf,
  type PdfObject,
  pagesOf,
  parsePdfObjects116,
  type Refusal,
  refersTo,
  refuse,
  serialized,
} from '#documents/pdf/objects'
import { dictionaryOf, entriesOf, wordsOf } from '#documents/pdf/values'

type Objects = Map<number, PdfObject>

export interface Pages {
  ok: true
  bytes: Uint8Array<ArrayBuffer>
  pages: number
}

/** Several PDFs become one, in their order. */
export function mergePdfs116(files: readonly Uint8Array[]): Pages | Refusal {
  if (!files?.length) return refuse('Nothing to merge.')
  const all: Objects = new Map()
  const pages: PdfObject[] = []
  let highest = 0
  for (const file of files) {
    const read = parsePdfObjects116(file)
    if (!read.ok) return read
    // Numbers of one file must not meet those of another. After a file whose highest number is 10,
    // object 3 of the next one becomes 13, and "3 0 R" in its dictionaries becomes "13 0 R".
    const shift = highest
    const shifted = new Map(
      Array.from(read.objects.values(), (object): [number, PdfObject] => [
        object.num + shift,
        {
          ...object,
          num: object.num + shift,
          dict: object.dict.replace(/\b(\d+)(\s+0\s+R)\b/g, (_, number, rest) => `${Number(number) + shift}${rest}`),
        },
      ]),
    )
    // Taken per file, before the maps are joined: in the joined map only the catalog with the
    // highest number would be followed.
    pages.push(...pagesOf(shifted))
    for (const [number, object] of shifted) all.set(number, object)
    highest += read.maxNum
  }
  return pages.length > 0 ? bound(all, pages, highest) : refuse('No pages found in the inputs.')
}

/** Keeps some pages of a PDF, counted from 1. */
export function splitPdf116(
  file: Uint8Array,
  fromPage: number = 0,
  toPage: number = 0,
): (Pages & { from: number; to: number }) | Refusal {
  const read = parsePdfObjects116(file)
  if (!read.ok) return read
  const pages = pagesOf(read.objects)
  if (pages.length === 0) return refuse('No pages found.')
  // Zero stands for an open end, and the range is cut to what exists: of 10 pages, 3 to 99 gives 3
  // to 10, while 8 to 5 is refused below.
  const [from, to] = [Math.max(1, fromPage || 1), Math.min(pages.length, toPage || pages.length)]
  if (from > to) return refuse('The page range is empty.')
  return { ...bound(read.objects, pages.slice(from - 1, to), read.maxNum), from, to }
}

const handedDown = ['Resources', 'MediaBox', 'CropBox', 'Rotate']

/** A page gets what it had from the nodes above it, or it would come out blank. */
function withInherited(page: PdfObject, objects: Objects): PdfObject {
  const entries = entriesOf(page.dict)
  const seen = new Set<number>()
  let above = refersTo(entries.get('Parent'))[0]
  while (above !== undefined && !seen.has(above)) {
    // Ends the climb when a chain of parents leads back to itself.
    seen.add(above)
    const node = entriesOf(objects.get(above)?.dict ?? '')
    // The page's own value wins, then that of the nearest node, because a key that is already set
    // is not replaced.
    for (const key of handedDown) {
      const value = node.get(key)
      if (value && !entries.has(key)) entries.set(key, value)
    }
    above = refersTo(node.get('Parent'))[0]
  }
  return { ...page, dict: dictionaryOf(entries) }
}

/** Binds pages under a tree of their own. What stood above them before goes, and what nobody refers to any more. */
function bound(objects: Objects, pages: readonly PdfObject[], highest: number): Pages {
  const [tree, root] = [highest + 1, highest + 2]
  // Has to come before the old tree nodes are deleted, since the inherited values are read from
  // them.
  const whole = pages.map((page) => withInherited(page, objects))
  for (const object of [...objects.values()]) {
    if (['Catalog', 'Pages', 'Outlines'].some((type) => isOf(object, type))) objects.delete(object.num)
  }
  for (const page of whole) {
    const entries = entriesOf(page.dict).set('Parent', `${tree} 0 R`)
    objects.set(page.num, { ...page, dict: dictionaryOf(entries) })
  }
  const kids = pages.map(({ num }) => `${num} 0 R`).join(' ')
  const dict = `\n<< /Type /Pages /Kids [${kids}] /Count ${pages.length} >>\n`
  objects.set(tree, { num: tree, dict, stream: null })
  objects.set(root, { num: root, dict: `\n<< /Type /Catalog /Pages ${tree} 0 R >>\n`, stream: null })
  // Runs once the new parents are set, so that the walk from the new root finds the kept pages and
  // what they use.
  const needed = reachable(objects, root)
  for (const number of [...objects.keys()]) if (!needed.has(number)) objects.delete(number)
  return { ok: true, bytes: serialized(objects, root), pages: pages.length }
}

/** Otherwise two pages of a book would weigh as much as all of it. */
function reachable(objects: Objects, root: number): Set<number> {
  const seen = new Set<number>()
  const open = [root]
  for (let number = open.pop(); number !== undefined; number = open.pop()) {
    const object = objects.get(number)
    // Pages and their parent refer to each other, so without the check for seen numbers this would
    // not end.
    if (!object || seen.has(number)) continue
    seen.add(number)
    open.push(...refersTo(object.dict))
  }
  return seen
}

export interface PageText {
  page: number
  text: string
}

/** The text of each page, as far as it is written in plain letters. */
export async function extractPdf116(file: Uint8Array): Promise<{ ok: true; pages: PageText[] } | Refusal> {
  const read = parsePdfObjects116(file)
  if (!read.ok) return read
  const pages: PageText[] = []
  for (const [place, page] of pagesOf(read.objects).entries()) {
    const lines: string[] = []
    for (const number of refersTo(entriesOf(page.dict).get('Contents'))) {
      const object = read.objects.get(number)
      if (!object || object.stream === null) continue
      const content = contentOf(object)
      // One unreadable stream refuses the whole file, so no page is silently returned with part of
      // its text.
      if (content === null) return refuse('A page stream is Flate-compressed and no inflater is available here.')
      lines.push(...linesIn(content))
    }
    pages.push({ page: place + 1, text: lines.join('\n').trim() })
  }
  return { ok: true, pages }
}

const literal = String.raw`\((?:[^\\()]|\\[\s\S])*\)`
/**
 * The first group catches a single string before Tj, the second the inside of an array before TJ:
 * "[(Hel) -20 (lo)] TJ" yields "Hello", the spacing number dropped.
 */
const shown = new RegExp(String.raw`(${literal})\s*Tj|\[((?:${literal}|[^\]()])*)\]\s*TJ`, 'g')

function linesIn(content: string): string[] {
  return Array.from(content.matchAll(shown), ([, whole, pieces = '']) =>
    whole
      ? wordsOf(whole)
      : Array.from(pieces.matchAll(new RegExp(literal, 'g')), ([piece]) => wordsOf(piece)).join(''),
  )
}
