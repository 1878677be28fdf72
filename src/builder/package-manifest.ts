import type { BuildJob, PlannedEntry } from '#builder/job-record'

// A Node project always has a "package.json" that is valid and starts: it is written here, never by a model.

const packageFile = /(?:^|\/)package\.json$/i
/** What the user has brought along stays theirs. */
const isPackage = ({ path, seed }: PlannedEntry) => packageFile.test(path) && !seed
const script = /\.m?js$/i
const program = /(?:^|\/)(?:index|main|server|app|bot)\.m?js$/i
/** A page has scripts too, but none that is called so. */
const server = /(?:^|\/)(?:server|bot)\.m?js$/i
const nodeWords = /(?<![\w-])(?:node\.js|nodejs|npm|baileys|express|whatsapp bot)(?![\w-])/i

/** Has the plan of a Node project name its package file, and marks that as one which no model writes. */
export function ensurePackageJson(job: BuildJob, spec: string = job.specText20 ?? ''): void {
  const { manifest = [], files = {} } = job
  // An update changes what is there already, and nothing else.
  if (manifest.length === 0 || job.fileScope98?.mode === 'exact' || job.iterateRequest) return
  const paths = [...manifest.map(({ path }) => path), ...Object.keys(files)]
  if (manifest.some(isPackage)) {
    job.manifest = manifest.map((entry) => (isPackage(entry) ? { ...entry, generated: 'package' } : entry))
  } else if (isNodeProject(paths, spec) && !paths.some((path) => packageFile.test(path))) {
    const entry = { path: 'package.json', desc: 'project manifest (added by Vexora)', generated: 'package' } as const
    job.manifest = [entry, ...manifest]
  }
}

/** It runs on a computer, and not in a browser alone. */
export function isNodeProject(paths: readonly string[], spec: string): boolean {
  const scripts = paths.filter((path) => script.test(path))
  if (scripts.length === 0) return false
  if (nodeWords.test(spec)) return true
  if (paths.some((path) => /\.html?$/i.test(path))) return scripts.some((path) => server.test(path))
  return scripts.length > 1 || scripts.some((path) => program.test(path))
}

const mark = 'built with Vexora'

/** A package file that stands here only because the plan named one. */
export const isOwnPackage = (text: string): boolean => text.includes(mark)

export function packageJsonContent({ manifest = [], projectName = '' }: BuildJob, spec: string): string {
  const paths = manifest.map(({ path }) => path)
  const entry =
    paths.find((path) => /(?:^|\/)(?:index|main)\.m?js$/i.test(path)) ??
    paths.find((path) => script.test(path)) ??
    'index.js'
  const dependencies = packagesIn(spec)
  const content = {
    name: packageName(projectName),
    version: '1.0.0',
    description: `${projectName || 'project'} — ${mark}`,
    main: entry,
    scripts: { start: `node ${entry}` },
    ...(dependencies.size > 0 && { dependencies: Object.fromEntries(dependencies) }),
  }
  return JSON.stringify(content, null, 2)
}

function packageName(project: string): string {
  const name = project
    .toLowerCase()
    .replace(/[^a-z0-9\-_ ]/g, '')
    .trim()
    .replace(/ +/g, '-')
    .replace(/^-+|-+$/g, '')
  return name || 'project'
}

const scoped = /(["'`])(@[a-z0-9][a-z0-9-]*\/[a-z0-9][a-z0-9-]*)\1/gi
const installed = /\bnpm (?:install|i) +([\w@/-]+)/gi

/** Each package that the description names, with its version. The first mention counts. */
function packagesIn(spec: string): Map<string, string> {
  const found = new Map<string, string>()
  for (const match of spec.matchAll(scoped)) {
    const name = match[2]!
    const end = match.index + match[0].length
    const version = /\d+\.\d+\.\d+/.exec(spec.slice(end, end + 20))?.[0]
    if (!found.has(name)) found.set(name, version ? `^${version}` : 'latest')
  }
  for (const [, named = ''] of spec.matchAll(installed)) {
    const name = named.replace(/(?<=.)@.*$/, '')
    if (/^@?[\w/-]*\w$/.test(name) && !name.startsWith('-') && !found.has(name)) found.set(name, 'latest')
  }
  return found
}
