import { deadEndsIn } from '#builder/check/dead-ends'
import { missingImports, treeOf } from '#builder/check/script-check'
import type { BuildJob, PlannedEntry } from '#builder/job/job-record'
import { failForget20 } from '#builder/job/job-status'
import type { Run } from '#builder/run-build'
import { writeRun } from '#builder/write/write-all-files'
import { missingRefs } from '#rules/builds/missing-files'
import { isSafePath, joined } from '#rules/builds/project-paths'
import { fuzzyFileCands100 } from '#rules/language/spelling'
import { textOf } from '#rules/text'

/** What was forgotten may have forgotten something itself. */
const mostRounds = 2
const mostFiles = 6
const mostPages = 3

/**
 * Small models plan a page and a script, and then the page loads a style sheet as well. Whoever has the page mended gets
 * a poorer one: the file that nobody had thought of is written, like the others.
 */
export async function writeForgotten(run: Run): Promise<void> {
  const { job } = run
  for (let round = 0; round < mostRounds && run.isWanted(); round += 1) {
    const files = forgotten(job).filter(({ path }) => !run.tried.has(path))
    if (files.length === 0) return
    job.manifest = [...(job.manifest ?? []), ...files]
    if (job.scope20?.locked) job.scope20.paths = [...job.scope20.paths, ...files.map(({ path }) => path)]
    await writeRun(run)
    if (run.isWanted()) letGo(job, files)
  }
}

/** Nobody has asked for them, so what can't be written holds nothing up. */
function letGo(job: BuildJob, files: readonly PlannedEntry[]): void {
  const lost = files.flatMap(({ path }) => (Object.hasOwn(job.files ?? {}, path) ? [] : [path]))
  for (const path of lost) failForget20(job, path)
  job.manifest = job.manifest?.filter(({ path }) => !lost.includes(path))
  job.failed = job.failed?.filter((path) => !lost.includes(path))
}

/** The files that others load or link to, and nobody has planned. Where the user has named all files, or brought them, there are none. */
export function forgotten(job: BuildJob): PlannedEntry[] {
  const { files = {}, manifest = [], binaryFiles116: binary = {}, written20: written = {} } = job
  const isWhole = manifest.length > 0 && manifest.every(({ path }) => Object.hasOwn(files, path))
  if (!isWhole || job.zipSeed || job.editSeed || job.treeSeed || job.fileScope98) return []
  const tree = treeOf(files)
  const found = new Map<string, string>()
  for (const [from, content] of Object.entries(files)) {
    if (binary[from] || !written[from]) continue
    const text = textOf(content)
    const named = PAGE.test(from)
      ? [...missingRefs(from, text, tree.has), ...linksOf(job, from, text)].map((ref) => placeOf(from, ref))
      : missingImports(from, text, tree)
    for (const path of named) {
      if (writable.test(path) && isSafePath(path) && !isMisnamed(job, path, from)) found.set(path, from)
    }
  }
  const pages = [...found.keys()].filter((path) => PAGE.test(path))
  // Whoever links to so many has only filled a menu.
  if (pages.length > mostPages) for (const path of pages) found.delete(path)
  const planned = Array.from(found, ([path, from]) => ({ path, desc: `named by ${from}, which it has to fit` }))
  return planned.slice(0, mostFiles)
}

const PAGE = /\.html?$/i
const writable = /\.(?:html?|css|[cm]?jsx?|tsx?|json)$/i

const linksOf = (job: BuildJob, from: string, text: string) =>
  deadEndsIn(job, from, text).flatMap(({ kind, ref }) => (kind === 'link' ? [ref] : []))

/** What begins with "/" lies beside the page, unless a server fills that in from a folder of its own. */
function placeOf(page: string, ref: string): string {
  const folders = page.split('/').slice(0, -1)
  const isFilledIn = ref.startsWith('/') && /^(?:templates|views)$/.test(folders.at(-1) ?? '')
  return joined(isFilledIn ? folders.slice(0, -1) : folders, ref.split(/[?#]/, 1)[0]!)
}

/** The file is there, and was called otherwise: the one that loads it is wrong. */
function isMisnamed({ files = {} }: BuildJob, path: string, from: string): boolean {
  const ending = /\.\w+$/.exec(path)![0]
  const others = Object.keys(files).filter((other) => other !== from && other.endsWith(ending))
  if (fuzzyFileCands100(path, others).length > 0) return true
  const nameOf = (other: string) => other.split('/').at(-1)!
  const isLoaded = (other: string) =>
    Object.entries(files).some(([at, text]) => at !== other && textOf(text).includes(nameOf(other)))
  return PAGE.test(from) && others.some((other) => nameOf(other) !== 'index.html' && !isLoaded(other))
}
