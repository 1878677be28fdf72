import { missingName } from '#builder/check/export-check'
import { readScript } from '#builder/check/read-script'
import { onlyCode } from '#builder/write/code-spans'
import { joined } from '#rules/builds/project-paths'
import { isRecord, recordOf } from '#rules/record'
import { cut, messageOf, safely, textOf } from '#rules/text'

/** The files of a project, as imports look them up. Made once for many checks. */
export interface ProjectTree {
  paths: readonly string[]
  has(path: string): boolean
  /** The file that another one means. */
  meant(from: string, way: string): string | undefined
  /** What the project's package files name. Null for a program without one, whose packages its user installs by name. */
  dependencies: ReadonlySet<string> | null
}

export function treeOf(files: Readonly<Record<string, string>>): ProjectTree {
  const paths = new Map(Object.entries(files).map(([path, text]) => [joined([], path), text]))
  const packages = Object.entries(files).filter(([path]) => /package\.json$/i.test(path))
  const named = packages.flatMap(([, text]) => {
    const { dependencies, devDependencies } = recordOf(safely<unknown>(() => JSON.parse(text), null))
    return [dependencies, devDependencies].flatMap((list) => (isRecord(list) ? Object.keys(list) : []))
  })
  return {
    paths: [...paths.keys()],
    has: (path) => paths.has(path),
    meant: (from, way) => paths.get(joined(from.split('/').slice(0, -1), way.split(/[?#]/, 1)[0]!)),
    dependencies:
      packages.length > 0 || [...paths.keys()].some((path) => /\.html?$/i.test(path)) ? new Set(named) : null,
  }
}

const builtIn = new Set(
  'assert async_hooks buffer child_process cluster console crypto dgram diagnostics_channel dns domain events fs http http2 https inspector module net os path perf_hooks process punycode querystring readline repl stream string_decoder sys timers tls tty url util v8 vm worker_threads zlib'.split(
    ' ',
  ),
)
/** These have no other name. */
const onlyWithNode = new Set(['node:test', 'node:sqlite', 'node:sea'])

const keyword = /(?<![\w$.])(?:(?:im|ex)port|require)(?![\w$])/g
const name = String.raw`\s*(["'])([^"'\n]+)\1`
/** Static imports, what is exported from elsewhere, and what is taken in in the middle of the code. */
const forms = [
  new RegExp(String.raw`import(?:[^"'\`;()]{0,5000}?\bfrom)?${name}`, 'y'),
  new RegExp(String.raw`export\s*(?:type\s*)?(?:\*(?:\s*as\s+[\w$]+)?|\{[^}"']{0,5000}\})\s*from${name}`, 'y'),
  new RegExp(String.raw`(?:import|require)\s*\(${name}\s*[,)]`, 'y'),
]

/** What a script takes in, by the names that it uses. */
export function importsOf(source: string): string[] {
  const places = Array.from(onlyCode(source).matchAll(keyword), ({ index }) => index)
  return forms.flatMap((form) =>
    places.flatMap((place) => {
      form.lastIndex = place
      return form.exec(source)?.[2] ?? []
    }),
  )
}

/** Whoever types "npm install" types these names as well: an import may be any text, and "x; rm -r ~" is no package. */
const isPackage = (name: string) => /^(?:@[\w.-]+\/)?[a-z\d_][\w.-]*$/i.test(name)

/** The package that has to be installed for an import; empty for what Node.js brings along. */
export function packageOf(wanted: string): string {
  const [first = '', second = ''] = wanted.replace(/^node:/, '').split('/')
  if (builtIn.has(first) || onlyWithNode.has(wanted)) return ''
  const name = first.startsWith('@') ? `${first}/${second}` : first
  return isPackage(name) ? name : ''
}

const endings = ['', '.js', '.mjs', '.cjs', '.json', '/index.js', '/index.mjs']
const typedEndings = ['.ts', '.tsx', '.jsx', '.d.ts', '/index.ts', '/index.tsx', '/index.jsx']

/** Where an import of the project's own files leads, when nothing is there. */
function lostPlace(path: string, wanted: string, tree: ProjectTree): string | null {
  const place = joined(path.split('/').slice(0, -1), wanted.split(/[?#]/, 1)[0]!)
  const isTyped = /\.(?:tsx?|jsx)$/i.test(path)
  // TypeScript names a file as it will be called when it is built.
  const ways = isTyped ? [place, place.replace(/\.[cm]?jsx?$/, '')] : [place]
  const mayEnd = isTyped ? [...endings, ...typedEndings] : endings
  return ways.some((way) => mayEnd.some((ending) => tree.has(way + ending))) ? null : place
}

const isOwnFile = (wanted: string) => /^[./]/.test(wanted)

/** The project's own files that a script takes in and that aren't there, each with its ending. */
export function missingImports(path: string, source: string, tree: ProjectTree): string[] {
  if (!SCRIPT.test(path)) return []
  const lost = importsOf(source).flatMap((wanted) => (isOwnFile(wanted) && lostPlace(path, wanted, tree)) || [])
  return lost.map((place) => (/\.\w+$/.test(place) ? place : place + /\.\w+$/.exec(path)![0]))
}

/** The first import that leads nowhere, in a sentence; nothing when all are there. */
export function resolveImport54(path: string, source: string, tree: ProjectTree | null | undefined): string {
  if (!tree) return ''
  for (const wanted of importsOf(source)) {
    if (/^(?!node:)[a-z][a-z0-9+.-]*:/i.test(wanted)) continue
    if (isOwnFile(wanted)) {
      if (lostPlace(path, wanted, tree) !== null) return `unresolved import ${wanted} in ${path}`
      continue
    }
    const needed = packageOf(wanted)
    const known = tree.dependencies
    if (needed && known && !known.has(needed) && !known.has(wanted.replace(/^node:/, ''))) {
      return `bare import ${wanted} cannot be resolved (not a Node builtin and not in package.json dependencies) in ${path}`
    }
  }
  return ''
}

/**
 * Reads a script without running anything of it. What it says of the mistake names the line and the place in it. A script
 * in a page begins in a later line, and has more freedom unless it is a module.
 */
export function parseCheck54(source: string, path: string = '', options?: Parameters<typeof readScript>[2]): string {
  try {
    readScript(source, path, options)
    return ''
  } catch (error) {
    return `syntax error (${cut(messageOf(error), 60)})`
  }
}

export const SCRIPT = /\.(?:[cm]?[jt]s|[jt]sx)$/i

/** What is wrong with a script or a JSON file; nothing for any other. */
export function syntaxErrorOf(path: string, content: unknown, tree?: ProjectTree | null): string {
  const text = textOf(content)
  if (/\.json$/i.test(path)) {
    try {
      JSON.parse(text)
      return ''
    } catch (error) {
      return `invalid JSON (${cut(messageOf(error), 60)})`
    }
  }
  if (!SCRIPT.test(path) || !text.trim()) return ''
  const error = resolveImport54(path, text, tree) || parseCheck54(text, path)
  if (error || !tree || !/\.[cm]?js$/i.test(path)) return error
  return missingName(text, (wanted) => {
    const isOwn = /^\.{0,2}\//.test(wanted)
    return isOwn
      ? endings.map((ending) => tree.meant(path, wanted + ending)).find((found) => found !== undefined)
      : undefined
  })
}

/** A longer script is read in pieces, so that the page never stands still for long. */
export const PARSE_CAP = 120_000
const usualCut = 100_000
const forcedCut = 110_000

/** In place of a message: nothing can be said of this script. */
export const TOO_LARGE_TO_CHUNK = 'TOO_LARGE_TO_CHUNK'

export function chunkCheck54(path: string, content: unknown, tree?: ProjectTree | null): string {
  const source = textOf(content)
  const unresolved = resolveImport54(path, source, tree)
  if (unresolved) return unresolved
  const chunks = chunksOf(source)
  if (chunks.some(({ length }) => length > PARSE_CAP)) return TOO_LARGE_TO_CHUNK
  for (let place = 0; place < chunks.length; place += 1) {
    const error = parseCheck54(chunks[place]!, path)
    if (!error) continue
    const next = chunks[place + 1]
    if (next !== undefined && !parseCheck54(`${chunks[place]}\n${next}`, path)) place += 1
    // A cut in the middle of a long function makes nonsense of what is right as a whole.
    else return parseCheck54(source, path) && `chunk ${place + 1} of ${chunks.length}: ${error}`
  }
  return ''
}

/** Whole lines, cut where a statement ends. */
function chunksOf(source: string): string[] {
  const lines = source.split('\n')
  const code = onlyCode(source).split('\n')
  const chunks: string[] = []
  let [from, length, depth, startDepth] = [0, 0, 0, 0]
  lines.forEach((line, place) => {
    length += line.length + 1
    for (const sign of code[place]!.match(/[()[\]{}]/g) ?? []) {
      depth = Math.max(0, depth + ('([{'.includes(sign) ? 1 : -1))
    }
    const end = code[place]!.trim().at(-1)
    const isBetween = (end === undefined || end === ';' || end === '}') && depth === startDepth
    if ((length >= usualCut && isBetween) || (length >= forcedCut && end === ';')) {
      chunks.push(lines.slice(from, place + 1).join('\n'))
      from = place + 1
      length = 0
      startDepth = depth
    }
  })
  if (from < lines.length) chunks.push(lines.slice(from).join('\n'))
  return chunks
}
