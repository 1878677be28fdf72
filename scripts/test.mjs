// Everything that must hold, in one run. The last line says how many checks passed and how many failed.
import './node-version.mjs'
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { setPriority, tmpdir } from 'node:os'
import { join, relative, resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import { ensureShell } from './chromium.mjs'
import { installMissing } from './install.mjs'

process.chdir(resolve(import.meta.dirname, '..'))
installMissing()

const journeys = 'Journeys in a browser'
const comesFirst = ['Build', journeys]
/** A third of the usual share: with one or two processors, the unit tests still have to stay within their limits. */
const less = 5
const total = { passed: 0, failed: 0 }
const times = []
const faults = []

// Journeys wait for timers, pages and answers half of their time. So they begin as soon as there is a build, and all else
// takes what they leave of the processor.
const build = check('Build', 'scripts/build.mjs')
const checks = [
  check('Types', 'node_modules/typescript/bin/tsc', '--noEmit'),
  check('Types of the worker', 'node_modules/typescript/bin/tsc', '--noEmit', '-p', 'src/worker'),
  check('Types of the extension', 'node_modules/typescript/bin/tsc', '--noEmit', '-p', 'tests/chrome-extension'),
  check('Lint', 'node_modules/@biomejs/biome/bin/biome', 'check'),
  check('Unused code', 'node_modules/knip/bin/knip.js', '--production'),
]
installBrowsers()
await Promise.all([
  build.then(() => tests(journeys, '--config', 'vitest.journeys.config.ts')),
  tests('Unit tests'),
  ...checks,
])

console.log('\n── The slowest tests')
for (const { seconds, name } of times.sort((one, other) => other.seconds - one.seconds).slice(0, 10)) {
  console.log(`${seconds.toFixed(1).padStart(6)} s  ${name}`)
}
if (faults.length) console.log(`\n── What failed\n${faults.join('\n')}`)
console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exitCode = total.failed > 0 ? 1 : 0

/** Here, since both runs of tests would begin to install what is missing, and only one at a time can. */
function installBrowsers() {
  try {
    ensureShell()
  } catch {
    // The tests that need one say so.
  }
}

/** Says all at once how it went, since others write meanwhile. */
async function check(name, tool, ...parameters) {
  const child = run(name, tool, ...parameters)
  const said = Promise.all([text(child.stdout), text(child.stderr)])
  const passed = await endsWell(child)
  const output = (await said).join('').trim()
  console.log(`\n── ${name}: ${passed ? 'passed' : 'failed'}\n${output}`)
  if (!passed) fault(name, output)
  count(name, passed ? 1 : 0, passed ? 0 : 1)
}

async function tests(name, ...parameters) {
  console.log(`\n── ${name}`)
  const folder = mkdtempSync(join(tmpdir(), 'vexora-test-'))
  const file = join(folder, 'result.json')
  try {
    const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${file}`]
    const child = run(name, 'node_modules/vitest/vitest.mjs', 'run', ...reporters, ...parameters)
    child.stdout.pipe(process.stdout, { end: false })
    child.stderr.pipe(process.stderr, { end: false })
    const allWell = await endsWell(child)
    const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(file, 'utf8'))
    for (const { name: path, assertionResults, status, message } of testResults) {
      const place = relative('.', path)
      for (const { fullName, duration = 0, failureMessages } of assertionResults) {
        times.push({ seconds: duration / 1000, name: `${place}: ${fullName}` })
        if (failureMessages?.length) fault(`${place}: ${fullName}`, failureMessages.join('\n'))
      }
      if (status === 'failed' && message) fault(place, message)
    }
    // A file that can't be loaded or an error outside any test fails the run without a failed test.
    count(name, numPassedTests, allWell ? numFailedTests : Math.max(numFailedTests, 1))
  } catch {
    count(name, 0, 1)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Told once more at the end, which is all that is left of a long output in many places. */
function fault(name, message) {
  const lines = message.split('\n').slice(0, 12)
  faults.push([`  ${name}`, ...lines.map((line) => `      ${line.slice(0, 300)}`)].join('\n'))
}

function run(name, ...parameters) {
  const child = spawn(process.execPath, parameters, { stdio: ['ignore', 'pipe', 'pipe'] })
  if (child.pid && !comesFirst.includes(name)) setPriority(child.pid, less)
  return child
}

function endsWell(child) {
  return new Promise((ended) => {
    child.on('error', () => ended(false))
    child.on('close', (code) => ended(code === 0))
  })
}

function count(name, passed, failed) {
  total.passed += passed
  total.failed += failed
  if (failed > 0) console.log(`── ${name}: ${failed} failed`)
}
