import type { BuildJob } from '#builder/job/job-record'
import { literal } from '#rules/language/literal'

/** Signs that Markdown would take for its own, as in "__init__.py". Between letters an underscore means nothing there. */
const marks = /(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])|[*`~[\]<\\]/gu

/** Names of files as they are, in a text that is read as Markdown. */
export function shown(names: string | readonly string[]): string {
  return (typeof names === 'string' ? names : names.join(', ')).replace(marks, '\\$&')
}

/**
 * What a project is called in a sentence. "A website for my bakery", as its user calls it, is one for theirs, while "My Day" and
 * "Capitals" are names.
 */
export function named({ projectName = '' }: BuildJob): { name: string; yours: string } {
  const name = literal(projectName)
  return { name, yours: /^\p{Lu}/u.test(name) ? `app “${name}”` : name.replace(/\b(?:my|our)\b/gi, 'your') }
}
