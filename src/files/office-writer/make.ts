import { compileDeck116, type DeckResult, type Manifest } from '#files/office-writer/slides'
import { compileDocument116, type DocumentResult } from '#files/office-writer/word'
import { compileWorkbook116, type WorkbookResult } from '#files/office-writer/workbook'

/** What the writer of each kind gives back. */
export interface Made {
  workbook: WorkbookResult
  deck: DeckResult
  document: DocumentResult
}

export interface Further {
  /** What a deck remembers of itself. */
  previous?: Manifest | null
  extension?: string
}

/** Makes an Office file of what a model has described. It checks whatever it is given. */
export async function makeOffice<Kind extends keyof Made>(
  kind: Kind,
  spec: object,
  { previous, extension }: Further = {},
): Promise<Made[Kind]> {
  const makers: { [Name in keyof Made]: () => Promise<Made[Name]> } = {
    workbook: () => compileWorkbook116(spec),
    deck: () => compileDeck116(spec, null, previous),
    document: () => compileDocument116(spec, null, extension),
  }
  return makers[kind]()
}
