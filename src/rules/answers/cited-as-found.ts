import { inWords } from '#rules/answers/citations'
import { splitSentences } from '#rules/language/sentences'
import { bare } from '#rules/language/words-in-a-row'

const citations = /(?:\s?\[\d{1,2}\](?![(:]))+/g

/**
 * Behind each statement the number of the page that says it. A page may have a model put that of a known site behind its own word, and small
 * models mix them up. `pages` are in the order of their numbers, and what nobody has read of one is empty.
 */
export function citedAsFound(answer: string, pages: readonly string[]): string {
  const numbered = Object.fromEntries(pages.map((page, at) => [at + 1, page && ` ${bare(page)} `]))
  return inWords(answer, (text) => {
    let end = 0
    return text.replace(citations, (marks, at: number) => {
      const before = text.slice(Math.max(end, text.lastIndexOf('\n', at - 1) + 1), at)
      end = at + marks.length
      const cited = (marks.match(/\d+/g) ?? []).map(Number).filter((number) => number in numbered)
      // “[1] says: …”
      const [behind = ''] = text.slice(end).split('\n', 1)
      const sentence = splitSentences(before).at(-1) ?? splitSentences(behind)[0] ?? ''
      const told = tellers(sentence, cited, numbered)
      const numbers = told.map((number) => `[${number}]`).join('')
      return numbers ? (/^\s/.exec(marks)?.[0] ?? '') + numbers : marks
    })
  })
}

/** Only the very words tell whose a statement is, or a figure with what it counts. Of all others, and of pages that say less of the matter, nothing is known. */
function tellers(sentence: string, cited: readonly number[], pages: Readonly<Record<number, string>>): number[] {
  const words = bare(sentence).split(' ')
  // “50 mg” may be worked out, and yet stand nowhere else by chance, as “50” does.
  const pairAt = (at: number) => words.slice(at, at + 2).join(' ')
  const figures = words.flatMap((word, at) =>
    /\d/.test(word) ? pairAt(Math.max(0, Math.min(at, words.length - 2))) : [],
  )
  const wordings = [sentence, ...(sentence.match(quoted) ?? [])].map(bare).filter((one) => one.split(' ').length > 4)
  const holds = (number: number) => (part: string) => pages[number]!.includes(` ${part} `)
  const says = (number: number) => (figures.length > 0 && figures.every(holds(number))) || wordings.some(holds(number))
  const share = (number: number) => words.filter((word) => word.length > 3 && pages[number]!.includes(word)).length
  if (cited.some((number) => !pages[number])) return []
  if (cited.some(says)) return cited.filter((number) => says(number) || figures.some(holds(number)))
  const most = Math.max(0, ...cited.map(share))
  const all = Object.keys(pages).map(Number)
  return all.filter((number) => says(number) && share(number) >= most).slice(0, 1)
}

const quoted = /["“„«][^"“”„«»\n]{12,300}["”“»]/g
