import type { Found } from '#files/attachment'
import { extractDocxResult20, extractPptxResult20, extractXlsxResult20 } from '#files/office'
import type { OfficeResult } from '#files/office/package'
import type { ReadOrder } from '#files/readers/reader'

export async function readWord({ file, signal, tell }: ReadOrder): Promise<Found> {
  const result = await extractDocxResult20(file, { signal, tell })
  const { media65, images65 = [] } = result
  return found(result, { docxMedia65: media65, ...(images65.length > 0 && { docxImages65: images65 }) })
}

export async function readSlides({ file, signal, tell }: ReadOrder): Promise<Found> {
  const result = await extractPptxResult20(file, { signal, tell })
  return found(result, { slideCount65: result.slideCount65 })
}

export async function readSheets({ file, signal, tell }: ReadOrder): Promise<Found> {
  const result = await extractXlsxResult20(file, { signal, tell })
  return found(result, { xlsxStats65: result.stats65 })
}

/** What could not be read goes along all the same, so that the answer can say so. */
function found({ ok, text, error, errorKind, partial }: OfficeResult, more: Found): Found {
  if (!ok) return { pdfFailed: true, docxError20: errorKind, warn: error }
  return { text, ...(partial && { readPartial20: true }), ...more }
}
