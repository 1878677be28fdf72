import { guard } from '#core/guard'
import { asDocument, literal } from '#files/as-document'
import type { Attachment } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import { fileStore20 } from '#files/store'

export interface Content {
  text: string
  isMarkdown: boolean
  /** It was read from a file that has a look of its own. */
  isRemade?: boolean
}

/** Each line of a plain text stays one, and none of its signs means anything. */
export const asMarkdown = ({ text, isMarkdown }: Content): string =>
  isMarkdown ? text : text.split(/\n+/).map(literal).join('\n\n')

type Readable = Pick<Attachment, 'name' | 'text' | 'zipText' | 'textBegins' | 'attachmentId20'> & { file?: Blob }

/** What a file says, from beginning to end. */
export async function contentOf(file: Readable): Promise<Content> {
  const { name, text, zipText, textBegins, attachmentId20: id } = file
  const printed = await printedSheets(name, file.file ?? (id ? await fileStore20.fileOf(id) : null))
  const isHere = text && !textBegins
  const read = printed || (isHere ? text : id && (await fileStore20.ensure(id))?.text)
  return asDocument(name, read || zipText || '')
}

/** A workbook on paper has its prices and days as its own program prints them. */
async function printedSheets(name: string, file: Blob | null): Promise<string> {
  if (!file || !/\.xlsx$/i.test(name)) return ''
  const read = () => atDesk('readSheets', [new File([file], name), navigator.language])
  const found = await guard('Reading a workbook for print', read, null)
  return found?.ok ? found.text : ''
}
