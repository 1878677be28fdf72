/*
 * Holds the operations around MCP servers, tools, collectors and services. The longer ones check
 * their input first, then go through R5 steps or named collectors, and reach their final adapter
 * through `call` once these have passed. The simpler ones are made by `handOn` and pass their
 * input on under `request`, with fixed limits beside it. No state is kept between calls: results
 * travel in local records, and a failed step ends the operation with a refusal.
 */
import { adapterOf, ask } from '#operations/kit/adapters'
import { textFrom } from '#operations/kit/read'
import {
  call,
  callR5,
  clone,
  handOn,
  missing,
  namesFrom,
  type Operation,
  operations,
  type Result,
  refuse,
  result,
  text,
} from '#operations/mcp-r6/frame'
import { listOf, recordOf } from '#rules/record'

/**
 * Each row gives the input field, the R5 operation, the name its data is kept under, and the part
 * of the adapters it may use. The rows run from top to bottom. `as const` keeps the names literal,
 * which `callR5` needs to accept them.
 */
const steps = [
  ['serverConfig', 'buildVexoraMcpServerContractR5', 'serverContract', 'pd35'],
  ['hostedToolsRequest', 'hostedMcpToolsR5', 'hostedToolsResult', 'om6'],
  ['toolFilterRequest', 'filterMcpToolsTakeR5', 'filteredToolsResult', 'om6'],
  ['toolNamePrefixRequest', 'prefixMcpToolNamesR5', 'prefixedToolsResult', 'om6'],
  ['approvalPolicyRequest', 'mcpApprovalPoliciesR5', 'approvalPolicyResult', 'om6'],
] as const

/** Another server's tools behind our own: each step only when the one before has passed. */
const createMcpProxyR6: Operation = async (given, adapters) => {
  const input = recordOf(given)
  // All five are looked at before the first call, so a forgotten one can't stop the work halfway.
  // An empty record passes, as it is truthy.
  if (steps.some(([request]) => !input[request])) {
    return refuse('invalid-request', 'The server configuration and the four tool request records are required.')
  }
  const proxy: Record<string, unknown> = {}
  for (const [request, operation, name, part] of steps) {
    // Awaited one at a time. A step gets its own request, not the data of the step before; what
    // links them is that a failure returns at once, with that step's own status.
    const answer = await callR5(operation, input[request], adapters, part)
    if (!answer.ok) return answer
    proxy[name] = answer.data
  }
  // Asked after the steps, so that the refusal can show the contract, the tools and the policy
  // that the approval would be about.
  if (input.userApproved !== true) {
    const reason = 'Publishing the proxy needs explicit user approval.'
    return refuse('approval-required', reason, { ...proxy, published: false })
  }
  // Whole: no tool and no policy may get lost on the way.
  const fixed = { ...proxy, userApproved: true, publishOnlyAfterPolicyAndApproval: true }
  const absent =
    'The adapter that runs and publishes the proxy through the MCP server is not verified. A server contract is no proof of a running MCP endpoint.'
  // The payload is empty on purpose: everything travels in `fixed`, which is neither copied nor
  // cut.
  return call(adapters, 'publishMcpProxyThroughPd35', {}, fixed, absent)
}

const configureMcpConversationallyR6: Operation = async (given, adapters) => {
  const { action, request, authRef: told } = recordOf(given)
  const authRef = text(told, 180)
  // An unknown or absent action lands in the default and calls nothing.
  switch (text(action, 32)) {
    case 'browse':
      return callR5('browseMcpServersR5', request, adapters, 'om6')
    case 'reload':
      return callR5('reloadMcpConfigurationR5', request, adapters, 'om6')
    case 'login': {
      if (!authRef) {
        const reason =
          'Login accepts only a broker-issued authRef; raw credentials must remain outside chat and model context.'
        return missing('', reason)
      }
      // Set over the copy of the request, so a caller can't claim otherwise. The caller's own
      // fields stay one level down, under `request`, apart from `authRef`.
      const fixed = { credentialValuesIncluded: false }
      return callR5('mcpServerOAuthLoginR5', { request: request ?? {}, authRef }, adapters, 'om6', fixed)
    }
    default:
      return missing(
        '',
        'Use action=browse, action=login or action=reload through the existing R5 public entry points. No multi-turn conversation store is provided.',
      )
  }
}

/** What is wrong with a token, without anybody seeing it. */
const diagnoseAccessTokenWithoutExposureR6: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const authRef = text(input.authRef, 180)
  if (!authRef) {
    const reason =
      'Supply only an opaque authRef. Raw access/refresh tokens are discarded and are never accepted by this function.'
    return missing('', reason)
  }
  // Built field by field rather than spread from the input: an `accessToken` beside the `authRef`
  // is thereby left behind. With { accessToken: 't', authRef: 'a' } just 'a' goes on.
  const payload = { authRef, diagnostic: text(input.diagnostic, 1200), context: input.context }
  const fixed = { tokenValueIncluded: false, tokenMayEnterModelContext: false }
  const absent = 'No verified credential-broker diagnostic adapter accepts an opaque authRef.'
  return call(adapters, 'diagnoseAccessTokenByRef', payload, fixed, absent)
}

/** Each of them, however it is called: one that was passed over would be missing later. */
const toolsFrom = (tools: unknown): string[] =>
  listOf(tools)
    .map((name) => textFrom(name).trim())
    .filter(Boolean)

/** Asked before the first step, so that a plan doesn't break off in the middle. */
export function requireToolPresentR6(given: unknown): Result {
  const input = recordOf(given)
  // Read with `toolsFrom` and not `namesFrom`, which would drop a name such as 'a:b' and so report
  // a tool as present that nobody checked.
  const requiredTools = toolsFrom(input.requiredTools)
  if (requiredTools.length === 0) return refuse('invalid-request', 'At least one required tool name is needed.')
  const available = new Set(toolsFrom(input.availableTools))
  // Compared exactly, with case: 'Fetch' is missing when 'fetch' is available. A missing name that
  // was required twice is listed twice.
  const missingTools = requiredTools.filter((name) => !available.has(name))
  if (missingTools.length > 0) {
    const reason = 'A required tool is not available. Stop instead of attempting the call.'
    return refuse('MISSING', reason, { missingTools, dispatched: false })
  }
  // Success says that the names were in the given list, no more; `dispatched: false` tells the
  // caller that the call is still to be made.
  const reason = 'All named tools are present; this helper does not execute them.'
  return result(true, 'available', { requiredTools, dispatched: false }, reason)
}

const collectInParallelThenSynthesiseR6: Operation = async (given, adapters) => {
  const input = recordOf(given)
  // The cut to 12 comes before the check of the names, so an unfit name among the first 12 uses up
  // a place and no later one moves up.
  const names = namesFrom(listOf(input.collectors).slice(0, 12))
  if (names.length === 0) return refuse('invalid-request', 'At least one named collector is required.')
  // Every collector is looked up before one is started; with 'a' registered and 'c' not, 'a'
  // doesn't run either.
  const collectors = names.map((name) => adapterOf(recordOf(adapters).collectors, name))
  if (!collectors.every((collector) => collector !== null)) {
    return missing('', 'A requested collector is not registered; synthesis is not started.')
  }
  const request = clone(input.collectionRequest ?? {})
  const read = (name: string) => (answer: unknown) => {
    // Looser than the answer `call` demands: anything truthy passes unless its `ok` is false. So {
    // data: 1 } gives the result 1, an answer without `data` is taken whole, and null counts as
    // failed.
    const ok = Boolean(answer) && recordOf(answer).ok !== false
    return { ok, name, result: ok ? clone(recordOf(answer).data ?? answer) : null }
  }
  const failed = (name: string) => () => ({ ok: false, name, result: null })
  // They run side by side, yet the list keeps the order of the names, so `index` ties each answer
  // to its collector. A failure becomes an entry with `ok: false`, and the others can still
  // finish.
  const collected = await Promise.all(
    collectors.map((collector, index) => ask(collector, [request], read(names[index]!), failed(names[index]!))),
  )
  // One failure is enough to stop. The refusal carries the whole list, so the caller sees which
  // collector failed and what the others found.
  if (collected.some(({ ok }) => !ok)) {
    const reason = 'One or more data collectors failed; synthesis was not started.'
    return refuse('collection-failed', reason, { collected, synthesisStarted: false })
  }
  const payload = { findings: collected, synthesisRequest: input.synthesisRequest }
  const absent = 'No verified synthesis adapter is available.'
  return call(adapters, 'synthesiseCollectedData', payload, { requireSourceSeparation: true }, absent)
}

const importOpenApiSpecAsVaultServiceR6: Operation = async (given, adapters) => {
  // The default covers an absent document, so the adapter gets an explicit null when there is just
  // a reference.
  const { specDocument = null, specRef, serviceName } = recordOf(given)
  const reference = text(specRef, 240)
  if (!specDocument && !reference) {
    return refuse('invalid-request', 'Supply a selected OpenAPI document or an opaque file reference.')
  }
  // These limits go over the payload and hold for each import, whatever the caller asked for.
  const fixed = {
    // Whole: a service would lack every path beyond the limits of a copy.
    specDocument,
    rf1SdkAvailable: true,
    requireR1PublicApiCompatibility: true,
    createWorkerRoutes: false,
    fetchDeclaredServerUrls: false,
    requireReviewBeforeEnable: true,
  }
  const payload = { specRef: reference, serviceName: text(serviceName, 120) }
  const absent = 'No verified OpenAPI-to-vault-service importer exists.'
  return call(adapters, 'importOpenApiSpecAsVaultService', payload, fixed, absent)
}

/**
 * Shared by several operations below; `call` spreads it into a new object and leaves this one as
 * it is.
 */
const readOnly = { readOnly: true }

/**
 * A request handed on by `handOn` arrives nested, as in { request: { list }, readOnly: true }, so
 * its fields can't meet the fixed ones. `requireToolPresentR6` stands outside `operations` because
 * it answers directly, without a promise or an adapter.
 */
export const proxy = {
  ...operations({
    createMcpProxyR6,
    configureMcpConversationallyR6,
    diagnoseAccessTokenWithoutExposureR6,
    collectInParallelThenSynthesiseR6,
    importOpenApiSpecAsVaultServiceR6,
    // Takes no input and calls nothing: the answer is MISSING every time.
    registerSessionInitHookR6: async () =>
      missing(
        '',
        'The R3 hook registrar accepts beforeRun, afterStep, beforeTool, afterTool, beforeStop and afterRun; it does not accept session-init. No phase substitution is made.',
      ),
    runWebhookSetupWizardR6: handOn(
      'runWebhookSetupWizardWithTest',
      { requireExplicitTestReceipt: true, credentialValuesInContext: false },
      'The webhook setup/test adapter and exact verification contract are not available.',
    ),
    debugWebhooksR6: handOn(
      'debugWebhooks',
      { ...readOnly, redactPayloadSecrets: true },
      'No verified webhook event/delivery inspection adapter exists.',
    ),
    monitorApiHealthR6: handOn(
      'monitorApiHealth',
      readOnly,
      'No verified API-health source or monitoring store exists.',
    ),
    createAppHealthCheckReportR6: handOn(
      'createAppHealthCheckReport',
      readOnly,
      'The app-health-check report adapter and its verified diagnostic sources are not available.',
    ),
    debugErrorsFromOfficialDocsR6: handOn(
      'debugErrorsFromOfficialDocs',
      { requireGroundedCitations: true, ...readOnly },
      'No verified official-documentation lookup and error-debug adapter exists.',
    ),
    createEmbeddedDemoMcpStubR6: handOn(
      'createEmbeddedDemoMcpStub',
      {
        localFixtureOnly: true,
        networkAccess: false,
        tunnelCreation: false,
        localhostBinding: false,
        shellExecution: false,
      },
      'The embedded demo MCP fixture contract is not supplied.',
    ),
  }),
  requireToolPresentR6,
}
