/*
 * Lists the paragraphs of a document or a presentation with numbers, and makes a new file from
 * edits that name these numbers. Both ways walk the parts in the order that partsOf gives and
 * count on from one part to the next, so a number finds its paragraph only while this order and
 * the count are the same in both. Changed parts are gathered by their paths in one map and written
 * together at the end. Slides that come or go are handled last, as they start from what the
 * earlier steps have put there.
 */
import { replaceMembers } from '#files/archives/replace-members'
import type { LineEdit } from '#files/changes/line-edits'
import { bytes, type Opened, open } from '#files/office/opened'
import { numberedParts, officeOrderedParts20 } from '#files/office/package'
import { changeParagraphs, encode, paragraphsIn, slides, word } from '#files/office/paragraphs'
import { changedSlides, withoutSections } from '#files/office/slide-changes'
import { headingLevels } from '#files/office/word'
import { largestOf } from '#rules/largest'

/** The parts whose paragraphs can be changed, with their names for a model. */
function partsOf({ office }: Opened): { path: string; title: string }[] {
  if (office.has(documentPath)) {
    // What stands at the edge of each page or below it is written in parts of its own.
    const others = office.paths.flatMap((path) => {
      // The "s" and the number stay out of the title: "footnotes.xml" gives "[Footnote]" and
      // "header2.xml" gives "[Header]".
      const [, kind = ''] = /^word\/(header|footer|footnote|endnote)s?\d*\.xml$/.exec(path) ?? []
      return kind ? [{ path, title: `[${kind[0]!.toUpperCase()}${kind.slice(1)}]` }] : []
    })
    // The text itself comes first, so its numbers don't depend on the other parts. These are
    // sorted as strings, with "footer10" before "footer2": what counts is that the order is the
    // same each time.
    return [{ path: documentPath, title: '' }, ...others.sort((one, other) => (one.path < other.path ? -1 : 1))]
  }
  const found =
    officeOrderedParts20(office, 'ppt/presentation.xml', 'sldId') ??
    numberedParts(office, /^ppt\/slides\/slide\d+\.xml$/)
  // The title counts places, not names of files: "slide7.xml" in second place is "[Slide 2]".
  return found.map(({ path }, place) => ({ path, title: `[Slide ${place + 1}]` }))
}

const documentPath = 'word/document.xml'

const namesFor = (path: string) => (path.startsWith('word/') ? word : slides)

/** What a document or a presentation says, with a number before each paragraph. */
export async function listParagraphs(file: Blob): Promise<{ shown: string; lines: string[] }> {
  const opened = await open(file)
  const shown: string[] = []
  const lines: string[] = []
  for (const { path, title } of partsOf(opened)) {
    const paragraphs = paragraphsIn(opened.text(path), namesFor(path))
    // A slide without any text still gets its title, as edits can name slides by their numbers. An
    // empty header or footer is left out.
    if (title && (paragraphs.length > 0 || !path.startsWith('word/'))) shown.push(title)
    for (const { text, place } of paragraphs) {
      // A place such as "[Row of a table]" is shown without a number and is missing from the
      // lines, or all numbers behind it would be wrong.
      if (place) shown.push(place)
      lines.push(text)
      shown.push(`${lines.length}| ${text}`)
    }
  }
  return { shown: shown.join('\n'), lines }
}

/**
 * Null where nothing is changed, and also where the slides can't be put in order or changed as
 * asked. In that case the edits of paragraphs are given up too.
 */
export async function changeText(file: Blob, given: readonly LineEdit[], author: string = ''): Promise<Blob | null> {
  const opened = await open(file)
  const changes = new Map<string, Uint8Array | null>()
  const { edits, comments } = withComments(opened, given.filter(isPossible(opened)), author || 'Vexora')
  for (const [path, xml] of comments) changes.set(path, bytes(xml))
  const order = edits.find(({ kind }) => kind === 'order')?.text
  // Inside this function the name hides the imported one for the tags of slides, which namesFor
  // still uses.
  const slides = edits.filter(({ kind }) => kind === 'slide')
  // Where slides come and go as well, they are all put in their places at once.
  const deck = order && slides.length === 0 ? withSlidesIn(opened, order.map(Number)) : ''
  // Half of what was wanted would pass for the whole.
  if (deck === null) return null
  if (deck) changes.set(deckPath, bytes(deck))
  const headings = new Set(headingLevels(opened.office).keys())
  let before = 0
  for (const { path } of partsOf(opened)) {
    const xml = opened.text(path)
    const { length } = paragraphsIn(xml, namesFor(path))
    const own = edits.flatMap((edit) => {
      if (edit.kind === 'order' || edit.kind === 'slide') return []
      const line = edit.line - before
      const isHere = line >= 1 && line <= length
      // Before the very first line there is only the first part.
      return isHere || (edit.line === 0 && before === 0 && length > 0) ? [{ ...edit, line }] : []
    })
    if (own.length > 0)
      changes.set(path, bytes(changeParagraphs(xml, own, namesFor(path), headings, author || 'Vexora')))
    // Counts the old paragraphs, not those after the change, as the edits name lines of the old
    // listing.
    before += length
  }
  if (slides.length > 0) {
    // Decoding undefined gives an empty string, so a part that has not been changed is read from
    // the file as it was opened. Changed slides are read with their new text.
    const now = (path: string) => new TextDecoder().decode(changes.get(path) ?? undefined) || opened.text(path)
    const changed = opened.office.has(deckPath) && changedSlides(opened, slides, now, order?.map(Number))
    if (!changed) return null
    for (const [path, xml] of changed) changes.set(path, xml === null ? null : bytes(xml))
  }
  return changes.size > 0 ? replaceMembers(file, changes) : null
}

/** Only the text itself has a margin for comments. */
function isPossible({ office, text }: Opened): (edit: LineEdit) => boolean {
  // In a presentation this is 0, so each note on a numbered line is dropped. In a document those
  // on headers, footers and footnotes are.
  const length = office.has(documentPath) ? paragraphsIn(text(documentPath), word).length : 0
  return ({ kind, line }) => kind !== 'note' || line <= length
}

const deckPath = 'ppt/presentation.xml'

/** Null unless each slide is named once. Sections would put them back. */
function withSlidesIn({ office, text }: Opened, order: readonly number[]): string | null {
  const xml = office.has(deckPath) ? text(deckPath) : ''
  const list = /(?<=<p:sldIdLst>)[\s\S]*?(?=<\/p:sldIdLst>)/.exec(xml)?.[0] ?? ''
  const slides = list.match(/<p:sldId\b[^<>]*\/>|<p:sldId\b[^<>]*>[\s\S]*?<\/p:sldId>/g) ?? []
  // With equal lengths and each number present, none can be there twice. Of three slides, 3, 1, 2
  // passes, while 1, 1, 2 fails because 3 is missing.
  const isWhole = order.length === slides.length && slides.every((_, place) => order.includes(place + 1))
  if (!isWhole) return null
  const now = order.map((number) => slides[number - 1]).join('')
  return withoutSections(xml.replace(list, () => now))
}

const commentsPath = 'word/comments.xml'

/** The edits with the numbers of their comments, and the parts of the document that hold these. */
function withComments(
  { office, text }: Opened,
  edits: readonly LineEdit[],
  author: string,
): { edits: readonly LineEdit[]; comments: [path: string, xml: string][] } {
  const isWord = office.has(documentPath)
  if (!isWord || !edits.some(({ kind }) => kind === 'note')) {
    return { edits: edits.filter(({ kind }) => kind !== 'note'), comments: [] }
  }
  const known = office.has(commentsPath)
  const before = known ? text(commentsPath) : `<w:comments xmlns:w="${wordSpace}"></w:comments>`
  // New ids go on above the largest one there, so the marks of older comments still point to their
  // own.
  let next = 1 + largestOf(Array.from(before.matchAll(/<w:comment\b[^<>]*\sw:id="(\d+)"/g), ([, id]) => Number(id)))
  const date = new Date().toISOString().replace(/\.\d+/, '')
  const written: string[] = []
  const numbered = edits.map((edit): LineEdit => {
    if (edit.kind !== 'note') return edit
    const id = String(next++)
    const about = `w:id="${id}" w:author="${encode(author)}" w:date="${date}"`
    const words = encode(edit.text.join(' '))
    written.push(`<w:comment ${about}><w:p><w:r><w:t xml:space="preserve">${words}</w:t></w:r></w:p></w:comment>`)
    // From here on the text of a note is the id of its comment. The words themselves stand only in
    // the part for comments, and the paragraph gets the mark.
    return { ...edit, text: [id] }
  })
  // Given as a function, the new text is taken literally. In a plain string, a "$&" that somebody
  // wrote in a comment would be replaced.
  const whole = before.replace('</w:comments>', () => `${written.join('')}</w:comments>`)
  // Only a new part has to be made known. One that was there already has its entries, and a second
  // set would repeat them.
  return { edits: numbered, comments: [[commentsPath, whole], ...(known ? [] : introduced(text))] }
}

const wordSpace = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'

/** A document that has had no comments yet has to be told of them. */
function introduced(text: Opened['text']): [path: string, xml: string][] {
  const [types, links] = ['[Content_Types].xml', 'word/_rels/document.xml.rels']
  const type = 'application/vnd.openxmlformats-officedocument.wordprocessingml.comments+xml'
  const link = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/comments'
  // Both entries are needed: one tells the package what type the part has, the other links the
  // document to it. The target of the link is relative to the folder of the document, while the
  // name of the part starts at the root.
  return [
    [types, text(types).replace('</Types>', `<Override PartName="/${commentsPath}" ContentType="${type}"/></Types>`)],
    [
      links,
      text(links).replace(
        '</Relationships>',
        `<Relationship Id="rIdVexoraComments" Type="${link}" Target="comments.xml"/></Relationships>`,
      ),
    ],
  ]
}
