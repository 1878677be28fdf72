/** In small letters, "todo" is Spanish for "all". */
const unfinished = /\bTODO\b|\.\.\./
const filler = /\b(?:FIXME|placeholder|lorem ipsum)\b/i

/** What a model leaves where something still has to be written. No document goes out with it. */
export function isPlaceholder(text: unknown): boolean {
  return typeof text === 'string' && (unfinished.test(text) || filler.test(text))
}
