import { type SearchWord, searchPattern } from '#rules/language/words'

const name = 'found-words'

/**
 * Marks the words in what an element shows, without a change to its markup. The answer is where the first one stands;
 * nothing where the browser can't mark words, or where none is shown as it is written.
 */
export function markWords(element: Element, words: readonly SearchWord[]): Range | undefined {
  unmarkWords()
  const pattern = searchPattern(words)
  if (!pattern || typeof Highlight === 'undefined') return undefined
  const ranges: Range[] = []
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    for (const { 0: found, index } of text.data.matchAll(pattern)) {
      const range = document.createRange()
      range.setStart(text, index)
      range.setEnd(text, index + found.length)
      if (range.getClientRects().length > 0) ranges.push(range)
    }
  }
  CSS.highlights.set(name, new Highlight(...ranges))
  return ranges[0]
}

export function unmarkWords(): void {
  if (typeof Highlight !== 'undefined') CSS.highlights.delete(name)
}
