/** Written without blanks: there, each two neighbouring signs count as a word. */
export const unspaced =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}]/u

/**
 * A run of up to two signs stays whole; a longer unspaced one becomes overlapping pairs, so 東京都
 * gives 東京 and 京都.
 */
export function wordsOf(text: string): string[] {
  const runs = text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
  return runs.flatMap((run) => (run.length > 2 && unspaced.test(run) ? pairsOf(run) : [run]))
}

function pairsOf(run: string): string[] {
  // Splits by code point, so a sign stored as two units is not torn apart.
  const signs = Array.from(run)
  return signs.slice(1).map((sign, place) => signs[place]! + sign)
}

export function countOf(words: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1)
  return counts
}
