// Builds the page and the server. `npm start`, the journeys and the measures all come through here.
import { createHash } from 'node:crypto'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { basename, join, relative, resolve, sep } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'

const root = resolve(import.meta.dirname, '..')
const sources = [
  'src',
  'operations',
  'server',
  'web',
  'scripts/build.mjs',
  'scripts/connector-logos.mjs',
  'scripts/page-fragments.mjs',
  'scripts/recognition-parts.mjs',
  'scripts/start-files.mjs',
  'vite.config.ts',
]
const builds = join(root, 'dist')
const hour = 3_600_000
/** A build that only a run of all tests sees (scripts/test.mjs) is packed quickly: packing well takes a third of the processor time. */
const isForTests = Boolean(process.env.BUILD_COMES)
/** They bring files of their own. */
const loadedApart = ['better-sqlite3', 'playwright-core', 'sharp']
/** Whoever starts the app the first time reads no advice for the makers of plugins. */
const quiet = { checks: { bundlerTimings: false } }

/**
 * Each state of the sources has a build of its own, so a server that runs, or tests that go on, keep what they have
 * begun with. Null while there is none of the present state.
 */
export function currentBuild() {
  const folder = placeOfBuild()
  return existsSync(folder) ? folder : null
}

/** Where it is, or will be. */
export function placeOfBuild() {
  return join(builds, `${fingerprint()}${isForTests ? '-tests' : ''}`)
}

/** The folder with the build of the present sources, made now unless it is there. */
export async function build() {
  const folder = placeOfBuild()
  if (existsSync(folder)) return folder
  const unfinished = `${folder}.${process.pid}`
  // Whoever asks for it, a test runner too, gets the build that users get.
  process.env.NODE_ENV = 'production'
  try {
    const vite = await import('vite')
    await vite.build({
      configFile: join(root, 'vite.config.ts'),
      logLevel: 'warn',
      build: { outDir: join(unfinished, 'page') },
    })
    await vite.build({
      configFile: false,
      root,
      logLevel: 'warn',
      // To find and read a hundred files of libraries takes longer than to run them.
      ssr: { noExternal: true, external: loadedApart },
      build: {
        ssr: 'server/main.ts',
        outDir: join(unfinished, 'server'),
        target: 'node20',
        copyPublicDir: false,
        rolldownOptions: {
          ...quiet,
          output: {
            ...{ format: 'cjs', entryFileNames: 'server.cjs', chunkFileNames: '[name]-[hash].cjs' },
            // What was compiled before can't `import()`.
            dynamicImportInCjs: false,
          },
        },
      },
    })
    copyFileSync(join(root, 'server/start.mjs'), join(unfinished, 'server/main.js'))
    copyFileSync(join(root, 'server/voice/speaker.mjs'), join(unfinished, 'server/speaker.mjs'))
    await buildWorker(vite, join(unfinished, 'page'), basename(folder))
    await pack(join(unfinished, 'page'))
    removeOldBuilds()
    try {
      renameSync(unfinished, folder)
    } catch (error) {
      // Somebody else has built the same at the same time.
      if (!existsSync(folder)) throw error
    }
  } finally {
    rmSync(unfinished, { recursive: true, force: true })
  }
  return folder
}

/** The worker keeps the app for the time without a connection, so it is told the names of what was built. */
async function buildWorker(vite, page, name) {
  // What text recognition loads weighs as much as all the rest, and few ever need it. Photos are read without it.
  const isKept = (file) => /\.(m?js|css|woff2)$/.test(file) && !/recognition-[^/\\]*[/\\]/.test(file)
  const files = filesIn(join(page, 'built')).filter(isKept)
  const paths = files.map((file) => `/${relative(page, file).split(sep).join('/')}`)
  const comesLater = (path) => /^\/built\/libraries\/|\.(mjs|woff2)$/.test(path)
  // What the page names is loaded by then.
  const start = readFileSync(join(page, 'index.html'), 'utf8')
  const later = paths.filter(comesLater)
  const own = paths.filter((path) => !comesLater(path) && !start.includes(path))
  await vite.build({
    configFile: false,
    root,
    logLevel: 'warn',
    publicDir: false,
    define: {
      __PARTS__: JSON.stringify([...partsOf(page, own, false), ...partsOf(page, later, true)]),
      __BUILD__: JSON.stringify(name),
    },
    build: {
      outDir: page,
      emptyOutDir: false,
      target: 'es2023',
      rolldownOptions: quiet,
      lib: { entry: join(root, 'src/worker/service-worker.ts'), formats: ['es'], fileName: () => 'sw.js' },
    },
  })
}

const largestPart = 3_000_000

/** Written end to end into files that a poor connection can still bring. */
function* partsOf(page, paths, isLater) {
  while (paths.length > 0) {
    const [contents, files] = [[], []]
    let end = 0
    while (paths.length > 0) {
      const content = readFileSync(join(page, paths[0]))
      if (end > 0 && end + content.length > largestPart) break
      contents.push(content)
      files.push([paths.shift(), end, end + content.length])
      end += content.length
    }
    const together = Buffer.concat(contents)
    const at = `/built/part-${createHash('sha1').update(together).digest('hex').slice(0, 10)}.txt`
    writeFileSync(join(page, at), together)
    yield { at, files, isLater }
  }
}

function fingerprint() {
  const hash = createHash('sha1')
  hash.update(readFileSync(join(root, 'package-lock.json')))
  for (const source of sources) {
    for (const file of filesIn(join(root, source))) {
      if (/\.test\.ts$/.test(file)) continue
      const { size, mtimeMs } = statSync(file)
      hash.update(`${relative(root, file)} ${size} ${mtimeMs}\n`)
    }
  }
  return hash.digest('hex').slice(0, 12)
}

function filesIn(place) {
  if (!statSync(place).isDirectory()) return [place]
  return readdirSync(place, { recursive: true, withFileTypes: true })
    .filter((item) => item.isFile())
    .map((item) => join(item.parentPath, item.name))
    .sort()
}

const packable = /\.(html|js|mjs|css|json|webmanifest|svg|txt|wasm|ttf)$/

/** Once here instead of at each request. */
async function pack(folder) {
  const files = filesIn(folder).filter((file) => packable.test(file) && statSync(file).size > 1000)
  // The last two percent take half of the time, and only the first screen is waited for.
  const qualityOf = (file, { length }) => {
    if (isForTests) return 4
    if (length > 2_000_000) return 6
    return /^(?:index|start|sending)\b/.test(basename(file)) ? 11 : 10
  }
  const toBrotli = (file, text) =>
    promisify(brotliCompress)(text, { params: { [constants.BROTLI_PARAM_QUALITY]: qualityOf(file, text) } })
  await Promise.all(
    files.map(async (file) => {
      const text = readFileSync(file)
      writeFileSync(`${file}.br`, await toBrotli(file, text))
      writeFileSync(`${file}.gz`, await promisify(gzip)(text))
    }),
  )
}

/** The latest ones may still be in use. */
function removeOldBuilds() {
  mkdirSync(builds, { recursive: true })
  const old = readdirSync(builds)
    .filter((name) => /^[\da-f]{12}(?:[.-]|$)/.test(name))
    .map((name) => ({ folder: join(builds, name), changed: statSync(join(builds, name)).mtimeMs }))
    .sort((a, b) => b.changed - a.changed)
    .slice(4)
    .filter(({ changed }) => changed < Date.now() - hour)
  for (const { folder } of old) rmSync(folder, { recursive: true, force: true })
}

if (process.argv[1] === import.meta.filename) {
  const started = Date.now()
  const folder = await build()
  console.log(`Built in ${((Date.now() - started) / 1000).toFixed(1)} s: ${relative(process.cwd(), folder)}`)
}
