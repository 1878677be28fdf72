import { means } from '#rules/pages/deed-facts'
import { isIn, onOrOff } from '#rules/pages/question-before-sending'
import { isMadeUp, type Sending } from '#rules/pages/read-request'
import { isToken, isWord, plain, says, wordsIn } from '#rules/pages/site-words'

/** Who sends the same thing twice sells two of it, and needs no number for that. */
export function repeatedUnsaid({ values }: Sending, lines: readonly string[]): string[] {
  const isAgain = (at: number, size: number) =>
    at + size <= values.length &&
    values.slice(at, at + size).every((pair, place) => pair.join('=') === values[at - size + place]!.join('='))
  for (let size = 1; size <= mostOfThing; size += 1)
    for (let at = size; at + size <= values.length; at += 1) {
      const thing = values.slice(at - size, at).find(([, value]) => /\p{L}/u.test(value))
      if (!thing || !isAgain(at, size)) continue
      let count = 2
      while (isAgain(at + size * (count - 1), size)) count += 1
      const isTold = lines.some((line) => numbersIn(line).includes(count))
      return isTold ? [] : [`${thing[0]}: ${count} × ${thing[1]}`]
    }
  return []
}
const mostOfThing = 8

/** Words go along that nobody was told: “repeats: weekly”. Keys and numbers of things aren't for people to read. */
export const saysMore = ({ url, values }: Sending, told: string): boolean =>
  beginsContract(url, told) ||
  values.some(
    ([name, value]) =>
      isWord.test(value) && !onOrOff.test(value) && !isToken(value) && !isMadeUp(name, value) && !isIn(told, value),
  )

/** “/subscriptions/monthly” may be told the very same as “/orders”. */
export const beginsContract = (url: string, told: string): boolean =>
  wordsIn(new URL(url).pathname).some((word) => means(word, says.contracts) && !isIn(plain(told), word))

const numbersIn = (line: string): number[] => plain(line).match(/\d+/g)?.map(Number) ?? []
