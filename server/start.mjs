// Lies beside the built server as `main.js`, and starts it.
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { Script } from 'node:vm'

const file = join(import.meta.dirname, 'server.cjs')
const compiled = join(import.meta.dirname, 'server.compiled')
const require = createRequire(file)
const module = { exports: {}, loaded: true }
// Parts that are loaded later ask for it by its name.
require.cache[file] = module

/** Node.js would compile all of it at each start, which takes a small machine longer than the rest. */
const script = new Script(
  `(function (exports, require, module, __filename, __dirname) {${readFileSync(file, 'utf8')}\n})`,
  {
    filename: file,
    cachedData: existsSync(compiled) ? readFileSync(compiled) : undefined,
  },
)
script.runInThisContext().call(module.exports, module.exports, require, module, file, import.meta.dirname)

// Another Node.js can't use what this one has compiled, and says so.
if (script.cachedDataRejected !== false) setTimeout(keepCompiled, 8000).unref()

/** By then it holds what the first page has asked for as well. */
function keepCompiled() {
  const unfinished = `${compiled}.${process.pid}`
  try {
    writeFileSync(unfinished, script.createCachedData(), { flush: true })
    renameSync(unfinished, compiled)
  } catch {
    // Where nothing can be written, each start takes its time.
    rmSync(unfinished, { force: true })
  }
}
