/** A change as programs write it: lines with "-" go, lines with "+" come, and those around them show the place. */

const hunkSign = /^@@ .*?@@/
/** "--- a/shop.py" */
const fileSign = /^(?:---|\+\+\+) \S/

export function isDiff(text: string): boolean {
  const said = text.split('\n')
  return said.some((line) => hunkSign.test(line)) || said.filter((line) => fileSign.test(line)).length > 1
}

/** The lines after it. Null where it doesn't fit, or fits in several places. */
export function patched(lines: readonly string[], diff: string): string[] | null {
  const now = [...lines]
  const hunks = diff
    .replace(/\r/g, '')
    .split('\n')
    .filter((line) => !fileSign.test(line))
    .join('\n')
    .split(/^@@ .*?@@.*$/m)
    .map((hunk) => hunk.replace(/^\n|\n$/g, ''))
    .filter((hunk) => /^[+-]/m.test(hunk))
  for (const hunk of hunks) {
    const said = hunk.split('\n')
    const [old, fresh] = ['+', '-'].map((others) =>
      said.filter((line) => !line.startsWith(others)).map((line) => line.replace(/^[ +-]/, '')),
    ) as [string[], string[]]
    const places = now.flatMap((_, place) => (fits(now, place, old) ? place : []))
    if (old.length === 0 || places.length !== 1) return null
    now.splice(places[0]!, old.length, ...fresh)
  }
  return hunks.length > 0 ? now : null
}

const fits = (lines: readonly string[], place: number, old: readonly string[]) =>
  old.every((line, step) => lines[place + step]?.trimEnd() === line.trimEnd())

/** The whole file, from what came in its place: some models keep the numbers of its lines, or give back only a diff. */
export function wholeFrom(before: string, given: string): string | null {
  const lines = given.split('\n').map((line) => /^\s*(\d+)[:|](?: (.*)|(.*))$/.exec(line))
  const isNumbered = lines.length > 2 && lines.every((line, place) => Number(line?.[1]) === place + 1)
  if (isNumbered) return lines.map((line) => line![2] ?? line![3]!).join('\n')
  return isDiff(given) && !isDiff(before) ? (patched(before.split('\n'), given)?.join('\n') ?? null) : given
}
