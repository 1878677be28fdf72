import { deckFrom, documentFrom, workbookFrom } from '#files/office-writer/from-markdown'
import { compileDeck116 } from '#files/office-writer/slides'
import { compileDocument116 } from '#files/office-writer/word'
import { compileWorkbook116 } from '#files/office-writer/workbook'

const makers = {
  word: (markdown: string, title: string) => compileDocument116(documentFrom(markdown, title)),
  slides: (markdown: string, title: string) => compileDeck116(deckFrom(markdown, title)),
  sheet: (markdown: string, title: string) => compileWorkbook116(workbookFrom(markdown, title)),
}

export type OfficeKind = keyof typeof makers

/** Makes an office file of an answer. Or says what is wrong with it. */
export async function officeOf(
  kind: OfficeKind,
  markdown: string,
  title: string,
): Promise<{ bytes: Uint8Array<ArrayBuffer> } | { error: string }> {
  const made = await makers[kind](markdown, title)
  return made.ok ? { bytes: new Uint8Array(made.bytes) } : { error: made.error }
}
