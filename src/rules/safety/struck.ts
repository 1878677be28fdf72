import { escapePattern } from '#rules/phrases'
import { unspaced } from '#rules/safety/secret-names'

/** Stands in the place of a secret. */
export const struck = '••••••'

/** A plain word or number is struck out where it stands alone, and not from the middle of others. `out` holds them in turn. */
export function strikeOut(text: string, secrets: Iterable<string>): { rest: string; out: string[] } {
  // The longest first, or a part of it would stay. One with a sign in it is longer than any word that begins there.
  const there = [...new Set(secrets)]
    .filter((secret) => text.includes(secret))
    .sort((one, other) => other.length - one.length)
  const isWord = (secret: string) => /^[\p{L}\d]+$/u.test(secret)
  const odd = there.filter((secret) => !isWord(secret)).map(escapePattern)
  const standingApart = (words: readonly string[], besideIt: string) =>
    words.length > 0 ? [`(?<!${besideIt})(?:${words.join('|')})(?!${besideIt})`] : []
  const words = there.filter(isWord)
  const forms = [
    ...odd,
    ...standingApart(words.filter(isSpaced), `(?!${unspaced})[\\p{L}\\d]`),
    ...standingApart(
      words.filter((word) => !isSpaced(word)),
      '(?!\\p{Script=Han})[\\p{L}\\d]',
    ),
  ]
  const out: string[] = []
  if (forms.length === 0) return { rest: text, out }
  const hide = (secret: string) => {
    out.push(secret)
    return struck
  }
  return { rest: text.replace(new RegExp(forms.join('|'), 'gu'), hide), out }
}

/** What isn't written in the letters of Chinese, Japanese or Korean ends where these begin: “비번은 4821이야”. */
const isSpaced = (word: string) => !withoutBlanks.test(word)
const withoutBlanks = new RegExp(unspaced, 'u')
