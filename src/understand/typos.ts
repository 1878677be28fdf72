import { dlDist100, maxTypoDist100 } from '#rules/language/spelling'
import { listed } from '#rules/phrases'
import { textOf } from '#rules/text'

/**
 * Phones swap and lose letters. This recognises a misspelt command; nobody acts on such a guess without asking, and a
 * text that was set right is only compared, never kept or shown.
 */
export const VERBS100: readonly string[] = listed(
  'create, make, generate, export, convert, turn, save, write, remove, delete, drop, download, list, show, find, search',
)

const commandWords = [...VERBS100, ...listed('pdf, file, files, project, zip, what, does, show, video')]

export const TYPOS100: ReadonlyMap<string, string> = new Map(
  listed(
    `creat create, crete create, generat generate, exprot export, expot export, conver convert, trun turn, wirte write,
    remvoe remove, plese please, delet delete, delte delete, dwonload download, downlod download, downlaod download,
    waht what, whta what, serach search, saerch search, shwo show, dose does, teh the, wiht with, porject project,
    projct project, fiels files, flie file, vedio video, documnt document`,
  ).map((pair) => pair.split(' ') as [string, string]),
)

const longestWord = 14

/** The command word that a typed one stands for. Null when there is none, or when it could be two. */
export function typoCanon100(token: string): string | null {
  const word = textOf(token)
    .toLowerCase()
    .replace(/[^a-z]/g, '')
  if (!word || word.length > longestWord) return null
  if (commandWords.includes(word)) return word
  const known = TYPOS100.get(word)
  if (known) return known
  const bound = maxTypoDist100(word.length)
  if (bound === 0) return null
  const distances = commandWords.map((candidate) => dlDist100(word, candidate, bound))
  const least = Math.min(...distances)
  const nearest = new Set(commandWords.filter((_, index) => distances[index] === least))
  return least <= bound && nearest.size === 1 ? [...nearest][0]! : null
}

/** The text with its command words spelt right, to be matched once more. Takes lower case. */
export function fuzzyNormCmd100(text: string): string {
  return text.replace(/[a-z0-9.']+/g, (word) => (/^[a-z][a-z0-9']{2,13}$/.test(word) && typoCanon100(word)) || word)
}
