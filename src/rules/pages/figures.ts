/*
 * Finds the numbers in some lines that a text lacks, by reducing both sides to bare digits before
 * comparing them.
 */
import { saysDate } from '#rules/pages/calendar-days'
import { plain } from '#rules/pages/site-words'

/** The figures in these lines that a text doesn't have, however it writes them: "62.00" is 62, and "+358 40 123 4567" is "040 1234567". */
export function unsaidFigures(lines: readonly string[], text: string): string[] {
  const known = new Set(figuresIn(text))
  const joined = text.replace(/[^\d\n]/g, '')
  // Only figures of eight digits or more may match by their last seven: 358401234567 is known
  // where a line's digits, run together, hold 1234567.
  const isKnown = (figure: string) => known.has(figure) || (figure.length > 7 && joined.includes(figure.slice(-7)))
  return lines
    .map((line) => line.replace(/(?<!\d)20\d\d-\d\d-\d\d(?!\d)/g, (date) => (saysDate(text, date) ? '' : date)))
    .flatMap((line) => figuresIn(line).filter((figure) => !isKnown(figure)))
}

const figuresIn = (text: string): string[] =>
  (plain(text).match(/\d[\d.,:'’]*(?:\s\d{2,}[\d.,:'’]*)*/g) ?? []).map((figure) =>
    figure
      .replace(/[.,]00?(?!\d)/, '')
      .replace(/\D/g, '')
      .replace(/^0+(?=\d)/, ''),
  )
