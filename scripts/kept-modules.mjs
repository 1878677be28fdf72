// Each file of tests brings the modules of a page anew, though one process serves many files. What such a process has asked for
// and compiled it keeps for the next file: asking the one that all wait for, and compiling, took a quarter of the time.
import { readFileSync } from 'node:fs'
import vm from 'node:vm'

const { runInContext, Script, SourceTextModule } = vm
const kept = new Map()

/**
 * What was made of a module's text, whose length tells it from others under its name. To compare the text itself would copy it
 * each time: it comes in pieces.
 */
function once(name, { length }, make) {
  const key = `${length} ${name}`
  if (!kept.has(key)) kept.set(key, make())
  return kept.get(key)
}

vm.runInContext = (code, page, options) => {
  // What isn't a module is short, and doesn't begin in the middle of a line.
  if (!options?.columnOffset) return runInContext(code, page, options)
  return once(options.filename, code, () => new Script(code, options)).runInContext(page)
}

/** A library that does so imports for the page that has brought it. */
const importsLater = (code) => /\bimport\s*\(/.test(code)

// Libraries in the older form of modules.
vm.Script = new Proxy(Script, {
  construct(_, [code, options]) {
    const make = () => new Script(code, options)
    const isFile = options?.filename?.startsWith('/')
    return (isFile && once(options.filename, code, () => !importsLater(code) && make())) || make()
  },
})

// A newer one belongs to its page, so only what its text was compiled to can be kept.
vm.SourceTextModule = class extends SourceTextModule {
  constructor(code, options) {
    const cache = kept.get(`${code.length} ${options.identifier}`)
    super(code, cache ? { ...options, cachedData: cache } : options)
    once(options.identifier, code, () => !importsLater(code) && this.createCachedData())
  }
}

const { send, emit } = process
const asked = new Map()
const answers = new Map()

process.send = (message, ...more) => {
  if (message?.m !== 'fetch') return send.call(process, message, ...more)
  const key = moduleOf(message.a)
  const answer = answers.get(key)
  if (!answer) {
    asked.set(message.i, key)
    return send.call(process, message, ...more)
  }
  queueMicrotask(() => emit.call(process, 'message', { t: 's', i: message.i, r: { ...answer } }))
  return true
}

process.emit = (name, message, ...more) => {
  const key = name === 'message' && asked.get(message?.i)
  if (key) {
    asked.delete(message.i)
    if (message.r) {
      message.r = withCode(message.r)
      answers.set(key, message.r)
    }
  }
  return emit.call(process, name, message, ...more)
}

/** A whole address means the same wherever it is imported. */
function moduleOf([address, importer, environment]) {
  return [environment, address, address.startsWith('/') ? '' : importer].join('\n')
}

function withCode({ cached, tmp, ...module }) {
  return cached ? { ...module, code: readFileSync(tmp, 'utf8') } : module
}
