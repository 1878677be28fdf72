/*
 * Turns evaluation requests into calls on adapters that the caller hands in. Most entries are
 * built with row: it asks needs for a refusal first, then reads the fields named in take within
 * their limits, adds the fixed terms, and passes the payload to the adapter of that name. Without
 * such an adapter the answer is MISSING with the absent text, so no result is made up here. The
 * latency entry works differently: it computes its percentiles at once from the samples it is
 * given and uses no adapter. Nothing is kept between calls.
 */
import {
  clone,
  first,
  id,
  invalid,
  list,
  missing,
  percentile,
  ready,
  records,
  row,
  text,
  upTo,
} from '#operations/eval/frame'
import { type Given, numberFrom } from '#operations/kit/read'
import { recordOf } from '#rules/record'

/** How long answers take; what is too long, the caller says. */
function runRelaySloLatencyHarnessR18(given?: Given<'samples'>) {
  // The list is cut to its first 5000 entries before those that aren't records drop out, so a list
  // of bare numbers ends as MISSING just like an empty one.
  const samples = records(recordOf(given).samples, 5000)
  if (samples.length === 0) {
    return missing('Relay timing samples are required; no traffic is collected by this function.')
  }
  // An explicit null counts as 0 and stays in the series, while a field that gives no finite
  // number drops out. The two series can therefore differ in length, and neither lines up with the
  // samples by index.
  const series = (name: string) =>
    samples.map((sample) => (sample[name] === null ? 0 : numberFrom(sample[name]))).filter(Number.isFinite)
  const [ttft, itl] = [series('ttftMs'), series('itlMs')]
  // One kind of timing is enough. Only when both series are empty is the input refused; a single
  // empty one gets null for its percentiles.
  if (ttft.length + itl.length === 0) return invalid('Samples must include TTFT or ITL values.')
  // The percentiles are nearest ranks, never interpolated. For 100, 200, 300 and 400 the p50 is
  // place ceil(0.5 * 4) = 2, so 200, and the p95 is place ceil(3.8) = 4, so 400.
  const ranks = (values: number[]) => ({
    p50: percentile(values, 50),
    p95: percentile(values, 95),
    p99: percentile(values, 99),
  })
  // The count is of sample records, including those that carried neither timing.
  return ready({ sampleCount: samples.length, ttftMs: ranks(ttft), itlMs: ranks(itl) })
}

/**
 * Shared by several rows. Terms are spread after the fields taken from the input, so a term wins
 * over a taken field of the same name.
 */
const inside = { internalOnly: true }
const withBrowser = { browserDriverRequired: true }

/**
 * A field that isn't named in take never reaches the adapter, though needs still sees it, because
 * needs gets the raw input. A new limit belongs in take; a new precondition belongs in needs.
 */
export const capabilities = {
  analyseUploadedStructuredDatasetR18: row({
    adapter: 'analyseUploadedStructuredDataset',
    take: {
      fileHandle: id,
      // Case and outer spaces don't matter: " CSV " becomes csv. Another format, such as xlsx,
      // isn't refused but sent on as unknown, so the adapter has to deal with that value.
      format: (value) => ['csv', 'sqlite'].find((one) => one === text(value, 20).toLowerCase()) ?? 'unknown',
      question: upTo(1000),
    },
    absent: 'The structured-dataset reader is not available.',
    // The same id reader serves here and in take, so a handle that take would blank out is refused
    // before the adapter is called.
    needs: ({ fileHandle }) => (id(fileHandle) ? null : invalid('An uploaded CSV or SQLite file handle is required.')),
  }),
  runSupervisedMultiStepResearchR18: row({
    adapter: 'runSupervisedMultiStepResearch',
    take: { task: upTo(2000), steps: first(100) },
    terms: { saveArtifacts: true, eventLog: true },
    absent: 'The supervised research runner and artifact store are not verified.',
  }),
  buildMemoryEvaluationPackR18: row({
    adapter: 'runMemoryEvaluationPack',
    take: { cases: first(300) },
    terms: { memorySurface: 'files-core-r15', method: 'recallSemanticSavedMemoryR15' },
    absent: 'The memory-evaluation runner and its safe memory adapter are not available.',
  }),
  runEpisodicMemoryEvaluationR18: row({
    adapter: 'runEpisodicMemoryEvaluation',
    take: { cases: first(300) },
    terms: { memorySurface: 'files-core-r15', method: 'manageEpisodicMemoryR15' },
    absent: 'The episodic-memory evaluation adapter is not available.',
  }),
  runSkillRoutingEvaluationR18: row({
    adapter: 'runSkillRoutingEvaluation',
    take: { cases: first(300) },
    terms: { skillsSurface: 'mcp-core-r5', discoveryMethod: 'discoverSkillsR5' },
    absent: 'The skill-routing evaluation adapter is not available.',
  }),
  runRealTaskAgentBenchmarkR18: row({
    adapter: 'runRealTaskAgentBenchmark',
    take: { tasks: first(300) },
    terms: inside,
    absent: 'The real-task benchmark runner is not available.',
  }),
  runAgentPlanningBenchmarkR18: row({
    adapter: 'runAgentPlanningBenchmark',
    take: { cases: first(300) },
    terms: { planningSurface: 'agent-core-r2 + agent-core-r3' },
    absent: 'The earlier planning benchmark adapter is not available.',
  }),
  runInternalCapabilityBenchmarkR18: row({
    adapter: 'runInternalCapabilityBenchmark',
    take: { cases: first(500) },
    terms: inside,
    absent: 'The internal capability benchmark runner is not available.',
  }),
  runAgentFunctionCallingEvaluationR18: row({
    adapter: 'runAgentFunctionCallingEvaluation',
    take: { cases: first(500) },
    terms: inside,
    absent: 'The function-calling eval runner is not available.',
  }),
  runSnapshotGradedAgentEvaluationR18: row({
    adapter: 'gradeAgentEvaluationSnapshots',
    take: { beforeState: clone, afterState: clone, rubric: clone },
    absent: 'The snapshot comparer is not available.',
    // Presence is what counts, not content: a snapshot that is null is accepted, since an empty
    // state can be a real one, but a field that was left out is refused.
    needs: (input) =>
      Object.hasOwn(input, 'beforeState') && Object.hasOwn(input, 'afterState')
        ? null
        : invalid('Before and after snapshots are required.'),
  }),
  runDataTaskEvaluationR18: row({
    adapter: 'runDataTaskEvaluation',
    take: { cases: first(300), datasets: first(100) },
    absent: 'The data-task eval runner is not available.',
  }),
  runLongContextEvaluationR18: row({
    adapter: 'runLongContextEvaluation',
    take: { cases: first(300), contextSamples: first(100) },
    absent: 'The long-context eval runner is not available.',
  }),
  runTokenLevelServingEvaluationR18: row({
    adapter: 'runTokenLevelServingEvaluation',
    take: { legRefs: first(300) },
    terms: { telemetrySourceRequired: true },
    absent: 'The relay does not expose a verified token-level serving trace.',
  }),
  recordAndScoreBuildTrajectoriesR18: row({
    adapter: 'recordAndScoreBuildTrajectory',
    take: { job: clone, checklist: first(500) },
    terms: { buildSurfaces: ['build-core-r7', 'build-core-r8'] },
    absent: 'A verified build-trajectory adapter is not available.',
  }),
  runVoiceLegAudioEvaluationR18: row({
    adapter: 'runVoiceLegAudioEvaluation',
    take: { audioRefs: first(300), cases: first(300) },
    terms: { voiceSurface: 'voice-core-r11' },
    absent: 'The audio-evaluation adapter is not verified on the voice surface.',
  }),
  measureAudioGenerationQualityR18: row({
    adapter: 'measureAudioGenerationQuality',
    take: { audioRefs: first(300), metrics: clone },
    terms: { mediaSurface: 'media-core-r12' },
    absent: 'The audio-generation metrics adapter is not available.',
  }),
  measureImageToImageQualityR18: row({
    adapter: 'measureImageToImageQuality',
    take: { imageRefs: first(300), metrics: clone },
    terms: { mediaSurface: 'media-core-r12' },
    absent: 'The image-to-image quality metrics adapter is not available.',
  }),
  runSimulatedBrowserDriverEvaluationR18: row({
    adapter: 'runSimulatedBrowserDriverEvaluation',
    take: { cases: first(300) },
    terms: withBrowser,
    absent: 'No verified browser-driver simulation seam is available.',
  }),
  runBrowserVisualGroundingEvaluationR18: row({
    adapter: 'runBrowserVisualGroundingEvaluation',
    take: { cases: first(300), screenshotRefs: first(300) },
    terms: withBrowser,
    absent: 'No verified browser visual-grounding driver is available.',
  }),
  synthesiseVerifiableBrowserTasksR18: row({
    adapter: 'synthesiseVerifiableBrowserTasks',
    take: { goals: first(300), constraints: clone },
    absent: 'No verified browser-task driver or task synthesiser is available.',
  }),
  runDifficultyGradedBrowserTaskSuiteR18: row({
    adapter: 'runDifficultyGradedBrowserTaskSuite',
    take: { tasks: first(300) },
    terms: withBrowser,
    absent: 'No verified browser-task driver is available.',
  }),
  runPhoneUiGroundingEvaluationR18: row({
    adapter: 'runPhoneUiGroundingEvaluation',
    take: { screenshotRefs: first(300), expectedTargets: first(300) },
    terms: { uiSurfaces: ['ui-core-r16', 'ui-core-r17'], viewportWidth: 360 },
    absent: 'The phone UI capture and grounding adapter is not verified.',
  }),
  runRelayLegVerificationSuiteR18: row({
    adapter: 'runRelayLegVerificationSuite',
    take: { legRefs: first(300), cases: first(500) },
    terms: inside,
    absent: 'No relay leg verification adapter is available.',
  }),
  probeRelayLegAccuracyR18: row({
    adapter: 'probeRelayLegAccuracy',
    take: { legRefs: first(300), expected: first(300) },
    terms: inside,
    absent: 'No relay leg accuracy probe is available.',
  }),
  runRelaySloLatencyHarnessR18,
  runEffortSweepEvaluationR18: row({
    adapter: 'runEffortSweepEvaluation',
    take: { task: upTo(4000), effortLevels: levelsFrom, acceptanceCriteria: first(100) },
    absent: 'The effort-setting runner is not available.',
    // The levels go through the same reader as in take, so a list of nothing but blanks is refused
    // instead of starting a sweep with no levels.
    needs: ({ effortLevels }) =>
      levelsFrom(effortLevels).length > 0 ? null : invalid('At least one effort level is required.'),
  }),
}

/**
 * The cut to 20 entries comes before the blanks are dropped, so blanks use up places: low, a blank
 * and high give two levels, but a level behind twenty blanks is not seen. Being a function
 * declaration, it can be used in the table above it.
 */
function levelsFrom(value: unknown): string[] {
  return list(value, 20)
    .map((level) => text(level, 40))
    .filter(Boolean)
}
