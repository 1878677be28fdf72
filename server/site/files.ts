import { createHash } from 'node:crypto'
import { readdirSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { extname, sep } from 'node:path'
import type { Context, MiddlewareHandler } from 'hono'
import { safely } from '#rules/text'
import { once } from '#rules/worked-out-once'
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

/**
 * Serves what the build has written and nothing else: a path is looked up in a list, never on the disk. A page that was
 * open during an update still asks for parts of the build that it began with, which the former folders have.
 */
export function builtFiles(folder: string, former: readonly string[] = []): MiddlewareHandler {
  // A build has thousands of files, so each is looked through when somebody asks for one. Old ones may be gone by then.
  const folders = [folder, ...former].map((place) => ({
    place,
    paths: once(() => safely(() => pathsIn(place), new Set<string>())),
  }))
  const folderOf = (path: string) =>
    folders.find(({ place, paths }) => (place === folder || lasts(path)) && paths().has(path))
  const tags = new Map<string, string>()

  return async (context, next) => {
    const { path, method } = context.req
    const isAsked = (method === 'GET' || method === 'HEAD') && !packings.some(({ ending }) => path.endsWith(ending))
    const found = isAsked ? folderOf(path) : null
    if (!found) return next()
    const file = found.place + path.split('/').join(sep)
    const packing = packings.find(({ name, ending }) => found.paths().has(path + ending) && accepts(context, name))
    const tag = tags.get(path) ?? tagOf(path, file)
    tags.set(path, tag)
    return answer(context, {
      type: types[extname(file)] ?? 'application/octet-stream',
      tag,
      packing: packing?.name,
      lasts: lasts(path),
      ...(/^\/built\/frame-[^/]+\.html$/.test(path) && { headers: frameHeaders }),
      read: () => readFile(file + (packing?.ending ?? '')),
    })
  }
}

/** With a slash between folders on every system. */
function pathsIn(folder: string, below = ''): Set<string> {
  const paths = new Set<string>()
  for (const item of readdirSync(folder + below, { withFileTypes: true })) {
    const path = `${below}/${item.name}`
    if (item.isFile()) paths.add(path)
    else if (item.isDirectory()) for (const one of pathsIn(folder, path)) paths.add(one)
  }
  return paths
}

/** The build puts a hash of the content into these names, so that they never change. */
const lasts = (path: string) => path.startsWith('/built/')

function stateOf(path: string, file: string): string {
  if (lasts(path)) return ''
  const { size, mtimeMs } = statSync(file)
  return `${size} ${mtimeMs}`
}

function tagOf(path: string, file: string): string {
  return createHash('sha1')
    .update(`${path} ${stateOf(path, file)}`)
    .digest('base64url')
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
