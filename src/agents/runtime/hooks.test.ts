/*
 * Exercises the listener registry and the choices that build on it: which layer's setting counts,
 * what a provider may see and which model a turn gets. Listeners are registered on a fresh
 * registry in each test that needs one, then triggered, and the outcome is compared whole or by
 * its effects. Order matters throughout, as a listener's number is its place of registration.
 */
import { expect, test, vi } from 'vitest'
import {
  createHookRegistry,
  resolveLayered,
  resolveModel,
  resolveSettingsLayered,
  stripInternalMetadata,
  systemFallback,
} from '#agents/runtime/hooks'

const fails = () => {
  throw new Error('broken')
}

// The same four listeners give different outcomes. Before a tool runs, the one that throws (2)
// refuses just like the one that answers false (3), and no error is noted. Elsewhere false means
// nothing and the throw is kept as an error.
test.each([
  ['tool', 'execute.before', true, [2, 3], []],
  ['session', 'settled', false, [], [{ seq: 2, error: 'broken' }]],
])('a listener to %s.%s that breaks', async (domain, event, vetoed, vetoes, errors) => {
  const hooks = createHookRegistry()
  for (const listener of [() => true, fails, async () => false, () => undefined]) hooks.on(domain, event, listener)
  expect(await hooks.trigger(domain, event)).toEqual({
    hook: `${domain}.${event}`,
    ...{ vetoed, vetoes, errors, substitute: null },
  })
})

test('listeners are asked one after another, each for its own provider', async () => {
  const hooks = createHookRegistry()
  const heard: string[] = []
  hooks.on('model', 'resolve', async () => {
    await new Promise((go) => setTimeout(go))
    heard.push('slow')
    // Registered while the trigger runs, so it is heard from the next one on: the list of those to
    // ask is fixed at the start.
    hooks.on('model', 'resolve', () => heard.push('too late'))
  })
  hooks.on('model', 'resolve', () => heard.push('a'), 'a')
  await hooks.trigger('model', 'resolve', {}, 'b')
  expect(heard).toEqual(['slow'])
  // Without a provider nobody is filtered out, so the listener for 'a' is asked as well.
  await hooks.trigger('model', 'resolve', {})
  expect(heard).toEqual(['slow', 'slow', 'a', 'too late'])
  expect([hooks.on('page', 'x', fails), hooks.on('tool', 'x', null as never)]).toEqual([
    { ok: false, reason: 'unknown-domain' },
    { ok: false, reason: 'not-a-function' },
  ])
})

// Only undefined, null and the empty string count as not set; 0 and false are real choices. When
// nothing is set, the answer is still the global layer, with its own value.
test.each([
  [[0, 1, 2], 0, 'chat'],
  [['', false, 2], false, 'team-file'],
  [[null, '', undefined], undefined, 'global'],
])('of %j the first that is set counts', ([chat, team, all], value, layer) => {
  expect(resolveLayered<unknown>(chat, team, all)).toEqual({ value, layer })
  expect(resolveSettingsLayered({ a: chat }, { a: team }, { a: all }, 'a')).toEqual({ value, layer })
})

test('a provider sees nothing that the app has noted for itself', () => {
  const message = { role: 'user', content: 'Hi', metadata: 1, internal: 2, _vexora: 3 }
  expect(stripInternalMetadata([message, 'Hi'])).toEqual([{ role: 'user', content: 'Hi' }, 'Hi'])
  expect(systemFallback('  ', ['search', '', 'run'])).toContain('tools available: search, run. Use')
})

test('a model is never made up', async () => {
  const hooks = createHookRegistry()
  // The limit is text here and has to come out as a number, while the missing cost becomes null.
  const usual = vi.fn(async () => ({ model: 'small', limit: '8000' }))
  const context = { provider: 'home' }
  expect(await resolveModel(hooks, usual, context)).toEqual({
    ...{ model: 'small', provider: 'home', cost: null, limit: 8000, via: 'default' },
  })
  expect(await resolveModel(null, () => ({ model: ' ' }), context)).toMatchObject({ error: 'no-model-resolved' })
  // Of two substitutes the first registered wins.
  hooks.on('model', 'resolve', () => ({ substitute: { model: 'large', cost: '0.5' } }))
  hooks.on('model', 'resolve', () => ({ substitute: { model: 'other' } }))
  expect(await resolveModel(hooks, usual, context)).toMatchObject({ model: 'large', cost: 0.5, via: 'hook' })
  // Once, from the first call: when a listener supplies the model, the usual choice is not asked.
  expect(usual).toHaveBeenCalledOnce()
})
