/** The start of a formula. Spreadsheets run one as soon as the file is opened, and anybody may have written the cell. "-5" is none. */
const formula = /^(?:[=+@\t\r]|-(?!\d[\d.]*$))/
/** A German spreadsheet parts cells at ";", so that some begin within ours, in quotes or not. ";-)" is no formula. */
const within = /(?<=[;\r\n])(?==|[+@-][^;\r\n]*[\p{L}\d][(|])/gu

/** A table as a text that every spreadsheet opens as it was meant. */
export function csvText(rows: readonly (readonly string[])[]): string {
  return rows.map((row) => `${row.map(csvCell).join(',')}\n`).join('')
}

function csvCell(text: string): string {
  const harmless = `${formula.test(text) ? "'" : ''}${text.replace(within, "'")}`
  return /[",\r\n]/.test(harmless) ? `"${harmless.replaceAll('"', '""')}"` : harmless
}
