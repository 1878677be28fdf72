/*
 * Takes an answer in Markdown to the bytes of a Word, PowerPoint or Excel file. officeOf works out
 * the language, picks the maker for the wanted kind, and turns both a refusal and a thrown error
 * into a message, so that callers need to look in one place only. Each maker converts the Markdown
 * first and then compiles the result.
 */
import { missingSheet } from '#files/office-writer/cells-of-text'
import { formulaOf } from '#files/office-writer/formulas'
import { deckFrom, documentFrom, workbookFrom } from '#files/office-writer/from-markdown'
import type { ImageEntry } from '#files/office-writer/pictures'
import { compileDeck116 } from '#files/office-writer/slides'
import { compileDocument116 } from '#files/office-writer/word'
import { compileWorkbook116 } from '#files/office-writer/workbook'
import { spokenLanguage } from '#rules/language/spoken'
import { messageOf, safely } from '#rules/text'

/** What a file takes beyond its text. */
export interface Frame {
  title: string
  images?: readonly ImageEntry[]
  /** Whose comments are in it. */
  author?: string
  paper?: 'a4' | 'letter'
}

type Made = { ok: true; bytes: Uint8Array } | { ok: false; error: string }

export type OfficeKind = 'word' | 'slides' | 'sheet'

const makers: Readonly<Record<OfficeKind, (markdown: string, frame: Frame, language: string) => Promise<Made>>> = {
  // The title goes into the description. The rest of the frame is spread after it and would win
  // over a field of the same name.
  word: (markdown, { title, ...frame }, language) =>
    compileDocument116({ ...documentFrom(markdown, title), ...frame, language }),
  slides: (markdown, { title, images }, language) => compileDeck116({ ...deckFrom(markdown, title), images, language }),
  async sheet(markdown, { title }) {
    const spec = workbookFrom(markdown, title)
    const names = (spec.sheets ?? []).map(({ name }) => String(name))
    const formulas = (spec.sheets ?? []).flatMap(({ rows = [] }) => rows.flat().map(formulaOf))
    // Formulas that name a sheet which isn't there are caught before compiling, and the first one
    // found is reported with the names that do exist.
    const missing = formulas.map((formula) => missingSheet(formula, names)).find(Boolean)
    if (missing) return { ok: false, error: `There is no sheet "${missing}", only ${names.join(', ')}.` }
    return compileWorkbook116(spec)
  },
}

/** Makes an office file of an answer. Or says what is wrong with it. */
export async function officeOf(
  kind: OfficeKind,
  markdown: string,
  frame: Frame,
): Promise<{ bytes: Uint8Array<ArrayBuffer> } | { error: string }> {
  const spoken = spokenLanguage(markdown.slice(0, 4000))
  // maximize() adds the likeliest region, so "de" becomes "de-DE". A tag that Intl.Locale can't
  // read makes it throw, and en-US is the fallback.
  const { language, region } = safely(() => new Intl.Locale(spoken).maximize(), new Intl.Locale('en-US'))
  try {
    const made = await makers[kind](markdown, frame, `${language}-${region}`)
    return made.ok ? { bytes: new Uint8Array(made.bytes) } : { error: made.error }
  } catch (error) {
    return { error: `It can't be laid out (${messageOf(error)}).` }
  }
}
