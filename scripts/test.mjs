// Everything that must hold, in one run. The last line says how many checks passed and how many failed.
import './node-version.mjs'
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative, resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import { installForTests } from './install.mjs'

process.chdir(resolve(import.meta.dirname, '..'))
installForTests()

// Journeys need the build, and wait until this folder is gone (tests/support/build.ts).
const buildComes = mkdtempSync(join(tmpdir(), 'vexora-build-'))
process.env.BUILD_COMES = buildComes

// On a virtual machine each piece of memory that is asked for anew costs dearly, so processes keep what they have once had.
const memory = ['trim_threshold=1000000000', 'mmap_threshold=33554432', 'top_pad=16777216', 'hugetlb=1', 'arena_max=2']
process.env.GLIBC_TUNABLES = memory.map((one) => `glibc.malloc.${one}`).join(':')

const total = { passed: 0, failed: 0 }
const times = []
const faults = []

// The tests take longest. What the others need of the machine is little beside them, one after another.
await Promise.all([tests(), checks()])

console.log('\n── The slowest tests')
for (const { seconds, name } of times.sort((one, other) => other.seconds - one.seconds).slice(0, 10)) {
  console.log(`${seconds.toFixed(1).padStart(6)} s  ${name}`)
}
if (faults.length) console.log(`\n── What failed\n${faults.join('\n')}`)
console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exitCode = total.failed > 0 ? 1 : 0

async function checks() {
  await check('Build', 'scripts/build.mjs')
  rmSync(buildComes, { recursive: true })
  await check('Types', 'node_modules/typescript/bin/tsc', '--noEmit')
  await check('Types of the worker', 'node_modules/typescript/bin/tsc', '--noEmit', '-p', 'src/worker')
  await check('Types of the extension', 'node_modules/typescript/bin/tsc', '--noEmit', '-p', 'tests/chrome-extension')
  await check('Lint', 'node_modules/@biomejs/biome/bin/biome', 'check')
  await check('Unused code', 'node_modules/knip/bin/knip.js', '--production')
}

/** Says all at once how it went, since others write meanwhile. */
async function check(name, tool, ...parameters) {
  const child = spawn(process.execPath, [tool, ...parameters], {
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  const said = Promise.all([text(child.stdout), text(child.stderr)])
  const passed = await endsWell(child)
  const output = (await said).join('').trim()
  console.log(`\n── ${name}: ${passed ? 'passed' : 'failed'}\n${output}`)
  if (!passed) fault(name, output)
  count(name, passed ? 1 : 0, passed ? 0 : 1)
}

async function tests() {
  console.log('\n── Tests')
  const folder = mkdtempSync(join(tmpdir(), 'vexora-test-'))
  const file = join(folder, 'result.json')
  try {
    const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${file}`]
    const run = ['node_modules/vitest/vitest.mjs', 'run', ...reporters]
    const allWell = await endsWell(spawn(process.execPath, run, { stdio: ['ignore', 'inherit', 'inherit'] }))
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
    count('Tests', numPassedTests, allWell ? numFailedTests : Math.max(numFailedTests, 1))
  } catch {
    count('Tests', 0, 1)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Told once more at the end, which is all that is left of a long output in many places. */
function fault(name, message) {
  const lines = message.split('\n').slice(0, 12)
  faults.push([`  ${name}`, ...lines.map((line) => `      ${line.slice(0, 300)}`)].join('\n'))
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
