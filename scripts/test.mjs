// Everything that must hold, in one run. The last line says how many checks passed and how many failed.
import './node-version.mjs'
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { installMissing } from './install.mjs'

process.chdir(resolve(import.meta.dirname, '..'))
installMissing()

const steps = [
  { name: 'Types', run: () => check('typescript/bin/tsc', '--noEmit') },
  { name: 'Types of the worker', run: () => check('typescript/bin/tsc', '--noEmit', '-p', 'src/worker') },
  { name: 'Lint', run: () => check('@biomejs/biome/bin/biome', 'check') },
  { name: 'Unit tests', run: () => tests() },
  { name: 'Build', run: () => count(node('scripts/build.mjs')) },
  { name: 'Journeys in a browser', run: () => tests('--config', 'vitest.journeys.config.ts') },
]

const total = { passed: 0, failed: 0 }
for (const { name, run } of steps) {
  console.log(`\n── ${name}`)
  const { passed, failed } = run()
  total.passed += passed
  total.failed += failed
  if (failed > 0) console.log(`── ${name}: ${failed} failed`)
}
console.log(`\n${total.passed} passed, ${total.failed} failed`)
process.exitCode = total.failed > 0 ? 1 : 0

function node(...parameters) {
  return spawnSync(process.execPath, parameters, { stdio: ['ignore', 'inherit', 'inherit'] }).status === 0
}

function count(passed) {
  return { passed: passed ? 1 : 0, failed: passed ? 0 : 1 }
}

function check(tool, ...parameters) {
  return count(node(join('node_modules', tool), ...parameters))
}

function tests(...parameters) {
  const folder = mkdtempSync(join(tmpdir(), 'vexora-test-'))
  const file = join(folder, 'result.json')
  try {
    const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${file}`]
    const allWell = node('node_modules/vitest/vitest.mjs', 'run', ...reporters, ...parameters)
    const { numPassedTests: passed, numFailedTests: failed } = JSON.parse(readFileSync(file, 'utf8'))
    // A file that can't be loaded or an error outside any test fails the run without a failed test.
    return { passed, failed: allWell ? failed : Math.max(failed, 1) }
  } catch {
    return { passed: 0, failed: 1 }
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
