/** Word lists are written as one text, "yes, go ahead, ok": as a column they would hide the rule that they serve. */
export function listed(words: string): string[] {
  return words.split(',').map((word) => word.trim())
}

/**
 * A pattern that finds any of the listed words and phrases where no ASCII letter, digit or underscore touches them.
 * Make it once for each list. Its `source` fits into larger patterns: put a limit on all that may stand between two
 * lists, or hostile text takes minutes.
 */
export function anyOf(list: string, flags?: string): RegExp {
  // The longest comes first, so that "go to" is found as a whole where "go" is listed too.
  const words = listed(list).sort((one, other) => other.length - one.length)
  return new RegExp(`(?<!\\w)(?:${words.map(escapePattern).join('|')})(?!\\w)`, flags)
}

/** The text as a pattern that finds exactly that text. */
export function escapePattern(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
}

/** A code wherever it stands, also as "482 913" or "482-913". */
export const anyCode = (code: string): RegExp => new RegExp(Array.from(code, escapePattern).join('[\\s-]?'), 'g')
