import { stretches } from '#rules/answers/fences'

const citation = /\s?\[(\d{1,2}(?:\s?,\s?\d{1,2})*)\](?![(:])/g
const link = /\[([^\][\n]{1,300})\]\((https?:\/\/[^\s()]{1,2000}(?:\([^\s()]{0,300}\))?[^\s()]{0,300})\)/g
const bare = /<?https?:\/\/[^\s<>"'\])]{1,2000}>?/g

/**
 * An answer with its sources: "[7]" goes where there are five, and so does a link that was found nowhere. Its words stay,
 * and code is left alone.
 */
export function onlyFound(answer: string, count: number, isKnown: (url: string) => boolean): string {
  return inWords(answer, (words) => withoutUnknown(words, count, isKnown))
}

/** "`list[9]`" is no citation. */
export function inWords(answer: string, change: (words: string) => string): string {
  const outsideCode = (text: string) =>
    text.split(/(`[^`\n]+`)/).map((part, at) => (at % 2 === 1 ? part : change(part)))
  return stretches(answer)
    .flatMap(({ fenced, text }) => (fenced ? text : outsideCode(text)))
    .join('')
}

function withoutUnknown(text: string, count: number, isKnown: (url: string) => boolean): string {
  return text
    .replace(link, (whole, words: string, url: string) => (isKnown(url) ? whole : words))
    .replace(bare, (whole) => {
      const url = whole.replace(/^<|>$/g, '').replace(/[.,;:!?*]+$/, '')
      return isKnown(url) ? whole : whole.replace(url, '').replace(/^<>$/, '')
    })
    .replace(citation, (whole, numbers: string) => {
      const space = /^\s/.exec(whole)?.[0] ?? ''
      const real = numbers
        .split(',')
        .map(Number)
        .filter((number) => number >= 1 && number <= count)
      return real.length > 0 ? space + real.map((number) => `[${number}]`).join('') : ''
    })
}
