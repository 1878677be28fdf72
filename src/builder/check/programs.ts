import { importsOf, packageOf } from '#builder/check/script-check'
import { folderOf } from '#builder/delivery/assets'
import { hostedEntry75 } from '#builder/delivery/single-page'
import { attributesOf, pageParts } from '#builder/delivery/tags'
import type { BuildJob } from '#builder/job/job-record'
import { pythonPackages } from '#builder/write/python-packages'
import { joined } from '#rules/builds/project-paths'
import { escapePattern } from '#rules/phrases'
import { isRecord, recordOf } from '#rules/record'
import { safely, textOf } from '#rules/text'

/** What somebody types to use a program, each in its folder. The trial types the same. */
export interface Program {
  language: 'Node.js' | 'Python'
  /** Where it is typed; empty for the project's own folder. */
  folder: string
  /** The file that starts it, and those that test it. */
  entry: string
  install: string
  /** What makes the files that `start` runs. */
  build: string
  start: string
  test: string
}

type Files = NonNullable<BuildJob['files']>

const script = /\.[cm]?js$/i
/** No browser reads these, nor Node.js all of them. */
const compiled = /\.(?:jsx|tsx?|vue|svelte)$/i
const python = /\.py$/i
const testFile = /(?:^|\/)(?:tests?|__tests__|spec)\/|(?:^|\/)(?:test[_-][^/]*|tests?)\.\w+$|[._-](?:test|spec)\.\w+$/i
const besides = /(?:^|\/)(?:node_modules|public|static|assets)\/|\.config\.[cm]?js$/i

export const isTest = (path: string): boolean => testFile.test(path)

/** Beside a page, most scripts are its own; those that serve something are started. */
const serves = /\.listen\s*\(|\bcreateServer\s*\(|\b(?:flask|fastapi|django|bottle|aiohttp|tornado|http\.server)\b/i
const starts = /(?:^|\/)(?:index|main|app|server|bot|cli|run|start|__main__)\.\w+$/i
const servesByName = /(?:^|\/)(?:server|bot)\.\w+$/i

/** The programs of a project that run outside a page, by what stands in its files. */
export function programsOf(job: BuildJob): Program[] {
  const { files = {} } = job
  const isPage = hostedEntry75(job) !== null
  return [inNode(files, isPage), inPython(files, isPage)].filter((program) => program !== null)
}

/** What its own server fills in doesn't work without it. */
export const isUsedAsPage = (job: BuildJob): boolean => hostedEntry75(job) !== null && programsOf(job).length === 0

/** A page that is white until a tool has put it together with its scripts and packages. */
export function isPutTogether(files: Files): boolean {
  const entry = hostedEntry75({ files })
  const loaded = Array.from(textOf(entry && files[entry]).matchAll(pageParts), ([, name = '', attributes = '']) =>
    name.toLowerCase() === 'script' ? attributesOf(attributes) : new Map<string, string>(),
  )
  // Some pages bring along what reads such a script as text.
  const isRead = (type: string = '') => /^$|module|javascript/i.test(type)
  if (loaded.some((script) => compiled.test(script.get('src') ?? '') && isRead(script.get('type')))) return true
  const { scripts } = packageOfAll(files)
  if (!textOf(recordOf(scripts).build).trim()) return false
  const own = Object.keys(files).filter((path) => (script.test(path) || compiled.test(path)) && !besides.test(path))
  const wanted = own.filter((path) => !isTest(path) && !servesPage(path, files))
  return wanted.some((path) => importsOf(textOf(files[path])).some((name) => !/^(?:https?:|[./].*\.m?js$)/i.test(name)))
}

function packageOfAll(files: Files): Record<string, unknown> {
  const path = packagePath(files)
  return readPackage(path && files[path]) ?? {}
}

/** The shallowest one describes the project. */
export function packagePath(files: Files): string | undefined {
  const paths = Object.keys(files).filter((path) => /(?:^|\/)package\.json$/i.test(path) && !besides.test(path))
  return paths.toSorted((one, other) => one.split('/').length - other.split('/').length)[0]
}

/** Null for one that can't be read. */
export function readPackage(text: unknown): Record<string, unknown> | null {
  const about = safely<unknown>(() => JSON.parse(textOf(text)), null)
  return isRecord(about) ? about : null
}

function inNode(files: Files, isPage: boolean): Program | null {
  const about = packagePath(files)
  const folder = about ? folderOf(about) : ''
  const { scripts, main, dependencies, devDependencies } = packageOfAll(files)
  const { start, test, dev, build } = recordOf(scripts)
  const own = textOf(start).trim()
  const [, named = ''] = /^node\s+(?:\.\/)?([\w./-]+)$/.exec(own) ?? []
  const within = (path: string) => (folder ? `${folder}/${path}` : path)
  const isThere = (path: string) => script.test(path) && Object.hasOwn(files, within(path))
  const entry =
    [named, textOf(main).replace(/^\.\//, '')].find(isThere) ?? entryOf(files, folder, isPage)?.slice(within('').length)
  const isMade = isPage ? isPutTogether(files) : Boolean(textOf(build).trim()) && !isThere(named)
  if (!entry && !own && !isMade) return null
  if (isPage && !isMade && !(entry && servesPage(within(entry), files))) return null
  const needs = [dependencies, devDependencies].some((list) => Object.keys(recordOf(list)).length > 0)
  const sources = isMade ? Object.keys(files).filter((path) => compiled.test(path)) : [within(entry ?? '')]
  const taken = about ? [] : sources.flatMap((path) => importsOf(textOf(files[path])))
  const packages = taken.filter((name) => !/^[./]/.test(name)).map(packageOf)
  const list = [...new Set([...(isMade && !about ? ['vite'] : []), ...packages])].filter(Boolean).join(' ')
  const isWatched = isMade && textOf(dev).trim() !== ''
  const byPackage = isWatched ? 'npm run dev' : own && !isThere(named) ? 'npm start' : ''
  return {
    ...{ language: 'Node.js', folder, entry: entry ? within(entry) : '' },
    install: needs || list ? `npm install ${list}`.trim() : '',
    build: isMade && named && !isWatched ? 'npm run build' : '',
    start: byPackage || (isMade && !entry ? 'npx vite' : `node ${quoted(entry!)}`),
    test: textOf(test).trim() && !/no test specified/.test(textOf(test)) ? 'npm test' : '',
  }
}

const servesPage = (path: string, files: Files) => servesByName.test(path) || serves.test(textOf(files[path]))

/** The script that nobody imports and that does something by itself. */
export function entryOf(files: Files, folder: string = '', isPage: boolean = false): string | undefined {
  const own = Object.keys(files).filter(
    (path) => script.test(path) && path.startsWith(folder && `${folder}/`) && !isTest(path) && !besides.test(path),
  )
  const imported = new Set(own.flatMap((path) => filesBehind(path, files)))
  const candidates = isPage ? own.filter((path) => servesPage(path, files)) : own
  return likeliest(candidates, files, /^#!|\bprocess\.argv\b/, (path) => imported.has(path))
}

/** `acts` is what stands in a file that does something by itself. */
function likeliest(
  paths: readonly string[],
  files: Files,
  acts: RegExp,
  isImported: (path: string) => boolean,
): string | undefined {
  const worth = (path: string) =>
    (isImported(path) ? 0 : 8) +
    (acts.test(textOf(files[path])) ? 4 : 0) +
    (starts.test(path) ? 2 : 0) +
    (path.includes('/') ? 0 : 1)
  const judged = paths.map((path) => ({ path, worth: worth(path) }))
  return judged.toSorted((one, other) => other.worth - one.worth)[0]?.path
}

const endings = ['', '.js', '.mjs', '.cjs', '/index.js']

/** The file that a test is about, as far as its imports say. */
export function testedBy(test: string, files: Files): string | undefined {
  if (script.test(test)) return filesBehind(test, files)[0]
  const [, module = ''] =
    /^\s*(?:from|import)\s+(?!unittest|pytest|os|sys|io|json|csv|re)([\w.]+)/m.exec(textOf(files[test])) ?? []
  const name = `${module.replaceAll('.', '/')}.py`
  return Object.keys(files).find((path) => path === name || path.endsWith(`/${name}`))
}

/** Those of the project that a script takes in. */
function filesBehind(path: string, files: Files): string[] {
  const folders = path.split('/').slice(0, -1)
  return importsOf(textOf(files[path])).flatMap((wanted) => {
    const place = /^\.{0,2}\//.test(wanted) ? joined(folders, wanted) : ''
    return endings.map((ending) => place + ending).find((way) => way !== path && Object.hasOwn(files, way)) ?? []
  })
}

function inPython(files: Files, isPage: boolean): Program | null {
  const own = Object.keys(files).filter((path) => python.test(path) && !besides.test(path))
  const tests = own.filter(isTest)
  const others = own.filter((path) => !isTest(path) && !path.endsWith('/__init__.py') && path !== '__init__.py')
  const nameOf = (path: string) => path.split('/').at(-1)!.replace(python, '')
  const isImported = (path: string) => {
    const taken = new RegExp(`^\\s*(?:from|import)\\s+[\\w. ,]*\\b${escapePattern(nameOf(path))}\\b`, 'm')
    return others.some((one) => one !== path && taken.test(textOf(files[one])))
  }
  const candidates = isPage ? others.filter((path) => servesPage(path, files)) : others
  const entry = likeliest(candidates, files, /^if __name__ ==/m, isImported)
  if (!entry) return null
  const withPytest = tests.some((path) => /\bpytest\b|^(?:async )?def test_/m.test(textOf(files[path])))
  const test = withPytest ? 'pytest' : `unittest ${tests.map(quoted).join(' ')}`
  const packages = pythonNeeds(files, withPytest)
  // Most systems refuse to put packages among their own.
  const run = packages ? 'env/bin/python' : 'python3'
  return {
    ...{ language: 'Python', folder: '', entry },
    build: '',
    install: packages && `python3 -m venv env && env/bin/pip install ${packages}`,
    start: `${run} ${quoted(entry)}`,
    test: tests.length > 0 ? `${run} -m ${test}` : '',
  }
}

/** As `pip install` takes it. Imports that are missing in the list of the project are added. */
function pythonNeeds(files: Files, withPytest: boolean): string {
  const list = Object.keys(files).find(
    (path) => /(?:^|\/)requirements\.txt$/i.test(path) && /^\s*[^#\s]/m.test(textOf(files[path])),
  )
  const plain = (text: string) => text.toLowerCase().replaceAll('_', '-')
  const known = plain(textOf(list && files[list]))
  const wanted = new Set([...pythonPackages(files), ...(withPytest ? ['pytest'] : [])])
  const missing = [...wanted].filter((name) => !known.includes(plain(name)))
  return [...(list ? [`-r ${quoted(list)}`] : []), ...missing].join(' ')
}

/** As a path is typed in a terminal. */
export const quoted = (path: string): string => (/^[\w./-]+$/.test(path) ? path : `'${path.replaceAll("'", `'\\''`)}'`)
