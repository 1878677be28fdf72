// Each file of tests brings the modules of a page anew, though one process serves many files. What such a process has asked for
// and compiled it keeps for the next file: asking the one that all wait for, and compiling, took a quarter of the time.
import { readFileSync } from 'node:fs'
import vm from 'node:vm'

const { runInContext } = vm
const scripts = new Map()

vm.runInContext = (code, page, options) => {
  // What isn't a module is short, and comes with other settings.
  if (!code.startsWith("'use strict';async (")) return runInContext(code, page, options)
  const { filename } = options
  if (scripts.get(filename)?.code !== code) scripts.set(filename, { code, script: new vm.Script(code, options) })
  return scripts.get(filename).script.runInContext(page)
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
