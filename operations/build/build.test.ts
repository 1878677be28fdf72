/*
 * Checks both build libraries against scripted adapters, whose answers are fixed in advance and
 * whose calls are recorded. In a recorded call the name comes first and the arguments follow, so
 * calls[1]![1] is the first argument of the second call. Many cases assert the number of calls as
 * well as the status, because a refusal must also come before the next adapter is asked. The rest
 * cover cleaning of input, limits, and values that look like a yes without being one.
 */
import { expect, test } from 'vitest'
import { BuildCoreR7 } from '#operations/build/r7-library'
import { BuildCoreR8 } from '#operations/build/r8-library'
import { scripted } from '#operations/kit/double.fixture'

/**
 * nested(2) is [[1]], so nested(25) has one list more than the 24 levels that the copy rules
 * allow.
 */
const nested = (levels: number): unknown => (levels === 0 ? 1 : [nested(levels - 1)])

// Each expectation names only the fields that matter for its row, as toMatchObject ignores the
// others. The first row shows that no input at all counts as an empty one.
test.each([
  ['nothing', undefined, { status: 'completed' }],
  ['a value that is too deep', nested(25), { status: 'invalid-input', reason: 'Input nesting is too deep.' }],
  ['an unsafe name', JSON.parse('{"a": {"constructor": 1}}'), { reason: 'Unsafe object key.' }],
  ['no number', [Number.NaN], { reason: 'Non-finite numbers are not accepted.' }],
  [
    'files of a size that nothing can take',
    { files: { a: 'x'.repeat(5_000_001) } },
    { reason: 'These files are too large.' },
  ],
])('a take that is given %s', async (_, input, expected) => {
  const { adapters } = scripted({ steerActiveBuildMidRunR8: { ok: true } })
  expect(await BuildCoreR8.steerActiveBuildMidRunR8(input, adapters)).toMatchObject(expected)
})

test('what a take says of itself, and files as they are', async () => {
  const { adapters, calls } = scripted({ buildBuilderRepositoryMapR8: { ok: false } })
  // 300 files are more than the 200 fields allowed in other input, and they must still arrive, as
  // files go round those limits.
  const many = Object.fromEntries(Array.from({ length: 300 }, (_, index) => [`${index}.ts`, '']))
  // The name holds 'password', the text holds what looks like a token, and the end is a long run
  // of spaces. None of it may be masked or trimmed, while apiKey beside the files is redacted even
  // though its value is an object.
  const files = { ...many, 'src/password-reset.ts': `x = 'Bearer abc123def456'${' '.repeat(13_000)}` }
  const answer = await BuildCoreR8.buildBuilderRepositoryMapR8({ files, apiKey: { a: 1 } }, adapters)
  expect(answer).toEqual({ ok: false, status: 'denied', data: null, reason: 'The operation was denied.' })
  const about = { section: 'AO9', queue: 178, take: 'AD-001', label: 'Repo map for the builder', draftOnly: true }
  expect(calls).toEqual([
    ['buildBuilderRepositoryMapR8', { files, apiKey: '[redacted]' }, { ...about, status: 'NEEDS-BUILDER-CHECK' }],
  ])
})

test('one library hands on a whole answer as data, the other only its data', async () => {
  const answer = { ok: true, found: 1 }
  const { adapters } = scripted({ runBuilderDiagnosticsR7: answer, steerActiveBuildMidRunR8: answer })
  // The adapter's answer has no data of its own: R7 then takes all of it as data, while R8 reads
  // the absent field and gives null.
  expect((await BuildCoreR7.runBuilderDiagnosticsR7({}, adapters)).data).toEqual(answer)
  expect((await BuildCoreR8.steerActiveBuildMidRunR8({}, adapters)).data).toBeNull()
})

test('a scan looks at all that was found, and says all of it', async () => {
  // 300 is above the 200 items that a caller's list may have, so this fails if findings are ever
  // copied under the rules for input.
  const findings = Array.from({ length: 300 }, (_, line) => ({ line, password: 'k' }))
  const seen = findings.map(({ line }) => ({ line, password: '[redacted]' }))
  const { adapters, calls } = scripted({
    loadVerifiedR7GateFindingsR8: { ok: true, verified: true, source: 'R7', findings },
    runBuildSecurityScanBeforePublishR8: { ok: true, data: seen },
  })
  const answer = await BuildCoreR8.runBuildSecurityScanBeforePublishR8({ jobId: 'j' }, adapters)
  expect(answer).toMatchObject({ ok: true, data: seen })
  expect(calls[1]![1]).toMatchObject({ jobId: 'j', r7Findings: seen, r7EvidenceVerified: true, beforePublish: true })
})

// The last column counts calls: 1 means that the builder was not reached. The text 'yes' is no
// approval, and an Error as the decision ends as unavailable, not as approved.
test.each([
  [{ ok: true, approved: 'yes' }, { ok: true }, 'approval-required', 1],
  [new Error('x'), { ok: true }, 'approval-unavailable', 1],
  [{ ok: true, approved: true }, { ok: false }, 'denied', 2],
  [{ ok: true, approved: true }, { ok: true, path: 'a' }, 'completed', 2],
])('files are changed only with a yes for just this request: %j', async (decision, done, status, calls) => {
  const double = scripted({ verifyAgentFilesystemApprovalR7: decision, agentFilesystemBuilderR7: done })
  const adapters = { ...double.adapters, filesystemApiVerified: true }
  const content = 'token = "Bearer abc123def456"'
  const input = { request: { write: 'a.ts', content }, approval: { id: 1 } }
  const answer = await BuildCoreR7.createBuilderAgentFilesystemApiR7(input, adapters)
  expect([answer.status, double.calls.length]).toEqual([status, calls])
  // The content looks like a secret but must reach the builder unchanged, or a mask would be
  // written into the file.
  if (calls === 2) expect(double.calls[1]![1]).toEqual(input.request)
})

const audit = { ok: true, complete: true, workspaceBound: true, auditId: 'a1' }
const yes = { ok: true, approved: true, receiptVerified: true, receiptId: 'r' }
// Upper case 'BLOCK' is understood, but the text 'true' is no confirmation and the number 1 is no
// verified receipt. An unknown mode ends before even the audit is asked.
test.each([
  [{}, {}, 'audit-complete', 1],
  [{ mode: 'BLOCK', approval: { confirmedByUser: 'true' } }, {}, 'approval-required', 1],
  [{ mode: 'block', approval: { confirmedByUser: true } }, { ...yes, receiptVerified: 1 }, 'approval-required', 2],
  [{ mode: 'block', approval: { confirmedByUser: true } }, yes, 'enforced', 3],
  [{ mode: 'deny' }, {}, 'invalid-input', 0],
])('what a sandbox may reach: %j', async (input, decision, status, calls) => {
  const double = scripted({
    auditSandboxEgressR8: audit,
    verifyEgressBlockApprovalR8: decision,
    enforceSandboxEgressAllowlistR8: { ok: true, enforced: true },
  })
  const answer = await BuildCoreR8.evaluateSandboxEgressAllowlistR8(input, double.adapters)
  expect([answer.status, double.calls.length]).toEqual([status, calls])
  // Even where blocking was asked for, the first call may only observe.
  if (calls) expect(double.calls[0]![1]).toMatchObject({ mode: 'audit', observeOnly: true })
})

/**
 * The SHA-256 of the three bytes of 'abc', in upper case to show that the case of the expected
 * digest does not matter.
 */
const abc = 'BA7816BF8F01CFEA414140DE5DAE2223B00361A396177A9CB410FF61F20015AD'
test.each([
  [[97, 98, 99], 'verified'],
  [new Uint8Array([0, 97, 98, 99]).subarray(1), 'verified'],
  [[97], 'hash-mismatch'],
  ['abc', 'invalid-input'],
  [[256], 'invalid-input'],
])('a download of %j is %s', async (bytes, status) => {
  const { adapters } = scripted({ readDownloadedReleaseArtifactR8: { ok: true, verifiedDownload: true, bytes } })
  const answer = await BuildCoreR8.verifyDownloadedReleaseArtifactSha256R8({ expectedSha256: abc }, adapters)
  expect(answer.status).toBe(status)
})

// 24 entries are the most that pass. A job that already has files needs an undo record, and one
// without files does not.
test.each([
  [{ manifest: Array(24) }, 'completed'],
  [{ manifest: Array(25) }, 'manifest-limit'],
  [{ manifest: [], files: { a: 'x' } }, 'MISSING'],
  [{ manifest: [], files: { a: 'x' }, undoRecord: 1 }, 'completed'],
  [{ files: {} }, 'invalid-input'],
])('a starter for the job %j: %s', async (job, status) => {
  const { adapters } = scripted({ prepareBuilderStarterTemplateR8: { ok: true } })
  expect((await BuildCoreR8.prepareBuilderStarterTemplateR8({ job }, adapters)).status).toBe(status)
})

test('a team is planned first, and starts only when that was asked for and approved', async () => {
  const tasks = [{ role: 'coder', task: { name: 'Form', goal: 'A form' }, outputSchema: {} }]
  const { adapters, calls } = scripted({ verifyBuildTeamApprovalR8: yes, startBuildTeamR8: { ok: true, id: 7 } })
  // Only start changes between the calls. The text 'true' prepares the team but calls no adapter,
  // which the empty list of calls proves.
  const start = (start: unknown) => BuildCoreR8.prepareAgentTeamsForBuildR8({ tasks, start }, adapters)
  expect(await start('true')).toMatchObject({ status: 'prepared-not-started', data: { executed: false } })
  expect(calls).toEqual([])
  expect(await start(true)).toMatchObject({ status: 'started', data: { start: { ok: true, id: 7 } } })
  const odd = [{ ...tasks[0], role: 'implementer' }]
  expect((await BuildCoreR8.prepareAgentTeamsForBuildR8({ tasks: odd })).status).toBe('invalid-input')
})

test('nothing is loaded late without a proof that it may be', () => {
  const proven = { ok: true, verified: true, complete: true, unsafe: false }
  // There is no await here, as this operation answers at once. The text 'false' is not the value
  // false, so it proves nothing.
  const status = (audit: object) => BuildCoreR8.applyConservativeLazyLoadSafetyDefaultR8({ audit }).status
  expect([status(proven), status({ ...proven, unsafe: 'false' })]).toEqual(['verified-safe', 'conservative-unsafe'])
})
