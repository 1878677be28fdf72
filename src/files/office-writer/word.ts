/*
 * Turns a described document into the bytes of a .docx. The ending and the description are checked
 * first, and problems come back as a result with an error. Then a Writer turns the blocks into
 * markup in order, collecting comments, picture links and counts on the way, and these decide
 * which further parts the package gets. Headings, bookmarks and the table of contents agree only
 * because both sides count the headings in block order.
 */
import {
  noZip,
  ownZip,
  type Part,
  type Relationship,
  relationships,
  writePackage,
  type Zip,
} from '#files/office-writer/office-package'
import { emu, fitted, type ImageEntry, type Picture, picturesOf } from '#files/office-writer/pictures'
import { isRightToLeft, type Run, runsOf, withoutLead } from '#files/office-writer/rich-text'
import {
  borders,
  documentOf,
  font,
  fonts,
  imageXml116,
  numbering,
  plainSize,
  settings,
  sizes,
  sizeXml,
  styles,
  w,
} from '#files/office-writer/word-parts'
import { type Xml, xml } from '#files/office-writer/xml'
import { isWellFormed } from '#files/office-writer/xml-check'
import { isRecord } from '#rules/record'
import { textOf } from '#rules/text'

/**
 * Fields are unknown because the description comes from a model. issuesOf checks what each type
 * needs, and the casts in Writer rely on that having happened.
 */
export interface Block {
  type?: unknown
  text?: unknown
  level?: unknown
  items?: unknown
  rows?: unknown
  name?: unknown
  width?: unknown
  height?: unknown
  caption?: unknown
  revision?: { type?: unknown; author?: unknown; date?: unknown }
  comment?: { text?: unknown; author?: unknown; date?: unknown }
}

/** What a model writes in place of the document. */
export interface DocumentSpec {
  title?: unknown
  blocks?: readonly Block[]
  images?: readonly ImageEntry[]
}

export type DocumentResult =
  | {
      /**
       * The counts describe what was made: images counts the pictures at hand, not the image
       * blocks, so one shown twice counts once. A false wellFormed is only reported and doesn't
       * turn the result into a failure.
       */
      ok: true
      bytes: Uint8Array
      base64: string
      blocks: number
      images: number
      revisions: number
      comments: number
      wellFormed: boolean
    }
  | { ok: false; error: string; issues?: string[] }

/**
 * Keys are in lower case with their dot, as guardExtension116 looks them up.
 */
const refusals: Readonly<Record<string, string>> = {
  '.doc':
    'A .doc file is a binary OLE compound document — no writer in this system can produce one. Ask for .docx instead, or open the text in an external editor and save it as .doc there.',
  '.docm':
    'A .docm file carries macros, and compiling it here would silently strip them. Open the document in an external editor that keeps macros and save it as .docm there.',
}

/**
 * Case doesn't matter, but the dot does: ".DOCX" passes, while "docx" is answered as unknown.
 */
export function guardExtension116(extension: string): { ok: true } | { ok: false; error: string } {
  const ending = extension.toLowerCase()
  if (ending === '.docx') return { ok: true }
  return { ok: false, error: refusals[ending] ?? `Unknown document extension "${extension}".` }
}

/**
 * Anything that isn't an array counts as empty too, so a missing list and a wrong one get the same
 * message.
 */
const isEmptyList = (value: unknown) => !Array.isArray(value) || value.length === 0
const isBlank = (value: unknown) => !textOf(value).trim()

/**
 * One check for each block type, giving the complaint or false. The keys are also the list of
 * known types, so a new type needs an entry here and a case in Writer.block.
 */
const kinds: Readonly<Record<string, (block: Block, names: ReadonlySet<string>) => string | false>> = {
  heading: ({ text }) => isBlank(text) && '(heading) has no text.',
  paragraph: ({ text }) => isBlank(text) && '(paragraph) has no text.',
  list: ({ items }) => isEmptyList(items) && '(list) has no items.',
  table: ({ rows }) => isEmptyList(rows) && '(table) has no rows.',
  image: ({ name }, names) =>
    !names.has(String(name)) && `(image) names media "${String(name)}" that is not in spec.images.`,
}

/**
 * Gathers the issues of all blocks instead of stopping at the first, so that they can be mended in
 * one go. Blocks are counted from 1: an empty heading at the start gives "Block 1 (heading) has no
 * text."
 */
export function validateSpec116(spec: unknown): { ok: boolean; issues: string[] } {
  if (!isRecord(spec) && !Array.isArray(spec)) return { ok: false, issues: ['The document spec is not an object.'] }
  const { blocks, images } = spec as DocumentSpec
  const names = new Set((images ?? []).map((image) => textOf(image?.name)).filter(Boolean))
  const issues = isEmptyList(blocks)
    ? ['The spec has no content blocks.']
    : blocks!.flatMap((block, place) => issuesOf(block, names).map((issue) => `Block ${place + 1} ${issue}`))
  return { ok: issues.length === 0, issues }
}

/**
 * Only strings are kept at the end, so a check that passes may give false or undefined. A heading
 * without a level is fine and becomes level 1, while a level of 0, 4 or null is refused.
 * Object.hasOwn keeps inherited names such as "constructor" from passing as a type.
 */
function issuesOf(block: Block | null, names: ReadonlySet<string>): string[] {
  if (typeof block !== 'object' || !block) return ['is not an object.']
  const { type, level, revision, comment } = block
  const kind = Object.hasOwn(kinds, String(type)) ? kinds[String(type)]! : null
  const isHeading = type === 'heading' && level !== undefined
  return [
    kind ? kind(block, names) : `has unknown type "${String(type)}".`,
    isHeading && !(Number(level) >= 1 && Number(level) <= 3) && 'heading level must be 1–3.',
    revision && revision.type !== 'ins' && revision.type !== 'del' && 'revision type must be "ins" or "del".',
    comment && isBlank(comment.text) && 'comment has no text.',
  ].filter((issue) => typeof issue === 'string')
}

/** Makes a Word document of its description. */
export async function compileDocument116(
  spec: DocumentSpec,
  zip?: Zip | null,
  extension: string = '.docx',
): Promise<DocumentResult> {
  // The default value covers only a missing extension; an empty one is caught here.
  const guarded = guardExtension116(extension || '.docx')
  if (!guarded.ok) return guarded
  const { ok, issues } = validateSpec116(spec)
  if (!ok) return { ok, error: `Document spec invalid: ${issues.join(' ')}`, issues }
  const packer = zip ?? (await ownZip())
  if (!packer) return { ok: false, error: noZip }

  const writer = new Writer(picturesOf(spec.images ?? []))
  // The Writer's counts are filled by this call, so they may be read only afterwards.
  const parts = writer.parts(spec.blocks ?? [])
  const written = await writePackage(packer, 'word/document.xml', textOf(spec.title) || 'Document', parts)
  return {
    ok: true,
    ...written,
    blocks: spec.blocks!.length,
    images: writer.pictures.size,
    revisions: writer.revisions,
    comments: writer.comments.length,
    wellFormed: parts.every(({ content }) => content instanceof Uint8Array || isWellFormed(content.text)),
  }
}

/**
 * In twentieths of a point, a little less than the 9360 that the page leaves between its margins.
 */
const tableWidth = 9000
/**
 * Stands in where a revision or a comment names nobody, as Word's format requires an author on
 * both.
 */
const author = 'Vexora'
/** So many letters are some six pages: from there on, readers want to see what is where. */
const longText = 14_000
/**
 * With fewer than this many there is no table of contents, however long the text.
 */
const fewHeadings = 4

/**
 * An empty paragraph exactly 8 points high, as 160 is in twentieths of a point.
 */
const gap = xml`<w:p><w:pPr><w:spacing w:after="0" w:line="160" w:lineRule="exact"/></w:pPr></w:p>`

/**
 * Holds the running numbers of a single document, so each document needs a new one and parts may
 * be called on it only once.
 */
class Writer {
  /**
   * Both the count for the result and the id of the latest change, so ids start at 1.
   */
  revisions = 0
  /**
   * The place of a comment in this list is its id, so nothing may be removed or put in another
   * order.
   */
  readonly comments: Xml[] = []
  /** They have numbers in the file: Word refuses one whose pictures are called "größe". */
  private readonly media = new Map<string, { file: string; picture: Picture }>()
  private readonly links: Relationship[] = []
  /**
   * Number of the heading being written, from which its bookmark gets its name.
   */
  private headings = 0

  /**
   * The size is read before the entry is added, so the first file gets number 1.
   */
  constructor(readonly pictures: ReadonlyMap<string, Picture>) {
    for (const [name, picture] of pictures) {
      this.media.set(name, { file: `image${this.media.size + 1}.${picture.ending}`, picture })
    }
  }

  parts(blocks: readonly Block[]): Part[] {
    // This has to run before the links are put together: writing the blocks is what fills comments
    // and links. Each block also gets its successor, which a table needs to know.
    const written = blocks.map((block, place) => this.block(block, blocks[place + 1]))
    const body = [contentsOf(blocks), ...written]
    const links: Relationship[] = [
      ['rId1', 'styles', 'styles.xml'],
      ['rId2', 'numbering', 'numbering.xml'],
      ['rId3', 'fontTable', 'fontTable.xml'],
      ['rId4', 'settings', 'settings.xml'],
      ...(this.comments.length > 0 ? [['rId5', 'comments', 'comments.xml'] as const] : []),
      ...this.links,
    ]
    const type = (name: string) => `wordprocessingml.${name}`
    return [
      { path: 'word/document.xml', type: type('document.main'), content: documentOf(body) },
      { path: 'word/_rels/document.xml.rels', content: relationships(links) },
      ...(this.comments.length > 0
        ? [
            {
              path: 'word/comments.xml',
              type: type('comments'),
              content: xml`<w:comments ${w}>${this.comments}</w:comments>`,
            },
          ]
        : []),
      { path: 'word/styles.xml', type: type('styles'), content: styles() },
      { path: 'word/numbering.xml', type: type('numbering'), content: numbering },
      { path: 'word/fontTable.xml', type: type('fontTable'), content: fonts },
      { path: 'word/settings.xml', type: type('settings'), content: settings },
      ...[...this.media.values()].map(({ file, picture }) => ({ path: `word/media/${file}`, content: picture.bytes })),
    ]
  }

  /**
   * Null means that the block leaves nothing in the document, which happens when its picture isn't
   * there.
   */
  private block(block: Block, next: Block | undefined): Xml | null {
    switch (block.type) {
      case 'heading':
        // Counted before the text is written, since text reads the number for the bookmark.
        this.headings += 1
        return this.text(block, `Heading${block.level === undefined ? 1 : Number(block.level)}`)
      case 'paragraph':
        return this.text(block, 'Normal')
      case 'list':
        return xml`${(block.items as unknown[]).map((item) => paragraph('ListParagraph', withoutLead(textOf(item))))}`
      case 'table':
        // Two tables in a row would become one, and what follows would stick to it.
        return xml`${tableXml116(block.rows as unknown[][])}${next && gap}`
      default:
        return this.picture(block)
    }
  }

  /**
   * Serves headings and paragraphs alike, so any style but Normal is a heading. Revision marks go
   * innermost, the comment's range around them and the bookmark around both. The third heading
   * gets the bookmark _Toc3, to which the third line of contentsOf leads.
   */
  private text({ text, revision, comment }: Block, style: string): Xml {
    const isHeading = style !== 'Normal'
    const written = isHeading ? withoutLead(textOf(text)) : textOf(text)
    const isDeleted = revision?.type === 'del'
    const runs = runsOf(written).map((run) => runXml116(run, { style, isDeleted }))
    const content = revision ? this.revised(revision, runs) : runs
    const mark = isHeading ? `_Toc${this.headings}` : ''
    return paragraphOf(style, written, [
      mark && xml`<w:bookmarkStart w:id="${this.headings}" w:name="${mark}"/>`,
      comment ? this.commented(comment, content, style) : content,
      mark && xml`<w:bookmarkEnd w:id="${this.headings}"/>`,
    ])
  }

  /**
   * Whatever isn't "del" becomes an insertion, which relies on validation having let only the two
   * types through. For a deletion the runs must already hold w:delText, so text tells runXml116
   * beforehand.
   */
  private revised({ type, author: by, date }: NonNullable<Block['revision']>, runs: readonly Xml[]): Xml {
    this.revisions += 1
    const about = xml`w:id="${this.revisions}" w:author="${textOf(by) || author}"${dateOf(date)}`
    return type === 'del' ? xml`<w:del ${about}>${runs}</w:del>` : xml`<w:ins ${about}>${runs}</w:ins>`
  }

  /**
   * Splits a comment in two: its words go to the list for comments.xml, while the text gets a
   * marked range and a reference. All three marks must carry the same id.
   */
  private commented(
    { text, author: by, date }: NonNullable<Block['comment']>,
    content: Xml | readonly Xml[],
    style: string,
  ): Xml {
    // Read before the push, so the first comment has id 0.
    const id = this.comments.length
    this.comments.push(xml`
      <w:comment w:id="${id}" w:author="${textOf(by) || author}"${dateOf(date)}>
        <w:p><w:r><w:t xml:space="preserve">${text as string}</w:t></w:r></w:p>
      </w:comment>`)
    return xml`
      <w:commentRangeStart w:id="${id}"/>${content}<w:commentRangeEnd w:id="${id}"/>
      <w:r>
        <w:rPr><w:rStyle w:val="CommentReference"/>${sizeXml(sizes[style] ?? plainSize)}</w:rPr>
        <w:commentReference w:id="${id}"/>
      </w:r>`
  }

  private picture(block: Block): Xml | null {
    const media = this.media.get(String(block.name))
    if (!media) return null
    // Counts the uses of pictures, not the files. A picture shown twice gets two links to the same
    // file, and each drawing has its own id.
    const place = this.links.length + 1
    // The first five ids belong to the fixed parts, so pictures start at rId6, even when there are
    // no comments and rId5 stays unused.
    const id = `rId${place + 5}`
    this.links.push([id, 'image', `media/${media.file}`])
    const { width, height } = fitted(media.picture, block, { width: 600 })
    const caption = textOf(block.caption)
    // Read out to those who can't see the picture: the caption, or else its name.
    const said = caption || String(block.name)
    return xml`
      <w:p>
        <w:pPr>${caption && xml`<w:keepNext/>`}<w:spacing w:after="120" w:line="276" w:lineRule="auto"/></w:pPr>
        <w:r>${imageXml116(id, place, said, emu(width), emu(height))}</w:r>
      </w:p>
      ${caption && paragraph('Normal', caption)}`
  }
}

/**
 * Gives the whole attribute with its leading space, or false for a date that can't be read.
 * Fractions of a second are cut, so "T00:00:00.000Z" ends as "T00:00:00Z".
 */
const dateOf = (date: unknown) => {
  const time = Date.parse(textOf(date))
  return !Number.isNaN(time) && xml` w:date="${new Date(time).toISOString().replace(/\.\d+/, '')}"`
}

function paragraph(style: string, text: string): Xml {
  return paragraphOf(
    style,
    text,
    runsOf(text).map((run) => runXml116(run, { style })),
  )
}

/**
 * Word's format prescribes the order inside w:pPr: style, numbering, direction, then spacing. A
 * new property has to go in at its proper place.
 */
function paragraphOf(style: string, text: string, content: readonly (Xml | '' | readonly Xml[])[]): Xml {
  const spacing = style === 'Normal' && xml`<w:spacing w:after="120" w:line="276" w:lineRule="auto"/>`
  const list = style === 'ListParagraph' && xml`<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>`
  return xml`
    <w:p>
      <w:pPr><w:pStyle w:val="${style}"/>${list}${isRightToLeft(text) && xml`<w:bidi/>`}${spacing}</w:pPr>
      ${content}
    </w:p>`
}

/**
 * Without a style, as in table cells and the table of contents, a run names neither font nor size
 * and takes those around it.
 */
interface Look {
  style?: string
  isBold?: boolean
  isDeleted?: boolean
}

/**
 * The properties stand in the order that the format prescribes, from font to direction. Line
 * breaks in the text become w:br inside the same run.
 */
function runXml116(
  { text, isBold, isItalic }: Run,
  { style = '', isBold: isAllBold, isDeleted = false }: Look = {},
): Xml {
  // Headings are bold throughout, except for deleted ones, whose runs carry only the bold of their
  // own text.
  const bold = (isBold || isAllBold || (Object.hasOwn(sizes, style) && !isDeleted)) && xml`<w:b/><w:bCs/>`
  const italic = isItalic && xml`<w:i/><w:iCs/>`
  const size = style && sizeXml(sizes[style] ?? plainSize)
  const direction = isRightToLeft(text) && xml`<w:rtl/>`
  // The pair \r\n is tried first, so it gives one break and not two. Thus "a\r\nb" becomes two
  // texts with one w:br between them.
  const lines = text.split(/\r\n?|\n/).map((line, place) => {
    const written = isDeleted
      ? xml`<w:delText xml:space="preserve">${line}</w:delText>`
      : xml`<w:t xml:space="preserve">${line}</w:t>`
    return place === 0 ? written : xml`<w:br/>${written}`
  })
  return xml`<w:r><w:rPr>${style && fontFor(text)}${bold}${italic}${size}${direction}</w:rPr>${lines}</w:r>`
}

/** Without a name of its own, Word takes whatever it finds for Chinese, Japanese and Korean, mixed. */
function fontFor(text: string): Xml {
  // The order decides: Japanese mixes kana with Han characters, so kana must be looked for first.
  // Text with both gets Yu Gothic, while Han alone falls through to the last entry.
  const eastern = [
    [/[\p{Script=Hiragana}\p{Script=Katakana}]/u, 'Yu Gothic'],
    [/\p{Script=Hangul}/u, 'Malgun Gothic'],
    [/\p{Script=Han}/u, 'Microsoft YaHei'],
  ] as const
  const name = eastern.find(([script]) => script.test(text))?.[1]
  return name ? xml`<w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:eastAsia="${name}"/>` : font
}

/** Amounts stand below each other by their last digit. */
const isFigure = (text: string) =>
  /^\*{0,2}[-+−(]?\s*[€$£¥]?\s*\d[\d\s.,’']*\)?\s*(?:%|[€$£¥]|[A-Z]{3})?\*{0,2}$/.test(text)

/**
 * The longest row sets the number of columns, which share the width equally, rounded down: seven
 * columns get 1285 each. The lower bound of 1 avoids dividing by zero when all rows are empty.
 */
function tableXml116(rows: readonly (readonly unknown[])[]): Xml {
  const columns = rows.reduce((most, { length }) => Math.max(most, length), 0)
  const width = Math.floor(tableWidth / Math.max(columns, 1))
  // A text that is a figure as a whole goes to the right: "-3.5%" does, "2 kg" doesn't.
  const cell = (value: unknown, isHead: boolean) => {
    const text = textOf(value)
    return xml`
      <w:tc>
        <w:tcPr>
          <w:tcW w:w="${width}" w:type="dxa"/>
          <w:shd w:val="clear" w:color="auto" w:fill="${isHead ? 'D9E2F3' : 'FFFFFF'}"/>
        </w:tcPr>
        <w:p>
          <w:pPr>${isRightToLeft(text) && xml`<w:bidi/>`}<w:spacing w:before="40" w:after="40"/>${isFigure(text) && xml`<w:jc w:val="right"/>`}</w:pPr>
          ${runsOf(text).map((run) => runXml116(run, { isBold: isHead }))}
        </w:p>
      </w:tc>`
  }
  // The fixed layout makes Word keep the widths given here instead of fitting them to the content.
  // cantSplit keeps a row on one page, and tblHeader repeats the first row on each page that the
  // table reaches.
  return xml`
    <w:tbl>
      <w:tblPr><w:tblW w:w="${tableWidth}" w:type="dxa"/>${borders}<w:tblLayout w:type="fixed"/></w:tblPr>
      <w:tblGrid>${Array.from({ length: columns }, () => xml`<w:gridCol w:w="${width}"/>`)}</w:tblGrid>
      ${rows.map((cells, place) => {
        const head = place === 0 && xml`<w:tblHeader/>`
        // A row without any cell is none to Word.
        const written = cells.length > 0 ? cells : ['']
        return xml`
          <w:tr>
            <w:trPr><w:cantSplit/>${head}</w:trPr>
            ${written.map((value) => cell(value, place === 0))}
          </w:tr>`
      })}
    </w:tbl>`
}

/** Where much is written, the headings stand once more at its head, each leading to its place. */
function contentsOf(blocks: readonly Block[]): Xml | null {
  const headings = blocks.filter(({ type }) => type === 'heading')
  // Both limits have to be reached; a long text with three headings gets no table of contents.
  if (headings.length < fewHeadings || textOf(blocks).length < longText) return null
  const lines = headings.map(({ text, level }, place) => {
    // A single field spans all lines: it opens in the first paragraph and closes in the last, so
    // what lies between is its result. The switches take headings of levels 1 to 3, leave out page
    // numbers and make links, so Word can build the list anew.
    const start = place === 0 && field('begin', ' TOC \\o "1-3" \\n \\h ')
    const end = place === headings.length - 1 && xml`<w:r><w:fldChar w:fldCharType="end"/></w:r>`
    // Treated the same way as in Writer.text, so that the line reads like its heading.
    const name = withoutLead(textOf(text))
    return xml`
      <w:p>
        <w:pPr><w:pStyle w:val="TOC${Number(level ?? 1)}"/>${isRightToLeft(name) && xml`<w:bidi/>`}</w:pPr>
        ${start}
        <w:hyperlink w:anchor="_Toc${place + 1}" w:history="1">${runsOf(name).map(({ text: run }) => runXml116({ text: run }))}</w:hyperlink>
        ${end}
      </w:p>`
  })
  return xml`${lines}<w:p/>`
}

/**
 * Leaves the field open after the separator. The caller writes the result and then the end mark,
 * without which the field would be broken.
 */
const field = (kind: string, instruction: string) => xml`
  <w:r><w:fldChar w:fldCharType="${kind}"/></w:r>
  <w:r><w:instrText xml:space="preserve">${instruction}</w:instrText></w:r>
  <w:r><w:fldChar w:fldCharType="separate"/></w:r>`
