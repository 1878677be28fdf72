import type { BuildJob } from '#builder/job/job-record'
import { isRecord } from '#core/readers'
import { stretches } from '#rules/answers/fences'
import { safely, textOf } from '#rules/text'

/** The files that a build is to write. */
export interface Manifest {
  project: string
  files: PlannedFile[]
  /** Only read out of a model's sentences, so some of it may be no file at all. */
  fromProse?: true
  /** The files that the user named: nothing else is to be written. */
  scoped96?: string[]
}

export interface PlannedFile {
  path: string
  desc: string
}

const mostFiles = 60
const longestPath = 120

/** The file list in a model's reply, however it is wrapped, cut off or told. Null when there is none. */
export function parseBuildManifest(raw: unknown): Manifest | null {
  const reply = textOf(raw)
  for (const candidate of candidatesIn(reply)) {
    const manifest = readManifest(safely(() => JSON.parse(candidate), null))
    if (manifest) return manifest
  }
  const files = pathsTold(reply).map((path) => ({ path, desc: '' }))
  return files.length > 0 ? { project: '', files, fromProse: true } : null
}

const jsonFence = /^```(?:json)?[ \t]*\r?\n/i

function* candidatesIn(reply: string): Generator<string> {
  for (const { fenced, text } of stretches(reply)) {
    if (fenced && jsonFence.test(text)) yield text.replace(jsonFence, '').replace(/```$/, '')
  }
  yield* balanced(reply)
  const start = reply.indexOf('{')
  if (start < 0) return
  const cutOff = reply.slice(start)
  yield `${cutOff.slice(0, cutOff.lastIndexOf('}') + 1)}]}`
  const next = cutOff.search(/,\s*\{/)
  if (next >= 0) yield `${cutOff.slice(0, next)}]}`
}

const mostBraces = 200

/** Each record in the text, from its opening brace to the one that closes it. */
function* balanced(text: string): Generator<string> {
  let tried = 0
  for (const { index } of text.matchAll(/\{(?=\s*")/g)) {
    const end = closingBrace(text, index)
    if (end > 0) yield text.slice(index, end + 1)
    tried += 1
    if (tried === mostBraces) return
  }
}

/** Braces inside strings close nothing. */
function closingBrace(text: string, start: number): number {
  let depth = 0
  let isQuoted = false
  for (let at = start; at < text.length; at += 1) {
    const sign = text[at]
    if (sign === '"') isQuoted = !isQuoted
    else if (isQuoted) at += sign === '\\' ? 1 : 0
    else if (sign === '{') depth += 1
    else if (sign === '}') depth -= 1
    if (depth === 0) return at
  }
  return -1
}

function readManifest(value: unknown): Manifest | null {
  const { project, files: list } = isRecord(value) ? value : { project: '', files: value }
  if (!Array.isArray(list)) return null
  const files = list.flatMap((entry: unknown) => {
    const { path, desc } = isRecord(entry) ? entry : { path: entry, desc: '' }
    const clean = cleanPath(textOf(path))
    return isFile(clean) ? { path: clean, desc: textOf(desc).slice(0, 300) } : []
  })
  return files.length > 0 ? { project: textOf(project).slice(0, 60), files: files.slice(0, mostFiles) } : null
}

/** Inside the project, wherever the model wanted it. */
function cleanPath(path: string): string {
  return path
    .trim()
    .replace(/^\/+/, '')
    .replace(/\.{2,}/g, '.')
}

function isFile(path: string): boolean {
  return path.length <= longestPath && /\.[a-z0-9]{1,8}$/i.test(path)
}

const told = /^\w.*\.(?:json|jsx|tsx|html|yaml|yml|css|txt|md|js|ts|py|sh)(?![a-z0-9])/i

function pathsTold(text: string): string[] {
  const found = (text.match(/\w[\w./-]*/g) ?? []).map((word) => cleanPath(told.exec(word)?.[0] ?? ''))
  const files = found.filter((path) => isFile(path) && /[a-z][^/]*\.[^./]+$/i.test(path))
  return [...new Set(files)].slice(0, mostFiles)
}

/** Names of languages and runtimes that look like files. */
const phantoms = ['node.js', 'nodejs.js', 'javascript.js', 'python.js', 'python3.js']

function isPhantom(path: string): boolean {
  return phantoms.includes(path.toLowerCase())
}

/** Takes out what only looks like a file. Null when nothing is left. */
export function cleanManifest35(manifest: Manifest | null): Manifest | null {
  if (!manifest) return null
  const paths = new Set(manifest.files.map(({ path }) => path.toLowerCase()))
  const isTwin = (path: string) => /\.js$/i.test(path) && paths.has(`${path.toLowerCase()}on`)
  manifest.files = manifest.files.filter(({ path }) => !isPhantom(path) && !(manifest.fromProse && isTwin(path)))
  return manifest.files.length > 0 ? manifest : null
}

const namedFile =
  /(?:[\w.-]+\/)*(?:[\w.-]+\.(?:js|mjs|cjs|ts|json|html|css|py|php|md|txt|yml|yaml|xml|java|go|rs|sh)|(?<!\w)\.(?:env|gitignore|gitattributes|dockerignore|npmignore|editorconfig|babelrc|eslintrc|prettierrc|htaccess)(?:\.[a-z0-9]+)?)\b/gi
const mostNamed = 20

/** The files that a request names, in its order. */
export function explicitFilesOf96(request: string): string[] {
  const named = new Map<string, string>()
  // No path is as long as a run of encoded data, in which the search would take its time.
  const words = (request.match(/[\w./-]+/g) ?? []).filter((word) => word.length <= 2 * longestPath)
  for (const found of words.flatMap((word) => word.match(namedFile) ?? [])) {
    const path = found.replace(/^\.\//, '')
    const key = path.toLowerCase()
    if (!isPhantom(path) && !named.has(key)) named.set(key, path)
  }
  return [...named.values()].slice(0, mostNamed)
}

/** All files of a build, also those that are only planned. */
export function allPaths({ files = {}, manifest = [] }: BuildJob): string[] {
  return [...new Set([...manifest.map(({ path }) => path), ...Object.keys(files)])]
}
