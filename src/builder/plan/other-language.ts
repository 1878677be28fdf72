import type { PlannedEntry } from '#builder/job/job-record'
import type { Language } from '#builder/plan/builds-with-plan'
import type { BuilderSays } from '#builder/says'
import { isSafePath } from '#rules/builds/project-paths'

const code = /\.(?:[cm]?[jt]sx?|py|php|rb|java|go|rs|cs|kt|swift)$/i

const languages: Readonly<Record<Language, { name: string; own: RegExp; ending: string }>> = {
  python: { name: 'Python', own: /\.py$/i, ending: '.py' },
  javascript: { name: 'JavaScript', own: /\.[cm]?jsx?$/i, ending: '.js' },
  typescript: { name: 'TypeScript', own: /\.[cm]?tsx?$/i, ending: '.ts' },
}

export const nameOf = (language: Language): string => languages[language].name

/** What lists the packages that a project needs. */
const lists = { 'package.json': 'requirements.txt', 'requirements.txt': 'package.json' } as const

/** Where a file stands in the other language. Null for what stays as it is. */
function pathIn(language: Language, path: string): string | null {
  const { own, ending } = languages[language]
  const [, folder = '', name = ''] = /^(.*\/)?([^/]*)$/.exec(path) ?? []
  const list = Object.hasOwn(lists, name) ? lists[name as keyof typeof lists] : null
  if (list) return (language === 'python') === (list === 'requirements.txt') ? folder + list : null
  if (!code.test(path) || own.test(path) || /\.d\.[cm]?ts$/i.test(path)) return null
  const end = /x$/i.test(path) && language !== 'python' ? `${ending}x` : ending
  return path.replace(code, end)
}

const longest = { file: 45_000, all: 600_000 }

export interface Conversion {
  manifest: PlannedEntry[]
  /** By the new path, the text that it is made of. */
  seedFiles: Record<string, string>
  /** Files that give way to their new ones, by their paths. */
  gone: string[]
  /** What stays in its own language, with the reason. */
  skipped: string[]
}

/** What is to be written so that a project speaks another language: a file for each of its own, and nothing else. */
export function conversionOf(
  files: readonly (readonly [path: string, text: string])[],
  language: Language,
  order: string,
  words: BuilderSays,
): Conversion {
  const { name } = languages[language]
  const there = new Set(files.map(([path]) => path))
  const desc = `Convert this file to ${name} — same functions, same behavior, same names where ${name} allows. The files that it imports are converted too, and keep their names but for the ending. The user instruction: ${order}`
  const found: Conversion = { manifest: [], seedFiles: {}, gone: [], skipped: [] }
  let total = 0
  for (const [from, text] of files) {
    const path = pathIn(language, from)
    if (!path || !text.trim()) continue
    const reason = !isSafePath(from)
      ? words('notConverted.unsafe')
      : there.has(path) || path in found.seedFiles
        ? words('notConverted.another', { path })
        : text.length > longest.file || total > longest.all
          ? words('notConverted.tooLarge')
          : ''
    if (reason) found.skipped.push(`${from} (${reason})`)
    else {
      total += text.length
      found.manifest.push({ path, desc, seed: true })
      found.seedFiles[path] = text
      found.gone.push(from)
    }
  }
  return found
}
