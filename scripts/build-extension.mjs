// Builds the extension for the user's own Chrome, which the journeys use too.
import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')
const source = join(root, 'tests/chrome-extension')

/** What days and hours are called: a page takes half a second to ask that of forty languages, and each would do so anew. */
async function writtenWords(vite, id) {
  const { module } = await vite.runnerImport(id, { configFile: false, root, logLevel: 'warn' })
  const written = (value) => {
    if (value instanceof Map) return `new Map([${Array.from(value, (pair) => `[${pair.map(written)}]`)}])`
    return value instanceof Set ? `new Set([${Array.from(value, written)}])` : JSON.stringify(value)
  }
  return Object.entries(module)
    .map(([name, make]) => `const own_${name} = ${written(make())}\nexport const ${name} = () => own_${name}`)
    .join('\n')
}

let words
const calendarWords = (vite) => ({
  name: 'calendar-words',
  async load(id) {
    if (!id.endsWith('/calendar-words.ts')) return null
    words ??= writtenWords(vite, id)
    return { code: await words, moduleType: 'js' }
  },
})

/** Each file stands alone: one of them is put into pages. `origin` is where Vexora is open, if not on this computer. */
export async function buildExtension(folder, origin = '') {
  const vite = await import('vite')
  mkdirSync(folder, { recursive: true })
  for (const name of ['background', 'popup', 'page', 'page-gate', 'hold']) {
    await vite.build({
      configFile: false,
      root,
      logLevel: 'warn',
      publicDir: false,
      plugins: [calendarWords(vite)],
      build: {
        outDir: folder,
        emptyOutDir: false,
        minify: false,
        target: 'chrome120',
        lib: { entry: join(source, `${name}.ts`), name: 'vexora', formats: ['iife'], fileName: () => `${name}.js` },
      },
    })
    // A page that is driven would load all of it, and then not answer.
    const isForNode = readFileSync(join(folder, `${name}.js`), 'utf8').includes('__vite-browser-external')
    if (isForNode) throw new Error(`${name}.js brings along what runs only in Node.js`)
  }
  copyFileSync(join(source, 'popup.html'), join(folder, 'popup.html'))
  const manifest = JSON.parse(readFileSync(join(source, 'manifest.json'), 'utf8'))
  if (URL.canParse(origin)) manifest.externally_connectable.matches.push(`${new URL(origin).origin}/*`)
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify(manifest, null, 2))
}

if (process.argv[1] === import.meta.filename) {
  const folder = join(root, 'dist/extension')
  if (existsSync(join(root, '.env'))) process.loadEnvFile(join(root, '.env'))
  await buildExtension(folder, process.env.APP_ORIGIN)
  console.log(`Open chrome://extensions, turn on "Developer mode", and load ${relative(process.cwd(), folder)}`)
}
