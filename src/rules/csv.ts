/** The start of a formula. Spreadsheets run one as soon as the file is opened, and anybody may have written the cell. "-5" is none. */
const formula = /^(?:[=+@\t\r]|-(?!\d[\d.]*$))/

/** A table as a text that every spreadsheet opens as it was meant. */
export function csvText(rows: readonly (readonly string[])[]): string {
  return rows.map((row) => `${row.map(csvCell).join(',')}\n`).join('')
}

function csvCell(text: string): string {
  const harmless = formula.test(text) ? `'${text}` : text
  return /[",\r\n]/.test(harmless) ? `"${harmless.replaceAll('"', '""')}"` : harmless
}
