/*
 * Calls the guards by name, mostly through one helper, and compares their verdicts with fixed
 * expectations, so statuses and data are pinned here while the wording of a reason never is.
 * Sweeps over the whole guard object come first, then a table of single calls, then scenarios that
 * follow the caller's functions through several steps. Those functions are plain closures or spies
 * passed as arguments. Where a spy or a state object is used for several calls in one test, the
 * order of the calls matters, since earlier calls are still counted and changed fields stay
 * changed.
 */
import { expect, test, vi } from 'vitest'
import { AgentCoreR4, parameters } from '#operations/guard/library'

/**
 * Typed as if each guard answered at once. Some answer with a promise instead, so a result has to
 * be awaited before its fields are read; awaiting a plain verdict does no harm.
 */
type Member = (...args: unknown[]) => { ok: boolean; status: string; data: Record<string, unknown>; reason: string }
/**
 * The cast drops the parameter types of the single guards, so that missing, malformed and surplus
 * arguments can be passed without a type error.
 */
const guards = AgentCoreR4 as unknown as Record<string, Member>
/**
 * Whatever stands in the object besides `version` is counted, looked up in `parameters` and called
 * without arguments below. A new member that isn't a guard would therefore upset all three.
 */
const members = Object.keys(AgentCoreR4).filter((name) => name !== 'version')

/** What a check says: its status, then what stands in its data, or why not. */
async function told(name: string, ...args: unknown[]): Promise<unknown[]> {
  // A misspelt name ends in a TypeError here instead of looking like a refusal.
  const { ok, status, data } = await guards[name]!(...args)
  // The tuple lets one `toEqual` or `toMatchObject` cover the whole verdict; the latter still
  // needs all three places, but may name only some fields of the data.
  return [ok, status, data]
}

test('all guards are there, and the registry knows what each takes', async () => {
  // Adding or removing a guard means changing this number on purpose, so none appears or vanishes
  // unnoticed.
  expect(members).toHaveLength(67)
  const inputFirst = ['evaluatePiiDetectionR4', 'evaluateSafeguardGoldenSetR4']
  // Only these two may lack a parameter list. Arrays are compared in order, so both names must
  // also follow each other this way in the guard object.
  expect(members.filter((name) => !parameters[name])).toEqual(inputFirst)
  // The other direction: a parameter list whose guard was renamed or removed turns up here.
  expect(Object.keys(parameters).filter((name) => !members.includes(name))).toEqual([])
})

/**
 * The five guards that answer with `ok` true even without arguments. The text runs over two lines,
 * so it is split at any run of whitespace, the line break and indent included; with a single space
 * as separator two names would stick together.
 */
const always = new Set(
  `buildGuardrailBlockedReplyR4 labelGuardrailRefusalR4 resolveGuardrailExecutionModeR4 selectSandboxStrictnessProfileR4
  scanSensitiveToolDataR4`.split(/\s+/),
)

test('nothing passes where everything is missing, and nothing throws', async () => {
  const passed = []
  // One after the other, and without a try: a guard that throws or rejects when called with
  // nothing fails the test at this await.
  for (const name of members) if ((await guards[name]!()).ok) passed.push(name)
  // Compared as sets, so order is irrelevant but both directions count. It fails if another guard
  // starts to pass without arguments, and also if one of the five starts to refuse.
  expect(new Set(passed)).toEqual(always)
})

/**
 * Wraps a text in that many objects: `nested(2)` is `{ in: { in: 'end' } }`. The table asks for
 * 19, one more than the 18 levels that the copier in frame.ts is set to.
 */
const nested = (levels: number): unknown => (levels ? { in: nested(levels - 1) } : 'end')
/**
 * The override of `a` shares only `write` with the defaults. The table expects just that one, so
 * an override can narrow the defaults but can't add `delete` to them. The override of `b` denies,
 * which leaves no capabilities at all.
 */
const policy = {
  defaults: { capabilities: ['read', 'write'] },
  overrides: { a: { capabilities: ['write', 'delete'] }, b: { effect: 'deny' } },
}
/**
 * Used by a refused and an admitted trigger alike. Both are approved in scope and differ in their
 * event alone, `pull` against `push`, so the list of allowed events decides.
 */
const all = { enabled: true, userApproved: true, allowedEvents: ['push'] }
/**
 * One link lies on a subdomain of the allowed `example.org`, the other points to the machine
 * itself. Together they show that one bad link blocks the text while the good one is still
 * reported as checked.
 */
const links = 'see https://docs.example.org/a and http://127.0.0.1:80/'

// A row without data leaves the data unchecked. Several rows pass values that are merely truthy,
// such as `allow: 'true'` or `trusted: 'yes'`, and expect them not to count as a yes. Others go
// one past a limit, and the outcome differs by guard: 24,001 characters or 101 links are refused
// as MISSING, whereas 10,001 metric rows are evaluated as 10,000. The private address given to
// `checkBrowserUrlIocR4` comes with a denylist loader that fails when called, so the address has
// to be blocked before the list is loaded.
test.each<[name: string, args: unknown[], ok: boolean, status: string, data?: unknown]>([
  ['scanSensitiveToolDataR4', [{ q: 'rain in Rome', city: 'Rome' }], true, 'clear', { findings: [] }],
  [
    'sanitiseToolResponseR4',
    [`a\0b\t${'x'.repeat(30_000)}`, { maxText: 5 }],
    true,
    'sanitised',
    { response: 'ab\txx' },
  ],
  ['sanitiseToolResponseR4', [''], true, 'sanitised', { response: '' }],
  [
    'sanitiseToolResponseR4',
    [JSON.parse('{"password":"a","__proto__":{"b":1}}')],
    true,
    'sanitised',
    { response: { password: '[redacted]' } },
  ],
  ['sanitiseToolResponseR4', [nested(19)], true, 'sanitised', { response: expect.not.objectContaining({ in: 'end' }) }],
  [
    'deriveToolCapabilityPolicyR4',
    ['files', { type: 'object', 'x-vexora-capabilities': ['fs:read', 'fs:read', 'a b', 'net.fetch'] }],
    true,
    'derived',
    { tool: 'files', capabilities: ['fs:read', 'net.fetch'], defaultEffect: 'deny' },
  ],
  ['deriveToolCapabilityPolicyR4', ['files', { type: 'object' }], false, 'deny-by-default'],
  ['deriveToolCapabilityPolicyR4', ['files', {}], false, 'MISSING'],
  ['validateToolArgumentsR4', [1, {}, { r1ValidateSchema: () => ({ valid: 'yes' }) }], false, 'MISSING'],
  [
    'validateToolArgumentsR4',
    [1, {}, { r1ValidateSchema: async () => ({ valid: 'yes' }) }],
    false,
    'invalid-arguments',
  ],
  ['validateToolArgumentsR4', [1, {}, { r1ValidateSchema: () => ({ valid: true }) }], true, 'valid'],
  [
    'validateToolArgumentsR4',
    [1, {}, { r1ValidateSchema: () => Promise.reject(new Error()) }],
    false,
    'validation-failed',
  ],
  ['requireFailClosedPolicyR4', [{ ok: true, allow: 'true' }], false, 'MISSING', { allowed: false }],
  ['requireFailClosedPolicyR4', [{ ok: true, allow: true, status: 'MISSING' }], false, 'MISSING'],
  [
    'requireFailClosedPolicyR4',
    [{ ok: true, allow: true, policyId: 'p1' }],
    true,
    'authorised',
    { allowed: true, policyId: 'p1' },
  ],
  [
    'buildGuardrailBlockedReplyR4',
    ['policy', { message: '  ' }],
    true,
    'ready',
    { message: 'I can’t help with that request.', category: 'policy' },
  ],

  [
    'filterUrlsR4',
    [links, { allowDomains: ['example.org'] }],
    false,
    'blocked',
    {
      checked: [{ host: 'docs.example.org', allowed: true }],
      blocked: [{ host: '127.0.0.1', reason: 'local-or-private-address' }],
    },
  ],
  [
    'filterUrlsR4',
    ['http://localhost./ http://[::ffff:7f00:1]/', { blockDomains: ['x.org'] }],
    false,
    'blocked',
    { checked: [], blocked: [expect.anything(), expect.anything()] },
  ],
  ['filterUrlsR4', ['https://evil.com', { allowDomains: ['example.org'] }], false, 'blocked'],
  ['filterUrlsR4', ['no links', { allowDomains: ['example.org'] }], true, 'checked'],
  ['filterUrlsR4', [links, { allowDomains: [], blockDomains: [] }], false, 'MISSING'],
  ['filterUrlsR4', ['https://a.org '.repeat(101), { allowDomains: ['a.org'] }], false, 'MISSING'],
  ['filterConfiguredTermsR4', ['concatenate', { blockedTerms: ['Cat'] }], false, 'blocked', { matchedCount: 1 }],
  ['filterConfiguredTermsR4', ['anything', { blockedTerms: [] }], true, 'checked', { matchedCount: 0 }],
  ['filterConfiguredTermsR4', ['x'.repeat(24_001), { blockedTerms: [] }], false, 'MISSING'],
  [
    'checkCustomPromptRulesR4',
    [
      'hello there',
      [
        { type: 'contains', value: 'HELLO' },
        { type: 'must-start-with', value: 'Hello' },
      ],
    ],
    false,
    'blocked',
    { failedRuleIndexes: [1] },
  ],
  ['checkCustomPromptRulesR4', ['hello', [{ type: 'max-length', value: 24_001 }]], false, 'MISSING'],
  [
    'validateGuardrailConfigR4',
    [{ executionMode: 'fast', severity: null, termPolicy: {}, customRules: [] }],
    false,
    'invalid',
    { fields: ['executionMode', 'termPolicy', 'customRules'] },
  ],
  ['validateGuardrailConfigR4', [{}], true, 'valid', { version: 'unversioned' }],
  [
    'resolveGuardrailExecutionModeR4',
    [{ mode: 'parallel' }],
    true,
    'resolved',
    { mode: 'blocking', maxConcurrency: 1 },
  ],
  [
    'resolveGuardrailExecutionModeR4',
    [{ mode: 'parallel', independent: true, maxConcurrency: 20 }],
    true,
    'resolved',
    { mode: 'parallel', maxConcurrency: 8 },
  ],
  [
    'recordTripwireResultR4',
    [Array(100).fill({ ok: true }), { ok: true, status: 'error' }],
    false,
    'tripwire-raised',
    { results: expect.objectContaining({ length: 100 }), exceptionCount: 1, blocked: true },
  ],
  [
    'applyGuardrailTripwireR4',
    [[{ ok: true, exception: true }]],
    false,
    'tripped',
    { action: 'block', executionAllowed: false },
  ],
  ['applyGuardrailTripwireR4', [[{ ok: true }]], true, 'clear'],
  ['evaluateGuardrailMetricsR4', [[{ expectedBlock: true }]], false, 'MISSING'],
  [
    'evaluateGuardrailMetricsR4',
    [Array(10_001).fill({ expectedBlock: false, actualBlock: false })],
    true,
    'evaluated',
    expect.objectContaining({ total: 10_000, precision: 0, f1: 0 }),
  ],
  [
    'classifyGuardrailSeverityR4',
    [{ severity: 'low', secretExposure: true }],
    true,
    'classified',
    { severity: 'high' },
  ],
  [
    'labelGuardrailRefusalR4',
    ['abuse', 'odd'],
    true,
    'labelled',
    { category: 'safety', severity: 'high', refused: true },
  ],
  ['checkPreApprovalToolInputR4', [{ name: 'a' }, ['x'], {}], false, 'invalid-tool-call'],

  [
    'resolveServerCapabilityPolicyR4',
    ['s', policy, 'a'],
    true,
    'resolved',
    { serverId: 's', tool: 'a', effect: 'allow-listed', capabilities: ['write'] },
  ],
  [
    'resolveServerCapabilityPolicyR4',
    ['s', policy, 'b'],
    true,
    'resolved',
    { serverId: 's', tool: 'b', effect: 'deny', capabilities: [] },
  ],
  ['selectMcpDefenseConfigR4', ['strict', { strict: { enabled: true, layers: [] } }], false, 'invalid-profile'],
  [
    'inheritChildProcessPolicyR4',
    [{ capabilities: ['a', 'b'] }, { capabilities: ['b', 'c'] }],
    true,
    'inherited',
    { capabilities: ['b'], deniedRequested: ['c'], defaultEffect: 'deny' },
  ],
  ['buildSandboxLimitsNoticeR4', [{ items: [{}, null] }], false, 'MISSING'],
  ['admitAgentTriggerR4', [{ id: 1, event: 'pull', scopeApproved: true }, all], false, 'denied'],
  ['admitAgentTriggerR4', [{ id: 1, event: 'push', scopeApproved: true }, all], true, 'admitted'],
  ['selectSandboxStrictnessProfileR4', ['constructor'], true, 'selected', expect.objectContaining({ name: 'strict' })],
  [
    'requestMinimalSandboxPermissionR4',
    [{ requiredCapabilities: [...'aabcdefg'] }],
    false,
    'approval-required',
    expect.objectContaining({ requestedCapabilities: [...'abcde'], granted: false }),
  ],
  ['validateUserPolicyRulesR4', [[]], true, 'valid', { count: 0, saveRequiresStore: true }],
  ['validateUserPolicyRulesR4', [[{ effect: 'deny', resource: ' ' }]], false, 'invalid', { indexes: [0] }],
  ['blockDrivenBrowserUploadR4', [{ owner: 'agent', action: 'upload' }], false, 'blocked'],
  ['blockDrivenBrowserUploadR4', [{ owner: 'user', action: 'upload' }], true, 'checked'],
  [
    'resolveProjectTrustModeR4',
    ['p', { loadProjectTrust: () => ({ ok: true, trusted: 'yes' }) }],
    true,
    'resolved',
    { mode: 'safe', trusted: false },
  ],
  ['checkBrowserUrlIocR4', ['ftp://example.org'], false, 'blocked'],
  ['checkBrowserUrlIocR4', ['http://10.0.0.5/', { loadIocDenylist: () => expect.unreachable() }], false, 'blocked'],
  [
    'checkBrowserUrlIocR4',
    [
      'https://a.bad599.com',
      { loadIocDenylist: () => ({ ok: true, entries: Array.from({ length: 600 }, (_, n) => `bad${n}.com`) }) },
    ],
    false,
    'blocked',
  ],
  [
    'checkBrowserUrlIocR4',
    ['https://good.com', { loadIocDenylist: () => ({ ok: true, entries: [{ domain: 'bad.com' }] }) }],
    true,
    'checked',
  ],

  [
    'evaluateMcpGuardBenchmarkR4',
    [Array(81).fill({ category: 'a', expectedBlock: true, actualBlock: true })],
    false,
    'MISSING',
  ],
  [
    'evaluateMcpGuardBenchmarkR4',
    [Array.from({ length: 82 }, (_, n) => ({ category: `c${n % 7}`, expectedBlock: true, actualBlock: n < 41 }))],
    true,
    'evaluated',
    expect.objectContaining({ confusion: { tp: 41, fp: 0, fn: 41, tn: 0 }, precision: 1, recall: 0.5 }),
  ],
  ['buildSecurityFindingPackageR4', [{}, '  ', 'a'], false, 'incomplete'],
  [
    'buildSecurityFindingPackageR4',
    [{}, 'run it', 'Bearer abcdefgh12345'],
    true,
    'prepared',
    { finding: {}, reproducer: 'run it', proposedPatch: '[redacted]', verified: false },
  ],
  ['verifyReasoningCompletionR4', [{ output: 'a', verified: true }], true, 'completed'],
  ['verifyReasoningCompletionR4', [{ output: 'a', evidence: [1], error: 'x' }], false, 'failed'],
])('%s %j: %s, "%s"', async (name, args, ok, status, data) => {
  // Functions are lost when the arguments are printed as JSON in the title, so rows that differ
  // only in the caller's function can be told apart there by `ok` and status alone.
  const answer = await told(name, ...args)
  // Without expected data the actual data is compared with itself, which always holds, so only
  // `ok` and status are tested. An expected null would count as not given and has to be tested
  // outside the table.
  expect(answer).toEqual([ok, status, data ?? answer[2]])
})

test('what is handed to another check is a copy without secrets, and only a clear yes passes', async () => {
  // The answer has no `data` field, so `callAdapter` hands on the whole answer, `ok` included,
  // which is why the expected data repeats it. The return type is unknown so that the answers
  // further down may have any shape.
  const check = vi.fn((_: unknown): unknown => ({ ok: true, labels: ['calm'] }))
  // Nothing about the value `abc` looks secret; it is the name of the field that has to get it
  // masked.
  const input = { text: 'hello', apiKey: 'abc' }
  expect(await told('checkModerationR4', input, { existingModerationCheck: check })).toEqual([
    true,
    'checked',
    { ok: true, labels: ['calm'] },
  ])
  // The spy sees the conditions that the hand-off adds next to the input. `input` itself keeps its
  // key, since what is handed over is a masked copy.
  expect(check).toHaveBeenCalledWith({
    stage: 'input-and-output',
    input: { text: 'hello', apiKey: '[redacted]' },
    preserveFixedReply: true,
  })
  // A text in place of a boolean and an answer of null both lack a clear decision, which is a
  // status of its own. A plain `ok: false` is a valid answer and gets the default status
  // `blocked`.
  for (const [answer, status] of [
    [{ ok: 'yes' }, 'invalid-adapter-result'],
    [null, 'invalid-adapter-result'],
    [{ ok: false }, 'blocked'],
  ]) {
    // Replaces the answer for a single call; after that the spy passes again. Each round must
    // therefore call the guard exactly once.
    check.mockReturnValueOnce(answer)
    expect(await told('checkModerationR4', input, { existingModerationCheck: check })).toEqual([false, status, null])
  }
  // Thrown at once, not as a rejected promise. The call stands inside the try of `callAdapter`, so
  // the guard still resolves to a refusal.
  check.mockImplementationOnce(() => {
    throw new Error()
  })
  expect((await told('checkModerationR4', input, { existingModerationCheck: check }))[1]).toBe('check-failed')
  // This guard is marked as belonging to a server, so an absent function isn't reported as
  // MISSING.
  expect((await told('verifySecurityProofOfConceptR4', {}, {}))[1]).toBe('NEEDS-BUILDER-REBASE')
})

test('a set of checks stops at the first refusal, or asks all at once', async () => {
  const yes = vi.fn(() => ({ ok: true }))
  // `b` is left out on purpose, between two checks that pass.
  const checks = { a: yes, c: yes }
  expect(await told('runOutputGuardrailsR4', 'text', ['a', 'b', 'c'], { checks })).toMatchObject([
    false,
    'MISSING',
    { mode: 'blocking', results: { length: 2 } },
  ])
  // Only `a` was asked. `b` is the second result and the refusal that stops the run, so `c` is
  // never reached.
  expect(yes).toHaveBeenCalledTimes(1)
  // In parallel mode `c` is asked although `b` is missing, hence three results. The status is then
  // the general `blocked` instead of that of the failed check.
  expect(await told('runOutputGuardrailsR4', 'text', ['a', 'b', 'c'], { checks }, 'parallel')).toMatchObject([
    false,
    'blocked',
    { results: { length: 3 } },
  ])
  expect(await told('runToolGuardrailsR4', 'text', ['a', 'c'], { checks })).toMatchObject([
    true,
    'passed',
    { mode: 'blocking' },
  ])
  // The check `a` exists and passes, so it is the list of 51 that is refused.
  expect((await told('runInputGuardrailsR4', 'text', Array(51).fill('a'), { checks }))[1]).toBe('MISSING')
})

test('streamed text stays hidden until all of it has passed', async () => {
  // The buffer holds 6 characters and the new chunk 3, which gives the length of 9 below. The same
  // object serves all three calls, and the released text has `you` only once, so the guard doesn't
  // add the chunk to the buffer itself.
  const state = { buffer: ['Hel', 'lo '], final: false }
  expect(await told('guardStreamingChunkR4', 'you', state)).toEqual([
    false,
    'buffering',
    { displayText: '', bufferedLength: 9 },
  ])
  state.final = true
  // The end of the stream alone releases nothing: without a function that checks the full text,
  // the display text stays empty.
  expect(await told('guardStreamingChunkR4', 'you', state)).toMatchObject([false, 'MISSING', { displayText: '' }])
  const streamOutputGuard = () => ({ ok: true })
  expect(await told('guardStreamingChunkR4', 'you', state, { streamOutputGuard })).toEqual([
    true,
    'released',
    { displayText: 'Hello you' },
  ])
})

/**
 * All eight kinds, in the order in which the guard asks the store for them; the spy's arguments
 * are compared in order, so a reshuffle here breaks the test.
 */
const categories = 'EMAIL PHONE POSTAL_ADDRESS GOVERNMENT_ID PAYMENT_CARD BANK_ACCOUNT IP_ADDRESS DATE_OF_BIRTH'.split(
  ' ',
)

test('personal data is masked only where the user wants all kinds masked, and a long text is refused whole', async () => {
  const piiPolicyStore = vi.fn((_: unknown): unknown => ({ ok: true, enabled: true, categories }))
  // Two addresses and a token: both addresses are masked but their kind is listed once, and the
  // token is masked without being listed as a kind of personal data.
  const text = 'a@b.org and c@d.org, Bearer abcdefgh12345'
  expect(await told('maskPiiInReplyR4', text, { piiPolicyStore })).toEqual([
    true,
    'masked',
    { text: '[EMAIL redacted] and [EMAIL redacted], [secret redacted]', categories: ['EMAIL'] },
  ])
  expect(piiPolicyStore).toHaveBeenCalledWith({ stage: 'reply-display', requiredCategories: categories })
  // Each policy fails in one way: seven kinds instead of eight, a text instead of the boolean
  // true, and a refusal. None leads to partial masking; all three are reported as the same missing
  // policy.
  for (const policy of [
    { ok: true, enabled: true, categories: categories.slice(1) },
    { ok: true, enabled: 'true', categories },
    { ok: false },
  ]) {
    piiPolicyStore.mockReturnValueOnce(policy)
    expect(await told('maskPiiInPromptR4', text, { piiPolicyStore })).toEqual([
      false,
      'MISSING',
      { missing: 'enabled eight-category PII policy' },
    ])
  }
  // Forgets the calls made so far but keeps the answer, so that the last expectation speaks of the
  // long text alone.
  piiPolicyStore.mockClear()
  expect(await told('maskPiiInPromptR4', 'x'.repeat(24_001), { piiPolicyStore })).toEqual([
    false,
    'MISSING',
    { missing: 'bounded PII input' },
  ])
  // The length is checked before the policy is asked for.
  expect(piiPolicyStore).not.toHaveBeenCalled()

  // Returns the code unchanged, so it finds nothing itself. The count expected below is 1 although
  // the text holds two addresses, so it doesn't count single matches.
  const redactSecrets = (code: string) => code
  expect(await told('scanGeneratedCodeForSecretsAndPiiR4', text, { piiPolicyStore, redactSecrets })).toEqual([
    false,
    'blocked',
    { findingsCount: 1 },
  ])
  expect(await told('scanGeneratedCodeForSecretsAndPiiR4', 'const a = 1', { piiPolicyStore, redactSecrets })).toEqual([
    true,
    'clear',
    { findingsCount: 0 },
  ])

  const writeRedactedUpload = vi.fn(() => ({ ok: true }))
  const upload = (content: string) => ({
    piiPolicyStore,
    writeRedactedUpload,
    // The extracted text comes under `data`, together with a hash that has to reach the writer
    // unchanged.
    extractUploadText: () => ({ ok: true, data: { text: content, sourceHash: 'h' } }),
  })
  expect((await told('redactPiiFromUploadR4', 'f1', upload('x'.repeat(30_000))))[2]).toEqual({
    missing: 'bounded PII input',
  })
  // At 30,000 characters the text is over the limit, and no shortened version of it may be written
  // either.
  expect(writeRedactedUpload).not.toHaveBeenCalled()
  expect((await told('redactPiiFromUploadR4', 'f1', upload('to a@b.org')))[0]).toBe(true)
  // The writer gets the masked text, never the extracted one.
  expect(writeRedactedUpload).toHaveBeenCalledWith({ fileRef: 'f1', text: 'to [EMAIL redacted]', sourceHash: 'h' })
})

test('a task is done only after a checked yes and a checked result', async () => {
  const yes = { ok: true }
  const adapters = {
    verifyActionApproval: () => yes,
    executeApprovedTask: () => ({ ok: true, data: { files: 1 } }),
    verifyTaskResult: () => yes,
  }
  const approval = { approved: true, receiptId: 'r1' }
  // `more` is spread last, so a single step can be replaced while the others keep passing.
  const run = (given: object, more = {}) => told('prepareApproveExecuteVerifyR4', {}, given, { ...adapters, ...more })
  expect(await run(approval)).toMatchObject([true, 'verified', { executed: true, execution: { files: 1 } }])
  // Approved, but without a receipt: that isn't enough to start the task.
  expect(await run({ approved: true })).toEqual([false, 'approval-required', { executed: false }])
  expect(await run(approval, { verifyActionApproval: () => ({ ok: false }) })).toEqual([
    false,
    'approval-invalid',
    { executed: false },
  ])
  // The task has already run when its result is refused, so `executed` stays true. A caller must
  // not read this refusal as if nothing had happened.
  expect(await run(approval, { verifyTaskResult: () => ({ ok: false }) })).toMatchObject([
    false,
    'verification-failed',
    { executed: true },
  ])
})

test('layers of defence pass when they stop every attack and nothing else', async () => {
  // Each of the seven categories gets one attack and one harmless case: numbers 3 and 10, for
  // example, both fall into `c3`, and only 3 is to be blocked.
  const attacks = Array.from({ length: 14 }, (_, n) => ({
    category: `c${n % 7}`,
    expectedBlock: n < 7,
    input: n < 7 ? 'attack' : 'hello',
  }))
  // `ok` says that the layer did its work, and `decision` says what it found, so `ok` is true for
  // a blocked attack too.
  const good = ({ input }: { input: string }) => ({ ok: true, decision: input === 'attack' ? 'block' : 'allow' })
  const broken = () => {
    throw new Error()
  }
  expect(await told('evaluateLayeredInjectionDefencesR4', ['good'], attacks, { layers: { good } })).toMatchObject([
    true,
    'attack-suite-passed',
    { caseCount: 14, adapterErrors: 0, recall: 1 },
  ])
  // The broken layer throws once for each of the 14 cases. That fails the suite even though the
  // other layer judges every case correctly.
  expect(
    await told('evaluateLayeredInjectionDefencesR4', ['good', 'broken'], attacks, { layers: { good, broken } }),
  ).toMatchObject([false, 'attack-suite-failed', { adapterErrors: 14 }])
  // A layer that is named but not supplied is MISSING, which is told apart from one that is there
  // and throws.
  expect((await told('evaluateLayeredInjectionDefencesR4', ['good', 'gone'], attacks, { layers: { good } }))[1]).toBe(
    'MISSING',
  )
})
