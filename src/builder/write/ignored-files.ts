import type { Chat } from '#core/records'
import { textOf } from '#rules/text'
import { wildcardMatches } from '#rules/wildcards'

/** What belongs to no project, whatever its own lists say. */
const always = ['node_modules/', '.git/']

/** The patterns of a build's own lists. A line that takes something out again is passed over. */
export function readIgnore131(job: Chat['buildJob'] | null | undefined): string[] {
  const files = (job?.files ?? {}) as Record<string, unknown>
  const lines = ['.gitignore', '.ignore'].flatMap((path) => {
    return Object.hasOwn(files, path) ? textOf(files[path]).split('\n') : []
  })
  return [...always, ...lines.map((line) => line.trim()).filter((line) => line && !/^[#!]/.test(line))]
}

export function isIgnored131(path: string, patterns: readonly string[]): boolean {
  const file = textOf(path).replace(/^\.\//, '')
  return file !== '' && patterns.some((pattern) => covers(textOf(pattern).trim(), file))
}

function covers(pattern: string, file: string): boolean {
  if (!pattern || /^[#!]/.test(pattern)) return false
  const bare = pattern.replace(/\/$/, '').replace(/^\//, '')
  if (!bare) return false
  if (pattern.endsWith('/') || !bare.includes('*')) return file === bare || file.startsWith(`${bare}/`)
  return [file, file.slice(file.lastIndexOf('/') + 1)].some((path) => wildcardMatches(bare, path, /\//))
}
