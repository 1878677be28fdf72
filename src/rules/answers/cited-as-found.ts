import { inWords } from '#rules/answers/citations'
import { splitSentences } from '#rules/language/sentences'
import { bare } from '#rules/language/words-in-a-row'

interface Page {
  words: string
  figures: ReadonlySet<string>
}

const citations = /(?:\s?\[\d{1,2}\](?![(:]))+/g

/**
 * Behind each statement the number of the page that says it. A page may have a model put that of a known site behind its own word, and small
 * models mix them up. `pages` are in the order of their numbers, and what nobody has read of one is empty.
 */
export function citedAsFound(answer: string, pages: readonly string[]): string {
  const read = pages.map((page): Page => ({ words: bare(page), figures: new Set(figuresIn(page)) }))
  return inWords(answer, (text) => {
    let end = 0
    return text.replace(citations, (marks, at: number) => {
      const before = text.slice(Math.max(end, text.lastIndexOf('\n', at - 1) + 1), at)
      end = at + marks.length
      const cited = (marks.match(/\d+/g) ?? []).flatMap((number) => read[Number(number) - 1] ?? [])
      const told = tellers(splitSentences(before).at(-1) ?? '', cited, read)
      const numbers = told.map((page) => `[${read.indexOf(page) + 1}]`).join('')
      return numbers ? (/^\s/.exec(marks)?.[0] ?? '') + numbers : marks
    })
  })
}

/** Only a figure or the very words tell whose a statement is. Of all others, and of pages that say no more of the matter, nothing is known. */
function tellers(sentence: string, cited: readonly Page[], all: readonly Page[]): Page[] {
  const figures = figuresIn(sentence)
  const wordings = [sentence, ...(sentence.match(quoted) ?? [])].map(bare).filter((one) => one.split(' ').length > 4)
  const telling = bare(sentence)
    .split(' ')
    .filter((word) => word.length > 3)
  const says = (page: Page) =>
    (figures.length > 0 && figures.every((one) => page.figures.has(one))) ||
    wordings.some((one) => page.words.includes(one))
  const share = ({ words }: Page) => telling.filter((word) => words.includes(word)).length
  if (cited.some(({ words }) => !words)) return []
  if (cited.some(says)) return cited.filter((page) => says(page) || figures.some((one) => page.figures.has(one)))
  const most = Math.max(0, ...cited.map(share))
  return all.filter((page) => says(page) && share(page) > most).slice(0, 1)
}

const quoted = /["“„«][^"“”„«»\n]{12,300}["”“»]/g
/** "1,200" and "1.200" are one. */
const figuresIn = (text: string) => (text.match(/\d[\d.,]*/g) ?? []).map((one) => one.replace(/\D/g, ''))
