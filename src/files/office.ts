import { atDesk, type Following } from '#files/desk/call'
import type { OfficeResult } from '#files/office/package'

// The text of documents, with their headings, sheets and slides. None of these fails: the result tells what was wrong.

export function extractDocxResult20(file: File, following?: Following): Promise<OfficeResult> {
  return atDesk('readWord', [file], following)
}

export function extractPptxResult20(file: File, following?: Following): Promise<OfficeResult> {
  return atDesk('readSlides', [file], following)
}

export function extractXlsxResult20(file: File, following?: Following): Promise<OfficeResult> {
  return atDesk('readSheets', [file], following)
}
