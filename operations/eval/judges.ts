/*
 * Puts evaluation work in front of named adapters: judges, graders, samplers and a read-only query
 * over a run/trace store. The hand-written operations check their input first and refuse before an
 * adapter is reached; after that they hand `call` the adapter name, a work object and the sentence
 * to answer with when that adapter is absent. The plainer operations are declared through `row`
 * with the same parts. The repetition and script check is the exception: it works out its answer
 * here and needs no adapter. No state is kept between calls, so each operation depends on its
 * input and adapters alone.
 */
import {
  call,
  clone,
  counted,
  denied,
  first,
  id,
  invalid,
  list,
  missing,
  needsEntries,
  type Operation,
  ready,
  records,
  row,
  text,
  tooLong,
  tooMany,
  upTo,
  verdictOf,
} from '#operations/eval/frame'
import { type Given, numberFrom } from '#operations/kit/read'
import { recordOf } from '#rules/record'

const runCrossLegReviewerR18: Operation<'sourceLegId' | 'reviewerLegId' | 'output' | 'rubric'> = async (
  given,
  adapters,
) => {
  const input = recordOf(given)
  // Both IDs go through `id` before they are compared, so the self-review test looks at the same
  // values the adapter will receive.
  const legs = { sourceLegId: id(input.sourceLegId), reviewerLegId: id(input.reviewerLegId) }
  // Emptiness is checked before equality: two absent IDs would otherwise count as equal and be
  // answered as a self-review instead of as incomplete input.
  if (!legs.sourceLegId || !legs.reviewerLegId) return invalid('Source and reviewer leg IDs are required.')
  if (legs.sourceLegId === legs.reviewerLegId) return denied('A leg cannot review its own output.')
  const work = { ...legs, output: input.output, rubric: input.rubric }
  return call(adapters, 'reviewOutputAcrossLegs', work, 'A separate reviewer leg is not available.')
}

const runFailOnlySecondOpinionR18: Operation<'itemId' | 'status' | 'verdict' | 'result' | 'rubric'> = async (
  given,
  adapters,
) => {
  const { itemId, status, verdict, result, rubric } = recordOf(given)
  // The verdict is worked out from `status` and `verdict` together, and anything but `failed` is
  // turned away before the adapter is called. `onlyOnFail` below tells the adapter the same rule.
  if (!itemId || verdictOf(status, verdict) !== 'failed') {
    return denied('A second opinion is run only for failed items.')
  }
  const work = { itemId: id(itemId), failedResult: result, rubric, onlyOnFail: true }
  return call(adapters, 'runEvalSecondOpinion', work, 'A second-opinion reviewer is not available.')
}

/** Two steps over what was recorded; nothing is run or listened to. */
const runLiveLegAnswerQualityEvalR18: Operation<'window' | 'legRefs' | 'rubric'> = async (given, adapters) => {
  const input = recordOf(given)
  const asked = { window: text(input.window, 80), legRefs: list(input.legRefs, 200) }
  const none = 'No verified live-leg output record surface is available.'
  const listed = await call(adapters, 'listLiveLegOutputRecords', asked, none)
  // When the listing fails, its own answer goes back unchanged and the judge is not called, so the
  // caller learns that the records were the problem and not the reviewer.
  if (!listed.ok) return listed
  const work = { records: listed.value, rubric: input.rubric, sandboxExecution: false }
  return call(adapters, 'judgeLiveLegAnswerQuality', work, 'The answer-quality reviewer is not available.')
}

/**
 * Used as the limit for `text` where a length check follows. With a limit of 4000 a query of 4500
 * characters would arrive already cut, and the check could not tell that its end was gone.
 */
const endless = Number.POSITIVE_INFINITY

/**
 * Whole words in either case. A column named `updated_at` gets through, because no word ends after
 * `update`, but `where state = 'delete'` is refused: the test does not look at whether the word
 * stands inside a quoted value.
 */
const writing = /\b(?:insert|update|delete|drop|alter|create|attach|pragma)\b/i

/** One question that reads. The store holds itself to that as well. */
const queryRunTraceStoreSqlR18: Operation<'sql'> = async (given, adapters) => {
  const sql = text(recordOf(given).sql, endless)
  // Without its end, a question asks for something else.
  if (sql.length > 4000) return invalid(tooLong)
  // The text must begin with `select`, so a query opening with `with` is refused too. A semicolon
  // may only be followed by white space: `select 1;` passes, `select 1; select 2` does not.
  if (!/^select\b/i.test(sql) || /;\s*\S/.test(sql) || writing.test(sql)) {
    return denied('Only one read-only SELECT query is allowed.')
  }
  return call(adapters, 'queryRunTraceStoreReadOnly', { sql, readOnly: true }, 'The run/trace store is not verified.')
}

const runScoredBestOfNSelectionR18: Operation<'candidates' | 'rubric'> = async (given, adapters) => {
  const candidates = list(recordOf(given).candidates, 100)
  // Counted on the list as read, before any scoring, since with fewer than two candidates there is
  // nothing to choose between.
  if (candidates.length < 2) return invalid('At least two candidate answers are required.')
  const work = { candidates, rubric: recordOf(given).rubric, internalOnly: true }
  const absent = 'The internal candidate scorer is not available.'
  const scored = await call(adapters, 'scoreBestOfNCandidates', work, absent)
  if (!scored.ok) return scored
  // A null score counts as 0 and stays in the ranking, while a score that gives no finite number
  // drops out. With a: null, b: 7 and c: an unreadable score, the ranking is b with 7, then a with
  // 0. The finite filter has to run before the sort, because subtracting NaN would leave the order
  // undefined.
  const ranking = records(recordOf(scored.value).scores, 100)
    .map(({ id: told, score }) => ({ id: id(told), score: score === null ? 0 : numberFrom(score) }))
    .filter(({ score }) => Number.isFinite(score))
    .sort((one, other) => other.score - one.score)
  // The sort is stable, so of two equal scores the one the scorer listed first is selected. `best`
  // is undefined when no usable score was left.
  const [best] = ranking
  return best ? ready({ selectedId: best.id, ranking }) : missing('The scorer did not return candidate scores.')
}

/**
 * One matching character is enough for a script to count, and `latin` means the unaccented letters
 * only. The patterns carry no `g` flag, so `test` keeps no position and they can be shared between
 * calls. The order of the keys is the order in which detected scripts are reported.
 */
const scripts = {
  latin: /[A-Za-z]/,
  cyrillic: /[\u0400-\u04FF]/,
  arabic: /[\u0600-\u06FF]/,
  cjk: /[\u4E00-\u9FFF]/,
  devanagari: /[\u0900-\u097F]/,
}

function detectRepetitionAndLanguageMixR18(given?: Given<'text'>) {
  const checked = text(recordOf(given).text, 20_000)
  if (!checked) return invalid('Text to check is required.')
  // Trimming and dropping blank lines comes before counting, so indentation doesn't hide a repeat
  // and empty lines aren't reported as one. A text with the lines `Ja`, an empty one, ` Ja ` and
  // `да` gives `Ja` with count 2 and the scripts latin and cyrillic, so its status is FINDINGS.
  const lines = checked
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  // Lines are counted whole and cut to 240 characters only for the report. Two long lines that
  // differ after that point are counted apart, though their reported texts look the same.
  const repeatedLines = counted(lines)
    .filter(([, count]) => count > 1)
    .map(([line, count]) => ({ text: line.slice(0, 240), count }))
  const scriptsDetected = Object.entries(scripts).flatMap(([name, script]) => (script.test(checked) ? [name] : []))
  // A text of digits or punctuation alone detects no script, which is not a mix.
  const mixedScripts = scriptsDetected.length > 1
  const status = repeatedLines.length > 0 || mixedScripts ? 'FINDINGS' : 'CLEAR'
  return ready({ repeatedLines, scriptsDetected, mixedScripts }, status)
}

/**
 * Shared by several rows as fixed terms, so a change here reaches each adapter request that uses
 * it.
 */
const fromStore = { runTraceSourceRequired: true }
const inside = { internalOnly: true }

/**
 * In a row, `take` says how each input field is read, `terms` adds fixed values, and `needs`
 * returns a refusal or null to go on. The key is the name callers use and `adapter` the name
 * looked up, and the two can differ by more than the suffix: `buildDatasetsFromRecordedRunsR18`
 * asks for `buildDatasetFromRecordedRuns`.
 */
export const judges = {
  runCrossLegReviewerR18,
  runFailOnlySecondOpinionR18,
  judgeExecutedOutputWithRubricR18: row({
    adapter: 'judgeExecutedOutputWithRubric',
    take: {
      executedOutput: clone,
      rubric: clone,
      // An absent exit code stays null, so it can't be mistaken for a real one. A code of 0 is not
      // nullish and is read as a number.
      exitCode: (value) => ((value ?? null) === null ? null : numberFrom(value)),
    },
    absent: 'The rubric judge is not available.',
    // Asks whether the field is there, not whether it is truthy: an empty or null output can still
    // be graded.
    needs: (input) =>
      Object.hasOwn(input, 'executedOutput') ? null : invalid('The executed output is required for grading.'),
  }),
  runLiveLegAnswerQualityEvalR18,
  runStepLevelProcessCheckerR18: row({
    adapter: 'runStepLevelProcessCheck',
    take: { runId: id, steps: first(500) },
    terms: { runControl: 'agent-core-r3' },
    absent: 'The step-level process-check adapter is not verified on the R3 run-control surface.',
  }),
  runInternalRelayLegQualityHarnessR18: row({
    adapter: 'runInternalRelayLegQualityHarness',
    take: { legOutputRefs: first(500), rubric: clone },
    terms: inside,
    absent: 'The relay leg-output record and internal grader are not verified.',
  }),
  runContinuousTrafficJudgeEvalR18: row({
    adapter: 'runContinuousTrafficJudgeEval',
    take: { sampleWindow: upTo(100) },
    terms: { ...fromStore, liveTraffic: false },
    absent: 'The run/trace store is not verified; live traffic is not sampled.',
  }),
  buildEvalDatasetFromChatRecordsR18: row({
    adapter: 'buildEvalDatasetFromChatRecords',
    take: { filter: clone },
    terms: { source: 'verified-chat-records-required', ...fromStore },
    absent: 'A verified chat-record or run/trace source is not available.',
  }),
  buildDatasetsFromRecordedRunsR18: row({
    adapter: 'buildDatasetFromRecordedRuns',
    take: { filter: clone },
    terms: fromStore,
    absent: 'A verified recorded-run source is not available.',
  }),
  runMultiTurnChatJudgeEvalR18: row({
    adapter: 'judgeMultiTurnChatTranscript',
    take: { turns: first(500), rubric: clone },
    terms: { source: 'caller-supplied-transcript' },
    absent: 'The multi-turn judge adapter is not available.',
    needs: needsEntries('turns', invalid('A supplied multi-turn transcript is required.')),
  }),
  runVisualDocumentChartQaEvalR18: row({
    adapter: 'runVisualDocumentChartQaEval',
    take: { cases: first(200), attachmentRefs: first(100), rubric: clone },
    absent: 'The visual document/chart eval adapter is not available.',
  }),
  gradeToolCallTrajectoriesR18: row({
    adapter: 'gradeToolCallTrajectories',
    take: { trajectories: first(300), rubric: clone },
    terms: { source: 'caller-supplied-trajectories' },
    absent: 'A trajectory grader is not available.',
    needs: needsEntries('trajectories', missing('Tool-call trajectory records are required.')),
  }),
  sampleLiveTrafficForEvaluationR18: row({
    adapter: 'sampleRunTraceTrafficForEvaluation',
    take: { sampleRate: (value) => Math.min(1, Math.max(0, numberFrom(value) || 0)) },
    terms: { ...fromStore, source: 'existing-records-only', liveTrafficAllowed: false, externalTransferAllowed: false },
    absent: 'The run/trace store is not verified; no live traffic is sampled.',
  }),
  queryRunTraceStoreSqlR18,
  storePerReplyFeedbackR18: row({
    adapter: 'storePerReplyFeedbackOnRun',
    take: { runId: id, replyId: id, feedback: (value) => text(value, 20).toLowerCase(), note: upTo(1000) },
    terms: fromStore,
    absent: 'Per-reply feedback storage needs a verified run/trace store.',
    // Feedback is read here just as `take` reads it, so `Thumbs-Up` is accepted and sent as
    // `thumbs-up`. Change both together, or a value could pass the check and be sent in another
    // form.
    needs: ({ feedback, note }) => {
      const isKnown = ['thumbs-up', 'thumbs-down'].includes(text(feedback, 20).toLowerCase())
      if (!isKnown) return invalid('Choose thumbs-up or thumbs-down.')
      // Measured at full length, so a note of 1001 characters is refused rather than stored
      // without its end.
      return text(note, endless).length > 1000 ? invalid(tooLong) : null
    },
  }),
  monitorErrorRateLatencyAlertsR18: row({
    adapter: 'monitorRunTraceErrorRateLatency',
    take: { thresholds: clone },
    terms: { ...fromStore, deliverAlerts: false },
    absent: 'The run/trace monitoring source is not verified.',
  }),
  compareEvalBeforeAfterAgentChangesR18: row({
    adapter: 'compareEvalBeforeAfterAgentChanges',
    take: { before: (value) => value, after: (value) => value, changeRef: id },
    absent: 'The before/after evaluation comparer is not available.',
    // `take` passes both sets on untouched, so this is where their size is limited. `after` is
    // checked only when `before` is within 1000, and a set that is too large is refused instead of
    // being compared in part.
    needs: ({ before, after }) =>
      Array.isArray(before) && Array.isArray(after)
        ? (tooMany(before, 1000) ?? tooMany(after, 1000))
        : invalid('Before and after result sets are required.'),
  }),
  runAgentBenchmarkSelfEvalR18: row({
    adapter: 'runAgentBenchmarkSelfEval',
    take: { benchmark: clone, cases: first(500) },
    terms: inside,
    absent: 'The internal agent benchmark runner is not available.',
  }),
  trackInternalBuildQualityEloR18: row({
    adapter: 'updateInternalBuildQualityElo',
    take: { comparisons: first(500) },
    terms: { ...fromStore, ...inside },
    absent: 'No persistent quality-rating ledger is verified.',
  }),
  estimateSampledEvalErrorRateR18: row({
    adapter: 'estimateSampledEvalErrorRate',
    take: {
      // A population of 0 and an unreadable one both become null.
      population: (value) => numberFrom(value) || null,
      sample: first(1000),
      // `||` and not `??`, so that NaN falls back to 0.95 as well; a given 0 does the same.
      confidence: (value) => numberFrom(value) || 0.95,
    },
    absent: 'The sampled-eval estimator is not available.',
  }),
  runScoredBestOfNSelectionR18,
  runReasoningSelfVerificationR18: row({
    adapter: 'runReasoningSelfVerification',
    take: { answer: upTo(12_000), claims: first(300), sources: first(300) },
    absent: 'The self-verification adapter is not available.',
  }),
  detectRepetitionAndLanguageMixR18,
  gradeResearchWithAtomicRubricR18: row({
    adapter: 'gradeResearchWithAtomicRubric',
    take: { answer: upTo(20_000), criteria: first(100), sources: first(500) },
    absent: 'The research rubric grader is not available.',
    needs: needsEntries('criteria', invalid('Atomic rubric criteria are required.')),
  }),
  runRuleCalibratedMultiDimensionJudgeR18: row({
    adapter: 'runRuleCalibratedMultiDimensionJudge',
    take: { cases: first(300), dimensions: first(100), rubric: clone },
    absent: 'The rule-calibrated judge is not available.',
  }),
}
