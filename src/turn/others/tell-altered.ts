import type { Message } from '#core/records'
import { state } from '#core/state'
import { whenOf } from '#core/when'
import { lifeLog98List } from '#memory/log/life-log'
import { entryNamed } from '#memory/log/life-sums'
import { literal } from '#rules/language/literal'
import { inQuotes } from '#rules/language/quotation-marks'
import { quoted } from '#rules/text'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { tellBeside } from '#turn/others/told-by-record'
import { turnSays } from '#turn/says'

// "Change that in my note", after a letter: what stood there and what stands there now is shown below the answer, whichever way it was altered. So neither a
// letter nor a model that obeys one changes anything of the user's own unseen.

/** All that is kept, by its id: what its user reads of it, line by line. */
export type Kept = ReadonlyMap<string, readonly string[]>

export function keptNow(said: string): Kept {
  const rows: readonly (readonly [id: string, ...texts: (string | undefined)[]])[] = [
    // No code of a secret note is told.
    ...state.notes74.filter(({ isSecret }) => !isSecret).map(({ id, title, text }) => [id, title, text] as const),
    ...state.goals104.list.map((one) => [one.id, one.title, one.description, one.timeframe] as const),
    ...state.tracked104.list.map(({ id, title, due }) => [id, title, due] as const),
    ...state.ideas105.list.map(({ id, title, body }) => [id, title, body] as const),
    ...lifeLog98List().map((one) => [one.id, `${one.date}: ${entryNamed(one, said)}`] as const),
    ...schedulerMirrorRead20().map(({ localId, rule, text }) => [localId, `${whenOf(rule, said)}: ${text}`] as const),
    ['facts', ...state.facts],
  ]
  return new Map(rows.map(([id, ...texts]) => [id, texts.join('\n').split('\n').map(bare).filter(Boolean)]))
}

const bare = (line: string): string => line.replace(/^\s*[-*•]\s+/, '').trim()

/** Below the line in which the app says what it has done. What was only added stands in that line, and what is gone as a whole is named there. */
export function tellAltered(line: Message, before: Kept, said: string): void {
  const says = turnSays(said)
  const now = keptNow(said)
  const told = [...before].flatMap(([id, was]) => {
    const is = now.get(id) ?? was
    const [gone, come] = [was.filter((one) => !is.includes(one)), is.filter((one) => !was.includes(one))]
    if (gone.length === 0 || [...gone, ...come].every((one) => line.content.includes(one))) return []
    const inMarks = (text: string, other: string) =>
      says.tongue === 'en' ? `“${shown(text, other)}”` : inQuotes(shown(text, other), says.tongue)
    if (come.length === 0) return says('altered.out', { what: gone.map((one) => inMarks(one, '')).join(', ') })
    // Of as many lines as before, each has its own.
    const pairs =
      gone.length === come.length ? gone.map((one, at) => [one, come[at]!]) : [[gone.join(', '), come.join(', ')]]
    return pairs.map(([old = '', next = '']) => `${inMarks(old, next)} → ${inMarks(next, old)}`)
  })
  if (told.length > 0) tellBeside(line, [...new Set(told)].join('\n\n'))
}

/** However long the line is, what is new in it stands in view. */
function shown(text: string, other: string): string {
  const at = Array.from(text).findIndex((sign, place) => sign !== Array.from(other)[place])
  const start = text.length > mostShown && at > mostShown / 2 ? text.lastIndexOf(' ', at - mostBefore) + 1 : 0
  const part = text.slice(start, start + mostShown)
  return literal(`${start > 0 ? '…' : ''}${quoted(part)}${start + part.length < text.length ? '…' : ''}`)
}
const mostShown = 200
const mostBefore = 40
