/*
 * Checks the evaluation operations through EvalCoreR18, along with two helpers from the frame. The
 * adapters come from scripted, which gives each named adapter a fixed answer and records the
 * calls, so a test can look at both the result and the payload that was sent. Many inputs go just
 * past a limit or put the bad entry last, so that an entry silently cut off would show up as a
 * wrong pass. Tests without await rely on the operation answering synchronously.
 */
import { expect, test } from 'vitest'
import { percentile, stableId } from '#operations/eval/frame'
import { EvalCoreR18 } from '#operations/eval/library'
import { scripted } from '#operations/kit/double.fixture'

// Only an answer whose ok is false counts as a refusal, so even undefined ends as READY. A refusal
// from the adapter keeps its own status and note, and an Error becomes FAILED with its message as
// detail.
test.each([
  [undefined, { ok: true, status: 'READY' }],
  [
    { score: 1, authToken: 'x' },
    { status: 'READY', value: { score: 1 } },
  ],
  [
    { ok: false, status: 'BUSY', note: 'later' },
    { ok: false, status: 'BUSY', note: 'later' },
  ],
  [new Response(null, { status: 500 }), { ok: false }],
  [new Error('Gone.'), { status: 'FAILED', adapter: 'probeRelayLegAccuracy', detail: 'Gone.' }],
])('a probe that answers %j', async (answer, expected) => {
  const { adapters, calls } = scripted({ probeRelayLegAccuracy: answer })
  const answered = await EvalCoreR18.probeRelayLegAccuracyR18({ legRefs: Array(400).fill('a') }, adapters)
  expect(answered).toMatchObject(expected)
  // The comparison is exact: 400 references are cut to 300, the list that wasn't given arrives as
  // an empty one, and the fixed term is added.
  expect(calls[0]![1]).toEqual({ legRefs: Array(300).fill('a'), expected: [], internalOnly: true })
  const absent = { ok: false, status: 'MISSING', adapter: 'probeRelayLegAccuracy' }
  // With no adapters at all the answer names the one that was needed.
  expect(await EvalCoreR18.probeRelayLegAccuracyR18({})).toMatchObject(absent)
})

test('ids and ranks are the same everywhere', () => {
  // The ids are written out in full because they have to stay the same between runs: a change to
  // the hash or to its padding must fail here.
  expect([stableId('abc'), stableId('')]).toEqual(['ev-1a47e90b', 'ev-811c9dc5'])
  // The -1 is dropped, which leaves 10, 20, 30, 40. Share 50 gives place 2, so 20; share 95 gives
  // ceil(3.8) = 4, so 40; share 0 would fall before the list and is raised to the first value, 10.
  expect([50, 95, 0].map((share) => percentile([40, 10, -1, 30, 20], share))).toEqual([20, 40, 10])
})

const gate = { caller: 'BuilderGate20.verify' }
const { adapters: known } = scripted({ isBuildGateInvocation: true })

test('only the gate itself may ask as the gate; it sees all, and hears at once', () => {
  // The one bad entry comes last, behind 600 good ones, and its 1 is truthy without being true. It
  // is caught only if the whole list is read and compared strictly.
  const assertions = [...Array(600).fill({ passed: true }), { passed: 1 }]
  const run = (input: object, adapters = known) =>
    EvalCoreR18.assertBuildGateInvariantR18({ assertions, ...input }, adapters)
  expect(run({}).status).toBe('DENIED')
  // The right caller name isn't enough: the confirming adapter has to answer the boolean true, and
  // the string is turned down.
  expect(run(gate, scripted({ isBuildGateInvocation: 'true' }).adapters).status).toBe('DENIED')
  expect(run(gate)).toMatchObject({ status: 'FAILED', checked: 601, failures: [{ id: 'assertion-601' }] })
})

test('no check counts as made that was left out', async () => {
  // The entry that isn't permitted is the 101st, so a register read only up to 100 would look
  // valid.
  const entries = [...Array(100).fill({ id: 'gate-perf-budget' }), { id: 'gate-tests' }]
  const { adapters } = scripted({ loadAllowedFailsRegister: { entries }, runOfflineEvalPack: {} })
  expect(await EvalCoreR18.validateAllowedFailsRegisterR18({}, adapters)).toMatchObject({ invalid: ['gate-tests'] })
  const audit = (packs: unknown[]) => EvalCoreR18.runOfflineEvalAuditorR18({ packs }, adapters)
  expect((await audit([...Array(100).fill({ items: [] }), 'none'])).status).toBe('PARTIAL')
  // One more than the 1000 that a copy can hold, so each operation below has to refuse it; a cut
  // would drop the last check unnoticed.
  const items = Array(1001).fill({ core: true })
  expect((await audit([{ items }])).ok).toBe(false)
  expect(EvalCoreR18.selectLiteGateItemsR18({ items }).ok).toBe(false)
  // These adapters exist and would answer, so the refusals that follow come from the size of the
  // input and not from a missing adapter.
  const { adapters: all } = scripted({ compareEvalBeforeAfterAgentChanges: {}, runGoldenProjectThroughGate: {} })
  expect((await EvalCoreR18.compareEvalBeforeAfterAgentChangesR18({ before: items, after: [] }, all)).ok).toBe(false)
  const golden = { ...gate, pack: { items } }
  // The gate is confirmed here, which lets the call get as far as the size check; otherwise the
  // status would be DENIED.
  expect((await EvalCoreR18.runGoldenGateSelfTestR18(golden, { ...all, ...known })).status).toBe('INVALID')
})

test('a scan says where a secret lies, never what it is', () => {
  // The first value has eight characters, the least that counts, and the second has seven. The key
  // header is put together at run time, so the whole header doesn't stand in the test's own
  // source.
  const files = [
    { path: 'a.ts', content: 'db_password = "12345678"' },
    { path: 'b.ts', content: 'password = "1234567"' },
    { path: 'c', content: `-----BEGIN RSA ${'PRIVATE'} KEY-----` },
  ]
  const { findings } = EvalCoreR18.runGateSecretScanLaneR18({ ...gate, files }, known)
  // Equality is exact, so a finding that also carried the matched text would fail.
  expect(findings).toEqual([
    { path: 'a.ts', kind: 'credential-assignment' },
    { path: 'c', kind: 'private-key-block' },
  ])
})

test('a report counts each item once, and no tier is guessed', () => {
  // The four words cover the four outcomes: ok passes, TIMEOUT is matched whatever its case,
  // skipped is not run, and an unknown word counts as failed.
  const items = ['ok', 'TIMEOUT', 'skipped', 'odd'].map((status) => ({ section: 'b', status }))
  const report = EvalCoreR18.reportGateSectionPassRatesR18({ items: [...items, { section: 'B', verdict: 'pass' }] })
  // Section names keep their case, so B and b are two sections, and B sorts first by character
  // code. Of the four items in b one passed, so its rate is 1 / 4 = 0.25.
  expect(report.sections).toMatchObject([
    { section: 'B', passRate: 1 },
    { section: 'b', total: 4, passed: 1, timedOut: 1, notRun: 1, failed: 1, passRate: 0.25 },
  ])
  const tiers = { difficultyBySection: { b: ' High ' } }
  expect(EvalCoreR18.buildDifficultyTieredGateReportR18({ items, ...tiers }).ok).toBe(true)
  expect(EvalCoreR18.buildDifficultyTieredGateReportR18({ items })).toMatchObject({ unclassifiedSections: ['b'] })
})

test('an assertion has its time', async () => {
  const check = (run: () => unknown) => EvalCoreR18.applyPerAssertionTimeoutR18({ run, timeoutMs: 20 })
  // The third promise never settles, so only the limit of 20 milliseconds can end it.
  const verdicts = await Promise.all([
    check(() => 1),
    check(() => Promise.reject(new Error('No.'))),
    check(() => new Promise(() => undefined)),
  ])
  expect(verdicts.map(({ verdict, message }) => [verdict, message])).toEqual([
    ['passed', undefined],
    ['failed', 'No.'],
    ['timed out', undefined],
  ])
})

test('a browser that was too slow gets one more try', async () => {
  const retry = async (answer: unknown, status = 'Timeout') => {
    const { adapters } = scripted({ isBuildGateInvocation: true, runBrowserLaneOnce: answer })
    const told = await EvalCoreR18.retryBrowserLaneTimeoutOnceR18({ ...gate, laneId: 'l', status }, adapters)
    return [told.status, told.verdict, told.attempts]
  }
  expect(await retry({ status: 'passed' })).toEqual(['READY', 'passed', 2])
  // The status says that the retry was answered, the verdict how the lane did: an answer without a
  // verdict is READY and still failed.
  expect(await retry({})).toEqual(['READY', 'failed', 2])
  expect(await retry({}, 'failed')).toEqual(['DENIED', undefined, undefined])
  // These adapters confirm the gate but include no browser runner, so no second attempt is
  // counted.
  const none = await EvalCoreR18.retryBrowserLaneTimeoutOnceR18({ ...gate, status: 'timeout' }, known)
  expect(none).toMatchObject({ status: 'MISSING', verdict: 'not-run', attempts: 1 })
})

test('the first result of a lane holds for its round', () => {
  const cache = new Map()
  const store = (result: unknown) =>
    EvalCoreR18.cacheLaneResultsForRepairRoundR18({ cache, laneId: 'l', inputHash: 'h', result })
  // Array elements are evaluated in order, so 1 is stored first and the second call gets it back
  // in place of its own 2.
  expect([store(1), store(2)]).toMatchObject([{ status: 'STORED' }, { status: 'CACHED', value: 1 }])
})

// These operations need no adapters and answer at once. A few of the sums: 100 + 300 = 400
// retained bytes, with the -5 adding nothing; "a" and " a " count as the same string; the memory
// grows from 100 at time 1 to 300 at time 3, which is 200 and above the threshold of 150.
test.each([
  [
    'buildRetainerTraceReportR18',
    { retainers: [{ retainedBytes: 100 }, { retainedBytes: 300 }, { retainedBytes: -5 }] },
    { totalRetainedBytes: 400 },
  ],
  [
    'detectDetachedDomNodesR18',
    { nodes: [{ isConnected: false, retained: true }, { isConnected: false }] },
    { inspected: 2, detached: [{}] },
  ],
  ['analyseDuplicatedStringsR18', { strings: ['a', ' a ', { value: 'b' }] }, { duplicates: [{ length: 1, count: 2 }] }],
  [
    'runInAppMemoryWatchdogR18',
    {
      samples: [
        { at: 3, usedBytes: 300 },
        { at: 1, usedBytes: 100 },
        { at: 2, usedBytes: 500 },
      ],
      growthThresholdBytes: 150,
    },
    { growthBytes: 200, warning: true },
  ],
  [
    'applyCustomLeakFilterR18',
    {
      findings: [
        { kind: 'leak', label: 'Cache' },
        { kind: 'other', label: 'Cache' },
      ],
      leakFilter: [{ kind: 'leak', contains: 'cache' }],
    },
    { filteredCount: 1 },
  ],
  ['createDeclarativeEvalPackR18', { items: [{ id: 'a' }, { id: 'a' }] }, { status: 'CONFLICT', duplicateId: 'a' }],
  ['createDeclarativeEvalPackR18', { items: [{}, {}], version: 2.5 }, { pack: { version: 2.5, title: 'Eval pack' } }],
  [
    'buildBuildAnalyticsReportR18',
    { jobs: ['Success', 'failed', 'building', 'done'].map((status) => ({ status, failures: ['ui', {}] })) },
    {
      totalJobs: 4,
      successRate: 0.5,
      averageTimeToDoneMs: null,
      topFailingLanes: [
        { lane: 'ui', failures: 2 },
        { lane: 'Unlabelled', failures: 2 },
      ],
    },
  ],
  [
    'detectRepetitionAndLanguageMixR18',
    { text: 'One\nдва\n One ' },
    { status: 'FINDINGS', repeatedLines: [{ text: 'One', count: 2 }], mixedScripts: true },
  ],
  [
    'runRelaySloLatencyHarnessR18',
    { samples: [1, 2, 3, 4].map((n) => ({ ttftMs: n * 100 })) },
    { ttftMs: { p50: 200, p95: 400 }, itlMs: { p50: null } },
  ],
] as const)('%s(%j)', (name, input, expected) => {
  expect(EvalCoreR18[name](input)).toMatchObject(expected)
})

// A column such as created_at must not be taken for a command because of its first letters, and
// one closing semicolon is fine. The last query is refused with more than 4200 characters.
test.each([
  ['SELECT count(created_at) FROM runs;', true],
  ['SELECT 1; SELECT 2', false],
  ['WITH a AS (SELECT 1) SELECT 1', false],
  ['select last-update from runs', false],
  ['DELETE FROM runs', false],
  [`SELECT * FROM runs WHERE id = 1 ${'AND 1 '.repeat(700)}`, false],
])('the query "%s" may run: %s', async (sql, mayRun) => {
  const { adapters, calls } = scripted({ queryRunTraceStoreReadOnly: [] })
  expect((await EvalCoreR18.queryRunTraceStoreSqlR18({ sql }, adapters)).ok).toBe(mayRun)
  // A refused query must not reach the store at all, which the answer alone wouldn't show.
  expect(calls).toHaveLength(mayRun ? 1 : 0)
})

test('nobody reviews themselves, and the best answer is the one with the best score', async () => {
  const legs = { sourceLegId: 'a', reviewerLegId: 'a' }
  expect((await EvalCoreR18.runCrossLegReviewerR18(legs)).status).toBe('DENIED')
  // The score written as a string is read as a number and ties with c; the tie keeps the given
  // order, so b is chosen. The entry without a score is left out of the ranking.
  const scores = [{ id: 'a', score: 0.7 }, { id: 'b', score: '0.9' }, { id: 'c', score: 0.9 }, { id: 'd' }]
  const { adapters } = scripted({ scoreBestOfNCandidates: { scores } })
  const best = await EvalCoreR18.runScoredBestOfNSelectionR18({ candidates: [1, 2] }, adapters)
  expect(best).toMatchObject({ selectedId: 'b', ranking: [{ id: 'b' }, { id: 'c' }, { id: 'a' }] })
})
