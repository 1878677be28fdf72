/*
 * Checks which calls the dispatcher refuses, how it passes arguments on and how it tells the
 * answers. A small library with two mock functions is registered as `test`, so most cases run
 * through the real guards without a real operation. The mocks are shared by all tests: `run`
 * answers "done" unless a test queues another answer for a single call. The last test looks at the
 * stripping of confirmations by itself.
 */
import { expect, test, vi } from 'vitest'
import { call, withoutConfirmations } from '#operations/dispatch'
import { libraries } from '#operations/libraries'

/**
 * Shaped like a bearer token, so that the cases below can show that it does not come out again.
 */
const token = 'Bearer a1B2c3D4e5F6'
const run = vi.fn((..._: unknown[]): unknown => 'done')
const lister = vi.fn((..._: unknown[]) => ({ ok: true }))
// Only `lister` names its parameters; `run` has no entry and so gets the default pair of input and
// adapters.
libraries.test = async () => ({
  operations: { run, lister },
  parameters: { lister: ['names', 'store', 'input', 'adapters'] },
})

/**
 * Both parts are needed by the cases: the required `path` makes empty input fail, and the declared
 * capability lets the call get as far as that check.
 */
const schema = { type: 'object', required: ['path'], 'x-vexora-capabilities': ['fs:read'] }
const input = { path: 'a.txt' }
const blocked = 'I can’t help with that request.'

// Each case is stopped at a different guard. `toString` exists on every ordinary object by
// inheritance, so it shows that only a library's own functions can be called. `policyDecision:
// undefined` counts as a decision because its key is there, and "yes" is not the strict `true`
// that an approval takes.
test.each<[what: string, args: unknown[], status: string, reason: string]>([
  [
    'no such module',
    ['r99', 'run'],
    'MISSING',
    'Module r99 is not available. The call stays refused until it is loaded.',
  ],
  [
    'no such function',
    ['test', 'toString'],
    'MISSING',
    'Function toString is not available. The call stays refused until it is loaded.',
  ],
  ['a secret in the input', ['test', 'run', { apiKey: 'abc' }], 'blocked', blocked],
  [
    'a schema without capabilities',
    ['test', 'run', input, { schema: { type: 'object' } }],
    'deny-by-default',
    'The tool schema declares no reviewed capabilities.',
  ],
  [
    'other input than the schema wants',
    ['test', 'run', {}, { schema }],
    'invalid-arguments',
    'Tool arguments did not satisfy the supplied schema.',
  ],
  ['a policy that says nothing clear', ['test', 'run', input, { policyDecision: undefined }], 'blocked', blocked],
  [
    'a change without a yes',
    ['test', 'run', input, {}, { consequential: true, userApproved: 'yes' }],
    'blocked',
    'That needs your go-ahead first.',
  ],
])('%s refuses the call', async (_, args, status, reason) => {
  // Clears the recorded calls but keeps the answer "done". Without it, a call from an earlier test
  // could make the last check fail.
  run.mockClear()
  expect(await call(...(args as Parameters<typeof call>))).toEqual({ ok: false, status, data: null, reason })
  expect(run).not.toHaveBeenCalled()
})

test('what has passed is run, with its arguments in the order that it takes', async () => {
  // Every optional guard is switched on at once, and the result schema fits because `run` answers
  // with a string.
  const adapters = { schema, policyDecision: { ok: true, allow: true }, resultSchema: { type: 'string' } }
  const options = { consequential: true, userApproved: true }
  expect(await call('test', 'run', input, adapters, options)).toEqual({
    ok: true,
    status: 'returned',
    data: 'done',
    reason: '',
  })
  expect(run).toHaveBeenLastCalledWith(input, adapters)
  // `names` stands in the input and `store` only among the adapters, so the call has to fill its
  // arguments from both.
  const given = { names: ['a'] }
  const store = {}
  await call('test', 'lister', given, { store })
  expect(lister).toHaveBeenLastCalledWith(['a'], store, given, { store })
  // This one goes to the real `r4` library. Only `ok` and `status` are compared, so its wording
  // may change freely.
  expect(
    await call('r4', 'filterUrlsR4', { content: 'http://10.0.0.1', config: { allowDomains: ['a.org'] } }),
  ).toMatchObject({ ok: false, status: 'blocked' })
})

// Covers the forms in which libraries answer. A status of 70 characters with data beside it is cut
// to 64, whereas one of 81 characters without data is taken as the result itself and replaced by
// "ok". `{ ok: true, value: 1 }` has neither status nor data, so it is handed on whole as the data
// of a "returned" call.
test.each<[answer: unknown, told: object]>([
  [
    { ok: false, code: 'no_run', message: 'There is no run.' },
    { ok: false, status: 'no_run', data: null, reason: 'There is no run.' },
  ],
  [
    { ok: true, status: 'ready', tokens: 5, message: 'Counted.' },
    { ok: true, status: 'ready', data: { tokens: 5 }, reason: 'Counted.' },
  ],
  [
    { ok: true, status: 'ready', data: [1], mayContinue: true },
    { ok: true, status: 'ready', data: [1], reason: '', mayContinue: true },
  ],
  [
    { ok: true, data: { colour: 'red' } },
    { ok: true, status: 'ok', data: { colour: 'red' }, reason: '' },
  ],
  [
    { ok: true, status: 'ephemeral-token', token: 'abc', data: token },
    { ok: true, status: 'ephemeral-token', data: null, reason: '' },
  ],
  [
    { ok: true, status: 'x'.repeat(70), data: { note: token } },
    { ok: true, status: 'x'.repeat(64), data: { note: '[redacted]' }, reason: '' },
  ],
  [
    { ok: true, status: { state: 'running', progress: 4 } },
    { ok: true, status: 'ok', data: { status: { state: 'running', progress: 4 } }, reason: '' },
  ],
  [
    { ok: true, status: 'Copying. '.repeat(9) },
    { ok: true, status: 'ok', data: { status: 'Copying. '.repeat(9) }, reason: '' },
  ],
  [
    { ok: true, value: 1 },
    { ok: true, status: 'returned', data: { ok: true, value: 1 }, reason: '' },
  ],
])('the answer %j is told as %j', async (answer, told) => {
  // Holds for one call only, so the next case starts from "done" again.
  run.mockReturnValueOnce(answer)
  expect(await call('test', 'run')).toEqual(told)
})

test('what an operation throws is its failure', async () => {
  // A rejected promise must come back as an envelope; the caller of `call` has nothing to catch.
  run.mockRejectedValueOnce(new Error('No disk.'))
  expect(await call('test', 'run')).toEqual({ ok: false, status: 'threw', data: null, reason: 'No disk.' })
})

test('a result in another form than was asked for is refused', async () => {
  // 2 is allowed and the extra field `more` survives, as the schema does not forbid it. 3 is an
  // integer as well but not in the list, so the operation's own `ok: true` is overruled.
  const resultSchema = { type: 'object', required: ['n'], properties: { n: { type: 'integer', enum: [1, 2] } } }
  run.mockReturnValueOnce({ ok: true, status: 'ready', data: { n: 2, more: 1 } })
  expect(await call('test', 'run', {}, { resultSchema })).toMatchObject({ ok: true, data: { n: 2, more: 1 } })
  run.mockReturnValueOnce({ ok: true, status: 'ready', data: { n: 3 } })
  expect(await call('test', 'run', {}, { resultSchema })).toMatchObject({ ok: false, status: 'invalid-result' })
})

test('input that a model has written agrees to nothing', () => {
  // Only `path`, `steps` and the inner `name` may remain. The nested `confirmed` shows that lists
  // and the records in them are searched too.
  const written = {
    path: 'a',
    userApproved: true,
    confirmedByUser: true,
    acknowledged: true,
    signedIn: true,
    decision: true,
    grants: [{}],
    publishPermission: true,
    approvalReceipt: 'r',
    steps: [{ confirmed: true, name: 'b' }],
  }
  expect(withoutConfirmations(written)).toEqual({ path: 'a', steps: [{ name: 'b' }] })
})
