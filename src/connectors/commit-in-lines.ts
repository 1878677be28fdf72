/*
 * Turns a loosely typed commit record into plain text: either one line, or the whole commit under
 * that same line, with its diff held to a fixed length.
 */
import { listOf, recordOf } from '#rules/record'
import { cut, oneLine, textOf } from '#rules/text'

const longestDiff = 6000
const mostNamed = 100

/** "Fix the oven — Ann, 2026-01-02T03:04:05Z — abcdef1" */
export function commitLine({ sha, commit, message }: Record<string, unknown>): string {
  const { author, message: whole } = recordOf(commit)
  const { name, date } = recordOf(author)
  const about = [name, date].map(textOf).filter(Boolean).join(', ')
  // Parts that come out empty are dropped along with their dash, so a commit without author and
  // date gives "Fix the oven — abcdef1".
  return [cut(oneLine(textOf(message ?? whole).split('\n')[0] ?? ''), 200), about, textOf(sha).slice(0, 7)]
    .filter(Boolean)
    .join(' — ')
}

/** With its message and what it has changed. Where that is long, all files are named before the lines of the first ones. */
export function wholeCommit(told: Record<string, unknown>): string {
  const { commit, files } = told
  const changed = listOf(files).map((file) => {
    const { filename, status, additions, deletions, patch } = recordOf(file)
    return { name: `${filename} (${status}, +${additions} −${deletions})`, lines: textOf(patch) }
  })
  const diff = changed.map(({ name, lines }) => `${name}\n${lines}`).join('\n\n')
  const head = `${commitLine(told)}\n\n${textOf(recordOf(commit).message)}`
  if (diff.length <= longestDiff) return `${head}\n\n${diff}`
  const names = changed.slice(0, mostNamed).map(({ name }) => name)
  // With 130 changed files, 100 are named and this adds "(and 30 more)", while the heading in
  // `list` still counts all 130.
  const more = changed.length > mostNamed ? [`(and ${changed.length - mostNamed} more)`] : []
  const list = [`${changed.length} changed files:`, ...names, ...more].join('\n')
  return `${head}\n\n${list}\n\n${cut(diff, longestDiff)}\n(the first part of what has changed)`
}
