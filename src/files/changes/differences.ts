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
  return differing(old, now, room, linesOf) || differing(old, now, room, sentencesOf)
}

const linesOf = (text: string) => text.split('\n').filter((line) => line.trim())

/** In a new edition with another margin, each line ends elsewhere. */
const sentencesOf = (text: string) =>
  text
    .replace(/^\[(?:PDF|Page) .*\]$/gm, '')
    .replace(/\s+/g, ' ')
    .trim()
    .split(/(?<=\p{L}{2}[.!?;:]) |(?<=[。！？；])/u)
    .filter(Boolean)

function differing(old: Version, now: Version, room: number, partsOf: (text: string) => string[]): string {
  const [before, after] = [partsOf(old.text), partsOf(now.text)]
  const stretches = stretchesBetween(before, after)
  const changed = stretches.reduce((sum, { old: [from, to] }) => sum + to - from, 0)
  const same = before.length - changed
  if (same < Math.max(before.length, after.length) * mostlySame) return ''
  if (stretches.length === 0) return `All ${same} lines are the same.`
  const places: string[] = []
  let left = room
  for (const { old: gone, now: come } of stretches) {
    const place = [
      `Behind “${(before[gone[0] - 1] ?? '').slice(0, 80)}”:`,
      ...told(old.name, before.slice(...gone)),
      ...told(now.name, after.slice(...come)),
    ].join('\n')
    left -= place.length + 2
    if (left < 0) break
    places.push(place)
  }
  const missing = stretches.length - places.length
  const end =
    missing > 0
      ? `${missing} more places differ, for which there is no room here.`
      : `All ${same} other lines are the same.`
  return [...places, end].join('\n\n')
}

function told(name: string, lines: readonly string[]): string[] {
  if (lines.length === 0) return [`${name} has nothing there.`]
  const more = lines.length > mostLines ? [`(and ${lines.length - mostLines} more lines)`] : []
  return [`${name} says:`, ...lines.slice(0, mostLines), ...more]
}
