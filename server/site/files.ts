import { createHash } from 'node:crypto'
import { readdirSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { extname, join, relative, sep } from 'node:path'
import type { Context, MiddlewareHandler } from 'hono'
import { frameHeaders } from './policy'

const types: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
}

/** The build writes these beside each file that they make smaller. */
const packings = [
  { name: 'br', ending: '.br' },
  { name: 'gzip', ending: '.gz' },
]

interface Entry {
  file: string
  type: string
  tag: string
  packed: typeof packings
}

/**
 * Serves what the build has written and nothing else: a path is looked up in a list, never on the disk. A page that was
 * open during an update still asks for parts of the build that it began with, which the former folders have.
 */
export function builtFiles(folder: string, former: readonly string[] = []): MiddlewareHandler {
  const parts = former.flatMap((one) => entriesIn(one).filter(([path]) => lasts(path)))
  const entries = new Map([...parts, ...entriesIn(folder)])

  return async (context, next) => {
    const entry = context.req.method === 'GET' || context.req.method === 'HEAD' ? entries.get(context.req.path) : null
    if (!entry) return next()
    const packing = entry.packed.find(({ name }) => accepts(context, name))
    return answer(context, {
      type: entry.type,
      tag: entry.tag,
      packing: packing?.name,
      lasts: lasts(context.req.path),
      ...(/^\/built\/frame-[^/]+\.html$/.test(context.req.path) && { headers: frameHeaders }),
      read: () => readFile(entry.file + (packing?.ending ?? '')),
    })
  }
}

function entriesIn(folder: string): [path: string, entry: Entry][] {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((item) => item.isFile())
    .map((item) => join(item.parentPath, item.name))
  const there = new Set(files)
  return files.flatMap((file) => {
    if (packings.some(({ ending }) => file.endsWith(ending))) return []
    const path = `/${relative(folder, file).split(sep).join('/')}`
    const entry = {
      file,
      type: types[extname(file)] ?? 'application/octet-stream',
      tag: createHash('sha1')
        .update(`${path} ${stateOf(path, file)}`)
        .digest('base64url'),
      packed: packings.filter(({ ending }) => there.has(file + ending)),
    }
    return [[path, entry]]
  })
}

/** The build puts a hash of the content into these names, so that they never change. */
const lasts = (path: string) => path.startsWith('/built/')

function stateOf(path: string, file: string): string {
  if (lasts(path)) return ''
  const { size, mtimeMs } = statSync(file)
  return `${size} ${mtimeMs}`
}

export interface Answer {
  type: string
  tag: string
  packing?: string | undefined
  lasts?: boolean
  headers?: Record<string, string>
  read: () => Buffer | Promise<Buffer>
}

export async function answer(
  context: Context,
  { type, tag, packing, lasts, headers, read }: Answer,
): Promise<Response> {
  const etag = `"${tag}${packing ? `-${packing}` : ''}"`
  const all = {
    ...headers,
    ETag: etag,
    Vary: 'Accept-Encoding',
    'Cache-Control': lasts ? 'public, max-age=31536000, immutable' : 'no-cache',
  }
  const known = context.req.header('If-None-Match')?.split(/\s*,\s*/) ?? []
  if (known.some((one) => one.replace(/^W\//, '') === etag)) return context.body(null, 304, all)
  return context.body(new Uint8Array(await read()), 200, {
    ...all,
    'Content-Type': type,
    ...(packing && { 'Content-Encoding': packing }),
  })
}

export function accepts(context: Context, packing: string): boolean {
  const wanted =
    context.req
      .header('Accept-Encoding')
      ?.toLowerCase()
      .split(/\s*,\s*/) ?? []
  return wanted.some((one) => one === packing || (one.startsWith(`${packing};`) && !/;\s*q=0(\.0*)?$/.test(one)))
}
