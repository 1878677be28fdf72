import { stretchesBetween } from '#files/line-edits'

/** So many lines are shown as they were and as they are. */
const mostShown = 12
const widest = 160

/** What has become of a file, seen in what it says before and after: nobody has to take a model's word for it. */
export interface Report {
  /** Most of it is new. */
  isRewritten: boolean
  /** The lines that differ, for the message. */
  text: string
}

export function reportOf(before: readonly string[], after: readonly string[]): Report {
  const said: string[] = []
  let [gone, put] = [0, 0]
  for (const { old, now } of stretchesBetween(before, after)) {
    const [was, is] = [before.slice(...old), after.slice(...now)]
    for (let place = 0; place < Math.max(was.length, is.length); place += 1) {
      const [one, other] = [was[place], is[place]]
      if (one === other || !(one?.trim() || other?.trim())) continue
      const from = one !== undefined && other !== undefined ? differenceOf(one, other) : 0
      if (one?.trim()) gone += said.push(`- ${around(one, from)}`) && 1
      if (other?.trim()) put += said.push(`+ ${around(other, from)}`) && 1
    }
  }
  const full = before.filter((line) => line.trim()).length
  const isRewritten = full > 2 && gone > full / 2
  if (said.length <= mostShown) return { isRewritten, text: block(said) }
  const count = (lines: number) => `${lines.toLocaleString('en-US')} line${lines === 1 ? '' : 's'}`
  return { isRewritten, text: `${count(gone)} of ${full.toLocaleString('en-US')} gave way to ${count(put)}.` }
}

function differenceOf(one: string, other: string): number {
  let same = 0
  while (same < one.length && one[same] === other[same]) same += 1
  return same
}

/** Of a long paragraph the words where it differs. */
function around(line: string, at: number): string {
  if (line.length <= widest) return line
  const start = at < widest / 2 ? 0 : line.lastIndexOf(' ', at - widest / 4) + 1
  const shown = line.slice(start, start + widest)
  return `${start > 0 ? '…' : ''}${shown}${start + widest < line.length ? '…' : ''}`
}

/** With a fence that is longer than any in it. */
function block(lines: readonly string[]): string {
  const longest = Math.max(2, ...lines.flatMap((line) => line.match(/`+/g) ?? []).map(({ length }) => length))
  const fence = '`'.repeat(longest + 1)
  return lines.length > 0 ? `${fence}diff\n${lines.join('\n')}\n${fence}` : ''
}
