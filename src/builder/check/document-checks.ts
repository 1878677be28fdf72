/*
 * Parses a description as JSON, has it judged by the rules for its kind of office file, and joins
 * the complaints into one line of text, empty where there are none.
 */
import { recalcWorkbook116 } from '#documents/office/formulas'
import * as decks from '#documents/office/slides'
import * as letters from '#documents/office/word'
import * as workbooks from '#documents/office/workbook'
import { messageOf } from '#rules/text'

const judges = {
  document: letters.validateSpec116,
  deck: decks.validateSpec116,
  workbook(spec: workbooks.WorkbookSpec) {
    const { ok, issues } = workbooks.validateSpec116(spec)
    // Formulas are only computed for a spec that is ok, so a malformed workbook never gets as far
    // as the recalculation.
    const wrong = ok ? recalcWorkbook116(spec).errors : []
    return { issues: [...issues, ...wrong.map(({ sheet, ref, error }) => `${sheet}!${ref} gives ${error}.`)] }
  },
}

const most = 12

/** What keeps an office file from being made of its description, so that its model can mend it. */
export function descriptionCheck(kind: keyof typeof judges, content: string): string {
  try {
    const { issues } = judges[kind](JSON.parse(content))
    // Of 15 issues, the first 12 are given, followed by "And 3 more."
    const more = issues.length > most ? [`And ${issues.length - most} more.`] : []
    return [...issues.slice(0, most), ...more].join(' ')
  } catch (error) {
    return messageOf(error)
  }
}
