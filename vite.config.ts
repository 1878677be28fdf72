import { resolve } from 'node:path'
import { defineConfig } from 'vite'
import { localServer } from './scripts/local-server.mjs'
import { pageFragments } from './scripts/page-fragments.mjs'

export default defineConfig({
  root: 'web',
  // The page's folder is the root, so its start module needs a name in there.
  resolve: { alias: { '/main.ts': resolve(import.meta.dirname, 'src/main.ts') } },
  server: { fs: { allow: ['..'] } },
  plugins: [pageFragments(), localServer()],
  build: {
    outDir: '../dist/page',
    emptyOutDir: true,
    target: 'es2023',
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
  },
})
