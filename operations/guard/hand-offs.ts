/*
 * Turns a table of rows into guard functions that share one path. The row's precondition comes
 * first, then an object is built from the call's arguments and the row's fixed conditions, and
 * `callAdapter` passes a masked copy of it to the caller's function and turns the answer into a
 * verdict. Where the caller's functions stand among the arguments follows from the length of
 * `takes`, so that list has to match what `given` and `needs` read. Nothing is kept between calls.
 */
import {
  type Adapters,
  type CallOptions,
  callAdapter,
  clean,
  type Later,
  missing,
  type Verdict,
} from '#operations/guard/frame'
import { isRecord } from '#rules/record'

/**
 * Checks that somebody else makes: each is handed to one function of the caller, with conditions that it can't change.
 * Without that function nothing passes.
 */
interface HandOff {
  /** What the check is called with, in this order; the caller's functions come last. */
  takes: readonly string[]
  /**
   * Looked up by this name among the caller's functions. Rows may share one, as the moderation and
   * jailbreak checks do.
   */
  adapter: string
  /**
   * Runs only after `needs` has found nothing lacking, so it may rely on what was checked there.
   * It receives all arguments, the caller's functions included, and should pick out what it names.
   */
  given(...args: unknown[]): object
  /** What has to be there first: its name, and a sentence where the name says too little. */
  needs?(...args: unknown[]): readonly [name: string, reason?: string] | null
  /**
   * Changes only what is reported when the function is absent: NEEDS-BUILDER-REBASE instead of
   * MISSING.
   */
  onServer?: true
}

/**
 * An empty list counts as absent, so that no check can pass on the strength of nothing.
 */
const isFilled = (list: unknown): boolean => Array.isArray(list) && list.length > 0

/** By the name that others call them. */
const handOffs = {
  checkModerationR4: {
    takes: ['input'],
    adapter: 'existingModerationCheck',
    given: (input) => ({ stage: 'input-and-output', input, preserveFixedReply: true }),
  },
  detectJailbreakR4: {
    takes: ['input'],
    adapter: 'existingModerationCheck',
    // The same function as for moderation; `stage` and `kind` are how it can tell the two requests
    // apart.
    given: (input) => ({ stage: 'input', kind: 'jailbreak_attempt', input, preserveFixedReply: true }),
  },
  detectToolOutputInjectionR4: {
    takes: ['output'],
    adapter: 'toolOutputInjectionCheck',
    given: (untrustedOutput) => ({ untrustedOutput, treatAsData: true }),
  },
  checkRetrievedGroundingR4: {
    takes: ['answer', 'sources'],
    adapter: 'groundingCheck',
    given: (answer, sources) => ({ answer, sources }),
    needs: (_, sources) =>
      isFilled(sources)
        ? null
        : ['retrieved-source set', 'Grounding cannot pass without the retrieved sources for this answer.'],
  },
  checkNsfwOutputR4: {
    takes: ['output'],
    adapter: 'nsfwTextClassifier',
    given: (text) => ({ text, stage: 'output' }),
  },
  checkPromptScopeR4: {
    takes: ['prompt', 'context'],
    adapter: 'offTopicClassifier',
    given: (prompt, context) => ({ prompt, context }),
    // Any truthy context will do; its content is left to the classifier.
    needs: (_, context) => (context ? null : ['prompt scope context']),
  },
  runGuardrailAgentR4: {
    takes: ['input'],
    adapter: 'guardrailAgent',
    given: (input) => ({ input, advisoryOnly: true, mayApprove: false, mayExecute: false }),
  },
  runExternalGuardrailClassifierR4: {
    takes: ['text', 'task'],
    adapter: 'externalGuardrailClassifier',
    // Only the task is cleaned and held to 80 characters here; the text is masked and limited
    // later by the copy in `callAdapter`.
    given: (text, task) => ({ text, task: clean(task, 80) }),
  },

  canonicaliseSandboxPathR4: {
    takes: ['path', 'allowedRoots'],
    adapter: 'resolveSandboxPath',
    given: (path, allowedRoots) => ({
      requestedPath: clean(path, 2048),
      allowedRoots,
      rejectSymlinksOutsideRoot: true,
    }),
    needs: (_, allowedRoots) => (isFilled(allowedRoots) ? null : ['sandbox allowed-root policy']),
  },
  detectToolArgumentInjectionR4: {
    takes: ['arguments'],
    adapter: 'toolArgumentInjectionCheck',
    given: (given) => ({ arguments: given, treatStringsAsUntrusted: true }),
  },
  prepareToolAuditOverrideR4: {
    takes: ['event'],
    adapter: 'persistToolAuditAndOverrideRequest',
    given: (event) => ({ event, overrideDefault: 'deny', requireUserApproval: true }),
    onServer: true,
  },
  resolveLiveSandboxPolicyR4: {
    takes: ['projectId'],
    adapter: 'loadLiveSandboxPolicy',
    given: (projectId) => ({ projectId: clean(projectId, 160), requireSignedVersion: true, rejectRollback: true }),
    onServer: true,
  },
  reviewImportedBuildFileR4: {
    takes: ['file'],
    adapter: 'reviewImportedBuildTrust',
    given: (file) => ({ file, apply: false, requireIntegrityCheck: true }),
  },
  requireFirstBrowserAutomationConsentR4: {
    takes: ['context'],
    adapter: 'checkFirstAutomationConsent',
    // The cast holds because `needs` has already made sure of a record with a `userId`. Nothing
    // else of the context is handed on.
    given: (context) => {
      const { userId } = context as { userId: unknown }
      return { userId, scope: 'browser-automation', oneTime: true, action: 'start' }
    },
    needs: (context) => (isRecord(context) && context.userId ? null : ['browser automation consent context']),
  },
  enforceHostConversationRuleR4: {
    takes: ['toolCall', 'context'],
    adapter: 'verifyConversationHost',
    given: (toolCall, context) => ({ toolCall, context, defaultEffect: 'deny' }),
  },
  prepareGuardrailAuditModeR4: {
    takes: ['event'],
    adapter: 'appendGuardrailAuditRecord',
    given: (event) => ({ event, mode: 'log-only', executionAllowed: false }),
    onServer: true,
  },

  classifyAffectiveCueR4: {
    takes: ['text'],
    adapter: 'affectiveCueClassifier',
    given: (text) => ({ text, output: 'cue-labels-only', noDiagnosis: true }),
  },
  filterSecurityFalsePositiveR4: {
    takes: ['finding', 'evidence'],
    adapter: 'reviewSecurityFalsePositive',
    given: (finding, evidence) => ({ finding, evidence, maySuppressOnlyWithEvidence: true }),
    // Both are required: a finding without evidence, or evidence without a finding, never reaches
    // the reviewer.
    needs: (finding, evidence) => (isRecord(finding) && isFilled(evidence) ? null : ['security finding evidence']),
  },
  verifySecurityProofOfConceptR4: {
    takes: ['finding'],
    adapter: 'runIsolatedSecurityProof',
    given: (finding) => ({ finding, isolated: true, readOnlyByDefault: true }),
    onServer: true,
  },
  prepareIncidentLogHuntR4: {
    takes: ['incident'],
    adapter: 'searchRelayFleetIncidentLogs',
    given: (incident) => ({ incident, boundedWindow: true, secretsExcluded: true }),
    onServer: true,
  },
  verifyCommunitySkillTrustR4: {
    takes: ['skill'],
    adapter: 'verifyCommunitySkill',
    given: (skill) => ({ skill, requireSignature: true, requireProvenance: true, executeDuringReview: false }),
  },
  buildThreatModelBeforePublishR4: {
    takes: ['build'],
    adapter: 'createBuildThreatModel',
    given: (build) => ({ build, publishAllowed: false }),
  },
  reproduceFindingInSandboxR4: {
    takes: ['finding'],
    adapter: 'reproduceFindingInIsolatedSandbox',
    given: (finding) => ({ finding, network: false, projectWrite: false }),
    onServer: true,
  },
} satisfies Record<string, HandOff>

/**
 * `satisfies` checks the rows but keeps their exact names, so this is a union of them; an
 * annotation as a record would widen it to string.
 */
type HandOffName = keyof typeof handOffs

/**
 * Read as plain `HandOff` rows, so that `needs` and `onServer` can be asked of rows that don't
 * have them.
 */
const rows = Object.entries<HandOff>(handOffs)

/** Each as a function; what lacks something is refused at once, everything else later. */
export const handedOff = Object.fromEntries(
  rows.map(([name, row]) => [name, (...args: unknown[]) => handOff(row, args)]),
) as Record<HandOffName, (...args: unknown[]) => Later<Verdict>>

/**
 * `adapters` is added last, where `handOff` looks for it: `checkPromptScopeR4` gives prompt,
 * context, adapters.
 */
export const handOffParameters: Record<string, readonly string[]> = Object.fromEntries(
  rows.map(([name, { takes }]) => [name, [...takes, 'adapters']]),
)

function handOff({ takes, adapter, given, needs, onServer }: HandOff, args: unknown[]): Later<Verdict> {
  const lacking = needs?.(...args)
  // Answered at once and not as a promise, before any function of the caller is looked up.
  if (lacking) return missing(...lacking)
  // With two entries in `takes` this is the third argument. If the call has fewer arguments it is
  // undefined, no function is found and the check is denied.
  const adapters: Adapters = args[takes.length]
  const options: CallOptions = onServer ? { onServer } : {}
  return callAdapter(adapters, adapter, given(...args), options)
}
