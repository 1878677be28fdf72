import { termsOf } from '#files/passages'
import { cut } from '#rules/text'

interface Found {
  path: string
  text: string
  score: number
}

const shown = { files: 24, lines: 4, letters: 160 }

/** Made from other files, or by a program: whoever means them names them. */
const derived =
  /(?:^|\/)(?:dist|build|out|vendor|coverage)\/|\.min\.\w+$|\.map$|(?:^|[/-])lock\.\w+$|(?:^|\/)[\w-]+\.lock$/i

/**
 * What a project holds, for whoever has to find the place that a request is about: the likeliest files first, each with
 * the lines in which its words stand, then the others by their names.
 */
export function outlineOf(
  files: readonly (readonly [path: string, text: string])[],
  request: string,
  room: number,
): string {
  const found = search(files, request)
  const known = new Set(found.map(({ path }) => path))
  const rest = files.flatMap(([path]) => (known.has(path) ? [] : path))
  const entries = [...found.map((file) => [file.path, ...linesIn(file, request)].join('\n')), ...rest]
  const lines: string[] = []
  let left = room
  for (const entry of entries) {
    if (entry.length + 1 > left) break
    left -= entry.length + 1
    lines.push(entry)
  }
  const more = entries.length - lines.length
  return [...lines, ...(more > 0 ? [`… and ${more} more`] : [])].join('\n')
}

function search(files: readonly (readonly [path: string, text: string])[], request: string): Found[] {
  const total = files.reduce((sum, [, text]) => sum + text.length, 0)
  const scores = new Float64Array(files.length)
  for (const term of termsOf(request, total)) {
    const pattern = new RegExp(term, 'gi')
    const counts = files.map(([path, text]) => (text.match(pattern)?.length ?? 0) + (path.match(pattern) ? 5 : 0))
    const holding = counts.filter((count) => count > 0).length
    // A word of nearly every file tells nothing.
    const weight = Math.log((files.length - holding + 0.5) / (holding + 0.5) + 1)
    for (const [place, count] of counts.entries()) scores[place]! += (count / (count + 1)) * weight
  }
  return files
    .map(([path, text], place) => ({ path, text, score: scores[place]! * (derived.test(path) ? 0.3 : 1) }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .slice(0, shown.files)
}

function linesIn({ text }: Found, request: string): string[] {
  const terms = termsOf(request, text.length).map((term) => new RegExp(term, 'i'))
  const lines = text.split(/\r?\n/).map((line, place) => {
    const score = terms.reduce((sum, term) => sum + (term.test(line) ? term.source.length : 0), 0)
    return { place, score, shown: `  ${place + 1}| ${cut(line.trim(), shown.letters)}` }
  })
  return lines
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score || one.place - other.place)
    .slice(0, shown.lines)
    .sort((one, other) => one.place - other.place)
    .map((line) => line.shown)
}
