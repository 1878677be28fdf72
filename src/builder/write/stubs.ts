/*
 * Decides whether a text is only a part of the file it should be. Three signs are tried in turn,
 * and the first that holds settles it: more gap comments than before, a missing piece, or a text
 * far too short.
 */
import { lacksPiece } from '#files/changes/read-answer'
import { listed } from '#rules/phrases'

const core = new Set(
  listed('rest, remaining, existing, unchanged, omitted, same, bleibt, unverändert, resto, igual, reste, inchangé'),
)
/**
 * These words prove nothing alone; they may only stand beside one from the set above.
 */
const others = new Set(
  listed(
    `the, of, your, my, code, file, files, styles, css, html, content, contents, function, functions, script, page, logic,
    stays, stay, remains, is, are, as, before, here, it, was, goes, for, brevity, everything, else, keep, other, all, previous,
    original, no, changes, not, changed, der, gleich, wie, vorher, hier, el, del, código, sin, cambios, aquí, le, du, ici`,
  ),
)
const comment = /^[ \t]*(?:\/\/|\/\*+|\*|#|<!--)(.*?)(?:\*\/|-->)?[ \t]*$/gm

/** "// … rest stays the same" stands where a model has left something out. */
function gapsIn(text: string): number {
  return Array.from(text.matchAll(comment), ([, said = '']) => said).filter((said) => {
    const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
    // A comment without words is a gap only if it is nothing but dots.
    if (words.length === 0) return /^\s*(?:\.{3}|…)\s*$/.test(said)
    // "Rest of the code unchanged" passes, but "the remaining time in seconds" fails at "time".
    return words.some((word) => core.has(word)) && words.every((word) => core.has(word) || others.has(word))
  }).length
}

const wholesale = [
  /\b(?:remove|delete|strip)\b[^.]{0,30}\b(?:all|everything|entire|whole)\b/i,
  /\bstart(?:ing)? (?:over|fresh)\b/i,
  /\breplace (?:the )?(?:entire|whole|all)\b/i,
]

/** A model that is to write a whole file, or to change one, sometimes gives back only a part. */
export function isStub(text: string, before: string = '', request: string = ''): boolean {
  // Counts are compared, so a remark that the file already had is not held against it.
  if (gapsIn(text) > gapsIn(before)) return true
  if (lacksPiece(text.split('\n'), { lines: before.split('\n'), request })) return true
  // For 600 characters before, fewer than 210 are short.
  const isShort = text.length < 120 || text.length < 0.35 * before.length
  return before.length >= 400 && isShort && !wholesale.some((words) => words.test(request))
}
