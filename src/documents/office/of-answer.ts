/*
 * Turns an answer's markdown into the bytes of an office file, or into a refusal. The kind picks a
 * maker, which parses the markdown into a spec and hands that to the matching compiler. Sheets
 * have their formulas checked in between, because a reference or sum that can't work is better
 * named by its cell. Whatever goes wrong, thrown errors included, leaves as an `error` together
 * with a `fault`.
 */
import type { Fault } from '#documents/faults'
import { cellRef116 } from '#documents/office/cell-names'
import { isMissummed, missingSheet } from '#documents/office/cells-of-text'
import { formulaOf } from '#documents/office/formulas'
import { deckFrom, documentFrom, finished, workbookFrom } from '#documents/office/from-markdown'
import type { ImageEntry } from '#documents/office/pictures'
import { isPlaceholder } from '#documents/office/placeholder-text'
import { compileDeck116 } from '#documents/office/slides'
import { compileDocument116 } from '#documents/office/word'
import { compileWorkbook116, type WorkbookSpec } from '#documents/office/workbook'
import { spokenLanguage } from '#rules/language/spoken'
import { cut, messageOf, safely } from '#rules/text'

/** What a file takes beyond its text. */
export interface Frame {
  title: string
  images?: readonly ImageEntry[]
  /** Whose comments are in it. */
  author?: string
  paper?: 'a4' | 'letter'
}

/**
 * `fault` may be missing here, as a compiler can fail without naming one. `officeOf` fills the
 * gap, so a `Refused` has both.
 */
type Made = { ok: true; bytes: Uint8Array } | { ok: false; error: string; errors?: unknown; fault?: Fault }

/** `error` is for the model that may mend it, `fault` for the user. */
export interface Refused {
  error: string
  fault: Fault
}

export type OfficeKind = 'word' | 'slides' | 'sheet'
export type PaperKind = OfficeKind | 'pdf'

const makers: Readonly<Record<OfficeKind, (markdown: string, frame: Frame, language: string) => Promise<Made>>> = {
  // The frame is spread after the parsed document, so its images, author and paper win over fields
  // of the same name.
  word: (markdown, { title, ...frame }, language) =>
    compileDocument116({ ...documentFrom(markdown, title), ...frame, language }),
  slides: (markdown, { title, images }, language) => compileDeck116({ ...deckFrom(markdown, title), images, language }),
  async sheet(markdown, { title }) {
    const spec = workbookFrom(markdown, title)
    const names = (spec.sheets ?? []).map(({ name }) => String(name))
    const formulas = (spec.sheets ?? []).flatMap(({ rows = [] }) => rows.flat().map(formulaOf))
    // The first missing name ends the search, so one refusal names one sheet even if several are
    // missing.
    const missing = formulas.map((formula) => missingSheet(formula, names)).find(Boolean)
    if (missing)
      return {
        ok: false,
        error: `There is no sheet "${missing}", only ${names.join(', ')}.`,
        fault: { kind: 'noSheet', at: [missing] },
      }
    const wrong = missummedIn(spec)
    if (wrong.length > 0) {
      const why = 'passes over texts such as "about 50", or adds different units. Give each amount as a plain number'
      return { ok: false, error: `${wrong.join(', ')} ${why}.`, fault: { kind: 'formulas', at: wrong } }
    }
    const made = await compileWorkbook116(spec)
    if (made.ok) return made
    if (made.errors)
      return { ...made, fault: { kind: 'formulas', at: made.errors.map(({ sheet, ref }) => `${sheet}!${ref}`) } }
    // No sheets at all means the markdown held no table. Other failures go on without a fault, and
    // `officeOf` then looks for unfinished words.
    return names.length === 0 ? { ...made, fault: { kind: 'noTable' } } : made
  },
}

/** The formulas whose sums would be wrong, as "Costs!B7". */
function missummedIn({ sheets = [] }: WorkbookSpec): string[] {
  // Row and column count from 0 here: column 1 in row 6 is the cell B7.
  return sheets.flatMap(({ name, rows = [] }) =>
    rows.flatMap((cells, row) =>
      cells.flatMap((cell, column) =>
        isMissummed(formulaOf(cell), rows as Parameters<typeof isMissummed>[1])
          ? `${String(name)}!${cellRef116(column, row)}`
          : [],
      ),
    ),
  )
}

/** Makes an office file of an answer. Or says what is wrong with it. */
export async function officeOf(
  kind: OfficeKind,
  markdown: string,
  frame: Frame,
): Promise<{ bytes: Uint8Array<ArrayBuffer> } | Refused> {
  const spoken = spokenLanguage(markdown.slice(0, 4000))
  // `maximize` fills in the likely region, so "de" becomes "de-DE". Without it the region could be
  // undefined and end up in the tag as that word.
  const { language, region } = safely(() => new Intl.Locale(spoken).maximize(), new Intl.Locale('en-US'))
  try {
    const made = await makers[kind](markdown, frame, `${language}-${region}`)
    // The copy has a plain `ArrayBuffer` behind it, which the return type promises and a `Blob`
    // accepts.
    if (made.ok) return { bytes: new Uint8Array(made.bytes) }
    return { error: made.error, fault: made.fault ?? unfinishedIn(markdown) }
  } catch (error) {
    return { error: `It can't be laid out (${messageOf(error)}).`, fault: { kind: 'other' } }
  }
}

/** The words where something still has to be written. */
function unfinishedIn(markdown: string): Fault {
  // Splitting at pipes too lets each table cell be judged on its own.
  const parts = markdown.split(/[\n|]/).filter((part) => isPlaceholder(finished(part)))
  const at = parts.slice(0, 3).map((part) => `“${cut(part.trim(), 60)}”`)
  return at.length > 0 ? { kind: 'unfinished', at } : { kind: 'other' }
}
