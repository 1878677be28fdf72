import { folderOf, projectFile } from '#builder/delivery/assets'
import type { BuildJob } from '#builder/job-record'
import { textOf } from '#rules/text'

const placeholder = /\b(?:TODO|FIXME)\b/
const filler = /\blorem ipsum\b/i
const comment = /\/\*[\s\S]*?\*\/|<!--[\s\S]*?-->|(?:^|\s)(?:\/\/|#)[^\n]*/g
/** These are empty on purpose. */
const markers = /(?:^|\/)(?:__init__\.py|\.[^/]+|py\.typed)$/
const withScheme = /^(?:[a-z][a-z\d+.-]*:|\/\/|#|$)/i
/** Filled in by a server or a script. */
const filledIn = /\{\{|\{%|<[%?]|\$\{/

/**
 * Reads once more what is handed over, as its user will. What it finds is told to the user, and holds nothing up: a
 * link to a page that comes later is no broken project.
 */
export function readBack116(job: BuildJob): { pass: boolean; issues: string[] } {
  const files = Object.entries(job.files ?? {}).map(([path, text]) => [path, textOf(text)] as const)
  if (files.length === 0) return { pass: false, issues: ['No files were delivered to read back.'] }
  const issues = [
    ...files.flatMap(([path, text]) => contentIssue(job, path, text)),
    ...files.flatMap(([path, text]) => (/\.html?$/i.test(path) ? linkIssues(job, path, text) : [])),
    ...files.flatMap(([path, text]) => (/\.css$/i.test(path) ? styleIssues(job, path, text) : [])),
  ]
  return { pass: issues.length === 0, issues }
}

function contentIssue(job: BuildJob, path: string, text: string): string[] {
  if (!text.trim()) return markers.test(path) ? [] : [`${path}: the file is empty.`]
  if (job.binaryFiles116?.[path]) return []
  const notes = /\.(?:md|txt)$/i.test(path) ? [] : (text.match(comment) ?? [])
  const found = filler.exec(text)?.[0] ?? notes.map((note) => placeholder.exec(note)?.[0]).find(Boolean)
  return found ? [`${path}: placeholder or scratch content ("${found}").`] : []
}

const linked: readonly (readonly [elements: string, attribute: string])[] = [
  ['a[href], area[href], link[href]', 'href'],
  ['img[src], script[src], source[src], audio[src], video[src], iframe[src]', 'src'],
]

function linkIssues(job: BuildJob, path: string, text: string): string[] {
  // The browser would report each style sheet as one that our own page may not have.
  const page = new DOMParser().parseFromString(text.replace(/<style\b[^>]*>[\s\S]*?<\/style\s*>/gi, ''), 'text/html')
  const links = linked.flatMap(([elements, attribute]) =>
    Array.from(page.querySelectorAll(elements), (element) => element.getAttribute(attribute)!.trim()),
  )
  return [...new Set(links)].flatMap((link) => {
    if (filledIn.test(link) || link === '/') return []
    if (/^(?:https?:)?\/\//i.test(link)) {
      return URL.canParse(link, 'https://x') ? [] : [`${path}: the link "${link}" is not a well-formed address.`]
    }
    const isThere = withScheme.test(link) || projectFile(job, folderOf(path), link) !== null
    return isThere ? [] : [`${path}: the link "${link}" points at a file that was not delivered.`]
  })
}

function styleIssues(job: BuildJob, path: string, text: string): string[] {
  const references = Array.from(text.matchAll(/url\(\s*["']?([^"')]+)["']?\s*\)/gi), ([, reference]) => reference!)
  return [...new Set(references.map((reference) => reference.trim()))].flatMap((reference) =>
    withScheme.test(reference) || projectFile(job, folderOf(path), reference) !== null
      ? []
      : [`${path}: the reference "${reference}" points at a file that was not delivered.`],
  )
}
