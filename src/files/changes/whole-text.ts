import { guard } from '#core/guard'
import { asDocument, literal } from '#files/as-document'
import type { Attachment } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import type { OfficeResult } from '#files/office/package'
import { fileStore20 } from '#files/store'

export interface Content {
  text: string
  isMarkdown: boolean
  /** It was read from a file that has a look of its own. */
  isRemade?: boolean
  /** It is what was read in a file that holds more than letters, so it may lack something. */
  isRead?: boolean
  /** What the user hears of it: what the file hides stays out of it, and what was proposed there stands as if it were accepted. */
  notes?: readonly Note[]
}

type Note = 'hidden' | 'proposed'

export const notesOfAll = (contents: readonly Content[]): Note[] => [
  ...new Set(contents.flatMap(({ notes = [] }) => notes)),
]

/** Each line of a plain text stays one, and none of its signs means anything. */
export const asMarkdown = ({ text, isMarkdown }: Content): string =>
  isMarkdown ? text : text.split(/\n+/).map(literal).join('\n\n')

type Readable = Pick<Attachment, 'name' | 'text' | 'zipText' | 'textBegins' | 'attachmentId20'> & { file?: Blob }

/** What a file says, from beginning to end. */
export async function contentOf(file: Readable): Promise<Content> {
  const { name, text, zipText, textBegins, attachmentId20: id } = file
  const original = file.file ?? (id ? await fileStore20.fileOf(id) : null)
  const printed = await printedOf(name, original)
  if (printed) {
    const { isPartHidden, hasProposals } = printed
    const notes: Note[] = [
      ...(isPartHidden ? (['hidden'] as const) : []),
      ...(hasProposals ? (['proposed'] as const) : []),
    ]
    return { ...asDocument(name, printed.text), notes }
  }
  // With its paragraphs, and its tables across the pages. Of a scan, there are only the words that were recognised.
  const read = async () => (original && /\.pdf$/i.test(name) ? atDesk('layoutOfPdf', [original]) : null)
  const laid = await guard('Reading the layout of a PDF', read, null)
  // Where a page has ended says nothing in another form.
  if (laid?.text)
    return { text: laid.text.replace(/^<!-- .* -->\n+/gm, ''), isMarkdown: true, isRead: true, isRemade: true }
  const isHere = text && !textBegins
  const known = isHere ? text : id && (await fileStore20.ensure(id))?.text
  return asDocument(name, known || zipText || '')
}

/**
 * On paper, a workbook has its prices and days as its own program prints them, and a letter its head. What is hidden may be nobody
 * else's business: where nothing else is there, nothing is printed.
 */
async function printedOf(name: string, file: Blob | null): Promise<OfficeResult | null> {
  const given = file && new File([file], name)
  const read = () => {
    if (given && /\.xlsx$/i.test(name)) return atDesk('readSheets', [given, navigator.language])
    if (given && /\.pptx$/i.test(name)) return atDesk('readSlides', [given, true])
    return given && /\.docx$/i.test(name) ? atDesk('readPrintedWord', [given]) : null
  }
  const found = await guard('Reading a file for print', async () => read(), null)
  return found?.ok || found?.errorKind === 'empty' ? found : null
}
