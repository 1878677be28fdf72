import { listOf, recordOf } from '#rules/record'
import { cut, oneLine, textOf } from '#rules/text'

const longestDiff = 6000

/** "Fix the oven — Ann, 2026-01-02T03:04:05Z — abcdef1" */
export function commitLine({ sha, commit, message }: Record<string, unknown>): string {
  const { author, message: whole } = recordOf(commit)
  const { name, date } = recordOf(author)
  const about = [name, date].map(textOf).filter(Boolean).join(', ')
  return [cut(oneLine(textOf(message ?? whole).split('\n')[0] ?? ''), 200), about, textOf(sha).slice(0, 7)]
    .filter(Boolean)
    .join(' — ')
}

/** With its message and what it has changed, as far as there is room. */
export function wholeCommit(told: Record<string, unknown>): string {
  const { commit, files } = told
  const changed = listOf(files).map((file) => {
    const { filename, status, additions, deletions, patch } = recordOf(file)
    return `${filename} (${status}, +${additions} −${deletions})\n${textOf(patch)}`
  })
  const diff = changed.join('\n\n')
  const note = diff.length > longestDiff ? `\n(the first part of ${changed.length} changed files)` : ''
  return `${commitLine(told)}\n\n${textOf(recordOf(commit).message)}\n\n${cut(diff, longestDiff)}${note}`
}
