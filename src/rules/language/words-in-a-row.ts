/** Chinese and Japanese have no blanks: there each sign is for itself, or a sentence would be one word that stands nowhere else. */
const unspaced = String.raw`[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]`
const eachWord = new RegExp(`${unspaced}|(?:(?!${unspaced})[\\p{L}\\p{N}])+`, 'gu')
const isSign = new RegExp(unspaced, 'u')

/** However it is quoted, cut into lines or begun large. */
export const bare = (text: string): string => (text.toLowerCase().match(eachWord) ?? []).join(' ')

/** Of what is bare: two signs are about a word. */
export const countWords = (words: string): number =>
  words.split(' ').reduce((count, word) => count + (isSign.test(word) ? 0.5 : 1), 0)

/** So many words of what is bare, from its beginning. */
export function firstWords(words: string, most: number): string {
  let left = most
  const isWithin = (word: string) => {
    left -= isSign.test(word) ? 0.5 : 1
    return left >= 0
  }
  const all = words.split(' ').slice(0, most * 2)
  const end = all.findIndex((word) => !isWithin(word))
  return (end < 0 ? all : all.slice(0, end)).join(' ')
}

/** For names that are bare. Most have a word that stands nowhere in a text, which is found out at once. */
export function finderIn(text: string): (name: string) => boolean {
  const whole = ` ${bare(text)} `
  const words = new Set(whole.split(' '))
  return (name) => name !== '' && name.split(' ').every((word) => words.has(word)) && whole.includes(` ${name} `)
}

/** All that stands in a record, but for ids, which say nothing. */
export function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value]
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([name, one]) => (isId(name, one) ? [] : textsIn(one)))
}
const isId = (name: string, value: unknown) =>
  /(?:^id|Id)\d*$/.test(name) && typeof value === 'string' && !/\s/.test(value)
