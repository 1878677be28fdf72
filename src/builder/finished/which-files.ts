import { buildLog } from '#builder/job/activity'
import type { BuildJob, FileScope } from '#builder/job/job-record'
import { explicitFilesOf96, type Manifest } from '#builder/plan/files-in-plan'
import { canonicalPath, comparedPath, isSafePath } from '#rules/builds/project-paths'
import { begunLarge } from '#rules/text'
import { saying, sayingOf, signsOf } from '#wishes/patterns'

/** The user wants all of it, so no file that the request names narrows it down. */
export function isFullScope96(text: string): boolean {
  return /\b(?:full|complete|entire|whole)\s+(?:project|app|bot|site|website|web app|application|files|structure|thing)\b/i.test(
    text,
  )
}

/** Who names files wants these changed and no others, unless they ask for all of the project. */
export function scopeRule54(instruction: string): FileScope | null {
  if (isFullScope96(instruction)) return null
  const paths = explicitFilesOf96(instruction)
  return paths.length > 0 ? { mode: 'explicit', paths, locked: true } : null
}

/** "On the page", and not "in page.html" */
const onPage = new RegExp(`(?<!\\p{L})(?:${sayingOf('onPage')})(?!\\p{L}|\\.\\w)|${signsOf('onPage')}`, 'iu')
const makes = new RegExp(`(?:${saying('makesFile').source})[^.,;\\n，。]{0,30}$`, 'iu')
const reads = new RegExp(`(?<!\\p{L})(?:${sayingOf('from')})\\s+["'\`“„]?$`, 'iu')

/**
 * Whether a change concerns just the files that it names. "Take the list from items.json and show it on the page" is for the page
 * too, and a file that isn't there, nor is to be made, is called otherwise or has to be looked for.
 */
export function namesAllFiles(request: string, paths: readonly string[], there: readonly string[]): boolean {
  const isThere = (path: string) => there.some((one) => comparedPath(one) === comparedPath(path))
  const isToBeMade = (path: string) => {
    const before = request.slice(0, request.toLowerCase().indexOf(path.toLowerCase()))
    return makes.test(before) && !reads.test(before)
  }
  return !onPage.test(request) && paths.every((path) => isThere(path) || isToBeMade(path))
}

/** Exactly the files of a plan. */
export function scopeOf(files: readonly { path: string }[]): FileScope {
  return { mode: 'explicit', paths: files.map(({ path }) => path), locked: true }
}

export function resolvePassScope20(
  instruction: string,
  passKind: 'fresh' | 'update' | 'repair',
  job: BuildJob,
): FileScope | null {
  if (passKind === 'repair') return job.scope20 ?? null
  return job.convertLang ? null : scopeRule54(instruction)
}

/** False for a file that the user has left out of what is to be changed. */
export function scopeAllows20(job: BuildJob, path: string): boolean {
  if (!job.scope20 && !job.convertLang && job.specText20) job.scope20 = scopeRule54(job.specText20)
  const { scope20: scope, manifest } = job
  if (!scope?.locked) return true
  const wanted = comparedPath(path)
  // Our own code writes it from the plan.
  const isPackage = wanted === 'package.json' && manifest?.some((entry) => comparedPath(entry.path) === wanted)
  return isPackage || scope.paths.some((named) => comparedPath(named) === wanted)
}

/** Cuts what a model has planned to the files that the user has named. */
export function clampManifest23<Plan extends Manifest | null | undefined>(job: BuildJob, plan: Plan): Plan {
  if (!plan?.files.length) return plan
  job.clampSkip24 = null
  const scope = job.convertLang || !job.specText20 ? null : scopeRule54(job.specText20)
  if (!scope) return plan
  const named = [...new Set(scope.paths.map(canonicalPath))]
  const letGo = (reason: string, files: Manifest['files']): Plan => {
    plan.files = files
    delete plan.scoped96
    job.clampSkip24 = reason
    buildLog(job, '⚠️', clampSkipLine54(job))
    return plan
  }
  if (!named.every(isSafePath)) {
    return letGo(
      'unsafe-path',
      plan.files.filter(({ path }) => isSafePath(path)),
    )
  }
  const keyOf = (path: string) => canonicalPath(path).toLowerCase()
  if (firstBy(named, keyOf).length < named.length) {
    return letGo(
      'case-collision',
      firstBy(plan.files, ({ path }) => keyOf(path)),
    )
  }
  plan.files = named.map((path) => {
    const planned = plan.files.find((entry) => keyOf(entry.path) === keyOf(path))
    return { path, desc: planned?.desc ?? 'The file the user asked for' }
  })
  plan.scoped96 = named
  if (job.previousProject21?.projectName && plan.project) {
    plan.project = ownName(plan.project, job.previousProject21.projectName, job.specText20!)
  }
  return plan
}

/** Without those whose key stood there before. */
function firstBy<T>(list: readonly T[], keyOf: (one: T) => string): T[] {
  const seen = new Set<string>()
  return list.filter((one) => seen.size < seen.add(keyOf(one)).size)
}

const wordsOf = (name: string) => name.split(/[^a-z0-9]+/i).filter((word) => word.length >= 3)
const deliverable = 'bot|app|cli|tool|project|site|service|api'
const word = String.raw`[a-z][\w-]*`
const named = [
  new RegExp(String.raw`\bfor an? (${word}(?: ${word})?) (${deliverable})\b`, 'i'),
  new RegExp(String.raw`\b(${word}(?: ${word})?) (${deliverable})\b`, 'i'),
]

/** A model likes to carry on with the name of the project before. */
function ownName(planned: string, previous: string, instruction: string): string {
  const earlier = new Set(wordsOf(previous.toLowerCase()))
  const isForeign = (one: string) =>
    earlier.has(one.toLowerCase()) && !instruction.toLowerCase().includes(one.toLowerCase())
  const words = wordsOf(planned)
  if (!words.some(isForeign)) return planned
  for (const pattern of named) {
    const [, about = '', kind = ''] = pattern.exec(instruction) ?? []
    if (kind) return [...about.split(/[\s-]+/), kind.toLowerCase()].map(begunLarge).join('')
  }
  const own = words.filter((one) => !isForeign(one))
  return own.map(begunLarge).join('') || planned
}

/** What the user is told of a plan that could not be cut to what they named. */
export function clampSkipLine54({ clampSkip24: reason }: BuildJob): string {
  return reason ? `Scope clamp disengaged: ${reason.replace('-', ' ')} — files outside the locked set were allowed` : ''
}

/** Nothing but what the user asked for is handed over. */
export function scopeGate98(job: BuildJob): void {
  const { fileScope98: scope, files } = job
  if (scope?.mode !== 'exact' || !files) return
  const wanted = new Set(scope.paths.map(comparedPath))
  const others = Object.keys(files).filter((path) => !wanted.has(comparedPath(path)))
  for (const path of others) delete files[path]
  if (others.length > 0) job.scopeKept98 = [...(job.scopeKept98 ?? []), ...others]
}
