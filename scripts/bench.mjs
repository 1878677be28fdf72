// Prints what `tests/*.measure.ts` measure, each beside its limit.
import './node-version.mjs'
import { resolve } from 'node:path'
import { installMissing } from './install.mjs'
import { startSizes } from './start-size.mjs'

// Brings the packages up to date, runs the tests with a reporter that prints a line for each
// measurement, then sums up the slowing and the first load. A value above its limit, or a test
// with errors, makes the exit code 1.
process.chdir(resolve(import.meta.dirname, '..'))
installMissing()
process.env.MEASURE = 'yes'
/**
 * Imported only now: an `import` at the top would be resolved before the packages are installed.
 */
const { startVitest } = await import('vitest/node')

/** How many times the processor was slowed, at most. */
let slowed = 1
const table = {
  onTestCaseResult(test) {
    const { measure } = test.meta()
    const { errors = [] } = test.result()
    if (measure) {
      const { value, limit, unit, slowing = 1 } = measure
      slowed = Math.max(slowed, slowing)
      // Small values keep one decimal: 3.14 is shown as 3.1, but 250.4 as 250. The verdict
      // compares the unrounded value.
      const found = `${value.toFixed(value < 10 ? 1 : 0)} ${unit}`
      const verdict = value > limit ? '   TOO MUCH' : ''
      console.log(`${test.name.padEnd(48)}${found.padStart(10)}   limit ${limit} ${unit}${verdict}`)
      if (verdict) process.exitCode = 1
    }
    if (errors.length > 0) {
      console.log(`${test.name}: ${errors.map(({ message }) => message).join('\n')}`)
      process.exitCode = 1
    }
  },
}
const vitest = await startVitest('test', process.argv.slice(2), {
  config: 'vitest.journeys.config.ts',
  watch: false,
  reporters: [table],
})
await vitest.close()

console.log(`The processor was slowed ${slowed.toFixed(1)} times, to about that of a phone.`)
const largest = (await startSizes()).slice(0, 8).map(({ owner, size }) => `${owner} ${Math.round(size / 1024)}`)
console.log(`Largest in the first load, in KB: ${largest.join(', ')}`)
