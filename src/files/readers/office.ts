import type { Found } from '#files/attachment'
import { atDesk } from '#files/desk/call'
import type { OfficeResult } from '#files/office/package'
import { notReadYet } from '#files/read-errors'
import type { ReadOrder } from '#files/readers/reader'
import { readCsv, readText } from '#files/readers/text'

export async function readWord({ file, signal, tell }: ReadOrder): Promise<Found> {
  const result = await atDesk('readWord', [file], { signal, tell })
  const { media65, images65 = [] } = result
  return found(result, { docxMedia65: media65, ...(images65.length > 0 && { docxImages65: images65 }) })
}

export async function readSlides({ file, signal, tell }: ReadOrder): Promise<Found> {
  const result = await atDesk('readSlides', [file], { signal, tell })
  return found(result, { slideCount65: result.slideCount65 })
}

export async function readSheets(order: ReadOrder): Promise<Found> {
  if (!(await isPacked(order.file))) return readUnderWrongName(order)
  const { file, signal, tell } = order
  const result = await atDesk('readSheets', [file], { signal, tell })
  return found(result, { xlsxStats65: result.stats65 })
}

/** The former files of Office are not read, but many a bank calls a plain table so. */
export async function readFormer(order: ReadOrder): Promise<Found> {
  return (await isPacked(order.file)) ? { unsupportedType: notReadYet } : readUnderWrongName(order)
}

async function isPacked(file: File): Promise<boolean> {
  const [first, second] = new Uint8Array(await file.slice(0, 2).arrayBuffer())
  return (first === 0x50 && second === 0x4b) || (first === 0xd0 && second === 0xcf)
}

/** A table or a page of the web that is called "a.xls", as its own program opens it all the same. */
async function readUnderWrongName(order: ReadOrder): Promise<Found> {
  const { file } = order
  const isPage = /^\s*</.test(await file.slice(0, 100).text())
  const name = file.name.replace(/[^.]*$/, isPage ? 'html' : 'csv')
  const read = isPage ? readText : readCsv
  return read({ ...order, file: new File([file], name, { type: isPage ? 'text/html' : 'text/csv' }) })
}

/** What could not be read goes along all the same, so that the answer can say so. */
function found({ ok, text, error, errorKind, partial, unseen, unseenRows }: OfficeResult, more: Found): Found {
  if (!ok) return { pdfFailed: true, docxError20: errorKind, warn: error }
  return {
    text,
    ...(partial && { readPartial20: true }),
    ...(unseen && { unseenWords: unseen }),
    ...(unseenRows && { unseenRows }),
    ...more,
  }
}
