/*
 * Gathers the runtime exports of ten sibling modules, and `redact` under a name of its own, into
 * one flat object of operations. Beside it stands a table with the same names, which gives for
 * each operation the names of its arguments in the order of their places. A caller with an
 * operation's name takes the function from the object and the list from the table, looks up each
 * listed name in what it holds, and passes the values in that order. The table's type is drawn
 * from the object, so the names of the two can't drift apart without a type error.
 */
import * as approvals from '#operations/agent-r2/approvals'
import { redact } from '#operations/agent-r2/frame'
import * as handoffs from '#operations/agent-r2/handoffs'
import * as jobs from '#operations/agent-r2/jobs'
import * as results from '#operations/agent-r2/results'
import * as runLimits from '#operations/agent-r2/run-limits'
import * as sessions from '#operations/agent-r2/sessions'
import * as threads from '#operations/agent-r2/threads'
import * as tools from '#operations/agent-r2/tools'
import * as traces from '#operations/agent-r2/traces'
import * as triggers from '#operations/agent-r2/triggers'

/**
 * Every runtime export of a spread module becomes an operation here, while exported types leave no
 * trace. Exporting a helper or constant from one of them therefore makes it public and calls for a
 * row in `parameters`. Where two modules export the same name, the one spread later wins without a
 * word, so names have to be unique across all ten. `redact` is set by hand because the other
 * exports of its module are tools for the operations and stay out of the object.
 */
export const AgentCoreR2 = {
  version: '7.0.166-r2-draft',
  redactValueR2: redact,
  ...triggers,
  ...handoffs,
  ...threads,
  ...approvals,
  ...sessions,
  ...traces,
  ...tools,
  ...runLimits,
  ...results,
  ...jobs,
}

/**
 * A second name for the same object, not a copy: whatever is changed through one is seen through
 * the other. The table below leaves out `version`, which is a string and takes no arguments. The
 * compiler checks the table's keys but not its lists, so a parameter that is added or moved needs
 * its list changed by hand. The listed names are those that callers supply and may differ from the
 * ones in the code: `filterModelCallInputR2` lists `value` for the parameter it calls `input`.
 * Only the place ties the two together.
 */
export { AgentCoreR2 as operations }

/** What each operation takes, in order, for callers that hold one record of input and one of functions. */
export const parameters: Readonly<Record<keyof Omit<typeof AgentCoreR2, 'version'>, readonly string[]>> = {
  redactValueR2: ['value'],

  delegateTrackedItemToBuildR2: ['store', 'items', 'adapters'],
  createEventTriggerR2: ['taskId', 'config', 'connection', 'adapters'],
  prepareEventTriggeredAgentInputR2: ['trigger', 'event', 'prompt'],
  retryAllFailedScheduledR2: ['tasks', 'adapters'],

  registerHandoffToolR2: ['registry', 'definition'],
  invokeHandoffToolR2: ['registry', 'name', 'details', 'context'],
  invokeHandoffCallbackR2: ['callback', 'details', 'context'],
  validateStructuredHandoffInputR2: ['details', 'schema'],
  filterHandoffInputR2: ['details', 'filter', 'context'],
  setHandoffEnabledR2: ['registry', 'name', 'enabled'],
  appendNestedHandoffHistoryR2: ['history', 'record'],
  buildHandoffPromptPrefixR2: ['prefix', 'name'],
  applyHandoffFiltersR2: ['details', 'options'],

  setThreadGoalR2: ['thread', 'goal'],
  normaliseThreadGitMetadataR2: ['metadata'],
  injectSessionItemsR2: ['session', 'items'],
  prepareToolDryRunR2: ['calls', 'executeTools'],
  createToolResultEnvelopeR2: ['result', 'agentSwitch', 'contextUpdates'],
  createAgentSwitchMarkerR2: ['from', 'to', 'runId'],
  resolveRunModelOverrideR2: ['wanted', 'usual', 'allowed'],
  toolNeedsApprovalR2: ['tool'],
  serialisePausedRunR2: ['run', 'pendingCall', 'reason'],
  grantStickyApprovalR2: ['grants', 'scope', 'granted'],
  rejectionMessageR2: ['custom', 'otherwise'],
  resolveApprovalCallbackR2: ['callback', 'request'],
  resumePausedStreamR2: ['paused', 'approval', 'resume'],
  approvalScopeMatchesR2: ['grant', 'request'],
  requireFailClosedApprovalR2: ['request', 'grants', 'decision'],

  createSessionStoreAdapterR2: ['store'],
  mergeSessionInputR2: ['previous', 'incoming', 'merge'],
  limitSessionHistoryR2: ['items', 'limit'],
  popSessionItemR2: ['items', 'isWanted'],
  clearSessionR2: ['store', 'sessionId'],
  createServerSessionContractR2: ['input'],
  encryptSessionR2: ['session', 'webCrypto', 'key'],
  decryptSessionR2: ['envelope', 'webCrypto', 'key'],
  branchSessionR2: ['session', 'newId'],
  validateDomainThreadStateR2: ['state', 'schema'],

  createTraceR2: ['runId', 'metadata'],
  createDefaultSpanR2: ['trace', 'kind', 'parentId', 'attributes'],
  finishTraceSpanR2: ['span', 'status', 'attributes'],
  finishTraceR2: ['trace', 'status'],
  compactTraceR2: ['trace', 'compact'],
  redactTraceR2: ['trace', 'hidesContent'],
  processTraceR2: ['trace', 'processors'],
  prepareRedactedExportR2: ['trace', 'processor'],
  flushTraceBatchR2: ['queue', 'exporter', 'limit'],
  exportTraceToBackendR2: ['trace', 'backend', 'options'],
  summariseSessionMetricsR2: ['sessions'],
  humaniseAgentEventR2: ['event'],
  buildOperatorDashboardSnapshotR2: ['traces', 'runs', 'options'],
  createStructuredLogRecordR2: ['level', 'event', 'fields'],
  classifyRunFailureR2: ['error'],

  buildWebSearchRequestR2: ['query', 'filters'],
  buildVectorSearchRequestR2: ['storeId', 'query', 'options'],
  createCodeInterpreterToolR2: ['executor', 'options'],
  registerDeferredToolsR2: ['registry', 'definitions'],
  runProgrammaticToolCallsR2: ['calls', 'executor', 'options'],
  createHostedShellContractR2: ['capabilities', 'skills'],
  withToolTimeoutR2: ['operation', 'timeout', 'signal'],
  formatToolErrorR2: ['error', 'tool'],
  normaliseToolArtifactsR2: ['artifacts'],
  schemaFromFunctionR2: ['tool', 'schema', 'docstring'],
  applyFieldConstraintsR2: ['fields', 'constraints'],

  callAgentAsToolR2: ['runner', 'details', 'options'],
  validateToolAgentInputR2: ['details', 'schema'],
  extractAgentOutputR2: ['result', 'extractor'],
  streamNestedAgentEventsR2: ['events', 'parentRunId', 'childAgentId'],
  isToolEnabledR2: ['tool', 'context'],
  enforceToolAgentTurnLimitR2: ['turn', 'limit'],
  invokeBuilderToolR2: ['builder', 'request', 'approval'],
  assertWorkerAgentRuntimeContractR2: ['runtime'],
  rememberSandboxAgentStateR2: ['store', 'sandboxId', 'agentId', 'state'],
  enforceMaxTurnsR2: ['turn', 'limit'],

  validateStructuredOutputR2: ['value', 'schema'],
  buildRunResultR2: ['run', 'output'],
  createRunStreamEventR2: ['type', 'runId', 'payload'],
  splitLocalAndRunContextR2: ['local', 'run'],
  formatRunToolErrorR2: ['error', 'tool', 'runId'],
  retryRunOperationR2: ['operation', 'policy', 'mayRetry'],
  filterModelCallInputR2: ['value', 'options'],
  createScriptedModelR2: ['script'],

  rescueDelegationSettingsR2: ['settings', 'allowed'],
  chooseResumeOrFreshR2: ['choice', 'job'],
  jobStatusCommandR2: ['jobId', 'adapter'],
  jobResultCommandR2: ['jobId', 'adapter'],
  jobCancelCommandR2: ['jobId', 'adapter', 'approval'],
  setupReadinessCheckR2: ['checks'],
  createDocsMcpToolSourceR2: ['registry', 'sourceName'],
  classifyApiFailureR2: ['error'],
  instructionHierarchyR2: [],
}
