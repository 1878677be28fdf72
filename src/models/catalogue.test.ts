/*
 * Checks the full and short names of models, and which model is pinned, against a small vault set
 * up before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { late } from '#core/late'
import { state } from '#core/state'
import { fullModel76, pinnedModel76, shortModel76 } from '#models/catalogue'

// The prefix is eight characters long, so 'vault87:long' yields the reference 'long'. A reference
// not listed here gives null, which leads to 'Vaulted model'.
beforeEach(() => {
  late.vaultRefOfModel87 = (model) => (model.startsWith('vault87:') ? model.slice(8) : '')
  late.vaultModelGet87 = (ref) =>
    ({
      long: { ref: 'long', displayName: 'A model with a name of its own' },
      plain: { ref: 'plain', modelId: 'maker/model:free' },
    })[ref] ?? null
})

// Names of exactly 22 characters, such as 'nemotron-3.5-lightning', stay whole; 24 are cut to 22
// and a '…'. Only ':free' is taken off, not '-free'. A bare 'vault87:' has an empty reference and
// is read as an ordinary id.
test.each([
  [
    'nvidia/nemotron-3-nano-omni-30b-a3b-reasoning:free',
    'nemotron-3-nano-omni-30b-a3b-reasoning',
    'nemotron-3-nano-omni-3…',
  ],
  ['nvidia/nemotron-3.5-lightning:free', 'nemotron-3.5-lightning', 'nemotron-3.5-lightning'],
  ['@cf/meta/llama-3.3-70b-instruct-fp8-fast', 'llama-3.3-70b-instruct-fp8-fast', 'llama-3.3-70b-instruct…'],
  ['deepseek-v4.1-flash-free', 'deepseek-v4.1-flash-free', 'deepseek-v4.1-flash-fr…'],
  ['Top-Tools-Ai-Pro', 'Top-Tools-Ai-Pro', 'Top-Tools-Ai-Pro'],
  ['', '', ''],
  ['vault87:long', 'A model with a name of its own', 'A model with a name of…'],
  ['vault87:plain', 'maker/model:free', 'maker/model:free'],
  ['vault87:gone', 'Vaulted model', 'Vaulted model'],
  ['vault87:', 'vault87:', 'vault87:'],
])('%s is called "%s", in short "%s"', (id, full, short) => {
  expect([fullModel76(id), shortModel76(id)]).toEqual([full, short])
})

// The choice is trimmed before it is looked up, and counts for nothing while the switch is off.
test.each([
  [true, ' openai-fast ', 'openai-fast'],
  [true, 'gone/from-the-list', ''],
  [true, '  ', ''],
  [false, 'openai-fast', ''],
])('with one model for all turns %s, and "%s" chosen, it is "%s"', (singleModel76, preferredModel76, model) => {
  Object.assign(state, { singleModel76, preferredModel76 })
  expect(pinnedModel76()).toBe(model)
})
