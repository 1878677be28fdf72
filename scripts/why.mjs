// Tells which row of the table of wishes takes a message, or why none does.
import { createServer } from 'vite'
import { builtinEnvironments } from 'vitest/runtime'

const message = process.argv.slice(2).join(' ')
if (!message) {
  console.log('npm run why "Put milk on the list"')
  process.exit(1)
}

// The rooms expect a page around them.
await builtinEnvironments.jsdom.setup(globalThis, { jsdom: { url: 'http://localhost/' } })
const server = await createServer({
  configFile: false,
  root: `${import.meta.dirname}/..`,
  appType: 'custom',
  logLevel: 'error',
  server: { middlewareMode: true, watch: null, ws: false },
  optimizeDeps: { noDiscovery: true },
})
const { why } = await server.ssrLoadModule('/src/understand/why.fixture.ts')
console.log(why(message))
process.exit()
