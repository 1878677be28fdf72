import { createHash } from 'node:crypto'
import { existsSync, readdirSync, statSync } from 'node:fs'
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
  const parts = former.flatMap((one) => entriesIn(one).filter(([path]) => path.startsWith('/built/')))
  const entries = new Map([...parts, ...entriesIn(folder)])

  return async (context, next) => {
    const entry = context.req.method === 'GET' || context.req.method === 'HEAD' ? entries.get(context.req.path) : null
    if (!entry) return next()
    const packing = entry.packed.find(({ name }) => accepts(context, name))
    return answer(context, {
      type: entry.type,
      tag: entry.tag,
      packing: packing?.name,
      // The build puts a hash of the content into these names, so that they never change.
      lasts: context.req.path.startsWith('/built/'),
      ...(/^\/built\/frame-[^/]+\.html$/.test(context.req.path) && { headers: frameHeaders }),
      read: () => readFile(entry.file + (packing?.ending ?? '')),
    })
  }
}

function entriesIn(folder: string): [path: string, entry: Entry][] {
  return readdirSync(folder, { recursive: true, withFileTypes: true }).flatMap((item) => {
    const file = join(item.parentPath, item.name)
    if (!item.isFile() || packings.some(({ ending }) => file.endsWith(ending))) return []
    const { size, mtimeMs } = statSync(file)
    const path = `/${relative(folder, file).split(sep).join('/')}`
    const entry = {
      file,
      type: types[extname(file)] ?? 'application/octet-stream',
      tag: createHash('sha1').update(`${path} ${size} ${mtimeMs}`).digest('base64url'),
      packed: packings.filter(({ ending }) => existsSync(file + ending)),
    }
    return [[path, entry]]
  })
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
