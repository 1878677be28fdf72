import { limitsNow, spentToday } from '#browser/live/budget'
import { byHand } from '#browser/live/leave'
import { LEFT, navigateOnScreen } from '#browser/live/navigate'
import { takeUpPage } from '#browser/live/pages-after-reload'
import { lvPaint102, lvPaintStatus13, lvSetStatus102, lvShow102 } from '#browser/live/panel'
import { lv102, type NotOpened, type Slot } from '#browser/live/record'
import { sentences } from '#browser/live/sentences'
import {
  bringBack,
  endSession,
  idlePageOf,
  isInUse,
  newSession,
  putAsideForChat,
  putOnScreen,
  taskIn,
} from '#browser/live/session'
import { codeOf, tabOnScreen, whyOf } from '#browser/live/worker'
import { followPicture } from '#browser/run/picture'
import { listLiveSessions } from '#browser/sessions'
import { markHealthy, setBrowserMode, setConnectionState } from '#browser/status'
import { bwPublish27 } from '#browser/workspace/publish'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { toast132 } from '#kit/toasts'
import { lvPost5 } from '#relay/live-view'
import {
  isAddressLike,
  isSamePage,
  lvCommaDomain143,
  lvHostShaped143,
  lvIsRealUrl102,
  lvNormUrl102,
} from '#rules/pages/browser-address'
import { asNobody, isNobody, ownProfile, profileList107 } from '#rules/pages/browser-profiles'
import { lvScrub14 } from '#rules/pages/engine-names'
import { gateOpen20 } from '#tools/may-run'

export interface OpenOptions {
  /** The chat shows a card and says itself what went wrong: the workspace stays as it is. */
  card114?: boolean
  /** The chat says itself what went wrong. */
  isFromChat?: boolean
  /** Whose sign-ins a new page has. */
  profile?: string
  /** It is for this task, which has it from now on. A new page is nobody's then. */
  task?: Message
  /** For whoever only reads: the sites that may learn there who the user is. */
  knownAt?: readonly string[] | undefined
  /** The user has written this very address, and not a page or the app itself. */
  isNamed?: boolean
  /** The user has typed the address above the page, and means this one, whoever is at work in it. */
  isHere?: boolean
}

/** Why a page doesn't open. It has "failed" when not the address but the browser is the reason. */
interface Refusal {
  why: string
  hasFailed?: boolean
  /** The site has refused this way to it; another may be open. */
  isPage?: boolean
  kind: NotOpened
}

let queue: Promise<unknown> = Promise.resolve()
let stops = 0

/**
 * Opens an address for the chat on screen, in the page that the chat has already or in a new one. False when it didn't:
 * `lv102.lastOpenError42` then says why. Whoever comes while a page is being opened waits for their turn.
 */
export function lvOpen102(typed = '', options: OpenOptions = {}): Promise<boolean> {
  return inTurn(options, async (isWanted) => {
    const refusal = lvNormUrl102(typed) ? null : notAnAddress(typed)
    return refusal ?? openSite(typed, options, isWanted)
  })
}

/** Who writes "shop.example" means the site, with or without encryption: some have none. */
async function openSite(typed: string, options: OpenOptions, isWanted: () => boolean): Promise<Refusal | null> {
  const address = lvNormUrl102(typed)
  const refusal = await open(address, options, isWanted)
  if (!refusal?.isPage || /^https?:/i.test(typed.trim()) || !isWanted()) return refusal
  const other = await open(address.replace('https:', 'http:'), options, isWanted)
  return other?.isPage ? refusal : other
}

/** Opens what a search of the web finds for these words. */
export function searchInBrowser(words: string, options: OpenOptions = {}): Promise<boolean> {
  return inTurn(options, (isWanted) => open(words, options, isWanted))
}

/** What was typed into the address field: an address, or words to search for. */
export async function lvGo102(typed: string, isNamed = false): Promise<void> {
  const problem = lv102.sessionId ? null : ((await late.lvMcOpen19?.(typed)) ?? null)
  if (problem !== null) return problem ? lvSetStatus102(problem) : lvPaintStatus13()
  if (lvNormUrl102(typed)) await lvOpen102(typed, { isHere: true, isNamed })
  else if (typed.trim() && !isAddressLike(typed)) await searchInBrowser(typed.trim(), { isHere: true })
  else lvSetStatus102(sentences.notPublic)
}

async function inTurn(
  { card114, isFromChat, task }: OpenOptions,
  work: (isWanted: () => boolean) => Promise<Refusal | null>,
): Promise<boolean> {
  const stopsBefore = stops
  const mine = queue.then(async () => {
    const wasOpen = lv102.open
    const broken = {
      why: sentences.couldNotOpen('something went wrong in the app'),
      hasFailed: true,
      kind: 'browser',
    } as const
    lv102.opening = true
    const refusal = await guard('Opening a page', () => work(() => stops === stopsBefore), broken)
    const why = lvScrub14(refusal?.why ?? '')
    const hasFailed = refusal?.hasFailed ?? false
    // Before the next one in the queue looks for a page.
    if (!refusal && task?.lvTask && !task.lvTask.ended) task.lvTask.sessionId = lv102.sessionId
    // What was opened for this page alone goes again; an address that was typed there stays to be mended.
    if (hasFailed && !wasOpen) lvClose102()
    Object.assign(lv102, {
      ...{ opening: false, lastOpenError42: why, lastOpenFailed181: hasFailed },
      notOpened: refusal?.kind ?? null,
    })
    if (refusal && lv102.open) lvSetStatus102(why)
    else lvPaintStatus13()
    if (refusal && !lv102.open && !card114 && !isFromChat) toast132({ message: why, variant: 'error' })
    return !refusal
  })
  queue = mine.catch(() => undefined)
  return mine
}

/** Plain words are no mistake: whoever has a page open sees it. */
function notAnAddress(typed: string): Refusal | null {
  const meant = lvCommaDomain143(typed)
  if (meant) return { why: sentences.didYouMean(meant), kind: 'address' }
  return lvHostShaped143(typed) ? { why: sentences.notPublic, kind: 'address' } : null
}

/** The target is an address, words to search for, or nothing: then the page that is there will do. */
async function open(target: string, options: OpenOptions, isWanted: () => boolean): Promise<Refusal | null> {
  if (!isWanted()) return { why: sentences.stopped, kind: 'stopped' }
  const gate = lvIsRealUrl102(target) ? gateOpen20(target) : null
  if (gate?.decision === 'BLOCK') return { why: sentences.refused(gate.reason), kind: 'unsafe' }

  // From here on the page can be made as large as it will be seen.
  if (!options.card114) await guard('Showing the browser', lvShow102, undefined)
  const chatId = state.currentChatId
  await showPageOf(chatId)
  const isBeside = mustOpenBeside(target, options, chatId)
  const profile = options.profile ?? profileByHand(target, options)
  if (!isBeside && canGoOnHere(target, profile, options.task)) {
    lv102.chatId ??= chatId
    const refusal = await goOn(target, options)
    // The worker ends pages that nobody has used for a while: then it takes a new one.
    if (refusal !== GONE) return refusal
  }
  return target
    ? openNew(target, { ...options, profile }, chatId, isWanted)
    : { why: sentences.whichSite, kind: 'address' }
}

/** Each chat has its own page: that of another one makes room for it. */
async function showPageOf(chatId: string | null): Promise<void> {
  if (!chatId) return
  if (lv102.sessionId && lv102.chatId && lv102.chatId !== chatId) putAsideForChat()
  if (!lv102.sessionId && !bringBack(chatId)) await takeUpPage(chatId)
}

/** Whoever leaves a page of nobody's by hand goes on as themselves. Undefined where nothing says whose sign-ins the page should have. */
function profileByHand(target: string, { task }: OpenOptions): string | undefined {
  const { sessionId, profile, url } = lv102
  const isLeaving = sessionId && isNobody(profile) && !isSamePage(target, url)
  return isLeaving && !task && !isInUse(sessionId) ? ownProfile(profile) : undefined
}

/**
 * Whether the page on the screen may be led to the target. If not, and there is no room for another one beside it, it ends here. A page of
 * nobody's is never led to another address: the next site could tell by what the first has left there that the same person comes.
 */
function canGoOnHere(target: string, profile: string | undefined, task: Message | undefined): boolean {
  const { a, b } = lv102.sessions77
  if (target && isNobody(profile) && lv102.profile !== profile) {
    const isFree = (slot: Slot | null) => slot?.profile === profile && !isInUse(slot?.sessionId ?? '', task)
    const known = [a, b].find(isFree)
    if (known) putOnScreen(known)
  }
  const isAnew = isNobody(profile) && !isSamePage(target, lv102.url)
  const isOthers = Boolean(target && profile && lv102.profile && (profile !== lv102.profile || isAnew))
  if (isOthers && lv102.sessionId && (isNobody(lv102.profile) || (a && b))) endSession(lv102.sessionId)
  return Boolean(lv102.sessionId) && !isOthers
}

/** Where a task is at work nobody else goes: the other tab comes forward, or a new one opens. */
function mustOpenBeside(target: string, { task, isHere }: OpenOptions, chatId: string | null): boolean {
  const { sessionId, url } = lv102
  if (!sessionId || !target || isHere || !isInUse(sessionId, task)) return false
  if (!task && isSamePage(target, url)) return false
  const idle = chatId ? idlePageOf(chatId, task) : null
  if (idle) putOnScreen(idle)
  return idle === null
}

const GONE: Refusal = { why: '', kind: 'browser' }

async function goOn(target: string, options: OpenOptions): Promise<Refusal | null> {
  if (target && !isSamePage(target, lv102.url)) {
    const { error } = await navigateOnScreen(target, options)
    if (error?.cause === 'SESSION_GONE') return GONE
    if (error?.detail === LEFT) return { why: sentences.stopped, kind: 'stopped' }
    if (error?.code === 'busy') return { why: sentences.busy, kind: 'busy' }
    if (error) return { why: sentences.didNotOpen(error.detail), isPage: error.cause === 'PAGE', kind: 'page' }
  }
  followPicture()
  lvPaint102()
  if (!lv102.frameMode && Date.now() - lv102.mintedAt > linkMs) void lvRemint102()
  return null
}

const linkMs = 240_000

async function openNew(
  target: string,
  { profile, knownAt, task, isNamed }: OpenOptions,
  chatId: string | null,
  isWanted: () => boolean,
): Promise<Refusal | null> {
  const limits = await limitsNow()
  const spent = limits && spentToday(limits)
  if (spent) {
    // Pages that are open have the rest of the day.
    if (listLiveSessions().length === 0) setConnectionState('unavailable', 'Browser temporarily unavailable (limits)')
    return { why: spent, hasFailed: true, kind: 'spent' }
  }
  if (limits?.browser?.ready === false)
    return { why: limits.browser.reason || sentences.couldNotOpen(''), hasFailed: true, kind: 'browser' }

  lv102.heading = { url: target }
  setConnectionState('connecting')
  lvSetStatus102(sentences.opening)
  try {
    const whose = profile?.trim() || lvProfile77()
    const session = await newSession(target, task ? asNobody(whose) : byHand(whose, isNamed))
    setConnectionState('connected')
    if (!isWanted()) {
      lv102.heading = null
      endSession(session.sessionId)
      return { why: sentences.stopped, kind: 'stopped' }
    }
    putOnScreen(session, { chatId })
    setBrowserMode('cloud')
  } catch (error) {
    lv102.heading = null
    const [why, code] = [whyOf(error), codeOf(error)]
    const isSite = code === 'PAGE' || code === 'SLOW' || code === 'ADDRESS'
    setConnectionState(isSite ? 'connected' : 'error', isSite ? null : why)
    if (isSite) return { why: sentences.pageFailed(why), hasFailed: true, isPage: code === 'PAGE', kind: 'page' }
    const more = code ? '' : `${sentences.mayBeSpent}${limits ? '' : sentences.notChecked}`
    return { why: `${sentences.couldNotOpen(why)}${more}`, hasFailed: true, kind: 'browser' }
  }
  followPicture()
  lvPaint102()
  return lvIsRealUrl102(lv102.url) ? null : fill(target, knownAt)
}

/** Some tabs stay empty at first. */
async function fill(target: string, knownAt: OpenOptions['knownAt']): Promise<Refusal | null> {
  const { sessionId } = lv102
  const { error } = await navigateOnScreen(target, { knownAt })
  if (!error) return null
  if (sessionId) endSession(sessionId, error.detail)
  return error.detail === LEFT
    ? { why: sentences.stopped, kind: 'stopped' }
    : { why: sentences.pageFailed(error.detail), hasFailed: true, kind: 'page' }
}

/** The profile that was meant, if there is one. */
export function savedProfile(named = ''): string | undefined {
  return profileList107(state.browserProfiles107).find((name) => name === named.trim().toLowerCase())
}

/** Whose sign-ins a page has when nobody says it. */
export function lvProfile77(): string {
  return state.browserProfile77 || 'shared'
}

/** A fresh address for the small page with the picture. */
export async function lvRemint102(isAsked = false): Promise<void> {
  const { sessionId } = lv102
  if (!sessionId) {
    if (isAsked) lvSetStatus102(sentences.nothingToRenew)
    return
  }
  if (isAsked) lvSetStatus102(sentences.renewing)
  try {
    const { liveViewUrl: viewUrl } = await lvPost5('/view', tabOnScreen())
    markHealthy()
    if (lv102.sessionId !== sessionId) return
    Object.assign(lv102, { viewUrl, mintedAt: Date.now() })
    followPicture()
    lvPaintStatus13()
  } catch (error) {
    if (lv102.sessionId === sessionId) lvSetStatus102(sentences.notRenewed(whyOf(error)))
  }
}

/** Ends the task that is followed, or the page alone. Its last picture stays to be looked at. */
export function lvStopTask13(): void {
  stops += 1
  const { sessionId } = lv102
  const taskMsg = lv102.taskMsg ?? taskIn(sessionId)
  if (taskMsg && late.lvEndTask13) late.lvEndTask13(taskMsg, 'stop')
  else if (sessionId) endSession(sessionId)
  lv102.frameMode = true
  lvPaintStatus13()
}

/** Hides the workspace. The page and its task go on. */
export function lvClose102(): void {
  Object.assign(lv102, { open: false, lastOpenFailed181: false })
  lv102.openIn.delete(state.currentChatId)
  bwPublish27()
}
