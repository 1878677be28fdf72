import { cleanText, textFrom } from '#operations/kit/read'
import { isSafePath } from '#rules/builds/project-paths'
import { isRecord, recordOf } from '#rules/record'

/** Whether files travel in a field: texts by their paths, or the text of one. */
const holdsFiles = ([name, held]: readonly [string, unknown]): boolean =>
  ['files', 'changedFiles', 'existingFiles'].includes(name) ||
  (['content', 'text'].includes(name) && typeof held === 'string')

const mostText = 5_000_000

/**
 * A copy that was shortened or masked, with its files whole again: a path like "src/password.ts" names no secret, and
 * a file that has lost its end would be stored like that. Null when they are too large to be handed on.
 */
export function withWholeFiles<Copy extends object>(copy: Copy, original: unknown): Copy | null {
  const files = Object.entries(recordOf(original)).filter(holdsFiles)
  const texts = files.flatMap(([, held]) => (isRecord(held) ? Object.values(held) : [held]))
  const size = texts.reduce((sum: number, text) => sum + textFrom(text).length, 0)
  const whole = files.map(([name, held]) => [name, isRecord(held) ? { ...held } : held])
  return size > mostText ? null : { ...copy, ...Object.fromEntries(whole) }
}

/** What is left to be cleaned, so that no limit of a copy counts the files of a project. */
export function withoutFiles(value: unknown): unknown {
  return isRecord(value) ? Object.fromEntries(Object.entries(value).filter((field) => !holdsFiles(field))) : value
}

/** A path that stays within its folder, or nothing. One that lost its end would be that of another file. */
export function relativePath(value: unknown): string {
  const path = cleanText(value, Number.POSITIVE_INFINITY).replaceAll('\\', '/')
  return path.length <= 1000 && !path.startsWith('./') && isSafePath(path) ? path : ''
}
