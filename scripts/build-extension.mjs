// Builds the extension for the user's own Chrome, which the journeys use too.
import { copyFileSync, mkdirSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')
const source = join(root, 'tests/chrome-extension')

/** Each file stands alone: one of them is put into pages. */
export async function buildExtension(folder) {
  const vite = await import('vite')
  mkdirSync(folder, { recursive: true })
  for (const name of ['background', 'popup', 'page']) {
    await vite.build({
      configFile: false,
      root,
      logLevel: 'warn',
      publicDir: false,
      build: {
        outDir: folder,
        emptyOutDir: false,
        minify: false,
        target: 'chrome120',
        lib: { entry: join(source, `${name}.ts`), name: 'vexora', formats: ['iife'], fileName: () => `${name}.js` },
      },
    })
  }
  for (const name of ['manifest.json', 'popup.html']) copyFileSync(join(source, name), join(folder, name))
}

if (process.argv[1] === import.meta.filename) {
  const folder = join(root, 'dist/extension')
  await buildExtension(folder)
  console.log(`Open chrome://extensions, turn on "Developer mode", and load ${relative(process.cwd(), folder)}`)
}
