import { tellingIn } from '#turn/of-own-words'
import { meansTold } from '#wishes/pointing'

/** What the user's own words leave open stands in brackets: “call Ann about <it>”. */

export const gaps = /<([^<>\n]{1,80})>/g
export const hasGap = (value = ''): boolean => value.search(gaps) >= 0
export const asPointed = (value: string): string => value.replace(gaps, '$1')

/** “<It>”, “<so>” and “<dann>” say nothing themselves. */
export const isPointing = (value: string): boolean => {
  const told = asPointed(value)
  return meansTold(told) || tellingIn(told).length === 0 || atThatTime.test(told) || oneWord.test(value)
}
/** “<Het>”, “<henne>”: in most languages no list knows how “it” is said. */
const oneWord = /^\s*<[\p{Ll}\p{M}]{1,5}>\s*$/u
const atThatTime = /^(?:then|dann|entonces|alors|allora|então)$/i
