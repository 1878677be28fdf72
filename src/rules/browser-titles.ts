import { cut, oneLine, textOf } from '#rules/text'

const most = 120
/** A title is cut between two words, unless that would leave too little of it. */
const least = 40

/** What a task is called in lists. */
export function displayTitle107(instruction: unknown): string {
  const title = oneLine(textOf(instruction))
  if (title.length <= most) return title || 'Browse'
  const start = cut(title, most - 1)
  const space = start.lastIndexOf(' ')
  return `${start.slice(0, space > least ? space : undefined).trim()}…`
}
