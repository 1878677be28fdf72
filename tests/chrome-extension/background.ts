/*
 * Carries out commands that a connected web page sends to the extension, and does them in the tabs
 * the user has given it. A command comes in through hear, which checks its form and its sender;
 * carryOut then asks for leave, looks the action up in handlers and turns whatever is thrown into
 * an answer with ok: false. Steps of a batch go back through carryOut, so leave is asked again
 * before each of them. Moving pictures take another way, over a port with a timer of its own. The
 * set named running is shared, so that cancelTask can abort what other commands have begun.
 */
import { type AnswerOf, isAction, type ParamsOf, readParams, streamActions } from '#browser/chrome/actions'
import type { Press } from '#rules/pages/press'
import { isKnownWith } from '#rules/pages/site-of'
import { unreadLine } from '#rules/pages/what-changed'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { SavedFile, ShownPage } from '#rules/wire/live-view-routes'
import { listenForElsewhere } from './elsewhere'
import { answer, attend, listenToHeld, prepareSite, rest, sendings, shut } from './gate'
import { describeStep, frameOfStep, readInFrames } from './in-frames'
import { type Around, type OneShot, pausedByUser, refusal, stopped, tabOf, until } from './in-page'
import {
  andSettle,
  arrived,
  doAimed,
  inFront,
  inThatPage,
  leadOn,
  onceRead,
  open,
  picture,
  pictureFor,
  siteOf,
  through,
  whatIsSet,
} from './in-tabs'
import { changeLeave, heldTabs, hold, isVexora, keep, keptOf, leaveNow, letGo, watchTabs } from './leave'

/** Answers the page of Vexora that the user has connected, and does in their tabs what it asks for. */
type Handlers = {
  /**
   * Without ok, since carryOut adds that. An action of OneShot that has no handler here does not
   * compile.
   */
  [Name in OneShot]: (params: ParamsOf<Name>, around: Around) => Promise<Omit<AnswerOf<Name>, 'ok'>>
}
interface Line {
  level: string
  text: string
  at: number
}

/** At work just now, by the task that they belong to. */
const running = new Set<{ taskId: string; stop: AbortController }>()

const handlers: Handlers = {
  async getCurrentTab() {
    // A background has no window of its own, so the window that had the focus last stands for the
    // one the user looks at.
    const [front] = await chrome.tabs.query({ active: true, lastFocusedWindow: true })
    if (!front) throw refusal('no_active_tab', 'No tab is in front.')
    const { id, url = '', title = '' } = await tabOf(front.id)
    return { tab: { id, url, title } }
  },
  async listTabs() {
    const tabs = await heldTabs(await leaveNow())
    return { tabs: tabs.map(({ id, url = '', title = '' }) => ({ id, url, title })) }
  },
  async openTab({ url }, around) {
    if (!url) throw refusal('bad_url', 'That address needs to be a public http(s) page.')
    return open(url, true, around)
  },
  async openTabs({ urls = [] }, around) {
    // All are opened at once, and the answers keep the order of urls. If one open rejects, the
    // whole action fails, and the tabs of the others are not named in the answer.
    const tabs = await Promise.all(
      urls.map(async (url, place) => {
        const { complete, verified, finalUrl, tab } = await open(url, place === 0, around)
        return { id: tab.id, url, finalUrl, verified, complete }
      }),
    )
    const isThere = ({ complete }: { complete: boolean }) => complete
    const failed = tabs.filter((tab) => !isThere(tab))
    // A page that did not finish loading loses its tab before the answer goes out. That is why
    // failed names addresses and no ids.
    await Promise.all(failed.map(({ id }) => chrome.tabs.remove(id)))
    return {
      tabs: tabs.filter(isThere),
      failed: failed.map(({ url }) => ({
        url,
        error: 'navigation_timeout',
        detail: 'The page did not finish loading',
      })),
    }
  },
  async navigate({ tabId, url }, around) {
    // The old address has to be taken before the tab moves: the comparison with the new site below
    // needs it.
    const { id, url: before } = await tabOf(tabId, true)
    if (!url) throw refusal('bad_url', 'That address needs to be a public http(s) page.')
    await prepareSite(url)
    if (!isKnownWith(siteOf(before), url)) whatIsSet.leaveSite(id!)
    // Three ways lead on from here. With 'held' the answer goes out at once, with the address
    // asked for and no wait for a load. With 'free' the tab is sent there now. With anything else
    // the tab is not updated here, and arrived alone sees to the rest.
    const way = await leadOn(id!, url)
    if (way === 'held') {
      const { title = '' } = await chrome.tabs.get(id!)
      return { complete: true, verified: true, finalUrl: url, landedUrl: url, tab: { id: id!, url, title } }
    }
    if (way === 'free') await chrome.tabs.update(id!, { url })
    return arrived(id!, url, around.signal)
  },
  goBack: ({ tabId }, around) => through(tabId, -1, around),
  goForward: ({ tabId }, around) => through(tabId, 1, around),
  async duplicateTab({ tabId }) {
    const { id, url = '' } = await tabOf(tabId)
    const copy = await chrome.tabs.duplicate(id!)
    // The copy is a tab with an id of its own, so it has to be held by itself; the hold on the
    // first tab is by another id.
    await hold(copy!.id!)
    return { tab: { id: copy!.id, url }, url }
  },
  async closeTab({ tabId }) {
    const { id } = await tabOf(tabId, true)
    await chrome.tabs.remove(id!)
    // Comes after the closing: if Chrome refuses to close the tab, that throws, and the tab stays
    // held.
    await letGo([id!])
    return {}
  },
  async pointTab({ tabId }) {
    // Only the user gives a tab away, in the popup. One that is given comes to the front.
    const { id, windowId } = await tabOf(tabId)
    await chrome.tabs.update(id!, { active: true })
    // Making a tab active brings it forward within its window alone. The window needs the focus as
    // well, or it may stay behind another.
    await chrome.windows.update(windowId, { focused: true })
    await changeLeave(() => ({ lastTabId: id }))
    return {}
  },
  async listWindows() {
    const { held } = await leaveNow()
    const windows = await chrome.windows.getAll({ populate: true })
    // Tabs that are not held are left out, though Chrome lists them. A window with none of them
    // still appears, with an empty list.
    const heldIn = (tabs: chrome.tabs.Tab[] = []) =>
      tabs.flatMap(({ id }) => (id !== undefined && id in held ? [id] : []))
    return { windows: windows.map(({ id, focused, tabs }) => ({ id, focused, tabIds: heldIn(tabs) })) }
  },
  async groupTabs({ tabIds = [], title }) {
    // One after the other: when an id is refused, those before it are held already and those after
    // it are not touched.
    for (const tabId of tabIds) await hold((await tabOf(tabId)).id!, title)
    return {}
  },
  async ungroupTabs({ tabIds = [] }) {
    await letGo(tabIds)
    return {}
  },

  async readText(params, around) {
    const own: AnswerOf<'readText'> = await inThatPage('readText')(params, around)
    const before = (await keptOf<ShownPage[]>(params.tabId!, 'shown')) ?? []
    // What they have pressed may have led here.
    const userAt = Math.max(own.userAt ?? 0, (await keptOf<number>(params.tabId!, 'userAt')) ?? 0)
    // Oldest first: pages that are gone, as keepShown has stored them, and then what the present
    // document has shown.
    const answer = { ...own, userAt, shown: [...before, ...(own.shown ?? [])] }
    if (!params.includeFrames) return answer
    const framed = await readInFrames(params.tabId!, own.snapshotVersion ?? 0, around)
    // The page's own elements come first, so their places in the list stay the same with frames or
    // without. With 40 in the page and 3 in frames, totalElements is 43. The userAt given back is
    // the latest of the page's, the kept one and that of the frames.
    return {
      ...{ ...answer, userAt: Math.max(userAt, framed.userAt) },
      elements: [...(own.elements ?? []), ...framed.elements],
      totalElements: (own.totalElements ?? 0) + framed.elements.length,
      ...(await handlers.readFrames({ tabId: params.tabId }, around)),
    }
  },
  async state(params, around) {
    const told: AnswerOf<'state'> = await inThatPage('state')(params, around)
    const saved = await keptOf<SavedFile[]>(params.tabId!, 'saved')
    // What sendings says wins over a field of the same name from the page. The field saved is
    // there only when something has been kept for the tab.
    return { ...told, ...(await sendings(params.tabId!)), ...(saved && { saved }) }
  },
  findInPage: inThatPage('findInPage'),
  async readFrames({ tabId }) {
    const { id } = await tabOf(tabId)
    // Chrome sends this function into the page as text, so it can use nothing from around it. That
    // is why unreadLine comes in as an argument, under the name of the import.
    const read = async (unreadLine: string) => {
      const { body, title } = document
      // These stand on the global of the frame, so they last as long as its document does. A later
      // read finds vexoraPassed there and does not scroll again.
      const page = globalThis as { vexoraPassed?: string[]; vexoraIsShut?: boolean }
      const wordsNow = () => {
        // A drawing of its own has no body.
        const drawn = () => Array.from(document.querySelectorAll('text'), ({ textContent }) => textContent).join('\n')
        // biome-ignore lint/performance/useDomNodeTextContent: what is hidden is no part of what a page says.
        return body ? body.innerText : drawn()
      }
      // Taken before any scrolling, so that it says what stands there at rest. What turns up on
      // the way is compared with it afterwards.
      const words = wordsNow()
      const end = document.scrollingElement?.scrollHeight ?? 0
      // Some write only what is in sight. So a long part is read on once, down to its end, while all that comes of that waits.
      let isHalf = false
      // Frames alone are scrolled, not the page itself. With a height of 600 in sight, the content
      // has to be taller than 900; frames of 50 or less are left as they are.
      const isLong = window !== top && end > innerHeight * 1.5 && innerHeight > 50
      if (isLong && page.vexoraIsShut && !page.vexoraPassed) {
        /** Of a tab that nobody sees, Chrome draws nothing. */
        const drawn = () =>
          new Promise<boolean>((answer) => {
            // Whichever comes first decides, for a promise settles once. The second of two frames
            // in a row begins after the first has been drawn, so true means that the new place
            // really was.
            setTimeout(() => answer(false), 400)
            requestAnimationFrame(() => requestAnimationFrame(() => answer(true)))
          })
        const passed = new Set<string>()
        const before = scrollY
        // Each step leaves a fifth of the last view in sight, so that no line falls between two.
        // Very long parts take bigger steps, to stay at about forty: with 600 in sight, a height
        // of 6000 goes by 480 in 13 steps, and 60000 goes by 1500 in 40.
        const step = Math.max(innerHeight * 0.8, end / 40)
        for (let at = 0; at < end && !isHalf; at += step) {
          scrollTo({ top: at, behavior: 'instant' })
          // When nothing is drawn, the lines of this place are still taken, and then the loop
          // ends.
          isHalf = !(await drawn())
          for (const line of wordsNow().split('\n')) passed.add(line)
        }
        // Back to where it stood, also after a walk that broke off, so that the user finds the
        // frame as it was.
        scrollTo({ top: before, behavior: 'instant' })
        // Only a whole walk is remembered. After a broken one the next read tries again.
        if (!isHalf) page.vexoraPassed = [...passed]
        // Most write all of it at once.
        isHalf &&= words.length < end / 2
      }
      // Lines that were seen on the way and are not in the text now, as in lists that keep just a
      // few rows. A line that is part of a longer one counts as there, and so does an empty one.
      const gone = page.vexoraPassed?.filter((line) => !words.includes(line)) ?? []
      // The cut at 20,000 takes from the end, so the text at rest is the last to suffer. The line
      // about unread parts comes in after a broken walk when the text has fewer characters than
      // half the height in pixels: 1000 characters at a height of 4000 bring it, 2500 do not.
      return {
        url: location.href,
        title,
        text: [words, ...gone, ...(isHalf ? [unreadLine] : [])].join('\n').slice(0, 20_000),
      }
    }
    const script = { target: { tabId: id!, allFrames: true }, func: read, args: [unreadLine] as [string] }
    const frames = await chrome.scripting.executeScript(script)
    // Frame 0 is the page itself, which readText gives already. Frames that gave no result are
    // left out, too.
    return { frames: frames.flatMap(({ frameId, result }) => (frameId && result ? [result] : [])) }
  },
  async screenshot(params, around) {
    // With held, the answer is the picture that belongs to a step held back, and the tab is not
    // brought to the front here. Even held: 0 goes this way, as the test is for undefined.
    if (params.held !== undefined) {
      const part = await pictureFor((await tabOf(params.tabId)).id!, params.held, params.isAnew === true, around)
      return part ? { part, verified: true } : { blank: true }
    }
    const { id } = await inFront(params.tabId)
    // The capture is handed over as a function, so that it is taken within withoutSecrets and not
    // before it.
    const dataUrl = await whatIsSet.withoutSecrets(id!, around, () => picture(params))
    const { quality = 0.7, clip } = params
    const how = { format: 'jpeg', fullPage: false, clipped: Boolean(clip), method: 'capture', quality }
    return { dataUrl, blank: false, verified: true, ...how }
  },
  async console({ tabId, since = 0, limit = 100 }) {
    const { id, url } = await tabOf(tabId)
    // From the first question on.
    const read = () => {
      const page = globalThis as { vexoraLines?: Line[] }
      const known = page.vexoraLines
      // Without this, each question would wrap the console once more, and every line would be
      // noted several times.
      if (known) return known
      const lines: Line[] = []
      page.vexoraLines = lines
      for (const level of ['error', 'warn', 'info', 'log'] as const) {
        const own = console[level]
        // The line is noted first and then goes on to the page's own console. Objects are noted as
        // String gives them, and each entry ends at 1000 characters.
        console[level] = (...told: unknown[]) => {
          lines.push({ level, text: told.map(String).join(' ').slice(0, 1000), at: Date.now() })
          own.apply(console, told)
        }
      }
      return lines
    }
    // The page's own scripts use the console of the MAIN world. One wrapped in the extension's
    // separate world would hear nothing of them.
    const [answer] = await chrome.scripting.executeScript({ target: { tabId: id! }, world: 'MAIN', func: read })
    // An entry at exactly since is left out, so a caller can hand back the time of the last one it
    // has. Of what remains, the latest ones are given.
    return { entries: (answer?.result ?? []).filter(({ at }) => at > since).slice(-limit), url }
  },
  network: inThatPage('network'),
  /** Their names, never what they hold: whoever has that is signed in as the user. */
  async cookies({ tabId, action, name = '', value }) {
    const { url = '' } = await tabOf(tabId)
    if (action === 'set') await chrome.cookies.set({ url, name, value })
    if (action === 'remove') await chrome.cookies.remove({ url, name })
    // Read after a set or a remove, so the list shows what that has changed. For clear, it is the
    // list of what to take away.
    const all = await chrome.cookies.getAll({ url })
    if (action === 'clear') for (const { name } of all) await chrome.cookies.remove({ url, name })
    const left = action === 'clear' ? [] : all.map(({ name, domain, path, secure }) => ({ name, domain, path, secure }))
    return { cookies: left, count: left.length, url }
  },
  async evaluate({ tabId, expression = '' }) {
    const { id, url } = await tabOf(tabId)
    // An error is caught in the page and comes back as words, which the refusal below then carries
    // to the caller. The value has to survive the way out of the page, so a function or an element
    // does not arrive as such.
    const run = (code: string) => {
      try {
        // biome-ignore lint/security/noGlobalEval: that is what is asked for. Pages that forbid it refuse.
        return { value: globalThis.eval(code) }
      } catch (problem) {
        return { problem: String(problem) }
      }
    }
    const [answer] = await chrome.scripting.executeScript({
      target: { tabId: id! },
      world: 'MAIN',
      func: run,
      args: [expression],
    })
    const { value, problem } = answer?.result ?? {}
    if (problem) throw refusal('action_failed', problem)
    return { result: value, url, verified: true }
  },

  async holdBack({ tabId, kind, label = '', order, filled = [], reads, ...press }, around) {
    // These three say how the press is meant. What is left in where says what it is aimed at, and
    // that alone goes on to describeStep.
    const { isTyping, isListed, isScrolled, ...where } = press
    whatIsSet.beginAnew(tabId!, { order, label })
    // These press what has the keys.
    const isKey = kind === 'key' && /^(?:Enter| |Space)$/.test(label)
    const isEnter = isKey && label === 'Enter'
    // The keys that press are Enter and Space; any other, such as Tab, leaves isKey false. Typing
    // that is in fact a scroll is not described as typing.
    const seen = await describeStep(tabId!, { ...where, isKey, isEnter, isTyping: isTyping && !isScrolled }, around)
    // What a part of the page says holds for the controls around it, too.
    const { frames = [] } = reads
      ? await handlers.readFrames({ tabId }, around).catch(() => ({ frames: [] }))
      : { frames: [] }
    // Frames are read only for a step with reads. If that fails they count as none, and the step
    // is held back all the same.
    const framed = frames.map((frame) => textOf(recordOf(frame).text))
    const page = { ...seen.page, text: [seen.page.text, ...framed].filter(Boolean).join('\n') }
    const painted = [seen.painted, ...framed].filter(Boolean).join('\n')
    const typed = filled.map(([field = '', text = '']) => [field, text] as const)
    // All other kinds, such as a key or a click, are held as a press.
    const how = kind === 'code' || kind === 'file' || kind === 'open' ? kind : 'press'
    // The order counts: seen may replace the fields before it, while page and painted come after
    // it, so that the versions with the words of the frames win. The flags at the end are left out
    // altogether when they do not hold.
    const held: Press = {
      ...{ kind: how, order, filled: typed, isTyping: isTyping && !isListed, label, ...seen, page, painted },
      ...(isListed && { isListed }),
      ...(isScrolled && { isScrolled }),
      ...(kind === 'key' && /^(?:End|PageDown)$/.test(label) && { isFurtherOn: true }),
      ...(reads && { hasReader: reads }),
    }
    await shut(tabId!, held, frameOfStep(tabId!)?.url)
    return {}
  },
  async attend({ tabId, order, mayRest = false }) {
    const { id } = await tabOf(tabId)
    const page = { url: '', text: '' }
    // This is the imported attend, for a method's name is not in scope within it. The press has no
    // label, no fields and an empty page, as nothing has been opened yet.
    await attend(id!, { kind: 'open', label: '', around: '', filled: [], order, hasReader: true, page }, mayRest)
    return {}
  },
  async answerHeld({ tabId, held = 0, say }, around) {
    const { id } = await tabOf(tabId)
    const params = { tabId: id! }
    const press = () => doAimed(params, around)
    // The same deed as press, but by way of andSettle instead of doAimed.
    const pressAgain = () => andSettle('doAimed' as OneShot)(params, around)
    if (say === 'yes')
      whatIsSet.hearYes(id!, (await sendings(id!)).held.find((one) => one.id === held)?.isAhead === true)
    // A word that is not in the list counts as 'later', so a misspelt answer is not taken for a
    // yes.
    const word = (['yes', 'no', 'look', 'seen', 'pass'] as const).find((one) => one === say) ?? 'later'
    return { came: await answer(id!, held, word, { press, pressAgain }) }
  },
  click: onceRead('click'),
  hover: inThatPage('hover'),
  doubleClick: andSettle('doubleClick'),
  rightClick: inThatPage('rightClick'),
  type: onceRead('type'),
  fill: inThatPage('fill'),
  submit: andSettle('submit'),
  scroll: onceRead('scroll'),
  drag: inThatPage('drag'),
  dropFile: inThatPage('dropFile'),
  selectOption: onceRead('selectOption'),
  toggle: inThatPage('toggle'),
  key: onceRead('key'),
  async waitFor(params, around) {
    // Null stands for “not yet”, so that an answer with found: false does not end the waiting.
    const look = async () => {
      const answer: AnswerOf<'waitFor'> = await inThatPage('waitFor')(params, around)
      return answer.found ? answer : null
    }
    const { url } = await tabOf(params.tabId)
    // Ten seconds unless told otherwise, and thirty at most: 60,000 becomes 30,000. When time runs
    // out, the address is the one from before the waiting.
    return (await until(look, Math.min(params.timeoutMs ?? 10_000, 30_000), around.signal)) ?? { found: false, url }
  },

  async batch({ steps = [], parallel, stopOnError = true }, { run }) {
    const batchId = crypto.randomUUID()
    if (parallel) {
      // Here all steps begin at once, so there is nothing to stop at an error, and nothing
      // remains. The results keep the order of the steps.
      const results = await Promise.all(steps.map(({ action = '', params }) => run(action, params)))
      return { completed: results.length, batchId, remaining: [], results }
    }
    const results: object[] = []
    for (const { action = '', params } of steps) {
      const answer = await run(action, params)
      results.push(answer)
      // A step that fails gives an answer with ok: false and does not throw. A cancelled task does
      // throw, out of run, and then the whole batch ends as an error.
      if (stopOnError && !(answer as { ok?: boolean }).ok) break
    }
    const completed = results.filter((answer) => (answer as { ok?: boolean }).ok).length
    // What remains begins with the step that failed. If the third of five fails, there are three
    // results, completed is 2, and steps three to five are given back for resumeBatch.
    return { completed, batchId, remaining: stopOnError ? steps.slice(completed) : [], results }
  },
  async resumeBatch({ batchId, steps }, around) {
    // The id that was given comes last, so it replaces the new one that batch has made.
    return { ...(await handlers.batch({ steps }, around)), batchId }
  },
  async cancelTask({ taskId, tabId }) {
    // Without a taskId everything at work is stopped. With one, a batch and its steps are stopped
    // together, as they all bear the id of the request that began them.
    for (const one of running) if (taskId === null || taskId === undefined || one.taskId === taskId) one.stop.abort()
    if (tabId !== undefined) await rest((await tabOf(tabId, true)).id!)
    return {}
  },
}

type Sender = chrome.runtime.MessageSender
/**
 * All of it is unknown, because a web page may send anything. The types are settled in hear and in
 * readParams.
 */
interface Message {
  type?: unknown
  action?: unknown
  params?: unknown
  requestId?: unknown
}

/** The page itself, and no frame in it. All pages that are sealed off say “null”, so whoever connects one would connect each of them. */
const originOf = ({ origin, frameId, tab }: Sender) =>
  tab && frameId === 0 && origin && origin !== 'null' ? origin : null

async function hear(message: Message, sender: Sender): Promise<object> {
  const { type, action, params, requestId } = message ?? {}
  if (type !== 'vexora-command' || typeof action !== 'string') return no('bad_message', 'That is no command.')
  const origin = originOf(sender)
  if (!origin) return no('not_connected', 'Only a page may ask.')
  const { since, paused, lastTabId, by, origin: connected } = await leaveNow()
  // While nobody is connected, the origin that asked last is noted, even if it asks for no more
  // than the status.
  if (!connected) await changeLeave(() => ({ asker: origin }))
  if (action === 'getStatus') {
    // A page that is not connected is told just that, and not whether another one is.
    const status =
      connected === origin
        ? { connected: true, paused, connectedOrigin: origin, connectedAt: since, lastTabId }
        : { connected: false, paused: false, connectedOrigin: null, connectedAt: null, lastTabId: null }
    return { ok: true, status, extensionId: chrome.runtime.id, version: chrome.runtime.getManifest().version }
  }
  if (connected === origin && by !== sender.tab!.id) await changeLeave(() => ({ by: sender.tab!.id! }))
  return carryOut(action, params, { origin, taskId: String(requestId ?? ''), windowId: sender.tab?.windowId })
}

const no = (error: string, detail: string) => ({ ok: false, error, detail })

/** Why a page gets nothing just now. Null when the user lets it. */
async function refusalFor(origin: string | null): Promise<ReturnType<typeof no> | null> {
  // Leave is asked before the pause, so a page that is not connected does not learn that the user
  // has paused.
  const leave = await leaveNow()
  if (!origin || leave.origin !== origin) return no('not_connected', 'The user has not connected this page.')
  return leave.paused ? no('paused', pausedByUser) : null
}

interface Whose {
  origin: string
  taskId: string
  windowId?: number
}

/** Each step of many is one of its own: the user may pause or disconnect in the middle. */
async function carryOut(action: string, params: unknown, whose: Whose): Promise<object> {
  const refused = await refusalFor(whose.origin)
  if (refused) return refused
  // Comes before the lookup, so that such an action is told to use a port and is not called
  // unknown. The lookup asks for own names, or “toString” would pass for a handler.
  if (streamActions.has(action)) return no('stream_needs_port', 'Pictures come over a lasting connection.')
  if (!isAction(action) || !Object.hasOwn(handlers, action))
    return no('unknown_action', `There is no action ${action}.`)
  // Each step of a batch gets an entry and a controller of its own, under the same taskId.
  const mine = { taskId: whose.taskId, stop: new AbortController() }
  running.add(mine)
  const around: Around = {
    signal: mine.stop.signal,
    windowId: whose.windowId,
    async run(other, given) {
      // The next step would start with a new controller that knows of no abort. Without this
      // check, a cancelled batch would go on with it.
      if (mine.stop.signal.aborted) throw stopped()
      return carryOut(other, given, whose)
    },
  }
  try {
    const handle = handlers[action as OneShot] as (params: object, around: Around) => Promise<object>
    // The params are read within the try, so if that throws, it becomes an answer too.
    return { ok: true, ...(await handle(readParams(action, params), around)) }
  } catch (problem) {
    const { code = 'action_failed', message } = problem as Error & { code?: string }
    return no(code, message)
  } finally {
    running.delete(mine)
  }
}

const mostPages = 5
/** What the pages of a tab have shown that are gone by now. Once the user has it back, that is nobody's business. */
async function keepShown(tabId: number, pages: ShownPage[], userAt: number): Promise<void> {
  const { held, origin } = await leaveNow()
  if (!(tabId in held)) return
  const before = (await keptOf<ShownPage[]>(tabId, 'shown')) ?? []
  const told = pages.filter(({ url }) => !isVexora(url, origin))
  // With four pages kept and three new ones, the two oldest go.
  await keep(tabId, 'shown', [...before, ...told].slice(-mostPages))
  // Zero is what a message without userAt comes to, and it must not wipe out a time that is known.
  if (userAt > 0) await keep(tabId, 'userAt', userAt)
}
type Left = Message & { pages?: ShownPage[]; userAt?: number }
chrome.runtime.onMessage.addListener(({ type, pages = [], userAt = 0 }: Left, { tab }) => {
  if (type === 'vexora-shown' && tab?.id !== undefined) void keepShown(tab.id, pages, userAt)
})

chrome.runtime.onMessageExternal.addListener((message, sender, answer) => {
  void hear(message, sender).then(answer)
  // Keeps the channel open until hear is done. Without it Chrome would close the channel before
  // the answer is there.
  return true
})

/** The moving picture. Chrome gives two a second at most. */
chrome.runtime.onConnectExternal.addListener((port) => {
  // Timer and pause belong to this one port, so one stream cannot stop or pause another.
  let timer: ReturnType<typeof setInterval> | undefined
  let paused = false
  const origin = originOf(port.sender!)
  port.onDisconnect.addListener(() => clearInterval(timer))
  const start = (tabId: number, params: ParamsOf<'startStream'>) => {
    // A second startStream replaces the first, or both timers would run and the older could no
    // longer be cleared.
    clearInterval(timer)
    paused = false
    // Between one picture in five seconds and two in one: 10 becomes 2, which is every 500 ms, and
    // 0 becomes 0.2, which is every 5000 ms.
    const fps = Math.max(0.2, Math.min(params.fps ?? 1, 2))
    timer = setInterval(async () => {
      // A turn without leave is passed over and the timer runs on, so the pictures come again once
      // the user allows it.
      if (paused || (await refusalFor(origin))) return
      try {
        port.postMessage({ type: 'vexora-frame', tabId, dataUrl: await picture({ ...params, tabId }), at: Date.now() })
      } catch (problem) {
        // A hidden tab has a state of its own. It does not end the stream either: the next turn
        // tries again.
        const isHidden = (problem as { code?: string }).code === 'tab_hidden'
        const status = isHidden ? { state: 'tab_hidden' } : { state: 'error', detail: String(problem) }
        port.postMessage({ type: 'vexora-stream-status', ...status })
      }
    }, 1000 / fps)
    return { fps }
  }
  port.onMessage.addListener(async (message: Message) => {
    const tell = (answer: object) =>
      port.postMessage({ type: 'vexora-result', requestId: message.requestId, ...answer })
    const { action } = message
    // Also when the tab is closed by now, or all is paused: it would go on afterwards.
    if (action === 'stopStream') {
      clearInterval(timer)
      return tell({ ok: true })
    }
    const refused = await refusalFor(origin)
    if (refused) return tell(refused)
    if (typeof action !== 'string' || !streamActions.has(action))
      return tell(no('unknown_action', 'That is no action of a stream.'))
    const params = readParams('startStream', message.params)
    try {
      const { id } = await tabOf(params.tabId)
      if (action === 'startStream') return tell({ ok: true, ...start(id!, params) })
      // startStream has returned above, so any other action of a stream than pauseStream lets the
      // pictures go on.
      paused = action === 'pauseStream'
      tell({ ok: true, paused })
    } catch (problem) {
      const { code = 'action_failed', message } = problem as Error & { code?: string }
      tell(no(code, message))
    }
  })
})

// These run as the script loads, without waiting for anything. Chrome wakes a background for an
// event, and a listener that is added later may miss the one that woke it.
watchTabs()
listenToHeld()
listenForElsewhere()
