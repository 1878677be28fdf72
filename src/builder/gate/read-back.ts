import type { BuildJob } from '#builder/job/job-record'
import { textOf } from '#rules/text'

const placeholder = /\b(?:TODO|FIXME)\b/
const filler = /\blorem ipsum\b/i
const comment = /\/\*[\s\S]*?\*\/|<!--[\s\S]*?-->|(?:^|\s)(?:\/\/|#)[^\n]*/g
/** These are empty on purpose. */
const markers = /(?:^|\/)(?:__init__\.py|\.[^/]+|py\.typed)$/

/** Reads once more what is handed over, as its user will. What it finds is told to the user, and holds nothing up. */
export function readBack116(job: BuildJob): { pass: boolean; issues: string[] } {
  const files = Object.entries(job.files ?? {}).map(([path, text]) => [path, textOf(text)] as const)
  if (files.length === 0) return { pass: false, issues: ['No files were delivered to read back.'] }
  const issues = files.flatMap(([path, text]) => contentIssue(job, path, text))
  return { pass: issues.length === 0, issues }
}

function contentIssue(job: BuildJob, path: string, text: string): string[] {
  if (!text.trim()) return markers.test(path) ? [] : [`${path}: the file is empty.`]
  if (job.binaryFiles116?.[path]) return []
  const notes = /\.(?:md|txt)$/i.test(path) ? [] : (text.match(comment) ?? [])
  const found = filler.exec(text)?.[0] ?? notes.map((note) => placeholder.exec(note)?.[0]).find(Boolean)
  return found ? [`${path}: placeholder or scratch content ("${found}").`] : []
}
