/*
 * Takes a text to markup in a fixed order: repairs, then footnotes and formulas taken out, then
 * parsing, sanitising, and last the formulas and link cards put in. The spans of extractMath68
 * must reach restoreMath68, or bare tokens stay in view.
 */
import {
  callouts68,
  extractFootnotes68,
  footnoteRefs68,
  linkCards68,
  underline68,
} from '#render/callouts-and-footnotes'
import { extractMath68, prettyMath, restoreMath68 } from '#render/maths'
import { type ParseOptions, parseLine, parseMarkdown } from '#render/parser'
import { sanitiseMarkup } from '#render/sanitise'
import { boldGuard63, csvToTable68, normalizeBr63, repairTables63 } from '#render/text-repairs'
import { plainMarkup } from '#render/when-parser-fails'
import { turning } from '#rules/language/literal'
import { withoutGaps } from '#rules/text'

export { typesetLater } from '#render/maths-later'
export { writtenOut } from '#render/written-out'

const repairs = [normalizeBr63, repairTables63, boldGuard63, csvToTable68]

/** Of a part that is still being written, how much is bold can't be said yet. */
export function render(written: string, options: ParseOptions, isPart: boolean): string {
  const steps = isPart ? repairs.filter((repair) => repair !== boldGuard63) : repairs
  const repaired = steps.reduce(
    (text, repair) => repair(text),
    withoutGaps(written.replace(/[\uFDD0-\uFDD2]/g, '').replace(turning, '')),
  )
  const { text: body, notes } = extractFootnotes68(repaired)
  const { text, spans } = extractMath68(body)
  const finish = (markup: string, showNote?: (note: string) => string) => {
    const safe = sanitiseMarkup(footnoteRefs68(underline68(callouts68(markup)), notes, showNote))
    // Formulas come back after sanitiseMarkup, which thus sees tokens in their place.
    return linkCards68(restoreMath68(safe, spans), options.sources).trimEnd()
  }
  try {
    return finish(parseMarkdown(prettyMath(text), options), (note) => parseLine(note, options))
  } catch {
    // Nested deeper than the parser can go. The user still sees the text.
    return `<div class="plain-markup">${finish(plainMarkup(text))}</div>`
  }
}
