/*
 * Prepares the data behind pull-request views, task boards, published pages and environment
 * templates. Input is first cut down to known fields and checked. What merely shows or prepares
 * something is then answered right here, while what changes or runs something goes on to an
 * adapter. Consent, confirmation and length are checked before that adapter is reached, so the
 * order of the early returns matters. Refusals come back as results with a status and a reason.
 */
import {
  call,
  clone,
  cloneAll,
  clones,
  fits,
  id,
  ids,
  invalid,
  isYes,
  needs,
  numberOr,
  type Result,
  ready,
  record,
  records,
  refuse,
  result,
  row,
  store,
  text,
  textOr,
  tooLong,
  unapproved,
  upTo,
} from '#operations/files/frame'
import { AgentCoreR4 } from '#operations/guard/library'
import { type Adapters, siblingOf } from '#operations/kit/adapters'
import { relativePath } from '#operations/kit/files'
import { type Given, numberFrom, textFrom, withoutControls } from '#operations/kit/read'
import { isRecord, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { hideSecrets, isSecretName } from '#tools/guard/secrets'

/**
 * Unreadable and negative amounts become 0, so the sums a view makes of them can't go below zero.
 */
const count = (value: unknown): number => Math.max(0, numberOr(value, 0))

/**
 * The first of the three fields that isn't null or undefined decides. Entries without a time count
 * as 0 and so sort behind the dated ones.
 */
const timeOf = ({ updatedAt, updated, at }: Record<string, unknown>): number => numberOr(updatedAt ?? updated ?? at, 0)

/**
 * Sorting happens on a copy, because sort would otherwise reorder the caller's array.
 */
const newestFirst = (entries: readonly Record<string, unknown>[]): Record<string, unknown>[] =>
  [...entries].sort((one, other) => timeOf(other) - timeOf(one))

/**
 * An unreadable number stays null here instead of becoming 0, since the dashboard uses null to
 * tell that a request can't be identified by repository and number.
 */
const rowOf = (request: Record<string, unknown>) => ({
  id: id(request.id),
  repo: text(request.repo, 180),
  number: numberOr(request.number, null),
  title: text(request.title, 300),
  author: text(request.author, 120),
  state: text(request.state, 40),
  reviews: text(request.reviews, 80),
  checksPassed: count(request.checksPassed),
  checksTotal: count(request.checksTotal),
  additions: count(request.additions),
  deletions: count(request.deletions),
  age: text(request.age, 80),
})

function buildPullRequestDashboardR15(input?: Given<'pullRequests' | 'filters'>) {
  const { pullRequests, filters: given } = recordOf(input)
  const filters = record(given)
  const search = textFrom(filters.search).toLowerCase()
  const items = newestFirst(records(pullRequests, 200))
    .map(rowOf)
    .filter((request) => request.id || (request.repo && request.number !== null))
    .filter((request) =>
      (['state', 'repo', 'author'] as const).every((name) => !filters[name] || filters[name] === request[name]),
    )
    .filter(({ title, repo, author }) => `${title} ${repo} ${author}`.toLowerCase().includes(search))
  // Both counts are taken after filtering, so they tell how many requests are shown, not how many
  // were given.
  return ready({
    title: 'Pull requests',
    count: items.length,
    countBadge: items.length,
    filters: clone(filters),
    filtersPersistedByAdapter: false,
    resizableSplit: true,
    items,
  })
}

function buildPullRequestDetailR15(input?: Given<'pullRequest'>) {
  const request = recordOf(recordOf(input).pullRequest)
  const repo = text(request.repo, 180)
  // An unreadable number falls back to 0 and is then refused by the same test as a negative one.
  const number = numberOr(request.number, 0)
  if (!repo || number <= 0) return invalid('A repository and pull-request number are required.')
  return ready({
    repo,
    number,
    summary: clone(record(request.summary)),
    checks: clones(request.checks, 100),
    reviewers: clones(request.reviewers, 50),
    activity: clones(request.activity, 100),
    codeFiles: clones(request.files, 200),
    tabs: ['Summary', 'Code'],
    mergeMethods: ['Squash', 'Merge commit', 'Rebase'],
    operationsRequireExistingVaultApproval: true,
  })
}

/**
 * A layer without an id is named by its place, starting at 1, so the second becomes layer-2. The
 * preview and the adapter call both use this reading and thus name layers alike.
 */
const layersFrom = (value: unknown) =>
  records(value, 30).map((layer, index) => ({
    id: id(layer.id) || `layer-${index + 1}`,
    number: numberOr(layer.number, null),
    title: text(layer.title, 200),
    status: text(layer.status, 40),
    blockedReason: text(layer.blockedReason, 300),
  }))

const changeStack = row({
  adapter: 'manageStackedPullRequests',
  reads: { action: upTo(30), stack: layersFrom, position: (value) => numberOr(value, 0) },
  fixed: { confirmed: true },
  absent: 'The connection that stacks pull requests is not available.',
})

/**
 * A preview needs neither confirmation nor an adapter. Any other action, even one not known here,
 * counts as a change and needs confirmed to be exactly true.
 */
async function manageStackedPullRequestsR15(
  given?: Given<'action' | 'stack' | 'position' | 'confirmed'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const input = recordOf(given)
  const layers = layersFrom(input.stack)
  if (layers.length === 0) return invalid('A stack needs at least one pull request.')
  if (text(input.action, 30) === 'preview') {
    // A layer holds up the stack if its status is blocked or if it merely gives a reason. The
    // first such layer supplies the reason shown, with a general sentence when it gives none.
    const held = layers.find(({ status, blockedReason }) => status === 'blocked' || blockedReason)
    const blockedReason = held ? held.blockedReason || 'A stack layer is blocked.' : ''
    // The position comes in counted from 0 and goes out counted from 1: position 0 in a stack of
    // three is shown as 1 of 3.
    const position = numberOr(input.position, 0) + 1
    return ready({ layers, position, total: layers.length, blocked: Boolean(held), blockedReason }, 'preview')
  }
  // The raw input is passed on because changeStack reads and cleans the fields itself.
  return input.confirmed === true
    ? changeStack(input, adapters)
    : unapproved('Creating or restacking a pull-request stack requires confirmation.')
}

function preparePullRequestAgentHandoffR15(given?: Given<'repo' | 'number' | 'kind' | 'detail'>) {
  const input = recordOf(given)
  const [repo, kind, detail] = [text(input.repo, 180), text(input.kind, 30), text(input.detail, 4000)]
  const number = numberOr(input.number, 0)
  // The kind is held to two known values, as it is written into the prompt word for word.
  if (!repo || number <= 0 || !['failing-check', 'review-comment'].includes(kind) || !detail) {
    return invalid('Provide a repository, pull request, failing check or comment, and its details.')
  }
  const prompt = `Address this pull-request ${kind} for ${repo} #${number}:\n${detail}`
  // Nothing has been sent at this point; dispatched tells the caller that passing the prompt to an
  // agent is still to be done.
  return ready({ prompt, dispatched: false, handoffRequiresAgentAdapter: true }, 'prepared')
}

function prepareDiffLineFeedbackR15(given?: Given<'path' | 'startLine' | 'endLine' | 'side' | 'selectedText'>) {
  const input = recordOf(given)
  const path = relativePath(input.path)
  const [startLine, endLine] = [numberFrom(input.startLine), numberFrom(input.endLine)]
  const side = textFrom(input.side).toUpperCase()
  // Both ends belong to the range, so it may span 501 lines: 10 to 510 passes, 10 to 511 doesn't.
  // A line number that is NaN fails the comparisons and is refused too.
  const isRange = startLine > 0 && endLine >= startLine && endLine <= startLine + 500
  if (!path || !isRange || !['LEFT', 'RIGHT'].includes(side)) {
    return invalid('Select a safe file path, line range and diff side.')
  }
  const selectedText = hideSecrets(text(input.selectedText, 12_000))
  const terms = { agentDispatch: false, requiresAgentRunAdapter: true }
  return ready({ path, startLine, endLine, side, selectedText, ...terms }, 'prepared')
}

/** The user's tasks in three columns. Nothing is written. */
function buildTrackedItemsTaskBoardR15(input?: Given<'store'>) {
  const { list } = recordOf(recordOf(input).store)
  // A list that isn't there is refused, so that it can't be mistaken for a board without tasks. An
  // empty list is fine and gives three empty columns.
  if (!Array.isArray(list)) return refuse('MISSING', 'The current store of tracked items must be provided.')
  const tracked = newestFirst(list.filter(isRecord))
  // Ordinary items come first and routine ones after them, up to 200 of either. The separate
  // limits keep a flood of routines from pushing ordinary tasks off the board.
  const items = [false, true].flatMap((routine) =>
    tracked.filter((item) => (item.routine === true) === routine).slice(0, 200),
  )
  // An item with a status other than these three shows up in no column, though it has taken one of
  // the 200 places.
  const columns = ['open', 'blocked', 'done'].map((status) => ({
    status,
    items: items.filter((item) => item.status === status).map(clone),
  }))
  return ready({ columns, listViewRemainsAvailable: true, source: 'VexoraTracked104' })
}

const mostPageBytes = 20_971_520

/**
 * Measures the bytes of the value as JSON, not its characters: "é" comes to 4, two for the quotes
 * and two for the letter. A value that JSON.stringify leaves undefined counts as 0. One that can't
 * be written, such as an object that contains itself, counts as infinite and so exceeds the limit.
 */
const sizeOf = (value: unknown): number =>
  safely(() => new TextEncoder().encode(JSON.stringify(value) ?? '').length, Number.POSITIVE_INFINITY)

/** A value is stored as it was given, or not at all. */
async function managePublishedPageStorageR15(
  given?: Given<'pageId' | 'scope' | 'key' | 'action' | 'value' | 'prefix'>,
  adapters?: Adapters | null,
): Promise<Result> {
  // The value is split off from the other fields because it travels apart from the request and
  // must not be shortened as they are.
  const { value, ...input } = recordOf(given)
  const place = { pageId: id(input.pageId), scope: text(input.scope, 20), key: text(input.key, 200) }
  if (!place.pageId || !place.key || !['slot', 'private', 'shared'].includes(place.scope)) {
    return invalid('A page, key and slot/private/shared scope are required.')
  }
  // Two long keys could begin alike.
  if (textFrom(input.key).length > 200) return invalid(tooLong)
  const action = textOr('get', 20)(input.action)
  const isSet = action === 'set'
  if (isSet && sizeOf(value) > mostPageBytes) return invalid('The value exceeds the 20 MiB page-storage limit.')
  const request = { ...place, action, prefix: text(input.prefix, 200) }
  // The value is added for set alone. Spreading false adds nothing, so a get that happens to carry
  // a value doesn't pass it on.
  const terms = { key: place.key, maxBytes: mostPageBytes, ...(isSet && { value }) }
  const absent = 'The store of published pages is not available.'
  return store.call(adapters, 'managePublishedPageStorage', request, terms, absent)
}

/** A page uses a service only in its viewer's own name: signed in, asked once for this page and service, and within the rules. */
async function requestPublishedPageVaultToolR15(
  given?: Given<'pageId' | 'pluginId' | 'tool' | 'signedIn' | 'consent'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const input = recordOf(given)
  const asked = { pageId: id(input.pageId), pluginId: id(input.pluginId), tool: text(input.tool, 120) }
  const { pageId, pluginId, tool } = asked
  if (!pageId || !pluginId || !tool) return invalid('A page, plugin and tool are required.')
  // Being signed in is settled before consent, so a signed-out viewer isn't asked to agree to
  // something that couldn't run anyway.
  if (input.signedIn !== true) return refuse('signed-out', 'A signed-out page viewer cannot use connected services.')
  if (input.consent !== true) {
    // The refusal carries what the consent would cover, including later versions of the page and
    // tools that change data, so that the caller can put this to the viewer.
    const scope = { pageId, pluginId, futureVersionsCovered: true, dataChangeToolsIncluded: true }
    const reason = 'The viewer must consent to this page and plugin before the tool can run.'
    return result(false, 'consent-required', scope, reason)
  }
  const guard = siblingOf(adapters, 'guardR4', AgentCoreR4)
  const payload = { name: tool, pageId, pluginId, viewerIsSignedIn: true }
  const names = ['page_tool_consent', 'vault_tool_scope']
  const checks = record(recordOf(adapters).guardChecks)
  const denied = 'The page tool guard checks did not pass.'
  // The guard runs before the policy is even looked up. A refusal here ends the request without
  // reaching the viewer's tools.
  const refusal = notPassed(await guard.runToolGuardrailsR4(payload, names, checks, 'blocking'), denied)
  if (refusal) return refusal

  const terms = { viewerIsSignedIn: true, consent: true, dataChangeToolsIncluded: true }
  const noPolicy = 'The policy for tools of published pages is not available.'
  const policy = await call(adapters, 'resolvePageVaultToolPolicy', asked, terms, noPolicy)
  if (!policy.ok) return policy
  // The policy may lie in data or be the answer itself. Finding one isn't enough: the guard still
  // has to decide on it.
  const decision = await guard.requireFailClosedPolicyR4(policy.data ?? policy)
  const limits = { viewerAccountOnly: true, consentScope: 'page-plus-plugin', timeoutMs: 60_000 }
  // notPassed gives null when the decision allows the tool, and only then does ?? evaluate the
  // call on its right. Swapping the two sides would run the tool before the decision counted.
  return (
    notPassed(decision, 'The guardrail policy denied the page tool.') ??
    call(adapters, 'callViewerVaultTool', asked, limits, 'The tools of the viewer are not available.')
  )
}

/**
 * Anything but ok being exactly true is a refusal, so an answer without a clear yes doesn't let
 * the tool run. The answer's own status and reason win over the general ones.
 */
function notPassed(answer: unknown, reason: string): Result | null {
  const told = recordOf(answer)
  return told.ok === true ? null : refuse(textFrom(told.status) || 'MISSING', textFrom(told.reason) || reason)
}

/** A template names secrets where they lie; it never holds one. */
const templateOf = (input: Record<string, unknown>) => ({
  action: textOr('preview', 20)(input.action),
  id: id(input.id),
  name: text(input.name, 100),
  variables: variablesOf(input.variables),
  secretHandleIds: ids(input.secretHandleIds, 50),
  startingState: record(cloneAll(input.startingState)),
  machineSize: null,
})

/**
 * Variables whose names look secret are dropped, after control characters are taken out so that
 * these can't disguise a name. The cut to 100 comes first, so dropped names use up places as well.
 */
const variablesOf = (value: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries(record(value))
      .slice(0, 100)
      .filter(([name]) => !isSecretName(withoutControls(name)))
      .map(([name, member]) => [text(name, 100), text(member, 2000)]),
  )

async function manageNodeEnvironmentTemplatesR15(
  given?: Given<'action' | 'id' | 'name' | 'variables' | 'secretHandleIds' | 'startingState'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const input = recordOf(given)
  const template = templateOf(input)
  if (!template.name && template.action !== 'list') return invalid('An environment template name is required.')
  // Lengths are checked on the input as given, because the template already holds shortened values
  // in which an overlong one would no longer show. Variables that the template drops are checked
  // too.
  if (Object.values(record(input.variables)).some((value) => textFrom(value).length > 2000)) return invalid(tooLong)
  // A preview passes the same checks as a real change but returns before any adapter is called.
  if (template.action === 'preview') return ready(template, 'preview')
  const { startingState, ...rest } = template
  const absent = 'The environment templates of nodes are not available.'
  return call(adapters, 'manageNodeEnvironmentTemplates', rest, { startingState }, absent)
}

/**
 * The rows below state their conditions as a test, a status and a reason. For page versions, a
 * shared link in latest mode passes without a versionId, while pinned is refused without one, as
 * there would be no version to hold it to.
 */
export const pullRequests = {
  buildPullRequestDashboardR15,
  buildPullRequestDetailR15,
  manageStackedPullRequestsR15,
  preparePullRequestAgentHandoffR15,
  prepareDiffLineFeedbackR15,
  buildTrackedItemsTaskBoardR15,
  managePublishedPageStorageR15,
  requestPublishedPageVaultToolR15,
  manageNodeEnvironmentTemplatesR15,

  managePublishedPageCommentsR15: row({
    adapter: 'managePublishedPageComments',
    reads: { pageId: id, action: textOr('list', 30), commentId: id, elementRef: upTo(300), body: upTo(4000) },
    needs: [needs(['pageId'], 'A published page id is required.'), fits('body', 4000)],
    fixed: { listeningAgent: false },
    absent: 'The comments of published pages are not available.',
  }),

  managePublishedPageVersionsR15: row({
    adapter: 'managePublishedPageVersions',
    reads: {
      pageId: id,
      action: textOr('list', 30),
      sharedMode: textOr('latest', 20),
      versionId: id,
      duplicatePrivate: isYes,
    },
    needs: [
      [
        ({ pageId, sharedMode }) => Boolean(pageId) && ['latest', 'pinned'].includes(sharedMode),
        'invalid-input',
        'A page id and latest/pinned shared-version mode are required.',
      ],
      [
        ({ sharedMode, versionId }) => sharedMode !== 'pinned' || Boolean(versionId),
        'invalid-input',
        'A pinned shared link requires a version id.',
      ],
    ],
    absent: 'The versions of published pages are not available.',
  }),
}
