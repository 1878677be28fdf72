import { inWords } from '#rules/answers/citations'
import { splitSentences } from '#rules/language/sentences'
import { bare } from '#rules/language/words-in-a-row'

const citations = /(?:\s?\[\d{1,2}\](?![(:]))+/g

/**
 * Behind each statement the number of the page that says it. A page may have a model put that of a known site behind its own word, and small
 * models mix them up. `pages` are in the order of their numbers, and what nobody has read of one is empty.
 */
export function citedAsFound(answer: string, pages: readonly string[]): string {
  const read = pages.map((page) => page && ` ${bare(page)} `)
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

/** Only the very words tell whose a statement is, or a figure with what it counts. Of all others, and of pages that say less of the matter, nothing is known. */
function tellers(sentence: string, cited: readonly string[], all: readonly string[]): string[] {
  const words = bare(sentence).split(' ')
  // “50 mg” may be worked out, and yet stand nowhere else by chance, as “50” does.
  const pairAt = (at: number) => words.slice(at, at + 2).join(' ')
  const figures = words.flatMap((word, at) =>
    /\d/.test(word) ? pairAt(Math.max(0, Math.min(at, words.length - 2))) : [],
  )
  const wordings = [sentence, ...(sentence.match(quoted) ?? [])].map(bare).filter((one) => one.split(' ').length > 4)
  const holds = (page: string) => (part: string) => page.includes(` ${part} `)
  const says = (page: string) => (figures.length > 0 && figures.every(holds(page))) || wordings.some(holds(page))
  const share = (page: string) => words.filter((word) => word.length > 3 && page.includes(word)).length
  if (cited.some((page) => !page)) return []
  if (cited.some(says)) return cited.filter((page) => says(page) || figures.some(holds(page)))
  const most = Math.max(0, ...cited.map(share))
  return all.filter((page) => says(page) && share(page) >= most).slice(0, 1)
}

const quoted = /["“„«][^"“”„«»\n]{12,300}["”“»]/g
