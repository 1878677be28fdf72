import type { LiveView, SlotName } from '#browser/live/record'
import { isAtWork } from '#browser/task/latest'
import { taskLine } from '#browser/task/line-words'
import type { Workspace } from '#browser/workspace/record'
import { messageKey } from '#chats/message'
import { taskWords } from '#chats/says'
import { lvHost102, lvIsRealUrl102 } from '#rules/pages/browser-address'
import { isNobody } from '#rules/pages/browser-profiles'

export type StatusKey = 'connecting' | 'working' | 'waiting' | 'completed' | 'partial' | 'failed' | 'stopped' | 'closed'

export interface Site {
  host: string
  favLetter: string
  favColor: string
}

/** All that the workspace and the card of a task show: made anew from the records each time, and changed by nobody. */
export interface WorkspaceState
  extends Pick<Workspace, 'shotGen' | 'cursor' | 'cursorGen' | 'compare77' | 'history78' | 'file'>,
    Pick<LiveView, 'open' | 'shotW' | 'shotH' | 'lost' | 'profile' | 'downloaded'> {
  /** The message of the task that is followed. */
  taskId: string | null
  /** The message that tells of a page opened in the chat. */
  cardId: string | null
  /** 0 without a task. */
  taskStartedAt: number
  title: string
  /** What the page calls itself. Empty without one. */
  pageTitle: string
  statusKey: StatusKey
  statusText: string
  /** Who is driving, unless there is something to tell. */
  statusLine: string
  /** It will be gone in a moment. */
  isPassing: boolean
  /** What is being done just now. */
  activity: string
  currentUrl: string
  /** It is open in the user's own Chrome. */
  isOwn: boolean
  /** Which browser this is. On a desktop there are two. */
  modeStatus: { text: string; isReady: boolean }
  /** Where it is going. Empty when it stays. */
  nextUrl: string
  owner: 'user' | 'ai'
  /** What hands the page back. A task that waits for the user has named it in their language. */
  doneLabel: string
  hasLiveSession: boolean
  /** The small page to show in a frame. Empty while pictures are shown instead. */
  frameUrl: string
  /** The server has ended the page, and nobody has begun to bring it back. */
  isGone: boolean
  /** The latest picture. */
  snapshot: string
  /** It shows the page of a moment ago: the next one is only coming. */
  isOldPicture: boolean
  /** The sites that were visited. */
  tabs: (Site & { url: string; active: boolean })[]
  /** The open pages, two at most. */
  browserTabs: (Site & { id: SlotName; title: string; url: string; active: boolean })[]
  canGoBack: boolean
  canGoForward: boolean
  /** The assistant is using the page: the user's taps would go astray. */
  inputLocked: boolean
  typeRowVisible: boolean
  /** Taps click. */
  pointerOn: boolean
  /** A file field of the page waits for its file. */
  wantsFile: boolean
  /** What was pressed, where the page can't send it without a yes. Empty for what was typed. */
  stayed: string | null
  /** Nobody is signed in there, and the user has begun to do something. */
  isNobodys: boolean
  /** The kind of the page's field for a day or a time that has the keys. Empty when there is none. */
  dateField: string
}

/** What neither record knows. */
export interface Circumstances {
  now: number
  /** The user has taken control. */
  isDriven: boolean
  /** Some action has the session to itself. */
  isLocked: boolean
  /** A tab in the user's own Chrome that the chat works in, while it has no page here. */
  own?: { url: string; line: string; isReady: boolean } | null
}

export function workspaceState(view: LiveView, workspace: Workspace, around: Circumstances): WorkspaceState {
  const { task, hist, histIdx, statusText: passing } = workspace
  const { isDriven, now, own } = around
  const { title, statusText: usual } = bwPaintStatus27(view, workspace)
  const isPassing = workspace.transientUntil > now
  const statusText = isPassing ? passing : usual
  const hasLiveSession = view.sessionId !== null
  const host = lvHost102(view.url)
  const { shotGen, cursor, cursorGen, compare77, history78, file } = workspace
  const { open, shotW, shotH, lost, profile, downloaded } = view
  const driver = isDriven ? 'You are driving' : task ? statusText : 'Vexora is driving'
  const where = own
    ? {
        isOwn: true,
        title: 'My Chrome',
        currentUrl: own.url,
        modeStatus: { text: own.line || 'Checking…', isReady: own.isReady },
        // Only Chrome itself knows where its tab has been.
        canGoBack: true,
        canGoForward: true,
      }
    : {
        isOwn: false,
        title,
        currentUrl: view.url,
        modeStatus: { text: 'Cloud browser — no setup needed', isReady: true },
        canGoBack: histIdx > 0,
        canGoForward: histIdx >= 0 && histIdx < hist.length - 1,
      }
  return {
    ...{ shotGen, cursor, cursorGen, compare77, history78, file, open, shotW, shotH, lost, profile, downloaded },
    ...where,
    ...handsOn(view, workspace, around),
    taskId: workspace.taskMsgId,
    cardId: view.cardMsg && messageKey(view.cardMsg),
    taskStartedAt: task?.startedAt ?? 0,
    pageTitle: hasLiveSession ? view.title : '',
    statusLine: isPassing ? statusText : own ? lvHost102(own.url) : hasLiveSession ? driver : statusText,
    isPassing,
    statusKey: bwStatusKey27(view, workspace),
    statusText,
    activity: (task && taskLine(task, task.lines?.at(-1) ?? '')) || statusText,
    nextUrl: view.heading?.url ?? '',
    hasLiveSession,
    frameUrl: view.frameMode ? '' : view.viewUrl,
    isGone: view.gone?.isComing === false,
    snapshot: workspace.shot || task?.shot || '',
    isOldPicture: workspace.shot !== '' && workspace.shotOf !== view.url,
    tabs: workspace.visited.map((url) => ({ ...siteOf(lvHost102(url)), url, active: lvHost102(url) === host })),
    browserTabs: openTabs(view),
  }
}

/** What the user can do in the page, and what it wants of them once they drive. */
function handsOn(view: LiveView, { task, guestAt }: Workspace, { isDriven, isLocked }: Circumstances) {
  const isOpen = view.sessionId !== null
  const isTheirs = isOpen && isDriven
  const isWaiting = task?.status === 'needs-you'
  const isGuest = isNobody(view.profile) && guestAt !== siteNow(view)
  return {
    owner: isDriven ? ('user' as const) : ('ai' as const),
    doneLabel: isWaiting && task.wallKind77 !== 'question' ? taskWords(task, "I've done it — continue") : 'Done',
    inputLocked: isLocked && !isDriven,
    typeRowVisible: (isOpen || view.opening) && (isDriven || isWaiting || task?.status === 'working'),
    pointerOn: view.tapMode13,
    dateField: isDriven && dates.test(view.fieldType ?? '') ? view.fieldType! : '',
    wantsFile: isTheirs && view.wantsFile !== null,
    stayed: isTheirs && !isReadFirst(view, task) ? (view.stayed?.label ?? null) : null,
    isNobodys: isTheirs && isGuest && (view.lastTap !== null || isAtWork(task)),
  }
}

/** A page that has thanked for an order asks its site how things stand. To whoever reads that this waits for a yes, the order itself hasn't gone out. */
const isReadFirst = ({ stayed }: LiveView, task: Workspace['task']): boolean =>
  Boolean(
    task?.watched &&
      !task.watched.isHeld &&
      task.sent?.some(({ label, isTaken }) => isTaken && label === stayed?.label),
  )

const openTabs = (view: LiveView): WorkspaceState['browserTabs'] =>
  (['a', 'b'] as const).flatMap((id) => {
    const slot = view.sessions77[id]
    const active = view.sessions77.active === id
    const { url = '', title = '' } = (active ? view : slot) ?? {}
    const host = lvHost102(url)
    return slot ? { ...siteOf(host), id, title: title || host || `Tab ${id.toUpperCase()}`, url, active } : []
  })

export const siteNow = ({ sessionId, url }: Pick<LiveView, 'sessionId' | 'url'>): string =>
  `${sessionId} ${lvHost102(url)}`

const dates = /^(?:date|time|datetime-local|month|week)$/

/** How the task stands, and without one the page. */
export function bwStatusKey27(
  { sessionId, opening, lastOpenFailed181: hasFailed }: Pick<LiveView, 'sessionId' | 'opening' | 'lastOpenFailed181'>,
  { task }: Pick<Workspace, 'task'>,
): StatusKey {
  if (!task) return sessionId ? 'working' : opening ? 'connecting' : hasFailed ? 'failed' : 'closed'
  if (task.status === 'completed' || task.status === 'failed') return task.status
  if (task.status === 'partly') return 'partial'
  if (task.ended) return 'stopped'
  if (task.status === 'needs-you') return 'waiting'
  return task.sessionId || sessionId ? 'working' : hasFailed ? 'failed' : 'connecting'
}

const statusLines: Record<StatusKey, string> = {
  working: 'Working',
  waiting: 'Waiting for you',
  completed: 'Completed',
  partial: 'Partially complete',
  failed: 'Failed',
  stopped: 'Stopped',
  connecting: 'Opening the browser…',
  closed: 'Browser closed',
}

export function bwPaintStatus27(view: LiveView, workspace: Workspace): { title: string; statusText: string } {
  const host = lvHost102(view.url)
  const key = bwStatusKey27(view, workspace)
  const why = key === 'failed' && view.lastOpenError42 ? ` — ${view.lastOpenError42}` : ''
  const where = host && key !== 'connecting' && key !== 'closed' ? ` · ${host}` : ''
  return { title: host || 'Browser', statusText: `${statusLines[key]}${why}${where}` }
}

/** A letter and a colour for each site, always the same, and nobody has to be asked for its icon. */
export function siteOf(host: string): Site {
  const hue = [...host].reduce((sum, sign) => (sum * 31 + sign.codePointAt(0)!) % 360, 0)
  const [letter = 'V'] = host.replace(/^www\./, '')
  return { host, favLetter: letter.toUpperCase(), favColor: `hsl(${hue} 45% 40%)` }
}

const mostSites = 8
const mostSteps = 50

/** One for each host, the latest first. */
export function bwRecordVisit27(visited: readonly string[], url: string): string[] {
  if (!lvIsRealUrl102(url)) return [...visited]
  const others = visited.filter((other) => lvHost102(other) !== lvHost102(url))
  return [url, ...others].slice(0, mostSites)
}

/** Back and Forward move along the list, and whatever else opens a page begins a new end of it. */
export function stepTo(
  { hist, histIdx, navPending }: Pick<Workspace, 'hist' | 'histIdx' | 'navPending'>,
  url: string,
): Pick<Workspace, 'hist' | 'histIdx' | 'navPending'> {
  if (navPending === 'back' && histIdx > 0) return { hist, histIdx: histIdx - 1, navPending: null }
  if (navPending === 'forward' && histIdx < hist.length - 1) return { hist, histIdx: histIdx + 1, navPending: null }
  if (!url || hist[histIdx] === url) return { hist, histIdx, navPending: null }
  const steps = [...hist.slice(0, histIdx + 1), url].slice(-mostSteps)
  return { hist: steps, histIdx: steps.length - 1, navPending: null }
}
