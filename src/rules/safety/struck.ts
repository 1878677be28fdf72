import { escapePattern } from '#rules/phrases'

/** Stands in the place of a secret. */
export const struck = '••••••'

/** A plain word or number is struck out where it stands alone, and not from the middle of others. `out` holds them in turn. */
export function strikeOut(text: string, secrets: Iterable<string>): { rest: string; out: string[] } {
  // The longest first, or a part of it would stay.
  const sorted = [...secrets].sort((one, other) => other.length - one.length)
  const forms = sorted.map((secret) => {
    const isWord = /^[\p{L}\d]+$/u.test(secret)
    return isWord ? `(?<!${besideIt})${secret}(?!${besideIt})` : escapePattern(secret)
  })
  const out: string[] = []
  if (forms.length === 0) return { rest: text, out }
  const hide = (secret: string) => {
    out.push(secret)
    return struck
  }
  return { rest: text.replace(new RegExp(forms.join('|'), 'gu'), hide), out }
}

/** Chinese has no blanks. */
const besideIt = '(?!\\p{Script=Han})[\\p{L}\\d]'
