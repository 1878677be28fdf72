import type { Told } from '#core/says'
import type { PaperKind } from '#documents/office/of-answer'
import { filesSays } from '#files/says'

/** What keeps a text from becoming a file, for whoever asked for it. */
export interface Fault {
  kind: 'formulas' | 'unfinished' | 'noTable' | 'noSheet' | 'letters' | 'other'
  /** The cells, words or names that it is about. */
  at?: readonly string[]
}

/** "I could not make an Excel workbook of this", and what is in the way. */
export function notMade(told: Told, kind: PaperKind, { kind: fault, at = [] }: Fault): string {
  const says = filesSays(told)
  return says('notMade', { kind, why: says(`faults.${fault}`, { at }) })
}
