import { hasCommas, type Notation, notationOf } from '#files/tables/cells'
import { spokenLanguage } from '#rules/language/spoken'

/**
 * How numbers are written that could be read either way, as the language has it. What tells languages apart holds up
 * the page when it is loaded, so the other writers do without.
 */
export function usualNotation(cells: readonly string[], markdown: string): Notation {
  const found = notationOf(cells)
  if (found) return found
  const isGrouped = cells.some((cell) => /(?<![\d.,])[1-9]\d{0,2}(?:\.\d{3})+(?![\d.,])/.test(cell))
  return isGrouped && hasCommas(spokenLanguage(markdown)) ? 'comma' : 'point'
}
