import { readdirSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Hono } from 'hono'
import type { Settings } from '../settings'
import { answer } from './files'

/** What `npm run add-vision` has fetched, by the names that it gives. */
const programs: Readonly<Record<string, string>> = {
  'transformers.js': 'text/javascript',
  'runtime.mjs': 'text/javascript',
  'runtime.wasm': 'application/wasm',
}

/** Where pages find what looks at pictures, and what hears, on their own device. Without what is missing a part. */
export function onDeviceAt({ dataDir, visionModel, hearingModel }: Settings): { vision?: string; hearing?: string } {
  const version = (visionModel || hearingModel) && versionIn(dataDir)
  const base = `/device-vision/${version}`
  return version ? { ...(visionModel && { vision: base }), ...(hearingModel && { hearing: base }) } : {}
}

function versionIn(dataDir: string): string {
  try {
    return readdirSync(join(dataDir, 'device-vision'))[0] ?? ''
  } catch {
    return ''
  }
}

const passedOn = ['Content-Type', 'Content-Length', 'Content-Range', 'Accept-Ranges']

/** The program from this server, and the model through it: pages ask nobody else. */
export function deviceVision(settings: Settings): Hono {
  const site = new Hono()
  const { vision, hearing } = onDeviceAt(settings)
  const base = vision ?? hearing
  if (!base) return site
  const models: Readonly<Record<string, string>> = { model: settings.visionModel, hearing: settings.hearingModel }

  site.get(`${base}/:name`, (context, next) => {
    const name = context.req.param('name')
    const type = Object.hasOwn(programs, name) && programs[name]
    if (!type) return next()
    const file = join(settings.dataDir, base, name)
    return answer(context, { type, tag: `${base}/${name}`, lasts: true, read: () => readFile(file) })
  })

  site.get(`${base}/:model{model|hearing}/:file{[\\w-]+(/[\\w-]+)?\\.[\\w.]+}`, async (context) => {
    const range = context.req.header('Range')
    const { method, signal } = context.req.raw
    // A packed answer would be unpacked here, and its length be wrong.
    const headers = { 'Accept-Encoding': 'identity', ...(range && { Range: range }) }
    const folder = models[context.req.param('model')]
    if (!folder) return context.notFound()
    const address = `${folder}/${context.req.param('file')}`
    const found = await fetch(address, { method, headers, signal }).catch(() => null)
    if (!found) return context.text('The model can’t be reached.', 502)
    const told = passedOn.flatMap((name) => [[name, found.headers.get(name) ?? '']]).filter(([, value]) => value)
    const isPacked = found.headers.has('Content-Encoding')
    return new Response(found.body, {
      status: found.status,
      headers: Object.fromEntries(told.filter(([name]) => !isPacked || name !== 'Content-Length')),
    })
  })

  return site
}
