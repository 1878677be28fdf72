import { escapePattern, listed } from '#rules/phrases'
import { remembered } from '#rules/remembered'

/** A fixed text as people of that language read it. What the book doesn't have stays as it is. */
export type PhraseBook = (tongue: string, english: string) => string

const tongues = listed('de, es, fr, it, pt, zh')

interface Row {
  form: RegExp
  others: readonly string[]
}

/**
 * Each row has a text in English and then in German, Spanish, French, Italian, Portuguese and Chinese, with bars between
 * them. `<1>` and `<2>` stand for what varies: a name, a number. So a text may be kept in English, and be shown to each
 * reader in their own words. `<why>`, the last gap of its row, stands for a sentence that `reasons` has, or this book itself.
 */
export function phraseBook(rows: string, reasons?: PhraseBook): PhraseBook {
  // Whoever reads English never needs it.
  let rowOf: RowOf | undefined
  const book: PhraseBook = (tongue, text) => {
    const at = tongues.indexOf(tongue)
    if (at < 0) return text
    rowOf ??= readRows(rows)
    const row = rowOf(text)
    const why = () => sentenceIn(reasons ?? book, tongue, row?.gaps.at(-1) ?? '')
    return (
      row?.others[at]?.replace(/<(\d|why)>/g, (_, gap: string) =>
        gap === 'why' ? why() : (row.gaps[Number(gap)] ?? ''),
      ) ?? text
    )
  }
  return book
}

/** Inside brackets it has lost its full stop. */
function sentenceIn(book: PhraseBook, tongue: string, text: string): string {
  const shown = book(tongue, text)
  const whole = shown === text ? book(tongue, `${text}.`) : ''
  return whole && whole !== `${text}.` ? whole.replace(/[.。]$/, '') : shown
}

type RowOf = (english: string) => { others: readonly string[]; gaps: readonly string[] } | null

function readRows(rows: string): RowOf {
  const fixed = new Map<string, readonly string[]>()
  const varying: Row[] = []
  for (const line of rows.trim().split('\n')) {
    const [english = '', ...others] = line.split(' | ')
    if (/<(?:1|why)>/.test(english)) varying.push({ form: formOf(english), others })
    else fixed.set(english, others)
  }
  return remembered((text) => {
    const same = fixed.get(text)
    if (same) return { others: same, gaps: [] }
    for (const { form, others } of varying) {
      const gaps = form.exec(text)
      if (gaps) return { others, gaps }
    }
    return null
  })
}

/** The gaps of an English text come in their order. */
const formOf = (english: string) => new RegExp(`^${escapePattern(english).replace(/<(?:\d|why)>/g, '(.+?)')}$`, 's')
