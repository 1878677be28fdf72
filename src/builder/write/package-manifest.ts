import { entryOf, isTest, packagePath } from '#builder/check/programs'
import { importsOf, packageOf } from '#builder/check/script-check'
import { folderOf } from '#builder/delivery/assets'
import type { BuildJob, PlannedEntry } from '#builder/job/job-record'
import { holdsOthersWords, wordsOfUser } from '#chats/others-words'
import type { Chat } from '#core/records'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

// A Node project always has a "package.json" that is valid and starts: it is written here, never by a model.

const packageFile = /(?:^|\/)package\.json$/i
/** What the user has brought along stays theirs. */
const isPackage = ({ path, seed }: PlannedEntry) => packageFile.test(path) && !seed
const script = /\.[cm]?js$/i
const program = /(?:^|\/)(?:index|main|server|app|bot)\.[cm]?js$/i
/** A page has scripts too, but none that is called so. */
const server = /(?:^|\/)(?:server|bot)\.[cm]?js$/i
const nodeWords = /(?<![\w-])(?:node\.js|nodejs|npm|baileys|express|whatsapp bot)(?![\w-])/i
/** Only their tools know how such a project is put together, so its package file is written like any other. */
const isCompiled = /\.(?:tsx?|jsx|vue|svelte)$|\.config\.\w+$/i

/**
 * Has the plan of a Node project name its package file, and marks that as one which no model writes. It comes last, when
 * all that it speaks of is there.
 */
export function ensurePackageJson(job: BuildJob, spec: string = job.specText20 ?? ''): void {
  const { manifest = [], files = {} } = job
  // An update changes what is there already, and nothing else.
  if (manifest.length === 0 || job.fileScope98?.mode === 'exact' || job.iterateRequest) return
  const paths = [...manifest.map(({ path }) => path), ...Object.keys(files)]
  if (paths.some((path) => isCompiled.test(path))) return
  const others = manifest.filter((entry) => !isPackage(entry))
  const planned = manifest.filter(isPackage).map((entry) => ({ ...entry, generated: 'package' }) as const)
  if (planned.length > 0) job.manifest = [...others, ...planned]
  else if (isNodeProject(paths, spec) && !paths.some((path) => packageFile.test(path))) {
    const entry = { path: 'package.json', desc: 'project manifest (added by Vexora)', generated: 'package' } as const
    job.manifest = [...others, entry]
  }
}

/** It runs on a computer, and not in a browser alone. */
function isNodeProject(paths: readonly string[], spec: string): boolean {
  const scripts = paths.filter((path) => script.test(path))
  if (scripts.length === 0) return false
  if (nodeWords.test(spec)) return true
  if (paths.some((path) => /\.html?$/i.test(path))) return scripts.some((path) => server.test(path))
  return scripts.length > 1 || scripts.some((path) => program.test(path))
}

const mark = 'built with Vexora'

/** One that was written here, and may be written anew. */
export const isOwnPackage = (about: Record<string, unknown>): boolean => textOf(about.description).includes(mark)

/** What a project's scripts say of it. An earlier one keeps what others have written into it. */
export function packageJsonContent(job: BuildJob, spec: string, before: Record<string, unknown> = {}): string {
  const { manifest = [], projectName = '' } = job
  const files = { ...Object.fromEntries(manifest.map(({ path }) => [path, ''])), ...job.files }
  const folder = folderOf(packagePath(files) ?? '')
  const entry = entryOf(files, folder)?.slice(folder ? folder.length + 1 : 0) ?? 'index.js'
  const { start = '', test } = recordOf(before.scripts)
  const isOurs = !start || start === `node ${textOf(before.main)}`
  const tests = testedWith(files)
  const dependencies = { ...dependenciesOf(files, spec), ...recordOf(before.dependencies) }
  const devDependencies = { ...(tests?.needs && { [tests.needs]: 'latest' }), ...recordOf(before.devDependencies) }
  const some = (name: string, list: object) => Object.keys(list).length > 0 && { [name]: list }
  const content = {
    name: packageName(projectName),
    version: '1.0.0',
    description: `${projectName || 'project'} — ${mark}`,
    ...before,
    main: isOurs ? entry : before.main,
    ...(usesModulesAlone(files) && { type: 'module' }),
    scripts: {
      ...recordOf(before.scripts),
      start: isOurs ? `node ${entry}` : start,
      ...(test || tests ? { test: test ?? tests?.command } : {}),
    },
    ...some('dependencies', dependencies),
    ...some('devDependencies', devDependencies),
  }
  return JSON.stringify(content, null, 2)
}

type Files = Readonly<Record<string, string>>

const scriptsOf = (files: Files) => Object.entries(files).filter(([path]) => script.test(path))

/** The program that runs a project's tests. Node.js has one of its own, which wants nothing installed. */
function testedWith(files: Files): { command: string; needs?: string } | null {
  const tests = scriptsOf(files).filter(([path]) => isTest(path))
  if (tests.length === 0) return null
  const text = tests.map(([, content]) => content).join('\n')
  if (/["']vitest["']/.test(text)) return { command: 'vitest run', needs: 'vitest' }
  if (/["']node:test["']/.test(text) || !/^\s*(?:describe|test|it)\s*\(/m.test(text)) return { command: 'node --test' }
  return /\bexpect\s*\(/.test(text) ? { command: 'jest', needs: 'jest' } : { command: 'mocha', needs: 'mocha' }
}

/** A browser's script may import while the server requires, and "module" would break that. */
export function usesModulesAlone(files: Files): boolean {
  const texts = scriptsOf(files).flatMap(([path, text]) => (/\.[cm]js$/i.test(path) ? [] : [text]))
  return (
    texts.some((text) => /^\s*(?:import|export)\s/m.test(text)) &&
    !texts.some((text) => /\brequire\s*\(|\bmodule\.exports\b/.test(text))
  )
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

/**
 * What is installed runs at once on the user's computer. So of packages that no code takes in they alone say which, and no text that was
 * pasted or attached.
 */
export const namesPackages = (chat: Chat, spec: string): string =>
  holdsOthersWords(chat) ? wordsOfUser(chat.messages).join('\n') : spec

const scoped = /(["'`])(@[a-z0-9][a-z0-9-]*\/[a-z0-9][a-z0-9-]*)\1/gi
const installed = /\bnpm (?:install|i) +([\w@/-]+)/gi

/** What the scripts take in, and each package that the description names, with its version. The first mention counts. */
export function dependenciesOf(files: Files, spec: string): Record<string, string> {
  const found = new Map<string, string>()
  for (const match of spec.matchAll(scoped)) {
    const name = match[2]!
    const end = match.index + match[0].length
    const version = /\d+\.\d+\.\d+/.exec(spec.slice(end, end + 20))?.[0]
    if (!found.has(name)) found.set(name, version ? `^${version}` : 'latest')
  }
  const named = Array.from(spec.matchAll(installed), ([, name = '']) => name.replace(/(?<=.)@.*$/, ''))
  const taken = scriptsOf(files).flatMap(([path, text]) => (isTest(path) ? [] : importsOf(text)))
  const packages = taken.filter((wanted) => /^(?:@[\w-]|[a-z])[\w./-]*$/i.test(wanted)).map(packageOf)
  for (const name of [...named, ...packages]) {
    if (/^@?[\w./-]*\w$/.test(name) && !name.startsWith('-') && !found.has(name)) found.set(name, 'latest')
  }
  return Object.fromEntries(found)
}
