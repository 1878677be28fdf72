/*
 * Builds the R7 operations, most of which only hand cleaned input to the adapter of their own
 * name. Those come from lists of names, through plain or the catalogue. The others ask for
 * something first: the file operation needs a verified approval, the two reviews need evidence
 * loaded from a security scan, and two more need a flag set to true among the adapters. When that
 * is lacking they answer with a reason and do not go on to the work itself. No state is kept here,
 * so each call stands on its input and adapters alone.
 */
import { invokeBuilderToolR2 } from '#operations/agent-r2/run-limits'
import {
  answer,
  cloned,
  clonedFindings,
  invalid,
  missing,
  type Operation,
  operations,
  plainOf,
  takesOf,
} from '#operations/build/frame'
import { adapterOf, ask } from '#operations/kit/adapters'
import { Refused } from '#operations/kit/copy'
import { textFrom } from '#operations/kit/read'
import { eachOf } from '#operations/kit/row'
import { isRecord, recordOf } from '#rules/record'
import { cut } from '#rules/text'

/** An answer without `data` of its own is data as a whole. */
const take = takesOf((given) => ('data' in given ? given.data : given))

/**
 * Each pair is the take's number, kept as text, and its label. The keys are also the names of the
 * adapters that get called, so renaming one changes which adapter is looked up.
 */
const catalogue = {
  runTypeAwarePythonTaintAnalysisR7: ['3', 'Type-aware analysis'],
  buildSappCompatibleTaintOutputR7: ['4', 'SAPP-compatible output'],
  registerApkWebViewJsBridgeTaintRuleR7: ['5', 'WebView JS-bridge taint rule'],
  registerApkIntentDeepLinkTaintRuleR7: ['6', 'Intent/deep-link taint rule'],
  buildApkSourceSinkModelFilesR7: ['7', 'Source/sink model files for the APK'],
  buildApkTaintFindingTraceOutputR7: ['8', 'Trace output for findings'],
} as const

/**
 * A name added here becomes an operation at once, without further code, and asks for an adapter of
 * exactly that name. The constant types let plain give back a record with these names instead of
 * any text.
 */
const sections = {
  orchestration: [
    'pollAndDispatchDiziravoIssuesR7',
    'validateInRepoWorkflowContractR7',
    'createDiziravoOrchestratorStateMachineR7',
    'retryDiziravoOperationWithBackoffR7',
    'reconcileDiziravoIssueStateR7',
    'enforceDiziravoBoundedConcurrencyR7',
    'cleanupTerminalIssueWorkspaceR7',
    'runDiziravoWorkspaceLifecycleHooksR7',
    'validateDiziravoWorkspaceSafetyR7',
    'populateDiziravoWorkspaceR7',
    'buildDiziravoIdempotencyRecoveryRecordR7',
    'recoverDiziravoAfterRestartR7',
    'reloadDiziravoDynamicConfigR7',
    'validateDiziravoAgentRunnerProtocolR7',
    'validateDiziravoDispatchPreflightR7',
    'formatDiziravoWorkflowValidationErrorsR7',
    'buildDiziravoBlockedStateR7',
    'buildDiziravoProofOfWorkBundleR7',
    'prepareDiziravoSshWorkerExtensionR7',
    'registerDiziravoTrackerAdapterR7',
    'buildLinearTrackerAdapterR7',
    'buildJiraCloudTrackerAdapterR7',
    'buildAsanaTrackerAdapterR7',
    'buildGitLabTrackerAdapterR7',
  ],
  tools: [
    'buildBuilderFeedbackReportR7',
    'detectExternalBuilderAgentR7',
    'prepareExternalBuilderAgentImportR7',
    'buildBuilderConfigApiR7',
    'readManagedBuilderRequirementsR7',
    'probeBuilderEnvironmentR7',
    'exportBuilderApiSchemaR7',
  ],
  policies: [
    'selectBuilderApprovalPolicyR7',
    'validateBuilderNetworkPolicyR7',
    'runBuilderLifecycleHooksR7',
    'validateProjectConfigTrustGateR7',
    'manageInBuilderGitR7',
    'runBuilderDiagnosticsR7',
  ],
  taint: [
    'registerTypescriptRceRule9001R7',
    'registerTypescriptCodeInjectionRule9002R7',
    'registerTypescriptXssRule9003R7',
    'registerTypescriptSsrfRule9004R7',
    'registerTypescriptFileWriteRule9005R7',
    'registerTypescriptOpenRedirectRule9006R7',
    'registerTypescriptPromptInjectionRule9011R7',
    'buildTypescriptTaintSanitizerRegistryR7',
    'loadCustomTypescriptTaintJsonSpecsR7',
    'buildTaintLintRepairOutputR7',
    'applyTaintEntryPointBudgetR7',
    'runTypescriptNullDereferenceLaneR7',
    'runTypescriptResourceLeakLaneR7',
    'runTypescriptUninitialisedUseLaneR7',
    'analyseGeneratedFilesInterprocedurallyR7',
    'runIncrementalTypescriptTaintAnalysisR7',
    'buildTaintIssueTraceReportR7',
    'runPythonGeneratedCodeTaintLaneR7',
    'buildPythonTaintSourceSinkCatalogR7',
  ],
} as const

const plain = plainOf(take)

/**
 * Object.keys gives plain texts as far as the types know, so the cast brings the names back for
 * eachOf.
 */
const catalogued = eachOf(
  Object.keys(catalogue) as (keyof typeof catalogue)[],
  (name): Operation =>
    (input, adapters) => {
      // For buildSappCompatibleTaintOutputR7 this gives '4' and 'SAPP-compatible output', which
      // the adapter gets as take and label beside the section 'OM38'.
      const [number, label] = catalogue[name]
      return take(name, input, adapters, { section: 'OM38', take: number, label })
    },
)

/** Nothing reaches the files without a yes that somebody has checked for just this request. */
const createBuilderAgentFilesystemApiR7: Operation = async (given, adapters) => {
  const build = adapterOf(adapters, 'agentFilesystemBuilderR7')
  const verify = adapterOf(adapters, 'verifyAgentFilesystemApprovalR7')
  // The setup is checked before the input, so a caller without these adapters gets MISSING
  // whatever it sent. The flag must be exactly true; having both adapters is not enough.
  if (recordOf(adapters).filesystemApiVerified !== true || !build || !verify) {
    const reason =
      'R2.invokeBuilderToolR2 is only a generic approved builder callback. It does not itself provide an isolated agent filesystem API or verify a scoped approval receipt.'
    return missing('verified agent filesystem and approval adapters', reason)
  }
  const input = recordOf(given)
  if (!isRecord(input.request) || !isRecord(input.approval)) {
    return invalid('A filesystem request and an explicit approval object are required.')
  }
  // The verifier and the builder get this same cleaned request, so the yes is given for what is
  // then done. Passing input.request on to either of them would break that bond.
  const request = cloned(input.request)
  const approval = cloned(input.approval)
  if (request instanceof Refused || approval instanceof Refused) {
    // Only the refusal for size is told in its own words; others get one general reason. The test
    // relies on the opening words of the message thrown in frame.ts, so the two must change
    // together.
    const isTooLarge = request instanceof Refused && request.message.startsWith('These files')
    return invalid(isTooLarge ? request.message : 'The filesystem request or approval is invalid.')
  }
  const unavailable = 'Filesystem approval could not be verified; the operation was denied.'
  // null from this check means that the way is free, and an answer means stop. A decision of { ok:
  // true, approved: 'yes' } stops here, as does a verifier that fails.
  const refused = await ask(
    verify,
    [{ request, approval }],
    (decision) => {
      const { ok, approved } = recordOf(decision)
      const reason = 'A verified approval receipt bound to this filesystem request is required.'
      return ok === true && approved === true ? null : answer(false, 'approval-required', null, reason)
    },
    () => answer(false, 'approval-unavailable', null, unavailable),
  )
  if (refused) return refused
  // approved may be set to true only because every refusal has returned by this point. Moving this
  // call up would tell the wrapper of an approval that nobody gave.
  const done = await invokeBuilderToolR2(build, recordOf(request), { approved: true })
  if (!done.ok) {
    return answer(false, 'denied', null, 'The approved builder wrapper did not confirm the filesystem operation.')
  }
  // What the builder gives back is cleaned under the rules for findings, which lift the limits set
  // for input. A result that still can't be copied is not reported as completed.
  const result = clonedFindings(done.result)
  return result instanceof Refused
    ? answer(false, 'builder-failed', null, 'The filesystem operation failed and was not treated as complete.')
    : answer(true, 'completed', result)
}

/** A review without what the security scan has really found would only repeat what the build says about itself. */
const review =
  (name: string): Operation =>
  async (given, adapters) => {
    // Only the evidence loader is looked up here. The review's own adapter is looked up by take at
    // the end, so its absence shows only after the evidence has been loaded.
    const load = adapterOf(adapters, 'loadVerifiedOm39SecurityScanEvidenceR7')
    if (!load) {
      const reason =
        'Dedicated and adversarial review depend on the R8 OM39 security scan. No R7 review result is produced without verified OM39 evidence.'
      return missing('OM39 gate security-scan evidence', reason)
    }
    const request = cloned(given ?? {})
    if (request instanceof Refused) return invalid('The review request is invalid.')
    // The loader learns only the job and that OM39 is required; the rest of the request waits for
    // the review itself.
    const asked = { jobId: cut(textFrom(recordOf(request).jobId), 180), requireOm39: true }
    return ask(
      load,
      [asked],
      (evidence) => {
        const { ok, verified, source, data } = recordOf(evidence)
        // All three must hold. Verified evidence from another source is refused in the same way as
        // none.
        if (ok !== true || verified !== true || source !== 'OM39') {
          const reason = 'The R8 evidence adapter did not return verified OM39 evidence.'
          return missing('verified OM39 security-scan evidence', reason)
        }
        // take lays these findings over the request, so om39Evidence sent by the caller is
        // replaced by what was loaded and can't pass for it.
        const findings = { om39Evidence: data, om39EvidenceVerified: true }
        return take(name, request, adapters, { requires: 'verified-OM39-evidence' }, findings)
      },
      () => {
        const reason = 'The required OM39 evidence could not be loaded; review was not run.'
        return answer(false, 'evidence-unavailable', null, reason)
      },
    )
  }

/** Handed on only where the caller vouches for what the work stands on. */
const vouched =
  (flag: string, adapter: string, about: object, what: string, reason: string): Operation =>
  async (input, adapters) =>
    recordOf(adapters)[flag] === true && adapterOf(adapters, adapter)
      ? take(adapter, input, adapters, about)
      : missing(what, reason)

/**
 * The names here are what callers use and need not be those of the adapters:
 * preparePerIssueWorkspaceR7 calls createPerIssueWorkspaceR7, and buildBoundedMigrationWorkflowR7
 * calls installBoundedMigrationWorkflowR7. Both need their flag to be true as well as the adapter,
 * and otherwise answer MISSING with the reason given here.
 */
export const buildR7 = operations({
  ...plain('orchestration', sections.orchestration),
  ...plain('tools', sections.tools),
  ...plain('policies', sections.policies),
  ...plain('taint', sections.taint),
  ...catalogued,
  preparePerIssueWorkspaceR7: vouched(
    'om12WorkspaceVerified',
    'createPerIssueWorkspaceR7',
    { sourceTake: 'OM14/2', prerequisite: 'verified-OM12-workspace' },
    'OM12 per-issue isolated workspace primitive',
    'R2 take 79 exposes rememberSandboxAgentStateR2 (sandbox-scoped memory), not workspace creation, isolation, population or teardown. Verify a real workspace primitive before enabling this take.',
  ),
  buildBoundedMigrationWorkflowR7: vouched(
    'om17MarketplaceVerified',
    'installBoundedMigrationWorkflowR7',
    { sourceTake: 'OM18/14', marketplaceRequired: true },
    'OM17 plugin marketplace',
    'OM18 take 14 depends on marketplace installation. OM17 marketplace mechanics are dropped; this function will not invent a registry or install path.',
  ),
  createBuilderAgentFilesystemApiR7,
  runDedicatedBuilderReviewR7: review('runDedicatedBuilderReviewR7'),
  runAdversarialBuilderReviewR7: review('runAdversarialBuilderReviewR7'),
})
