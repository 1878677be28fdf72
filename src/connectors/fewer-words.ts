import { isFiller } from '#wishes/said'

const mostTried = 5

/**
 * For a search that finds only what holds all of the words: the words as they stand, then the most telling of them. Names
 * and numbers tell most, and then long words.
 */
export function fewerWords(text: string): string[] {
  const words = text.match(/\p{L}[\p{L}\p{M}\p{N}'’-]{2,}|[\p{L}\p{N}]*\p{N}[\p{L}\p{N}]*|\p{Script=Han}{2,}/gu) ?? []
  // A "Zahnarzttermin" stands in a calendar as "Zahnarzt".
  const named = words
    .filter((word) => word.length > 1 && !isFiller(word))
    .map((word) => word.replace(/(?<=\p{L}{4})termin(?:en?|s)?$/iu, ''))
  const isName = (word: string) => Number(/[\p{Lu}\p{N}]/u.test(word))
  const telling = [...named].sort((one, other) => isName(other) - isName(one) || other.length - one.length)
  const two = named.length > 2 ? named.filter((word) => telling.slice(0, 2).includes(word)).join(' ') : ''
  return [...new Set([text.trim(), ...[two, ...telling].filter(Boolean)])].slice(0, mostTried)
}
