/**
 * Where a run of lines stands among others, each time it does, also where two overlap. Every line is looked at once or
 * twice, however often the beginning of the run repeats.
 */
export function runsOf(lines: readonly string[], run: readonly string[]): number[] {
  if (run.length === 0) return []
  // For each length of a part that fits: the longest shorter one that then still fits.
  const shorter = [0]
  const next = (line: string | undefined, fits: number) => {
    let length = fits === run.length ? shorter[fits - 1]! : fits
    while (length > 0 && line !== run[length]) length = shorter[length - 1]!
    return line === run[length] ? length + 1 : 0
  }
  for (let place = 1, fits = 0; place < run.length; place += 1) {
    fits = next(run[place], fits)
    shorter.push(fits)
  }
  const starts: number[] = []
  let fits = 0
  lines.forEach((line, place) => {
    fits = next(line, fits)
    if (fits === run.length) starts.push(place - fits + 1)
  })
  return starts
}

export type LineEnd = '\n' | '\r\n'

/** How the line ends that a place lies in. The last one has no end, and takes that of the line before. */
export function lineEndAt(text: string, place: number): LineEnd {
  const next = text.indexOf('\n', place)
  const end = next >= 0 ? next : text.lastIndexOf('\n')
  return end > 0 && text[end - 1] === '\r' ? '\r\n' : '\n'
}

export function withLineEnds(text: string, end: LineEnd): string {
  return text.replace(/\r?\n/g, end)
}
