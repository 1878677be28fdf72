// What each room and library adds to the first load: code that the start page brings without being asked for it.
import { resolve } from 'node:path'
import { brotliCompressSync } from 'node:zlib'

const root = resolve(import.meta.dirname, '..')

/** The largest first. Compressed one by one, they come to a little more than the files that hold them. */
export async function startSizes(ownerOf = roomOf) {
  process.env.NODE_ENV = 'production'
  const { build } = await import('vite')
  const { output } = await build({
    configFile: resolve(root, 'vite.config.ts'),
    logLevel: 'error',
    build: { write: false },
  })
  const codes = new Map()
  for (const chunk of startChunks(output)) {
    for (const [id, { code }] of Object.entries(chunk.modules)) {
      const owner = ownerOf(id)
      codes.set(owner, `${codes.get(owner) ?? ''}${code ?? ''}`)
    }
  }
  return Array.from(codes, ([owner, code]) => ({ owner, size: brotliCompressSync(code).length })).sort(
    (a, b) => b.size - a.size,
  )
}

function startChunks(output) {
  const byName = new Map(output.map((file) => [file.fileName, file]))
  const found = new Set([output.find((file) => file.isEntry && file.name === 'index')])
  for (const chunk of found) {
    for (const name of chunk.imports) if (byName.has(name)) found.add(byName.get(name))
  }
  return found
}

function roomOf(id) {
  return /\/node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(id)?.[1] ?? /\/src\/([^/]+)\//.exec(id)?.[1] ?? 'other'
}
