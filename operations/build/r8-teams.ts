/*
 * Builds the table of build operations that `teams` exports. Most entries are made from a name
 * alone, or from a name and its `catalogue` row, and are passed to the shared helpers `plain` and
 * `take`. The team planner is written out by hand: it checks the tasks, prepares a role and a
 * delegation for each, and returns a plan. Only when a start is requested does it go on to the
 * approval adapter, and from there to the start adapter.
 */
import { invokeBuilderToolR2 } from '#operations/agent-r2/run-limits'
import { createNamedSubagentRoleR3, createTeamTemplateR3, subagentRoles } from '#operations/agent-r3/teams'
import { delegateStructuredTaskR3 } from '#operations/agent-r3/workflows'
import { answer, invalid, missing, type Operation, operations } from '#operations/build/frame'
import { plain, take } from '#operations/build/r8-scans'
import { adapterOf, ask } from '#operations/kit/adapters'
import { textFrom } from '#operations/kit/read'
import { eachOf } from '#operations/kit/row'
import { isPlainRecord, listOf, recordOf } from '#rules/record'
import { cut } from '#rules/text'

/**
 * Each row is read by position as section, number and label, so the order matters. `as const`
 * keeps the section a literal type, which lets it index `queues`; a row with a section that
 * `queues` lacks doesn't compile.
 */
const catalogue = {
  rescueStuckBuildWithSecondAgentR8: [
    'AO7',
    'XA-013',
    'Rescue: hand a stuck or failed build to a second agent with the full session',
  ],
  runGeneratedPageLayoutVerificationR8: ['AO7', 'TH-024', 'Layout verification loop for generated pages'],
  runFinishedBuildReviewerFleetR8: ['AO7', 'CL-005', 'Reviewer fleet on a finished build'],
  runBuiltAppSeoPerformanceAuditR8: ['AO7', 'GE-043', 'SEO + performance audit for a built app'],
  preparePrReviewSkillTuningLoopR8: ['AO7', 'MM-026', 'PR-review skill with weekly rule-tuning loop'],
  routePublishedRuntimeErrorsToAutofixR8: [
    'AO7',
    'AN-010',
    'Runtime error watch on published builds feeds an autofix round',
  ],
  revalidateResumedBuildJobR8: ['AO7', 'DS-011', 'Job resume revalidation + pause processing'],
  prepareSurgicalAnchorEditR8: ['AO7', 'DS-027', 'Surgical anchor edit instead of full-file rewrite'],
  refreshBuilderApiKnowledgeSkillR8: ['AO7', 'GE-037', 'API-knowledge skills keep the builder current'],
  buildBuilderRepositoryMapR8: ['AO9', 'AD-001', 'Repo map for the builder'],
  resolveUnifiedBuildExecutionWorldR8: ['AO9', 'DS-003', 'One execution-world seam for terminal/build/sandbox'],
  prepareFillInMiddleCodeCompletionR8: ['AO9', 'MI-003', 'Fill-in-the-middle code completion in the code view'],
  buildFromDesignReferenceR8: ['AO9', 'MO-007', 'Code-from-design: build from a UI mockup image/video'],
  prepareProgressiveLiveDeliveryR8: ['AO9', 'QW-040', 'Live delivery: minimal usable first version first'],
  steerActiveBuildMidRunR8: ['AO9', 'QW-041', 'Steer mid-build'],
  buildVersionPreviewDownloadBrowserR8: ['AO9', 'QW-042', 'Per-version preview + download browser'],
  reportRemainingBuildBudgetR8: ['AO9', 'QW-043', 'Remaining-budget reporting for long builds'],
  buildLongTaskDeliveryWorkbenchR8: ['AO9', 'QW-044', 'Delivery workbench for long tasks'],
  loadSkillsProgressivelyForBuildR8: [
    'AO9',
    'TG-010',
    'Progressive-disclosure skill loading (router, domain guide, deep refs)',
  ],
} as const

const queues = { AO7: 176, AO9: 178 }

const catalogued = eachOf(
  Object.keys(catalogue) as (keyof typeof catalogue)[],
  (name): Operation =>
    (input, adapters) => {
      const [section, number, label] = catalogue[name]
      // For `reportRemainingBuildBudgetR8` this gives section AO9, queue 178 and take QW-043.
      const about = { section, queue: queues[section], take: number, label }
      return take(name, input, adapters, { ...about, draftOnly: true, status: 'NEEDS-BUILDER-CHECK' })
    },
)

/**
 * The refusal text below spells out the 12 as well, so the two have to change together.
 */
const mostTasks = 12

/** Plans a team for a build; it starts only when that was asked for, with a yes that somebody has checked. */
const prepareAgentTeamsForBuildR8: Operation = async (given, adapters) => {
  const { tasks, parentRunId, start, approval } = recordOf(given)
  const rows = listOf(tasks)
  // Counted before anything is prepared: 12 rows go on, 13 are refused as a whole.
  if (rows.length > mostTasks) {
    return invalid('No more than 12 build-team tasks may be prepared in one request.')
  }
  const prepared: { role: unknown; delegation: unknown }[] = []
  for (const given of rows) {
    const { role, task, outputSchema, context } = recordOf(given)
    const isKnown = subagentRoles.some((one) => one === role)
    // `context` may be left out and becomes an empty object, but a row without a known role, a
    // task record or a schema record ends the whole request.
    if (!isPlainRecord(given) || !isPlainRecord(task) || !isPlainRecord(outputSchema) || !isKnown) {
      return invalid('Each task needs an explicitly supported R3 role, task definition and output schema.')
    }
    const member = createNamedSubagentRoleR3(role, context ?? {}, { id: cut(textFrom(parentRunId), 180) })
    const delegation = delegateStructuredTaskR3(task, outputSchema)
    // One failure drops the members already prepared, so a caller never gets half a team.
    if (!member.ok || !delegation.ok) return invalid('A team role or structured delegation could not be prepared.')
    prepared.push({ role: member.data, delegation: delegation.data })
  }
  const template = createTeamTemplateR3('build').data
  const plan = { template, tasks: prepared, executed: false, requiresUserApproval: true }
  // Only the boolean true asks for a start. A text such as 'true' still gets just the plan, and no
  // adapter is needed for that.
  if (start !== true) return answer(true, 'prepared-not-started', plan)
  const verify = adapterOf(adapters, 'verifyBuildTeamApprovalR8')
  const begin = adapterOf(adapters, 'startBuildTeamR8')
  // Both adapters must be there before approval is checked, so no decision is asked for when
  // nothing could be started with it.
  if (!verify || !begin) return missing('verified build-team approval and start adapters')
  // Each refusal from here on carries the plan, so the caller still has what was prepared.
  const no = (status: string, reason: string) => answer(false, status, plan, reason)
  return ask(
    verify,
    [{ approval, plan }],
    async (decision) => {
      const { ok, approved, receiptVerified, receiptId } = recordOf(decision)
      // All three flags must be exactly true. A decision with `ok` and `approved` but no
      // `receiptVerified` is refused.
      if (ok !== true || approved !== true || receiptVerified !== true) {
        return no('approval-required', 'A verified, explicit approval receipt is required before the team starts.')
      }
      const request = { plan, approvalReceiptId: cut(textFrom(receiptId), 180), userApproved: true }
      // Reached only after the decision has passed, which is what `approved: true` relies on here
      // and in the request.
      const started = await invokeBuilderToolR2(begin, request, { approved: true })
      return started.ok
        ? answer(true, 'started', { plan, start: started.result })
        : no('start-unconfirmed', 'R2 did not confirm that the team build started.')
    },
    () => no('approval-unavailable', 'Build-team approval could not be verified.'),
  )
}

/**
 * Later spreads win: a name listed twice would take its operation from the lower group.
 */
export const teams = {
  ...plain('run', [
    'createEditableBuildPlanFileR8',
    'prepareComposerPlanModeEntryR8',
    'requireBuildPlanApprovalR8',
    'runFreshEyesBuildPlanReviewR8',
    'buildDocsVsCodeDriftReportR8',
    'checkpointBeforeEachBuildWriteR8',
    'loadProjectBriefingForBuildR8',
    'prepareParallelBuildArenaR8',
    'evaluateFinishedBuildInFreshContextR8',
    'buildLongRunAgentHandoffNotesR8',
    'validateBuildJudgementCheckFilesR8',
    'buildLineCommentsForReviewDiffR8',
    'prepareStagedBuildResumeReplayR8',
    'runLintAndTestsAfterEachEditR8',
    'runTestDrivenBuildLoopR8',
    'buildLanguageConversionParityHarnessR8',
    'runVisualBuildSelfCheckR8',
    'requireFailingReproductionTestR8',
  ]),
  ...catalogued,
  ...operations({ prepareAgentTeamsForBuildR8 }),
}
