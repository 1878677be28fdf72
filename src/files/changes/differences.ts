import { stretchesBetween } from '#rules/text-changes'

/** Two versions of one text have at least so much in common. */
const mostlySame = 0.6
const mostLines = 12

export interface Version {
  name: string
  text: string
}

/**
 * Where two versions of a text differ, for a model that can't be shown both in full: the passages that share a question's
 * words are seldom those that were changed. Empty for two different texts.
 */
export function differencesOf(old: Version, now: Version, room: number): string {
  const [before, after] = [old, now].map(({ text }) => text.split('\n').filter((line) => line.trim())) as [
    string[],
    string[],
  ]
  const stretches = stretchesBetween(before, after)
  const changed = stretches.reduce((sum, { old: [from, to] }) => sum + to - from, 0)
  const same = before.length - changed
  if (same < Math.max(before.length, after.length) * mostlySame) return ''
  if (stretches.length === 0) return `All ${same} lines are the same.`
  const told: string[] = []
  let left = room
  for (const { old: gone, now: come } of stretches) {
    const place = [
      `Behind “${(before[gone[0] - 1] ?? '').slice(0, 80)}”:`,
      ...linesOf(old.name, before.slice(...gone)),
      ...linesOf(now.name, after.slice(...come)),
    ].join('\n')
    left -= place.length + 2
    if (left < 0) break
    told.push(place)
  }
  const missing = stretches.length - told.length
  const end =
    missing > 0
      ? `${missing} more places differ, for which there is no room here.`
      : `All ${same} other lines are the same.`
  return [...told, end].join('\n\n')
}

function linesOf(name: string, lines: readonly string[]): string[] {
  if (lines.length === 0) return [`${name} has nothing there.`]
  const more = lines.length > mostLines ? [`(and ${lines.length - mostLines} more lines)`] : []
  return [`${name} says:`, ...lines.slice(0, mostLines), ...more]
}
