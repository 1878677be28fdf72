import type { ReadAny } from '#files/archives/documents-inside'
import type { Found } from '#files/attachment'

/**
 * Reads one kind of file. What can be foreseen comes back as a state (see `Found`); whoever throws has the file refused
 * with "could not be read". Nothing here takes the page for more than a tenth of a second: long work goes to the desk
 * (`#files/desk/call`).
 */
export type Reader = (order: ReadOrder) => Promise<Found>

export interface ReadOrder {
  file: File
  /** As its tile shows it. */
  name: string
  /** The user has taken the file away: stop, and keep nothing. */
  signal: AbortSignal
  /** What the tile says meanwhile, such as "Reading page 12 of 500…". */
  tell(stage: string): void
  /** For a file that is locked: null when its user doesn't know the password. None where nobody can be asked. */
  askPassword?(wasWrong: boolean): Promise<string | null>
  /** What is only known later: words in it that nobody sees. */
  seek?(unseen: Promise<string>): void
  /** For files in this one. */
  readAny?: ReadAny
}
