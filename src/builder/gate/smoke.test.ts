// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { openGateShell } from '#builder/gate/shell'
import { runCodeSmoke, smokeTestIsMeaningful83 } from '#builder/gate/smoke'
import type { ChecklistItem } from '#builder/job/job-record'
import { buildCall } from '#builder/write/ask-model'

vi.mock('#builder/write/ask-model', () => ({ buildCall: vi.fn() }))
vi.mock('#builder/gate/shell', () => ({ openGateShell: vi.fn() }))
const calls = vi.mocked(buildCall)
/**
 * The exit code of whatever runs in the mocked shell; 1 stands for a test that fails.
 */
let code = 0
/** What the sandbox does with a test, which stands beside the project. */
let run: (test: string) => string

beforeEach(() => {
  calls.mockReset()
  code = 0
  // Plays Python by saying what the print lines would say. The pattern wants `print` at the very
  // start of a line, so an indented report, as in a function that nobody calls, stays unsaid.
  run = (test) => Array.from(test.matchAll(/^print\("(.*)"\)$/gm), ([, said]) => said).join('\n')
  vi.mocked(openGateShell)
    .mockReset()
    .mockImplementation(async (_, more) => ({
      // The second argument of openGateShell holds just the test file, with its reports already
      // put in.
      run: async () => ({ code, out: run(Object.values(more!)[0]!) }),
      close: async () => undefined,
    }))
})

// The blank line below the mark in the first case does no harm. Each false case breaks one rule:
// another import comes first, the assertion calls nothing of the project (twice), a comment stands
// between mark and assertion, or the mark names an id that was not asked for.
test.each([
  ['import main\n# REQUIREMENT: R1\n\nassert main.add(1, 2) == 3', true],
  ['from main import add as plus\n# REQUIREMENT: R1\nassert plus(1, 2) == 3', true],
  ['import sys\nimport main\n# REQUIREMENT: R1\nassert main.add(1, 2) == 3', false],
  ['import main\n# REQUIREMENT: R1\nassert True', false],
  ['import main\n# REQUIREMENT: R1\nassert 1 == 1', false],
  ['import main\n# REQUIREMENT: R1\n# adds\nassert main.add(1, 2) == 3', false],
  ['import main\n# REQUIREMENT: R2\nassert main.add(1, 2) == 3', false],
])('the Python test %j says something: %s', (source, isMeaningful) => {
  expect(smokeTestIsMeaningful83(source, true, ['R1'], ['main.py'])).toBe(isMeaningful)
})

// The same rules for Node.js. The third case fails only through its order, as `assert` is required
// before the project, and the last because console.log compares nothing.
test.each([
  [
    "const main = require('./main')\nconst assert = require('assert')\n// REQUIREMENT: R1\nassert.strictEqual(main.add(1, 2), 3)",
    true,
  ],
  ["const { add } = require('./main.js')\n// REQUIREMENT: R1\nassert(add(1, 2) === 3)", true],
  [
    "const assert = require('assert')\nconst main = require('./main')\n// REQUIREMENT: R1\nassert.equal(main.add(1, 2), 3)",
    false,
  ],
  ["const main = require('./main')\n// REQUIREMENT: R1\nconsole.log(main.add(1, 2))", false],
])('the Node.js test %j says something: %s', (source, isMeaningful) => {
  expect(smokeTestIsMeaningful83(source, false, ['R1'], ['main.js'])).toBe(isMeaningful)
})

const item: ChecklistItem = {
  ...{ id: 'R1', text: 'Adds', status: 'pass', file: 'main.py', evidence: 'def add', reason: '' },
  testSteps: [],
}
const job = { files: { 'main.py': 'def add(a, b):\n    return a + b' } }
const good = '```python\nimport main\n# REQUIREMENT: R1\nassert main.add(1, 2) == 3\n```'

test('an empty test is asked for again, once, and never run', async () => {
  calls.mockResolvedValueOnce('```python\nassert True\n```').mockResolvedValueOnce(good)
  expect(await runCodeSmoke(job, [item])).toMatchObject([{ id: 'R1', status: 'pass' }])
  expect(calls.mock.calls[1]![0]).toContain('PREVIOUS TEST REJECTED:')
  // The calls of the model are counted anew from here, but those of openGateShell are not. So the
  // counts at the end mean two requests in this second round, and one shell, which the first round
  // opened.
  calls.mockReset().mockResolvedValue('```python\nassert True\n```')
  expect(await runCodeSmoke(job, [item])).toBeNull()
  expect([calls.mock.calls.length, vi.mocked(openGateShell).mock.calls.length]).toEqual([2, 1])
})

test('one that fails leaves its things unconfirmed, and a model may say that it knows none', async () => {
  code = 1
  // The first reply is used up by the run that ends with code 1, the second by the next run, where
  // UNSUPPORTED gives null without another request.
  calls.mockResolvedValueOnce(good).mockResolvedValueOnce('UNSUPPORTED')
  expect(await runCodeSmoke(job, [item])).toMatchObject([{ status: 'uncertain' }])
  expect(await runCodeSmoke(job, [item])).toBeNull()
})

// The indented mark and assertion satisfy smokeTestIsMeaningful83, so the test is run. Its report
// gets the same indentation and is not said, and code 0 without a report leaves R1 uncertain.
test('a test that ends well and never comes to its assertion proves nothing', async () => {
  calls.mockResolvedValue(
    '```python\nimport main\ndef test_add():\n    # REQUIREMENT: R1\n    assert main.add(1, 2) == 3\n```',
  )
  expect(await runCodeSmoke(job, [item])).toMatchObject([{ id: 'R1', status: 'uncertain' }])
})
