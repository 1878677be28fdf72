/*
 * Turns the blocks of a document into the parts of a Word package. What holds for the whole
 * document, namely its direction, its page and the file names of its pictures, is settled in the
 * constructor. Writing the blocks then fills the shared lists of links, comments and numbered
 * lists, so the parts made from those can be put together only afterwards. The counters and lists
 * aren't reset, so a body is good for one call of parts().
 */
import { mostUpright } from '#documents/office/column-widths'
import { type Part, type Relationship, relationships } from '#documents/office/office-package'
import { emu, fitted, type Picture } from '#documents/office/pictures'
import { isMostlyTurned, isRightToLeft, plainOf, runsOf, withoutLead } from '#documents/office/rich-text'
import type { Block, DocumentSpec } from '#documents/office/word'
import {
  documentOf,
  fonts,
  footer,
  imageXml116,
  numberingOf,
  type Page,
  pageOf,
  plainSize,
  settings,
  sizes,
  sizeXml,
  styles,
  w,
} from '#documents/office/word-parts'
import { tableXml } from '#documents/office/word-table'
import { paragraphXml, runXml, textXml } from '#documents/office/word-text'
import { type Xml, xml } from '#documents/office/xml'
import { largestOf } from '#rules/largest'
import { textOf } from '#rules/text'

/** So many letters are some six pages: from there on, readers want to see what is where. */
const longText = 14_000
/**
 * The least number of headings that gets contents, and the text must be long as well: three
 * headings get none, however much is written under them.
 */
const fewHeadings = 4

/**
 * An empty paragraph of exactly 160 twentieths of a point, so 8 points high, that keeps a table
 * apart from what follows.
 */
const gap = xml`<w:p><w:pPr><w:spacing w:after="0" w:line="160" w:lineRule="exact"/></w:pPr></w:p>`

/** An item of a list that says more than its words. */
export interface ListItem {
  text?: unknown
  /** From 0. */
  level?: number
  /** Its number, where it has one. */
  number?: number
}

/** What a document says, and all that its parts need of each other. */
export class Body {
  /**
   * The id of the last revision. It is raised before it's used, so ids begin at 1, and insertions
   * and deletions share the count.
   */
  revisions = 0
  readonly comments: Xml[] = []
  /** They have numbers in the file: Word refuses one whose pictures are called "größe". */
  private readonly media = new Map<string, { file: string; picture: Picture }>()
  /**
   * Hyperlinks and pictures in the order they are written. New ids are made from its length, so
   * taking an entry out would give an id twice.
   */
  private readonly links: Relationship[] = []
  /**
   * Headings written so far. It names their bookmarks and has to run in step with contentsOf,
   * which counts the same blocks by their place.
   */
  private headings = 0
  private readonly isTurned: boolean
  private readonly page: Page
  /** Each numbered list, by the number and the level that it begins with. */
  private readonly lists: { level: number; start: number }[] = []

  constructor(
    private readonly spec: DocumentSpec,
    readonly pictures: ReadonlyMap<string, Picture>,
  ) {
    const blocks = spec.blocks ?? []
    // The first of text, items and rows that is there speaks for its block, and one answer holds
    // for all of them.
    this.isTurned = isMostlyTurned(blocks.map(({ text, items, rows }) => textOf(text ?? items ?? rows)).join(' '))
    const columns = blocks
      .flatMap(({ rows }) => (Array.isArray(rows) ? rows : []))
      .map((cells: unknown[]) => cells.length)
    // One table with more columns than mostUpright turns every page on its side, as the document
    // has a single section. Any paper but "a4" is taken as letter.
    this.page = pageOf(spec.paper === 'a4' ? 'a4' : 'letter', largestOf(columns) > mostUpright)
    for (const [name, picture] of pictures) {
      // The size is read before the entry goes in, so the first picture gets image1 and the second
      // image2.
      this.media.set(name, { file: `image${this.media.size + 1}.${picture.ending}`, picture })
    }
  }

  parts(): Part[] {
    const blocks = this.spec.blocks ?? []
    // This has to come first: it fills the comments, links and lists that are read below. Each
    // block sees the one after it, and the last sees undefined.
    const written = blocks.map((block, place) => this.block(block, blocks[place + 1]))
    const contents = contentsOf(blocks)
    // Contents go behind a title that opens the document, otherwise to the very front.
    if (contents) written.splice(blocks[0]?.look === 'title' ? 1 : 0, 0, contents)
    // rId1 to rId5 are kept for these parts, even when there are no comments and rId5 is left out.
    // Pictures count on from rId6.
    const links: Relationship[] = [
      ['rId1', 'styles', 'styles.xml'],
      ['rId2', 'numbering', 'numbering.xml'],
      ['rId3', 'fontTable', 'fontTable.xml'],
      ['rId4', 'settings', 'settings.xml'],
      ...(this.comments.length > 0 ? [['rId5', 'comments', 'comments.xml'] as const] : []),
      ...this.links,
      ['rIdFooter', 'footer', 'footer1.xml'],
    ]
    const type = (name: string) => `wordprocessingml.${name}`
    const part = (name: string, content: Xml, kind = name): Part => ({
      path: `word/${name}.xml`,
      type: type(kind),
      content,
    })
    return [
      part('document', documentOf(written, this.page), 'document.main'),
      { path: 'word/_rels/document.xml.rels', content: relationships(links) },
      ...(this.comments.length > 0 ? [part('comments', xml`<w:comments ${w}>${this.comments}</w:comments>`)] : []),
      part('styles', styles(textOf(this.spec.language))),
      part('numbering', numberingOf(this.lists)),
      part('fontTable', fonts),
      part('settings', settings),
      part('footer1', footer, 'footer'),
      ...[...this.media.values()].map(({ file, picture }) => ({ path: `word/media/${file}`, content: picture.bytes })),
    ]
  }

  private block(block: Block, next: Block | undefined): Xml | null {
    switch (block.type) {
      case 'heading':
        this.headings += 1
        // A heading without a level is one of level 1. The result has to be the id of a style,
        // such as Heading2.
        return this.text(block, `Heading${block.level === undefined ? 1 : Number(block.level)}`)
      case 'paragraph':
        // A look that isn't listed, or none, gives a normal paragraph.
        return this.text(block, looks[textOf(block.look)] ?? 'Normal')
      case 'list':
        return this.list(block.items as unknown[])
      case 'table': {
        const { page, isTurned } = this
        // Only an explicit false takes the head away; a table that says nothing has one.
        const look = { hasHead: block.headerRow !== false, isTurned, room: page.room }
        // Two tables in a row would become one, and what follows would stick to it.
        return xml`${tableXml(block.rows as unknown[][], look)}${next && gap}`
      }
      default:
        return this.picture(block)
    }
  }

  /**
   * Wraps from the inside out: runs, links, the revision, the comment, and around them the
   * bookmark of a heading. The caller has already counted the heading, so the first one gets
   * _Toc1, which is where the first line of the contents leads.
   */
  private text({ text, revision, comment }: Block, style: string): Xml {
    const { isTurned, page } = this
    const isHeading = style.startsWith('Heading')
    const written = isHeading ? withoutLead(textOf(text)) : textOf(text)
    const isDeleted = revision?.type === 'del'
    const runs = runsOf(written).map((run) => {
      const piece = runXml(run, { style, isDeleted, isTurned })
      return run.href ? this.linked(run.href, piece) : piece
    })
    const content = revision ? this.revised(revision, runs) : runs
    const mark = isHeading ? `_Toc${this.headings}` : ''
    const all = [
      mark && xml`<w:bookmarkStart w:id="${this.headings}" w:name="${mark}"/>`,
      comment ? this.commented(comment, content, style) : content,
      mark && xml`<w:bookmarkEnd w:id="${this.headings}"/>`,
    ]
    return paragraphXml(style, written, all, { isTurned, room: page.room })
  }

  private linked(address: string, content: Xml): Xml {
    // The L keeps these ids apart from those of pictures, which share the list: a picture and then
    // a link give rId6 and rIdL2.
    const id = `rIdL${this.links.length + 1}`
    this.links.push([id, 'hyperlink', address])
    return xml`<w:hyperlink r:id="${id}">${content}</w:hyperlink>`
  }

  /**
   * Numbers go on in the same list as long as each is the one expected at its level; otherwise a
   * new list is opened. With 1, 2, 5 the first two share a list and 5 begins another. A bullet
   * between 1 and 2 doesn't part them, but an item of a higher level closes the deeper lists.
   */
  private list(items: readonly unknown[]): Xml {
    const { isTurned, page } = this
    /** By level: the next number, and the list that it is of. */
    const open = new Map<number, { next: number; list: number }>()
    // List 1 is that of the bullets. The first numbered list makes the length of this.lists 1 and
    // so gets 2, which is how numberingOf counts them too. Levels are held within 0 to 2, as no
    // others are defined there.
    return xml`${items.map((item) => {
      const { text, level: asked = 0, number } = (isItem(item) ? item : { text: item }) as ListItem
      const level = Math.min(Math.max(asked, 0), 2)
      for (const deeper of open.keys()) if (deeper > level) open.delete(deeper)
      let list = 1
      if (number !== undefined) {
        const before = open.get(level)
        if (before?.next !== number) this.lists.push({ level, start: number })
        list = before?.next === number ? before.list : this.lists.length + 1
        open.set(level, { next: number + 1, list })
      }
      const said = withoutLead(textOf(text))
      // A box is the sign of its item itself.
      if (/^[☐☑☒]/.test(said)) return textXml('Tick', said.replace(/^(.)\s*/u, '$1 '), { isTurned, room: page.room })
      const numbering = xml`<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list}"/></w:numPr>`
      return textXml('ListParagraph', said, { isTurned, room: page.room - 720 * (level + 1), numbering })
    })}`
  }

  private revised({ type, author, date }: NonNullable<Block['revision']>, runs: readonly Xml[]): Xml {
    this.revisions += 1
    // An author who isn't named is that of the document. A date that can't be read is left out.
    const about = xml`w:id="${this.revisions}" w:author="${textOf(author) || this.author}"${dateOf(date)}`
    return type === 'del' ? xml`<w:del ${about}>${runs}</w:del>` : xml`<w:ins ${about}>${runs}</w:ins>`
  }

  private get author(): string {
    return textOf(this.spec.author) || 'Vexora'
  }

  private commented(
    { text, author, date }: NonNullable<Block['comment']>,
    content: Xml | readonly Xml[],
    style: string,
  ): Xml {
    // Comments count from 0, so the id is the place that the comment is about to take in the list.
    const id = this.comments.length
    const by = textOf(author) || this.author
    // The first letter of each word, as it is written: "Legal Team" gives "LT".
    const initials = Array.from(by.matchAll(/(?<!\p{L})\p{L}/gu), String).join('')
    this.comments.push(xml`
      <w:comment w:id="${id}" w:author="${by}"${dateOf(date)} w:initials="${initials}">
        <w:p><w:r><w:t xml:space="preserve">${text as string}</w:t></w:r></w:p>
      </w:comment>`)
    // The sign of the comment is a run of its own behind the range, as large as the text of the
    // paragraph's style.
    return xml`
      <w:commentRangeStart w:id="${id}"/>${content}<w:commentRangeEnd w:id="${id}"/>
      <w:r>
        <w:rPr><w:rStyle w:val="CommentReference"/>${sizeXml(sizes[style] ?? plainSize)}</w:rPr>
        <w:commentReference w:id="${id}"/>
      </w:r>`
  }

  private picture(block: Block): Xml | null {
    const media = this.media.get(String(block.name))
    // A block whose picture isn't at hand writes nothing. Blocks of an unknown type end up here as
    // well.
    if (!media) return null
    // One number for two things: the id of the drawing and, with 5 added for the fixed parts, that
    // of the link. A picture shown twice gets two links to one file.
    const place = this.links.length + 1
    const id = `rId${place + 5}`
    this.links.push([id, 'image', `media/${media.file}`])
    const { width, height } = fitted(media.picture, block, { width: 600, height: 800 })
    // With a caption, the picture is told to stay with the next paragraph, so that a page break
    // doesn't part them.
    const caption = textOf(block.caption)
    const said = caption || textOf(block.said) || String(block.name)
    return xml`
      <w:p>
        <w:pPr>${caption && xml`<w:keepNext/>`}<w:spacing w:after="120" w:line="276" w:lineRule="auto"/></w:pPr>
        <w:r>${imageXml116(id, place, said, emu(width), emu(height))}</w:r>
      </w:p>
      ${caption && textXml('Normal', caption, { isTurned: this.isTurned })}`
  }
}

/**
 * The values are ids of styles that styles() defines.
 */
const looks: Readonly<Record<string, string>> = { title: 'Title', quote: 'Quote', code: 'Code' }

/**
 * Null is an object to typeof, hence the second check. Whatever fails here is taken as the text of
 * an item itself.
 */
const isItem = (item: unknown) => typeof item === 'object' && item !== null && 'text' in item

const dateOf = (date: unknown) => {
  // Gives false for a date that can't be read. Otherwise the fraction of a second is cut off, so
  // "00.000Z" ends as "00Z".
  const time = Date.parse(textOf(date))
  return !Number.isNaN(time) && xml` w:date="${new Date(time).toISOString().replace(/\.\d+/, '')}"`
}

/** Where much is written, the headings stand once more at its head, each leading to its place. */
function contentsOf(blocks: readonly Block[]): Xml | null {
  // The lines together are one field: it begins in the first and ends in the last. Its switches
  // ask for levels 1 to 3, links and no page numbers, which aren't known before Word lays out the
  // pages.
  const headings = blocks.filter(({ type }) => type === 'heading')
  if (headings.length < fewHeadings || textOf(blocks).length < longText) return null
  const lines = headings.map(({ text, level }, place) => {
    const start = place === 0 && field('begin', ' TOC \\o "1-3" \\n \\h ')
    const end = place === headings.length - 1 && xml`<w:r><w:fldChar w:fldCharType="end"/></w:r>`
    const name = plainOf(withoutLead(textOf(text)))
    return xml`
      <w:p>
        <w:pPr><w:pStyle w:val="TOC${Number(level ?? 1)}"/>${isRightToLeft(name) && xml`<w:bidi/>`}</w:pPr>
        ${start}
        <w:hyperlink w:anchor="_Toc${place + 1}" w:history="1">${runXml({ text: name })}</w:hyperlink>
        ${end}
      </w:p>`
  })
  return xml`${lines}<w:p/>`
}

/**
 * Opens a field and leaves it open: whoever uses it has to write the "end" as well.
 */
const field = (kind: string, instruction: string) => xml`
  <w:r><w:fldChar w:fldCharType="${kind}"/></w:r>
  <w:r><w:instrText xml:space="preserve">${instruction}</w:instrText></w:r>
  <w:r><w:fldChar w:fldCharType="separate"/></w:r>`
