/*
 * Pins down the rules for declaring tools and skills: which faults a declaration is charged with,
 * what the two registries keep, and who may use what. The helpers flat and wrapped make a valid
 * declaration in either form, and each row spoils one thing in it. The two registries differ over
 * a name used twice: the first tool stays, while a later skill takes the place of the earlier one.
 */
import { expect, test } from 'vitest'
import {
  admitExactKeys,
  createSkillRegistry,
  createToolRegistry,
  toolAllowedForJob,
  validateToolDef,
} from '#rules/tool-declarations'

const flat = (changes: object = {}) => ({ name: 'read', description: 'Reads.', ...changes })
const wrapped = (changes: object = {}, type: unknown = 'function') => ({ type, function: flat(changes) })
/**
 * Throws as soon as the name is read, which shows that neither the check nor the registry lets
 * such an error out.
 */
const trap = {
  get name() {
    throw new Error('no')
  },
}

// Errors are compared in order, so the rows depend on the order of the checks. "read\n" is refused
// because "$" without the m flag matches at the very end alone.
test.each([
  ['a wrapped tool', wrapped({ name: 'run_command', parameters: { type: 'object' } }), []],
  ['a flat tool', flat({ parameters: {}, handler: () => 1 }), []],
  ['capitals and hyphens', wrapped({ name: 'Run-Command' }), ['bad-name']],
  ['64 characters', flat({ name: 'a'.repeat(64) }), []],
  ['65 characters', flat({ name: 'a'.repeat(65) }), ['bad-name']],
  ['a line break after the name', flat({ name: 'read\n' }), ['bad-name']],
  ['a blank description', flat({ description: '  ' }), ['missing-description']],
  ['a list of parameters', flat({ parameters: [] }), ['bad-parameters']],
  ['parameters that are a list', flat({ parameters: { type: 'array' } }), ['parameters-not-object']],
  ['a handler in words', flat({ handler: 'run' }), ['handler-not-callable']],
  ['another type', wrapped({}, 'tool'), ['bad-type']],
  ['nothing', null, ['bad-name', 'missing-description']],
  ['fields that throw', trap, ['not-an-object']],
])('a declaration with %s', (_, declaration, errors) => {
  expect(validateToolDef(declaration)).toEqual({ ok: errors.length === 0, errors })
})

test('a registry keeps the first valid tool of a name and a record of each attempt', () => {
  const registry = createToolRegistry()
  const first = flat({ name: 'a' })
  // register is handed to map bare, so it has to work without this. The second declaration has a
  // taken name and a blank description, and only the description is reported: duplicates are
  // looked for among valid ones.
  const answers = [first, flat({ name: 'a', description: '' }), flat({ name: 'a' }), trap].map(registry.register)
  expect(registry.valid()).toEqual([first])
  // The very object is kept, not a copy.
  expect(registry.get('a')).toBe(first)
  // Names live in a Map, so what every object inherits isn't taken for a tool.
  expect(registry.get('constructor')).toBeNull()
  expect(registry.records()).toEqual([
    { name: 'a', ok: true, errors: [] },
    { name: 'a', ok: false, errors: ['missing-description'] },
    { name: 'a', ok: false, errors: ['duplicate-name'] },
    { name: '', ok: false, errors: ['not-an-object'] },
  ])
  expect(answers).toEqual(registry.records().map(({ ok, errors }) => ({ ok, errors })))
})

test('skills run by name, and one that fails says why', async () => {
  // "broken" has no run function. It is left out without an error, and the skills after it are
  // still registered.
  const registry = createSkillRegistry([
    { name: 'echo', run: async (args, context) => ({ args, context }), complete: true },
    { name: 'broken' } as never,
    {
      name: 'fail',
      digest: 'd1',
      // Thrown before there is any promise, yet the caller gets a result with a reason, not a
      // rejection.
      run: () => {
        throw new Error('no disk')
      },
    },
  ])
  expect(registry.list()).toEqual([
    { name: 'echo', digest: expect.stringMatching(/^fnv64:[0-9a-f]{16}$/), complete: true },
    { name: 'fail', digest: 'd1', complete: false },
  ])
  expect(await registry.run('echo', { text: 'a' })).toEqual({ ok: true, output: { args: { text: 'a' }, context: {} } })
  expect(await registry.run('fail')).toEqual({ ok: false, reason: 'no disk' })
  expect(await registry.run('constructor')).toEqual({
    ok: false,
    reason: 'no such skill: constructor',
    guidance: 'Known skills: echo, fail',
  })
})

test('a skill with other code is another skill in the same place', () => {
  const registry = createSkillRegistry([
    { name: 'a', run: () => 1 },
    { name: 'b', run: () => 1 },
  ])
  // Taken before the second registration, which puts a new entry in the place of this one.
  const before = registry.get('a')!
  expect(registry.register({ name: 'a', run: () => 2 })).toMatchObject({ ok: true, name: 'a' })
  // Setting a key that a Map already has keeps its position, so "a" stays ahead of "b".
  expect(registry.list().map(({ name }) => name)).toEqual(['a', 'b'])
  expect(registry.get('a')!.digest).not.toBe(before.digest)
  expect(registry.register({ name: '', run: () => 1 })).toEqual({
    ok: false,
    reason: 'a skill needs a name and a run function',
  })
})

// Null can't be asked for its keys, so it is refused with both lists empty.
test.each([
  [{ text: 1, chatId: 2 }, { ok: true }],
  [
    { text: 1, chatId: 2, extra: 3 },
    { ok: false, extra: ['extra'], missing: [] },
  ],
  [{ text: 1 }, { ok: false, extra: [], missing: ['chatId'] }],
  [null, { ok: false, extra: [], missing: [] }],
])('the keys of %j', (record, check) => {
  expect(admitExactKeys(record as object, ['text', 'chatId'])).toEqual(check)
})

test('what runs in the background has few tools', () => {
  expect(toolAllowedForJob('search', 'job')).toBe(true)
  expect(toolAllowedForJob('run_command', 'job')).toBe(false)
  expect(toolAllowedForJob('run_command', 'telegram')).toBe(true)
})
