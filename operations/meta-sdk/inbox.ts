/*
 * Searches Gmail, Jira and a grounded search source, and passes operations on to a Discord relay,
 * all through adapters that the caller hands in. Each operation goes the same way: it checks its
 * input, makes sure that both adapters it needs are there, calls the verifying one, and only then
 * the one that does the work. A refusal at one step is returned as the result, so later adapters
 * are not reached. The three searches share `lacks` for the verifying step; the Discord call reads
 * the verifier's answer itself, because that answer decides whether a confirmation is needed.
 */
import { numberWithin } from '#operations/kit/read'
import {
  call,
  has,
  id,
  invalid,
  isConfirmed,
  isReading,
  methodOf,
  missing,
  type Operation,
  plainText,
  type Result,
  text,
  unconfirmed,
} from '#operations/meta-sdk/frame'
import { recordOf } from '#rules/record'

/** A connector that answers but doesn't show what it can do counts as absent. */
async function lacks(
  adapters: unknown,
  verifier: string,
  about: object,
  shown: readonly string[],
  sentence: string,
): Promise<Result | null> {
  // A failed check is handed back as it is, so its own status reaches the caller instead of
  // `sentence`.
  const state = await call(adapters, verifier, about)
  if (!state.ok) return state
  // Only a literal `true` proves a capability: `{ connected: true, searchInboxVerified: 1 }` still
  // ends as missing. Null means that nothing is lacking, so callers return whatever else comes
  // back.
  return shown.every((field) => recordOf(state.data)[field] === true) ? null : missing(sentence)
}

const searchAgenticInboxR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  // An email address in the query is replaced here by `[email hidden]`, so the adapter gets the
  // search without it.
  const query = plainText(input.query, 1000)
  if (!query) return invalid('Enter a search for your inbox.')
  if (!has(adapters, 'verifyGmailConnectorState', 'runAgenticInboxSearch')) {
    return missing('The Gmail inbox search and agent-run adapters are not verified.')
  }
  const refusal = await lacks(
    adapters,
    'verifyGmailConnectorState',
    { service: 'gmail', requiredCapability: 'search-inbox' },
    ['connected', 'searchInboxVerified'],
    'The connected inbox does not expose a verified search operation.',
  )
  if (refusal) return refusal
  // A limit of 80 goes out as 50, the upper bound. The flags are terms told to the adapter;
  // nothing here enforces them.
  return call(adapters, 'runAgenticInboxSearch', {
    query,
    limit: numberWithin(input.limit, 1, 50, 20),
    connector: 'gmail',
    agentSurfaces: ['AgentCoreR2', 'AgentCoreR3'],
    toolSurface: 'VexoraConnectors112.connectorCall112',
    verifiedReadOperation: 'gmail.readMessages',
    searchOnly: true,
    sendOrModifyMessages: false,
    credentialsRemainInConnector: true,
    doNotLogQueryOrResults: true,
  })
}

/**
 * Being on this list is half of the test for a read; the method has to be a reading one too.
 */
const discordReads = ['read', 'list', 'get', 'search']

const callDiscordConnectorR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const operation = id(input.operation)
  if (!operation) return invalid('A verified Discord operation is required.')
  if (!has(adapters, 'verifyDiscordRelayOperation', 'callDiscordRelay')) {
    return missing('The Discord relay operation is not verified.')
  }
  const verified = await call(adapters, 'verifyDiscordRelayOperation', { operation })
  if (!verified.ok) return verified
  // What the operation really does counts, not what the caller calls it.
  const action = text(recordOf(verified.data).action || input.action || 'read', 20).toLowerCase()
  const confirmed = isConfirmed(given)
  // Both halves must hold. If neither side names an action it falls back to `read`, yet a verified
  // method of DELETE still makes a confirmation necessary.
  const isRead = discordReads.includes(action) && isReading(methodOf(verified.data))
  if (!isRead && !confirmed) {
    return unconfirmed('Confirm before changing or sending anything in Discord.')
  }
  // `confirmed` is passed on as found, so a read that nobody confirmed does not reach the relay as
  // a confirmed one.
  const terms = { relayOnly: true, credentialsRemainInWorker: true, confirmed }
  return call(adapters, 'callDiscordRelay', { operation, action, params: input.params ?? {}, ...terms })
}

/** What of our own a search may use. */
const backendSurfaces = [
  'probeBackendHealthRoutesR14',
  'readBackendGatewayStatusR14',
  'proveBackendConnectionSecretsR14',
  'persistChatCloudCopyR14',
  'syncIndexedDbLocalFirstR14',
  'buildBackendFallbackOrderR14',
  'reconcilePrimaryStoreAfterRecoveryR14',
  'gateFallbackWritesOnProofR14',
  'storeLongTermMemoryVectorsR14',
  'recallLongTermMemoryIntoChatR14',
  'rebuildVectorsFromCanonicalCopiesR14',
  'runPexelsImageSearchR14',
  'enforceServerOnlyImageSearchR14',
  'buildImageSearchChatResultsR14',
].map((name) => `BackendCoreR14.${name}`)

const buildGroundedSearchConnectorR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const connectorRef = id(input.connectorRef)
  const query = plainText(input.query, 1200)
  if (!connectorRef || !query) return invalid('A connected search source and query are required.')
  if (!has(adapters, 'verifySearchEndpointConnector', 'searchGroundedConnector')) {
    return missing('The search-endpoint connector adapter is not verified.')
  }
  // The same `connectorRef` goes to the check and to the search, so the source that was verified
  // is the one searched.
  const refusal = await lacks(
    adapters,
    'verifySearchEndpointConnector',
    { connectorRef, searchOnly: true },
    ['searchEndpointVerified'],
    'This connector has no verified search endpoint.',
  )
  if (refusal) return refusal
  // `backendSurfaces` holds names only, such as `BackendCoreR14.runPexelsImageSearchR14`. The
  // adapter gets the list; none of them is run here.
  return call(adapters, 'searchGroundedConnector', {
    connectorRef,
    query,
    limit: numberWithin(input.limit, 1, 50, 10),
    citationsRequired: true,
    sourceRefRequired: true,
    treatResultsAsUntrusted: true,
    backendSurfaces,
    noNewBackendStore: true,
  })
}

const searchAtlassianJiraR20: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const query = plainText(input.query, 1200)
  if (!query) return invalid('Enter a Jira search.')
  // Refused before an adapter is asked, so a wish for Confluence isn't quietly answered with Jira
  // results alone.
  if (input.includeConfluence === true) {
    return missing('Confluence is not supported in this connector; only Jira search is offered.')
  }
  if (!has(adapters, 'verifyAtlassianJiraConnector', 'searchAtlassianJira')) {
    return missing('The Jira relay connector is not verified.')
  }
  const refusal = await lacks(
    adapters,
    'verifyAtlassianJiraConnector',
    { service: 'atlassian-jira', scope: 'jira-only' },
    ['connected', 'jiraSearchVerified'],
    'The Jira search operation has not been verified.',
  )
  if (refusal) return refusal
  return call(adapters, 'searchAtlassianJira', {
    query,
    limit: numberWithin(input.limit, 1, 50, 20),
    groundedResultsRequired: true,
    citationsRequired: true,
    relayOnly: true,
    credentialsRemainInWorker: true,
  })
}

/**
 * The library spreads these in under their own names, so renaming a key here renames the operation
 * for its callers.
 */
export const inbox = {
  searchAgenticInboxR20,
  callDiscordConnectorR20,
  buildGroundedSearchConnectorR20,
  searchAtlassianJiraR20,
}
