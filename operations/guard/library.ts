/*
 * Gathers the guards of several modules into one object, exports it under two names, and sets
 * beside it a record of parameter names in calling order. A caller with a record of input looks up
 * a guard's list by name, takes the values in that order and calls the function under the same
 * key. Only that string ties the two tables together: the record is typed with plain strings as
 * keys, so the compiler reports neither a forgotten guard nor a misspelt one.
 */
import * as checks from '#operations/guard/checks'
import * as findings from '#operations/guard/findings'
import { handedOff, handOffParameters } from '#operations/guard/hand-offs'
import * as live from '#operations/guard/live'
import * as pii from '#operations/guard/pii'
import * as policies from '#operations/guard/policies'

/**
 * Spreading a module's namespace copies all its runtime exports, so the four helpers are taken out
 * here first. A new helper exported from the checks module is published as well unless it is named
 * in this line.
 */
const { hostOf: _host, isWithin: _within, score: _score, isLabelled: _labelled, ...checkGuards } = checks

/**
 * Later spreads win: an export with the same name in a later module replaces the earlier one
 * without a word, and one called `version` would replace the text above them.
 */
const guards = {
  version: '7.0.168-r4-draft',
  ...live,
  ...pii,
  ...checkGuards,
  ...policies,
  ...findings,
  ...handedOff,
}

/** All guards under their published names, for callers that know them by name alone; our own code imports them. */
export const AgentCoreR4: typeof guards = guards

/**
 * The integration libraries export theirs under this name too, so code that loads one needn't know
 * its own name.
 */
export { AgentCoreR4 as operations }

/** What each guard takes, in order, for callers that hold one record of input and one of functions. */
export const parameters: Readonly<Record<string, readonly string[]>> = {
  ...handOffParameters,
  scanSensitiveToolDataR4: ['value'],
  sanitiseToolResponseR4: ['response', 'options'],
  deriveToolCapabilityPolicyR4: ['toolName', 'schema'],
  validateToolArgumentsR4: ['args', 'schema', 'adapters'],
  requireFailClosedPolicyR4: ['decision'],
  buildGuardrailBlockedReplyR4: ['category', 'config'],

  maskPiiInReplyR4: ['reply', 'adapters'],
  maskPiiInPromptR4: ['prompt', 'adapters'],
  redactPiiFromUploadR4: ['fileRef', 'adapters'],
  redactRejectedOutputR4: ['output', 'adapters'],
  scanGeneratedCodeForSecretsAndPiiR4: ['code', 'adapters'],

  filterUrlsR4: ['content', 'config'],
  filterConfiguredTermsR4: ['text', 'config'],
  checkCustomPromptRulesR4: ['prompt', 'rules'],
  validateGuardrailConfigR4: ['config'],
  runInputGuardrailsR4: ['payload', 'names', 'adapters', 'mode'],
  runOutputGuardrailsR4: ['payload', 'names', 'adapters', 'mode'],
  runToolGuardrailsR4: ['payload', 'names', 'adapters', 'mode'],
  checkPreApprovalToolInputR4: ['toolCall', 'names', 'adapters'],
  resolveGuardrailExecutionModeR4: ['config'],
  recordTripwireResultR4: ['earlier', 'current'],
  applyGuardrailTripwireR4: ['results', 'config'],
  guardStreamingChunkR4: ['chunk', 'state', 'adapters'],
  evaluateGuardrailMetricsR4: ['cases'],
  classifyGuardrailSeverityR4: ['finding'],
  labelGuardrailRefusalR4: ['category', 'severity'],

  resolveServerCapabilityPolicyR4: ['server', 'policy', 'toolName'],
  selectMcpDefenseConfigR4: ['name', 'profiles'],
  inheritChildProcessPolicyR4: ['parent', 'child'],
  buildSandboxLimitsNoticeR4: ['limits'],
  admitAgentTriggerR4: ['trigger', 'policy'],
  selectSandboxStrictnessProfileR4: ['name'],
  requestMinimalSandboxPermissionR4: ['denial'],
  validateUserPolicyRulesR4: ['rules'],
  blockDrivenBrowserUploadR4: ['context'],
  resolveProjectTrustModeR4: ['projectId', 'adapters'],
  prepareApproveExecuteVerifyR4: ['proposal', 'approval', 'adapters'],
  checkBrowserUrlIocR4: ['link', 'adapters'],

  evaluateMcpGuardBenchmarkR4: ['cases'],
  buildSecurityFindingPackageR4: ['finding', 'reproducer', 'proposedPatch'],
  verifyReasoningCompletionR4: ['call'],
  evaluateLayeredInjectionDefencesR4: ['layers', 'attacks', 'adapters'],
}
