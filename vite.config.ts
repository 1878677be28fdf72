import { resolve } from 'node:path'
import { defineConfig } from 'vite'
import { connectorLogos } from './scripts/connector-logos.mjs'
import { fontPreload } from './scripts/font-preload.mjs'
import { localServer } from './scripts/local-server.mjs'
import { pageFragments } from './scripts/page-fragments.mjs'
import { recognitionParts } from './scripts/recognition-parts.mjs'
import { startFiles } from './scripts/start-files.mjs'

const source = (path: string) => resolve(import.meta.dirname, 'src', path)
const main = source('main.ts')
const start = {
  main,
  send: source('turn/sending/send.ts'),
  presses: [source('settings/open-and-close.ts'), source('assistant/model-picker.ts')],
  begins: [source('files/drop-unused-texts.ts'), source('schedule/tell-what-is-due.ts')],
  stages: source('turn/stages.ts'),
  publish: source('shell/publish.ts'),
}

export default defineConfig({
  root: 'web',
  // The page's folder is the root, so its start module needs a name in there.
  resolve: { alias: { '/main.ts': main } },
  server: { fs: { allow: ['..'] } },
  plugins: [pageFragments(), connectorLogos(), fontPreload(), recognitionParts(), localServer()],
  // So that a worker too loads what it needs when it needs it.
  worker: { format: 'es', rolldownOptions: { output: { chunkFileNames } } },
  build: {
    outDir: '../dist/page',
    emptyOutDir: true,
    // Apart from the pictures in `assets`, whose names are fixed: what lies here never changes under its name.
    assetsDir: 'built',
    target: 'es2023',
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    // What the first screen may weigh is measured by `npm run bench`; the rest comes when it is needed.
    chunkSizeWarningLimit: 5000,
    rolldownOptions: {
      // A library that comes with what everybody loads is there at once for whoever asks for it later.
      checks: { bundlerTimings: false, ineffectiveDynamicImport: false },
      input: ['index', 'privacy', 'terms', 'test-page', 'test-target'].map((name) =>
        resolve(import.meta.dirname, `web/${name}.html`),
      ),
      output: {
        codeSplitting: { groups: startFiles(start) },
        chunkFileNames,
      },
    },
  },
})

/** Apart, since the copy for the time without a connection holds the app first, and then all that it could ever need. */
function chunkFileNames({ moduleIds }: { moduleIds: readonly string[] }): string {
  return `built/${isLibrary(moduleIds) ? 'libraries/' : ''}[name]-[hash].js`
}

/** A file without modules of its own only leads on to others. */
function isLibrary(modules: readonly string[]): boolean {
  return modules.length > 0 && modules.every((id) => id.includes('node_modules'))
}
