import { cut, oneLine, textOf } from '#rules/text'

const most = 120
/** A title is cut between two words, unless that would leave too little of it. */
const least = 40

const renaming = /^\s*rename the browser task (job107-[a-z\d]+-[a-z\d]+) ".*" to (?:— ?)?([^\s—].*)$/is

/** "Rename the browser task job107-… "Find boats" to — Boats": the history begins it, and the user ends it. */
export function taskRenamed(text: string): { id: string; title: string } | null {
  const [, id = '', title = ''] = renaming.exec(text) ?? []
  return id ? { id, title: title.trim() } : null
}

/** What a task is called in lists. */
export function displayTitle107(instruction: unknown): string {
  const title = oneLine(textOf(instruction))
  if (title.length <= most) return title || 'Browse'
  const start = cut(title, most - 1)
  const space = start.lastIndexOf(' ')
  return `${start.slice(0, space > least ? space : undefined).trim()}…`
}
