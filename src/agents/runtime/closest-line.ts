interface Word {
  /** How much of the wanted lines it makes up, counted in lines. */
  share: number
  /** The last line that it was found in. */
  seen: number
}

/**
 * The line that has most in common with those that are wanted: a word counts as its share of a wanted line, and a whole
 * line that holds the other one, or lies in it, counts twice. Of equals it is the first.
 */
export function closestLine(lines: readonly string[], wanted: readonly string[]): number {
  const words = new Map<string, Word>()
  for (const line of wanted) {
    const own = wordsOf(line)
    for (const word of own) {
      const known = words.get(word) ?? { share: 0, seen: -1 }
      known.share += 1 / own.length
      words.set(word, known)
    }
  }
  const counts = new Map<string, number>()
  for (const line of wanted) counts.set(line.trim(), (counts.get(line.trim()) ?? 0) + 1)
  const all = lines.join('\n')
  // Most stand nowhere, or nobody would ask.
  const held = [...counts.keys()].filter((line) => all.includes(line))
  const joined = [...counts.keys()].join('\n')
  const seen = new Set<string>()
  let [closest, most] = [0, -1]
  lines.forEach((line, place) => {
    // The same line again is no better than the first time.
    if (seen.has(line)) return
    seen.add(line)
    let score = 0
    for (const piece of wordsOf(line)) {
      const word = words.get(piece)
      if (!word || word.seen === place) continue
      word.seen = place
      score += word.share
    }
    const text = line.trim()
    const isInside = text !== '' && joined.includes(text)
    if (isInside || held.some((other) => line.includes(other))) {
      const own = new Set(wordsOf(line))
      for (const [other, count] of counts) {
        if (line.includes(other) || (isInside && other.includes(text))) score += count * (2 - sharedWords(other, own))
      }
    }
    if (score > most) [closest, most] = [place, score]
  })
  return closest
}

function sharedWords(line: string, others: ReadonlySet<string>): number {
  const words = wordsOf(line)
  return words.filter((word) => others.has(word)).length / words.length
}

/** An indented line has an empty one in front. */
function wordsOf(line: string): string[] {
  const text = line.toLowerCase()
  return /[^\S ]| {2}/.test(text) ? text.split(/\s+/) : text.split(' ')
}
