/*
 * Exercises handoffs, builds, tool limits, sessions, jobs and failure classes through their
 * exported functions, with plain objects, maps and mock functions as registries, stores and
 * adapters. Two kinds of trouble are told apart: a malformed argument throws, while a refused or
 * failed operation answers with a `code`. Many cases pass almost-right values such as 'yes',
 * 'true' or 1, because only an exact `true` may count as consent or confirmation. Each test builds
 * its own data, but the steps inside one test often depend on what earlier steps left in a
 * registry or mock.
 */
import { webcrypto } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import {
  appendNestedHandoffHistoryR2,
  applyHandoffFiltersR2,
  buildHandoffPromptPrefixR2,
  filterHandoffInputR2,
  invokeHandoffToolR2,
  registerHandoffToolR2,
  setHandoffEnabledR2,
} from '#operations/agent-r2/handoffs'
import {
  chooseResumeOrFreshR2,
  classifyApiFailureR2,
  createDocsMcpToolSourceR2,
  jobCancelCommandR2,
  jobStatusCommandR2,
  rescueDelegationSettingsR2,
  setupReadinessCheckR2,
} from '#operations/agent-r2/jobs'
import {
  enforceMaxTurnsR2,
  enforceToolAgentTurnLimitR2,
  extractAgentOutputR2,
  invokeBuilderToolR2,
  isToolEnabledR2,
  rememberSandboxAgentStateR2,
} from '#operations/agent-r2/run-limits'
import {
  branchSessionR2,
  clearSessionR2,
  createSessionStoreAdapterR2,
  decryptSessionR2,
  encryptSessionR2,
  limitSessionHistoryR2,
  mergeSessionInputR2,
  popSessionItemR2,
  validateDomainThreadStateR2,
} from '#operations/agent-r2/sessions'

const approved = { approved: true }

test('work goes to another agent as it was checked, and only when everybody agrees', async () => {
  // Registration writes into this object and every later call looks the handoff up in it, so the
  // steps below share its state.
  const registry = {}
  const run = vi.fn((value: unknown) => value)
  // Changes its argument on purpose. The callback gets a copy, so `run` must still receive `a:
  // 'b'`.
  const onHandoff = vi.fn((value: { a: string }) => {
    value.a = 'changed'
  })
  const inputSchema = { type: 'object', required: ['a'] }
  // Registration turns a handoff off only for `false` itself, so 'no' leaves it enabled.
  registerHandoffToolR2(registry, { name: 'writer', enabled: 'no', inputSchema, onHandoff, run })
  const invoke = (details: object) => invokeHandoffToolR2(registry, 'writer', details)
  const details = { a: 'b', password: 'x' }
  // No input filter is registered, and without one nothing is masked: the password arrives as
  // given.
  expect(await invoke(details)).toEqual({ ok: true, value: details, handoff: 'writer' })
  expect(await invoke({})).toMatchObject({ code: 'structured_output_invalid' })
  // The callback is awaited before `run`, so an error in it ends the handoff before the other
  // agent starts.
  onHandoff.mockImplementation(() => {
    throw new Error('busy')
  })
  expect(await invoke(details)).toMatchObject({ code: 'handoff_failed', message: 'busy' })
  // Switching on later is stricter than registering: the text 'true' isn't `true`, so this turns
  // the handoff off and the next call finds it unavailable.
  expect(setHandoffEnabledR2(registry, 'writer', 'true')).toBe(false)
  expect(await invoke(details)).toMatchObject({ code: 'handoff_unavailable' })
  // Of four calls only the first got through; the others stopped at the schema, the callback and
  // the disabled flag.
  expect(run).toHaveBeenCalledTimes(1)
  // A plain object inherits `constructor`, which is `Object`. If the lookup followed the prototype
  // chain, the flag would be written onto that global.
  expect([setHandoffEnabledR2(registry, 'constructor', true), 'enabled' in Object]).toEqual([false, false])
  expect(() => registerHandoffToolR2(registry, { name: 'a b', run })).toThrow('A valid handoff name is required.')
})

// With no filter the copy passes unmasked. `delete` returns `true`, which is neither a record nor
// a no, so the changed copy is used. A promise is refused without waiting for it, and `null`
// counts as `false`.
test.each<[filter: unknown, result: object]>([
  [null, { ok: true, value: { a: 1, password: 'x' } }],
  [() => ({ password: 'y' }), { ok: true, value: { password: '[redacted]' } }],
  [(value: { a?: number }) => delete value.a, { ok: true, value: { password: '[redacted]' } }],
  [async () => false, { code: 'handoff_filtered' }],
  [() => null, { code: 'handoff_filtered', message: 'The handoff details were not accepted.' }],
])('the filter %s', (filter, result) => {
  expect(filterHandoffInputR2({ a: 1, password: 'x' }, filter)).toMatchObject(result)
})

test('what goes along with a handoff', () => {
  // Only a capital after "on" marks a callback name, so `onClick` goes while `once` and `online`
  // stay. `null` stays too, since only `undefined` counts as absent.
  const input = { onClick: 1, apiKey: 1, once: 1, online: 1, none: null, run: () => 1, old: 1 }
  expect(applyHandoffFiltersR2(input, { dropKeys: ['old'] })).toEqual({ once: 1, online: 1, none: null })
  // 100 entries and a new one make 101; the oldest drops out and the new row is last.
  const history = appendNestedHandoffHistoryR2(Array(100).fill({}), { to: 'b' })
  expect([history.length, history.at(-1)!.to]).toEqual([100, 'b'])
  // Without a prefix its empty part is filtered out, so the text doesn't begin with blank lines.
  expect(buildHandoffPromptPrefixR2()).toBe(
    'You are continuing delegated work.\n\nUse the supplied handoff details; do not assume actions from the previous agent succeeded.',
  )
})

test('a build begins with a yes, and gets its files whole', async () => {
  const build = vi.fn((request: unknown) => ({ ok: true, request }))
  // There is no builder here either, yet the answer is about approval: consent is checked first.
  expect(await invokeBuilderToolR2(null, {}, { approved: 'yes' })).toMatchObject({ code: 'approval_required' })
  expect(await invokeBuilderToolR2(null, {}, approved)).toMatchObject({ code: 'builder_unavailable' })
  // Both the file name and its content look like secrets. Masking them would change the program to
  // be built, so only the field beside `files` is masked.
  const files = { 'src/password.ts': 'const token = "Bearer abcd1234efgh5678"' }
  await invokeBuilderToolR2(build, { files, password: 'x' }, approved)
  expect(build).toHaveBeenCalledExactlyOnceWith({ files, password: '[redacted]' })
  const large = { files: { a: 'x'.repeat(5_000_001) } }
  expect(await invokeBuilderToolR2(build, large, approved)).toMatchObject({ message: 'These files are too large.' })
  // The builder answered without `ok: true`. Its answer is kept in `details`, so the caller can
  // see that something may have started.
  const unclear = await invokeBuilderToolR2(() => ({ started: true }), {}, approved)
  expect(unclear).toMatchObject({ code: 'build_unconfirmed', details: { started: true } })
})

// `enabled: false` wins over a condition that says yes, and a condition alone is enough. It must
// return `true` itself: 1 isn't enough, nor is the function `Promise.reject`, which the last row
// returns without calling it.
test.each<[tool: unknown, isEnabled: boolean]>([
  [{}, false],
  [{ enabled: true }, true],
  [{ enabled: false, enabledWhen: () => true }, false],
  [{ enabledWhen: () => true }, true],
  [{ enabled: true, enabledWhen: () => 1 }, false],
  [{ enabledWhen: () => Promise.reject }, false],
])('the tool %o', (tool, isEnabled) => {
  expect(isToolEnabledR2(tool)).toBe(isEnabled)
})

test('runs have an end', () => {
  // The limit is exclusive: turn 8 of 8 is refused. A requested limit of 80 is lowered to 50, and
  // a maximum of 0 is raised to 1, so turn 1 is already too many.
  expect(enforceToolAgentTurnLimitR2(8)).toEqual({ allowed: false, turn: 8, limit: 8 })
  expect(enforceToolAgentTurnLimitR2(8, 80)).toEqual({ allowed: true, turn: 8, limit: 50 })
  expect(enforceMaxTurnsR2(11)).toEqual({ allowed: true, turn: 11, maxTurns: 12 })
  expect(enforceMaxTurnsR2(1, 0)).toMatchObject({ allowed: false, maxTurns: 1, error: { code: 'MAX_TURNS_EXCEEDED' } })
})

test('what an agent answers, and what it remembers', async () => {
  expect(extractAgentOutputR2({ a: 1 }, 'a')).toBe(1)
  // A field that isn't there gives the whole output instead of nothing.
  expect(extractAgentOutputR2({ a: 1 }, 'summary')).toEqual({ a: 1 })
  const store = new Map()
  expect(await rememberSandboxAgentStateR2(store, 'box-1', 'writer', {})).toEqual({ ok: true, key: 'box-1:writer' })
  expect(store.get('box-1:writer')).toMatchObject({ version: 1, state: {} })
  // The identifier is checked before any promise exists; a rejected promise wouldn't satisfy
  // `toThrow` here.
  expect(() => rememberSandboxAgentStateR2(store, 'box-1', 'a b', {})).toThrow('A valid agent identifier is required.')
})

test('a session is read with its own key alone, and holds no password', async () => {
  const platform = webcrypto as Crypto
  // `false` makes the key non-extractable; both usages are needed, because one key encrypts and
  // decrypts.
  const newKey = () => platform.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
  const [key, otherKey] = [await newKey(), await newKey()]
  // The umlauts show that text outside ASCII survives the way into bytes and back.
  const session = { id: 's1', password: 'x', text: 'Tee für Zoë' }
  const envelope = await encryptSessionR2(session, platform, key)
  expect(await decryptSessionR2(envelope, platform, key)).toEqual({ ...session, password: '[redacted]' })
  // AES-GCM needs a fresh iv for each encryption under one key; repeating it would break its
  // protection.
  expect((await encryptSessionR2(session, platform, key)).iv).not.toBe(envelope.iv)
  // AES-GCM authenticates what it decrypts, so a wrong key rejects instead of yielding garbage.
  await expect(decryptSessionR2(envelope, platform, otherKey)).rejects.toThrow()
  const needsBoth = 'A valid encrypted session and Web Crypto key are required.'
  await expect(decryptSessionR2({ ...envelope, version: 2 }, platform, key)).rejects.toThrow(needsBoth)
  await expect(encryptSessionR2(session)).rejects.toThrow(
    'A Web Crypto implementation and encryption key are required.',
  )
})

test('a history keeps what is new', () => {
  const items = Array.from({ length: 110 }, (_, at) => at)
  // Each item equals its index, so the first one kept tells the length: 90 means 20 items, 10
  // means 100 and 109 means one. The default is thus 20, and limits are held between 1 and 100.
  const first = (limit?: number) => limitSessionHistoryR2(items, limit)[0]
  expect([first(), first(500), first(0)]).toEqual([90, 10, 109])
  // 80 and 30 items make 110, of which the newest 100 remain.
  expect(mergeSessionInputR2(items.slice(0, 80), items.slice(80))).toEqual(items.slice(10))
  expect(() => mergeSessionInputR2([], 1, () => 1)).toThrow('The session merge callback must return an array.')
  expect(popSessionItemR2([1, 2, 3], (item: number) => item !== 2)).toEqual({ items: [1, 2], item: 3 })
  // `undefined` from the callback is no yes, so the item stays and `null` is returned.
  expect(popSessionItemR2([1], () => undefined)).toEqual({ items: [1], item: null })
})

test('a session store hands out copies, and says which method it lacks', async () => {
  const record = { history: [1] }
  const remove = vi.fn()
  const store = createSessionStoreAdapterR2({ get: () => record, remove })
  expect(await store.get('a')).toEqual(record)
  // Equal but not identical: whoever changes the result doesn't change the stored record.
  expect(await store.get('a')).not.toBe(record)
  expect(await store.list()).toEqual([])
  expect(() => store.set('a', 1)).toThrow('Session set is required.')
  // A bad identifier throws before `remove` is reached, as the single call counted at the end
  // confirms.
  expect(() => clearSessionR2({ remove }, 'a b')).toThrow('A valid session identifier is required.')
  expect(await clearSessionR2({ remove }, 'a')).toEqual({ ok: true, sessionId: 'a' })
  expect(remove).toHaveBeenCalledExactlyOnceWith('a')
})

test('a branch shares nothing with its session', () => {
  // `domainState` is deliberately no record; the branch starts with an empty one, and its revision
  // starts again at 0.
  const session = { id: 's1', revision: 4, history: [{ a: 1 }], domainState: 3 }
  const branch = branchSessionR2(session)
  expect(branch).toMatchObject({ parentSessionId: 's1', revision: 0, history: [{ a: 1 }], domainState: {} })
  expect(branch.id).toMatch(/^session-/)
  expect((branch.history as unknown[])[0]).not.toBe(session.history[0])
})

test('the state of a thread has the fields of its schema', () => {
  const schema = { required: ['a'], properties: { a: { type: 'number' }, b: { type: 'string' }, c: {} } }
  const missing = { code: 'domain_state_missing', details: { field: 'a' } }
  expect(validateDomainThreadStateR2({}, schema)).toMatchObject(missing)
  // `a` is text where a number is wanted and `d` isn't in the schema, so both are left out. `c`
  // has no type, and its list passes.
  const state = { a: '5', b: 'x', c: [1], d: 1 }
  expect(validateDomainThreadStateR2(state, schema)).toEqual({ ok: true, state: { b: 'x', c: [1] } })
})

test('jobs are asked about plainly, and cancelled with a yes alone', async () => {
  // An invalid identifier that the first two calls never get to check: a missing approval, then a
  // missing adapter, is answered earlier.
  const odd = '../x'
  expect(await jobCancelCommandR2(odd, null, {})).toMatchObject({ code: 'approval_required' })
  expect(await jobStatusCommandR2(odd, null)).toMatchObject({ code: 'job_status_unavailable' })
  expect(() => jobStatusCommandR2(odd, () => 1)).toThrow('A valid job identifier is required.')
  // `ok: false` inside is the job's own status; the outer `ok` only says that asking worked.
  expect(await jobStatusCommandR2('j', () => ({ ok: false }))).toEqual({ ok: true, status: { ok: false } })
  const unclear = await jobCancelCommandR2('j', () => ({ ok: 'true' }), approved)
  expect(unclear).toMatchObject({ code: 'job_cancel_unconfirmed', details: { ok: 'true' } })
})

test('what is left open is asked, never guessed', () => {
  expect(rescueDelegationSettingsR2({ modelId: 'a', effort: 'High' }, ['b'])).toEqual({ modelId: '', effort: 'off' })
  // With no job there is nothing to resume, so even 'resume' starts fresh.
  expect(chooseResumeOrFreshR2('resume')).toEqual({ action: 'fresh', confirmed: true })
  expect(chooseResumeOrFreshR2('Resume', { id: 'j' })).toMatchObject({ action: 'ask', confirmed: false })
  expect(chooseResumeOrFreshR2('resume', { id: 'j' })).toEqual({ action: 'resume', jobId: 'j', confirmed: true })
  expect(createDocsMcpToolSourceR2({})).toMatchObject({ available: false, name: 'documentation' })
})

test('ready is what has said so', () => {
  const fail = () => {
    throw new Error('no disk')
  }
  // One check passes, one returns 1 instead of `true`, one throws and one has no `run`, so its own
  // failure message is shown.
  const checks = [{ name: 'a', run: () => true }, { run: () => 1 }, { run: fail }, { failureMessage: 'Sign in.' }]
  const { ready, checks: rows } = setupReadinessCheckR2(checks)
  expect([ready, ...rows.map(({ detail }) => detail)]).toEqual([false, '', 'Not ready.', 'no disk', 'Sign in.'])
  // `every` is true for an empty list, so having no checks needs its own rule.
  expect(setupReadinessCheckR2([])).toEqual({ ready: false, checks: [] })
})

// Only the message decides: a `code` of 404 beside 'Gone' isn't looked at, and what fits no
// pattern is 'service'.
test.each<[error: unknown, category: string]>([
  ['Permission denied', 'access'],
  ['Page not found', 'missing-resource'],
  ['Quota used up', 'throttled'],
  ['Failed to fetch', 'connectivity'],
  ['Image generation failed', 'service'],
  [{ code: 404, message: 'Gone' }, 'service'],
])('the failure %j is one of %s', (error, category) => {
  expect(classifyApiFailureR2(error).category).toBe(category)
})
