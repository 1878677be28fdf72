/*
 * Serves picture search, address bar suggestions and browser tasks, partly through worker and
 * browser contracts and partly by computing on the input alone. Pictures from the search and from
 * the chat results pass the same proxy check and take the same shape in imageItem. Suggestions and
 * task replays fall back on the extension panel's own history and task list when the caller brings
 * none. The action cap and the page digest call no adapter at all.
 */
import { __vexoraPanelApi78 } from '#browser/extension-panel'
import { historySearch107, type Visit } from '#browser/history'
import {
  clean,
  contract,
  invalid,
  isAnySet,
  line,
  missing,
  type Operation,
  operations,
  passAll,
  passTo,
  wholeNumber,
} from '#operations/backend/frame'
import { numberFrom, textFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut } from '#rules/text'

/**
 * Rows marked whole carry stored state, recordings or test code, where a cut text or a lost line
 * break would change the meaning. The others go out with control characters replaced and long
 * texts and lists cut.
 */
const passed = passAll('browser', 'verified browser adapter: ', {
  startBrowserDesignModeR14: ['startDesignMode', 'BROWSER_DESIGN_MODE'],
  interceptDrivenPageFetchXhrR14: ['interceptFetchXhr', 'BROWSER_API_FETCH_XHR'],
  virtualizePageClipboardGeoNotificationsR14: [
    'virtualizeClipboardGeoNotifications',
    'BROWSER_API_PERMISSION_VIRTUALIZATION',
  ],
  virtualizePageStorageR14: ['virtualizePageStorage', 'BROWSER_API_STORAGE_VIRTUALIZATION', 'whole'],
  observeDrivenPageJsObjectsR14: ['observePageJsObjects', 'BROWSER_API_OBJECT_OBSERVABILITY'],
  recordReplayPageApiCallsR14: ['recordReplayPageApiCalls', 'BROWSER_API_RECORD_REPLAY', 'whole'],
  controlPageApiCallR14: ['controlPageApiCall', 'BROWSER_API_CONTROL'],
  virtualizeDrivenPageClockR14: ['virtualizePageClock', 'BROWSER_API_CLOCK'],
  retainBrowserTaskPageStateR14: ['retainTaskPageState', 'BROWSER_TASK_PAGE_STATE', 'whole'],
  manageSavedBrowserScenariosR14: ['manageSavedScenarios', 'BROWSER_SAVED_SCENARIOS', 'whole'],
  verifyBrowserTaskDeclaredEndStateR14: ['verifyDeclaredEndState', 'BROWSER_END_STATE_VERIFY'],
  enforceBrowserActionDeadlineR14: ['enforceActionDeadline', 'BROWSER_ACTION_DEADLINE'],
  containBrowserTaskNetworkR14: ['containTaskNetwork', 'BROWSER_TASK_NETWORK_POLICY'],
  replayBrowserTaskRecordR14: ['replayBrowserTaskRecord', 'BROWSER_TASK_REPLAY', 'whole'],
  manageSavedBrowserTestCasesR14: ['manageSavedBrowserTestCases', 'BROWSER_SAVED_TEST_CASES', 'whole'],
  targetBrowserElementFromScreenshotR14: ['targetElementFromScreenshot', 'BROWSER_SCREENSHOT_TARGET'],
  backtrackAndReplanBrowserTaskR14: ['backtrackAndReplan', 'BROWSER_BACKTRACK_REPLAN'],
  createEphemeralBrowserProfileR14: ['createEphemeralBrowserProfile', 'BROWSER_EPHEMERAL_PROFILE'],
})

type Entry = Record<string, unknown>

const isHttps = (address: string): boolean => /^https:\/\//i.test(address)

/** The worker fetches each picture itself, so that nobody else learns who looked. Only such pictures are shown. */
function isProxied(entry: unknown, address: (entry: Entry) => string): entry is Entry {
  return isRecord(entry) && entry.proxied === true && isHttps(address(entry))
}

/**
 * The address is cleaned before the https check in the search, so the text that is checked is the
 * text that is shown.
 */
const addressOf = ({ relayImageUrl }: Entry): string => line(relayImageUrl, 4000)

/**
 * The number serves only an entry without an id of its own. A width or height that is no number
 * becomes 0.
 */
const imageItem = (entry: Entry, number: number) => ({
  id: line(entry.id || `image-${number}`, 120),
  alt: line(entry.alt || entry.title || 'Image result', 300),
  imageUrl: addressOf(entry),
  width: wholeNumber(entry.width, 0, 0, 20_000),
  height: wholeNumber(entry.height, 0, 0, 20_000),
})

const runPexelsImageSearchR14: Operation = async (given, groups) => {
  const input = recordOf(given)
  const query = line(input.query, 1000)
  // Checked after cleaning, so a query of nothing but spaces or line breaks is refused too.
  if (!query) return invalid('image-query-required', 'Provide an image search query.')
  // A request that carries a key or a provider address is turned down whole, before the worker is
  // called.
  if (isAnySet(input, ['apiKey', 'key', 'secret', 'providerUrl'])) {
    const detail = 'Image-search credentials and provider URLs must never be sent by the app.'
    return invalid('worker-only-image-search', detail)
  }
  // Only these two fields leave. A count of 100 becomes 30, 0 becomes 1, and a count that is no
  // number becomes 12.
  const payload = { query, count: wholeNumber(input.count, 12, 1, 30) }
  const requirement = 'Worker-only Pexels image-search contract'
  const answer = await contract(groups, 'worker', 'runPexelsImageSearch', payload, requirement)
  if (!answer.ok) return answer
  // Filtering and shaping in one step keeps the original index: if the second of three pictures is
  // refused, the others are image-1 and image-3.
  const items = listOf(answer.items).flatMap((entry, index) =>
    isProxied(entry, addressOf) ? [imageItem(entry, index + 1)] : [],
  )
  return { ok: true, status: 'ready', items }
}

const buildAddressBarAutocompleteR14: Operation = async (given, groups) => {
  const { history, query } = recordOf(given)
  const told = listOf(history).filter(isRecord) as unknown as Visit[]
  // An empty history from the caller counts as none, so the panel's history is searched instead.
  const visits = told.length > 0 ? told : __vexoraPanelApi78.getHistory()
  const hits = historySearch107(visits, textFrom(query)).slice(0, 20)
  const urls = hits.map(({ url }) => textFrom(url)).filter(Boolean)
  // The answer's ok is not checked because icons are optional. Without the adapter there are no
  // items, and the suggestions come out with a null icon.
  const found = await contract(groups, 'browser', 'getHistoryFavicons', { urls }, 'verified favicon lookup adapter')
  // Icons are found again by the exact address, so the adapter has to return each url as it
  // received it.
  const icons = new Map(listOf(found.items).map((item) => [recordOf(item).url, textFrom(recordOf(item).faviconUrl)]))
  const items = hits.map(({ url, host, at }) => {
    const icon = icons.get(url) ?? ''
    const faviconUrl = isHttps(icon) ? icon : null
    return { url: line(url, 2000), host: line(host, 300), at: numberFrom(at) || 0, faviconUrl }
  })
  return { ok: true, status: 'ready', items }
}

const buildBrowserTaskTrajectoryReplayR14: Operation = async (given, groups) => {
  const input = recordOf(given)
  const taskId = line(input.taskId, 180)
  // Unlike the history above, an empty list of records is taken at its word and ends in NOT_FOUND;
  // the panel is asked only when no list is given.
  const records: unknown[] = Array.isArray(input.records) ? input.records : __vexoraPanelApi78.getTasks()
  const record = records.filter(isRecord).find(({ id }) => textFrom(id) === taskId)
  if (!record) return { ok: false, status: 'NOT_FOUND', code: 'TASK_RECORD_NOT_FOUND' }
  const requirement = 'durable browser task step/observation record adapter'
  const answer = await contract(groups, 'browser', 'readBrowserTaskTrajectory', { taskId, record }, requirement)
  // A replay without steps is worthless, so a failed call and an answer lacking the list both end
  // as the same missing requirement, and the contract's own error is not passed on.
  if (!answer.ok || !Array.isArray(answer.steps)) {
    return missing('complete recorded task steps and observations; current task list is summary-only')
  }
  // The record came from the caller or the panel and is cleaned here; the steps were already
  // cleaned when the contract's answer was read.
  return { ok: true, status: 'ready', task: clean(record), steps: answer.steps.slice(0, 500) }
}

export const imagesAndBrowser = operations({
  ...passed,
  executeBrowserDriverCodeR14: passTo('browser', 'executeDriverCode', 'verified browser adapter: BROWSER_DRIVER_CODE', {
    whole: true,
  }),
  runPexelsImageSearchR14,
  enforceServerOnlyImageSearchR14: async (given, groups) => {
    const input = recordOf(given)
    // Only a literal true counts as a direct call, while any key that is set is enough for
    // refusal.
    if (isAnySet(input, ['apiKey', 'key', 'secret']) || input.directProviderCall === true) {
      return invalid('server-only-image-search', 'The app must call the Worker image-search leg only.')
    }
    const payload = { allowDirectProviderCall: false, providerAttributionInUserText: false }
    const requirement = 'Worker-side image-search enforcement'
    return contract(groups, 'worker', 'enforceServerOnlyImageSearch', payload, requirement)
  },
  buildImageSearchChatResultsR14: async (given) => {
    const entries = listOf(recordOf(given).items)
    const isShown = (entry: unknown): entry is Entry => isProxied(entry, (entry) => textFrom(entry.relayImageUrl))
    // The first 30 entries are taken before filtering, so refused ones use up places and later
    // entries do not move up.
    const items = entries.slice(0, 30).filter(isShown)
    // The status speaks of what was given, not of what is shown: entries that are all refused
    // still give ready, with an empty list.
    return {
      ok: true,
      status: entries.length > 0 ? 'ready' : 'empty',
      items: items.map((entry, index) => ({ ...imageItem(entry, index + 1), display: 'image' })),
    }
  },
  buildAddressBarAutocompleteR14,
  enforceBrowserTaskActionCapR14: async (given) => {
    const input = recordOf(given)
    // Null is read as 0. For the count that means no action yet; for the cap it fails the check
    // below, which wants at least 1.
    const [maxActions, actionCount] = [input.maxActions, input.actionCount].map((value) =>
      value === null ? 0 : numberFrom(value),
    ) as [number, number]
    if (!Number.isInteger(maxActions) || maxActions < 1 || !Number.isInteger(actionCount) || actionCount < 0) {
      return missing('verified task action-cap policy and current action count')
    }
    // Reaching the cap already blocks, so remaining is at least 1 whenever the answer is ok.
    return actionCount >= maxActions
      ? { ok: false, status: 'BLOCKED', code: 'ACTION_CAP_REACHED', actionCount, maxActions }
      : { ok: true, status: 'ready', actionCount, maxActions, remaining: maxActions - actionCount }
  },
  buildCompactBrowserPageDigestR14: async (given) => {
    const { observation, maxChars } = recordOf(given)
    const { url, title, text } = recordOf(observation)
    if (typeof text !== 'string') return missing('current browser page observation text')
    // A budget of 100 is raised to 500 and one of 50,000 lowered to 12,000.
    const budget = wholeNumber(maxChars, 6000, 500, 12_000)
    // Inside the map, line is the text of one row and hides the imported function of that name.
    // Blank rows vanish, so " a", "" and " b " become two lines.
    const lines = text
      .replaceAll('\r', '')
      .split('\n')
      .map((line) => line.trim())
      .filter(Boolean)
    // The text carries at most 300 lines, then is cut to the budget; lineCount counts all lines
    // that were not blank.
    return {
      ok: true,
      status: 'ready',
      url: line(url, 2000),
      title: line(title, 300),
      text: cut(lines.slice(0, 300).join('\n'), budget),
      truncated: lines.join('\n').length > budget,
      lineCount: lines.length,
    }
  },
  buildBrowserTaskTrajectoryReplayR14,
})
