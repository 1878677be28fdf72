import { bracketed, Lost } from '#files/office/shift'

const word = String.raw`[\p{L}_][\p{L}\p{N}_.]*`
const cell = String.raw`\$?[A-Z]{1,3}\$?\d{1,7}`
const cells = String.raw`${cell}(?::${cell})?|\$?[A-Z]{1,3}:\$?[A-Z]{1,3}|\$?\d{1,7}:\$?\d{1,7}`
const span = new RegExp(
  String.raw`"(?:[^"]|"")*"|${bracketed}|(?:'((?:[^':]|''){1,31}):((?:[^':]|''){1,31})'|(?<![\p{L}\p{N}_.$!'])(${word}):(${word}))!(${cells})(?![\p{L}\p{N}_(.!])`,
  'gu',
)

/** These take cells one by one as well as all at once. */
const takesMany = /\b(?:SUM|PRODUCT|(?:AVERAGE|COUNT|MAX|MIN)A?|(?:STDEV|VAR)[.A-Z]*)\([^()]*$/i

export const quoted = (sheet: string): string => `'${sheet.replaceAll("'", "''")}'`

/**
 * "SUM(Jan:Mar!D5)" is that cell of each sheet from Jan to Mar. Once it is another one on one of them, each needs its own:
 * "SUM('Jan'!D5,'Feb'!E5,'Mar'!D5)". `isApart` chooses. Throws `Lost` where that can't be written.
 */
export function withSheetsApart(
  formula: string,
  sheets: readonly string[],
  isApart: (among: readonly string[], cells: string) => boolean,
): string {
  const placeOf = (name: string) =>
    sheets.findIndex((sheet) => sheet.toLowerCase() === name.replaceAll("''", "'").toLowerCase())
  return formula.replace(span, (whole, one = '', other = '', first = one, last = other, cells = '', at = 0) => {
    const [start, end] = [placeOf(first), placeOf(last)].sort((a, b) => a - b) as [number, number]
    const among = start < 0 ? [] : sheets.slice(start, end + 1)
    if (!cells || among.length === 0 || !isApart(among, cells)) return whole
    if (!takesMany.test(formula.slice(0, at))) throw new Lost()
    return among.map((sheet) => `${quoted(sheet)}!${cells}`).join(',')
  })
}
