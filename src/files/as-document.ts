import { markdownSigns } from '#rules/language/literal'

/** Within a paragraph. */
export const lineBreak = '\u2028'

/** Stands before struck out words and behind them, where a file is read to be made anew. */
export const strike = '\uE001'

/** What stands beside the text is for whoever has asked about the file, and for nobody whom the new one is sent to. */
const withoutRemarks = (text: string) =>
  text
    .replace(/^\[(?:Comments (?:in the margin|and marks on this page)|Tracked changes, .*)\]\n(?:• .*(?:\n|$))*/gm, '')
    .replace(/^\[Beside the cells of .*\]\n(?:.+(?:\n|$))*/gm, '')

/** The words themselves between such signs, since next to a blank they would mean nothing. */
export const struckOut = (words: string, sign: string = strike): string =>
  words.replace(/^(\s*)(\S[\s\S]*?)(\s*)$/, `$1${sign}$2${sign}$3`)

/**
 * What was read from a file, as Markdown: the marks of its reading become headings, lists and tables again. Texts that
 * were Markdown stay so, and all others keep their lines.
 */
export function asDocument(
  name: string,
  text: string,
): { text: string; isMarkdown: boolean; isRemade?: boolean; isRead?: boolean } {
  if (/\.(?:md|markdown)$/i.test(name)) return { text, isMarkdown: true }
  if (!/\.(?:docx|pptx|xlsx|csv|pdf)$/i.test(name)) return { text, isMarkdown: false }
  const [said, isDeck] = [withoutRemarks(text), /\.pptx$/i.test(name)]
  const blocks: string[] = []
  const hasSheets = said.split(/^## Sheet: /m).length > 2
  let table: string[][] = []
  const endTable = () => {
    if (table.length > 0) blocks.push(tableOf(table))
    table = []
  }
  let isSpoken = false
  // A slide goes by its title.
  for (const line of said.replace(/^\[Slide \d+\]\n(?!\[)(.{1,80})$/gm, '[Slide: $1]').split('\n')) {
    const cells = line.replace(/^\| | \|$/g, '').split(' | ')
    if (cells.length > 1) {
      table.push(cells)
      continue
    }
    endTable()
    const [, level, heading] = /^\[(Section|Subsection|Slide|Notes): ?(.*)\]$/.exec(line) ?? []
    const sheet = /^## (?:Sheet|CSV): (.*)$/.exec(line)?.[1]
    const slide = /^\[(Slide \d+)\]$/.exec(line)?.[1]
    // What the only sheet is called, such as "Sheet1", is no heading.
    if (line.startsWith('## Sheet: ') && !hasSheets) continue
    if (/^\[(?:PDF .*|Page \d+|Table|Footnotes|Endnotes)\]$/.test(line)) continue
    if (isDeck && (heading || slide || line === '[Notes]')) isSpoken = line === '[Notes]'
    if (isDeck && line === '[Notes]') continue
    if (heading) blocks.push(`${level === 'Section' ? '#' : '##'} ${literal(heading)}`)
    else if (sheet || slide) blocks.push(`## ${literal(sheet ?? slide!)}`)
    else if (line.startsWith('• ')) blocks.push(`- ${paragraph(line.slice(2))}`)
    else if (line.trim()) blocks.push(`${isSpoken ? '> ' : ''}${paragraph(line)}`)
  }
  endTable()
  return {
    text: blocks
      .join('\n\n')
      .replace(/^(- .*)\n\n(?=- )/gm, '$1\n')
      .replace(/^(> .*)\n\n(?=> )/gm, '$1\n>\n')
      .replaceAll(strike, '~~'),
    isMarkdown: true,
    isRead: !/\.csv$/i.test(name),
    isRemade: /\.(?:docx|pptx)$/i.test(name),
  }
}

const paragraph = (text: string) =>
  text
    .split(lineBreak)
    .flatMap((line) => (line.trim() ? literal(line.trim()) : []))
    .join('<br>')

function tableOf(rows: readonly string[][]): string {
  const width = Math.max(...rows.map(({ length }) => length))
  const line = (cells: readonly string[]) =>
    `| ${Array.from({ length: width }, (_, place) => literal(cells[place] ?? '')).join(' | ')} |`
  const [head = [], ...rest] = rows
  return [line(head), `|${' --- |'.repeat(width)}`, ...rest.map(line)].join('\n')
}

/** Signs that mean something in Markdown mean nothing here. The blanks stay as they are, and make no code of a line. */
export function literal(text: string): string {
  return (
    text
      .replace(/^[ \t]+/, (blanks) => blanks.replaceAll('\t', '    ').replaceAll(' ', '\u00A0'))
      .replace(markdownSigns, '\\$&')
      // Those of "\frac{a}{b}"
      .replace(/[{}]/g, '\\$&')
      .replace(/^(\s*(?:\d+))([.)])/, '$1\\$2')
      .replace(/^(\s*)([-+=#])/, '$1\\$2')
  )
}
