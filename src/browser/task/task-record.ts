import { lv102 } from '#browser/live/record'
import { endSession, takeOffScreen } from '#browser/live/session'
import { smallPicture } from '#browser/small-picture'
import { finishTask } from '#browser/status'
import { clearWait107, codeStore } from '#browser/task/code-store'
import { enterLatest, isLive, lvActive32 } from '#browser/task/latest'
import type { PageLine } from '#browser/task/page-lines'
import { lvRt5 } from '#browser/task/runs'
import { forgetPages } from '#browser/task/what-was-seen'
import { createTask, getTask, startTask, type TaskEnd } from '#browser/tasks'
import { bwPublish27 } from '#browser/workspace/publish'
import { bw27 } from '#browser/workspace/record'
import type { BrowserTask, TaskGoal } from '#chats/browser-cards'
import { messageKey, vexoChatOfMsg70 } from '#chats/message'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import type { DateOrder } from '#rules/pages/date-order'
import type { PageElement, PageSnapshot, PageState, SentSending } from '#rules/wire/live-view-routes'

/**
 * A task in the browser is three things: the record that is saved with its message (`BrowserTask`), what one run of it
 * knows (`Run`), and the page as it was seen last (`Snapshot`). Each field stands in exactly one of them. Nothing here
 * starts or drives anything, so that whoever judges a page can import it.
 */
declare module '#chats/browser-cards' {
  interface TaskGoal {
    /** How a page proves it. Without one no page can. */
    check?: GoalCheck
    /** Something on the site is different afterwards: the plan says so. */
    changes?: true
  }

  interface BrowserTask {
    /** Where it began. */
    url?: string
    /** Sites that only others have brought up, such as a mail that was pasted. */
    strangers?: string[]
    /** The user named no address, and this one was chosen for them. */
    startPage143?: boolean
    origin107?: TaskOrigin
    jobId107?: string
    displayTitle107?: string
    /** The browser's profile, whose sign-ins it has. */
    profile107?: string
    /** The profile that its session was opened with. */
    profile77?: string
    /** The user's own words order something there, or want them signed in. */
    isForUser?: true
    /** These sites may know who the user is: what coming in there means was read. */
    knownAt?: string[]
    /** It began in the page that was open: no address was named for it. */
    isHere?: true
    /** What was read there while nobody was signed in. */
    readAsGuest?: string[]
    /** So was its answer, at a site that knows them. */
    isGuest?: boolean
    browserChoice19?: 'mychrome' | 'cloud' | null
    /** All addresses in the user's order, and how it went with them. */
    urls170?: string[]
    completedUrls170?: string[]
    failedUrls170?: string[]
    /** It asks what a product costs, and whether it can be had. */
    liveCheck106?: boolean
    /** Its record among those that models are told of. */
    statusTaskId30?: string
    /** Another number after each start and each end: who has waited can tell whether it is still the same run. */
    gen32?: number
    sessionId?: string | null
    engine?: string
    viewUrl?: string
    viewMintedAt20?: number
    startedAt?: number
    endedAt14?: number
    /** What the first ten goals have left over. */
    goalsOverflow76?: TaskGoal[]
    /** Words of its pages that are worth telling. */
    found14?: string[]
    /** Each with the site that has said it: two may say the same, and the task may have gone on to another one since. */
    finds?: { text: string; site: string }[]
    /** What the planner tells the user, as far as its pages bear it out; and the figures in it that stand on none of them. */
    answer?: string
    doubtful?: string[]
    /** Some of what the planner has told was left out: the page's own words stand beside the rest. */
    isCut?: boolean
    /** The planner says that all is done; and its site has said so too, in words that came after something was sent. */
    isSaidDone?: boolean
    isConfirmed?: boolean
    /** What its pages have shown after the latest presses, whatever these have sent. */
    came?: Came[]
    /** The page as it was seen last. */
    finalSnapText21?: string
    /** How its site writes days, as far as that is known. */
    dateOrder?: DateOrder | undefined
    finalSnapUrl21?: string
    /** Where it goes on once that page has gone, if opening it again would order something again. */
    comesBackTo?: string | undefined
    /** What its pages have shown in frames of other sites, the latest last. */
    framed?: { host: string; text: string }[]
    /** Whether the page that was asked for is the one that came. */
    navVerified20?: { ok: boolean; reason: string }
    /** What has left its pages, the latest last. */
    sent?: Sent[]
    /** And its sites have heard more than that: nobody can say that nothing was sent. */
    hasSaidMore?: true
    /** What was typed of the user, and has gone to a site before they had said yes to anything there. */
    given?: { to: string; text: string }[]
    /** What its sites had taken after a yes before the task was begun anew: that is not to be done a second time. */
    takenBefore?: string[]
    /** An earlier task had the very same order, and its site took it: when that was, and what it said. */
    doneBefore?: { at: number; to: string; says: string[] }
    /** What its sites say has begun by merely going in as the user, which nobody could know before. */
    begun?: { to: string; says: string[] }[]
    /** What the user has said no to. */
    declined?: string[]
    /** What they have said yes to, and its price had gone up by then, each time they were asked. It stands among `declined` too. */
    risen?: { what: string; price: string }
    /** What its page sends nothing without, though nobody has said yes to it. */
    stayed?: string
    /** While it is under way: what was typed into which field, also before a reload. It is told before anything is sent. */
    filled?: (readonly [field: string, text: string])[]
    /** While it is under way: what was let out after a yes, by its number, and no site has answered to yet. */
    unclear?: number[]
    uploads76?: { id: string; name: string; bytes: number }[]
    downloads76?: { name: string; url: string; bytes?: number; at: number }[]
    /** What the user is to do in the page. */
    wallWhy143?: string
    /** Instructions that no plan has read yet. */
    userNote77?: string
    instructions145?: { text: string; at: number }[]
    /** No page could be opened for it, since these hold theirs: as it is told. */
    othersWaiting?: string
    /** Why it failed, in a word or a sentence. */
    failReason?: string | null
    /** Why a run that looked complete is not called so. */
    invalidCompletionReason14?: string
    /** The chat was told how it ended: never twice. */
    resultPosted14?: boolean
  }
}

/** As the gate tells it, with the lines that the page has shown since. */
export interface Sent extends SentSending {
  shows?: string[]
  /** The host of that page, where another site has got it. */
  shownAt?: string
  /** After so many deeds it went out: one press may send several things. */
  deeds?: number
  /** It went to another site than that of the page. */
  isElsewhere?: boolean
  /** What was pressed next has only come with its answer. */
  hasLedOn?: boolean
  /** It has only brought what the user has said no to then. */
  hasLedToNo?: true
  /** Its site says itself what is still to be done, or what hasn't gone through. */
  hasCatch?: boolean
  /** Where more was sent after it: by the words of its site it was done then, or still open, as where only the price has changed. */
  outcome?: 'done' | 'open'
}

/** The new lines of a page after something was pressed, or opened. A mere link may have booked something. */
export interface Came {
  /** After so many deeds of its run. */
  deeds: number
  label: string
  /** The page where it was pressed, and the one that stood there then. */
  from: string
  url: string
  lines: string[]
  /** It was a link to elsewhere. Many a site does what it is for, and leads back to the same page. */
  isLink?: boolean
  /** The gravest thing that it has sent. Missing where its page has shown all by itself. */
  sentAs?: Sent['weight']
  /** It has only led to another place of the site, as its menu does. */
  isPlace?: boolean
  /** These lines tell of something that was done by it, or of nothing like it. Missing as long as nobody knows. */
  hasDone?: boolean
  /** Those that say so, where it was a mere link or look on the way to an answer. */
  begun?: string[]
}

export type TaskOrigin = 'user' | 'scheduled' | 'proactive' | 'artifact'
export type { BrowserTask, TaskGoal }

export interface GoalCheck {
  type: 'url' | 'text' | 'auth' | 'order' | 'download' | 'submitted' | 'none'
  /** url: where the page must be. */
  host?: string
  /** Words that the page must show, or its address hold. */
  pattern?: string
  /** text: to the letter. */
  exact?: boolean
  /** download: the file. */
  name?: string
}

/** The page as the worker has read it. */
export type Snapshot = PageSnapshot

/** What the planner wants done next, or what needs no planner. */
export interface PlannedStep {
  action:
    | 'click'
    | 'type'
    | 'navigate'
    | 'scroll'
    | 'find'
    | 'key'
    | 'waitFor'
    | 'note'
    | 'screenshot'
    | 'locate'
    | 'setfile'
    | 'runcode'
    | 'done'
    | 'ask'
    | 'stuck'
    // What is wanted is there only for people who are signed in.
    | 'signin'
    // It has written a text in place of a plan.
    | 'talk'
  /** The number of a control in the page as it was read, or its label. */
  element?: number | string
  text?: string
  url?: string
  key?: string
  timeoutMs?: number
  description?: string
  /** locate: where it was seen, once somebody has looked. */
  point?: { x: number; y: number }
  /** setfile: the name or the id of a file that the user has sent. */
  uploadId?: string
  /** type: a text of several lines goes for it. */
  replaces?: boolean
  why?: string
  /** ask: where only these answers are possible. */
  choices?: string[]
  /** done, talk: what to tell the user, and for each goal, by its number from 1 on, what the page says to prove it. */
  answer?: string
  /** done: a text of the page that is wanted whole, by its first and its last words. */
  from?: string
  to?: string
  proofs?: { goal: number; quote: string }[]
  /** done: the site may tell another customer something else. */
  isOwn?: boolean
  /** done: by their numbers, the lines of the thanks that an order hangs on. */
  catches?: string
  /** done: by their numbers, the presses that have done more than lead to the answer. */
  did?: string
}

/** Something that this run has done. */
export interface Performed {
  kind: 'click' | 'type' | 'navigate' | 'key' | 'wait' | 'screenshot' | 'setfile' | 'runcode'
  /** What was typed, or what stands on the control. */
  text: string
  tag: string
  /** click: where the link leads. */
  href?: string
  /** type: what the field is called. */
  into?: string
}

/** What one run of a task knows. Never saved. */
export interface Run {
  /** Only while it is "ai" does the run touch the page. */
  owner: 'ai' | 'user' | 'paused'
  /** That of its task when it began. */
  gen32?: number
  /** Since when it has been so. */
  since: number
  /** Ended, or run anew: whatever it still waits for comes too late. */
  stopped: boolean
  /** Ends what is under way at that moment: a question to a model, a page that loads. */
  readonly stop: AbortController
  performed: Performed[]
  /** There the task can't do without what its page only counts by, or goes on with: whatever waits is read. */
  hearsAllAt?: string
  /** The deeds of its task go on being counted from here, also after a reload. */
  deedsBefore?: number
  /** The texts that have gone for others, by the names of their fields. */
  replaced?: (readonly [field: string, text: string])[]
  /** What was set in earlier steps of its pages and is out of sight by now. The next question has to name it. */
  setBefore?: readonly string[]
  /** What was set when they said yes to an order. It is no part of the next one. */
  setAgreed?: readonly string[]
  /** Where was typed last. */
  field?: PageElement | null
  /** The page as it was seen last, and after how many deeds; and each line that was shown before the latest of them. */
  seen?: { page: Snapshot; deeds: number; steps: number; isPast?: true }
  past?: Set<string>
  /** Those that have come since, by the number of deeds. */
  news?: Map<number, ReadonlySet<string>>
  /** Those lines as they stood there, by their form, each with the host of its page. */
  read?: Map<string, PageLine & { host: string }>
  /** Where that page was. */
  wasAt?: string
  /** The model was asked what its pages say: once is enough. */
  hasAskedReader?: true
  /** By form: how often it has erred again when it was told that its answer was none, less those times when it hasn't. */
  vain?: Map<string, number>
  /** What its pages had shown by the time of a yes, and what of it had come since the press. */
  shownAtYes?: ReadonlySet<string>
  shownEarly?: ReadonlySet<string>
  /** All that had been shown before it, for the deed that has sent something last. */
  sending?: { deeds: number; past: ReadonlySet<string>; weight: Sent['weight'] }
  /** All that sites have said to what was sent, by its number. The first lines of it are told. */
  answers?: ReadonlyMap<number, readonly string[]>
  /** By goal: how far the step that needs no model has come. */
  detUsed: Record<string, 'typed' | 'sent'>
  /** After so many steps the user had control and gave it back: that counts as something done. */
  returnedAfter?: number | undefined
  /** It has asked the user for a code. */
  awaitsCode?: boolean
  /** The user has no code yet: the page may have to send another one. */
  isWithoutCode?: boolean
  /** What the user has shared here. It is hidden in all that is read of a page from then on. */
  codes?: string[]
  failoverTried?: boolean
  /** It stands in the chat, and nothing goes on before it is answered. */
  question?: string
  /** The user has just given the page back. */
  isBack?: boolean
  /** Where it began as nobody: what stands there was seen. */
  seenAsNobody?: string
  /** Where a page has ended in which the user was themselves. Nobody is there again, and may let them in. */
  goesBackTo?: string | undefined
  /** What the worker said of the page last. */
  pageState?: PageState
  /** Of the last one that had any. */
  lastAddress?: string
  /** What had left the page when the run began, by its numbers: in the user's own Chrome a later one may be lower. */
  sentBefore?: ReadonlySet<number>
  /** What its pages have sent since, by its number. */
  noted?: Set<number>
  /** After so many deeds nothing more came, though it was waited for. */
  restedAfter?: number
  /** After so many deeds the user hasn't said yes to what the page wanted to send; and the lines that it has shown as if it had. */
  refusedAfter?: number
  pretended?: Set<string>
  /** The latest pages on which something was pressed, by the number of that deed; and that of the first press with a no. */
  pressedOn?: ReadonlyMap<number, Snapshot>
  pageBeforeNo?: Snapshot | undefined
  /** All that had been shown until then, with what it pretended. */
  beforeRefusal?: ReadonlySet<string>
  /** What was held back when the planner's answer was held against the pages: that has been taken into account. */
  answeredWith?: string
  /** Just now it only enters a code that the user has given, or asks the site for another one. */
  entersCode?: boolean
  remints76?: number
}

/** What the page only counts by, or goes on with, may wait unread there. */
export const mayRest = ({ hearsAllAt, pageState }: Run): boolean => hearsAllAt !== (pageState?.url ?? '')

export function newRun(owner: Run['owner'] = 'ai'): Run {
  return { owner, since: Date.now(), stopped: false, stop: new AbortController(), performed: [], detUsed: {} }
}

let lastGeneration = 0

/** For a task that begins, also when it begins anew: it is its chat's latest from now on. */
export function enterTask(message: Message, run: Run): void {
  const task = message.lvTask!
  lastGeneration = Math.max(lastGeneration, task.gen32 ?? 0) + 1
  task.gen32 = lastGeneration
  endRuns(task)
  run.gen32 = task.gen32
  run.deedsBefore = Math.max(-1, ...[...(task.sent ?? []), ...(task.came ?? [])].map(({ deeds = -1 }) => deeds)) + 1
  lvRt5.set(message, run)
  const chat = chatOf(message)
  if (chat) enterLatest(message, chat.id)
}

/** Also one that was begun from an earlier copy of its message. */
function endRuns(task: BrowserTask): void {
  for (const [message, run] of lvRt5) {
    if (message.lvTask !== task) continue
    stopRun(run)
    lvRt5.delete(message)
  }
}

export function stopRun(run: Run): void {
  run.stopped = true
  run.stop.abort()
}

/** In another tab the user may have ended the task, or gone on with it there: then nothing more is done here. */
export function hasEndedElsewhere(task: BrowserTask, run: Run): boolean {
  const isAnew = run.gen32 !== undefined && (task.gen32 ?? 0) > run.gen32
  if (!run.stopped && (task.ended || isAnew)) stopRun(run)
  return run.stopped
}

const parked = new WeakMap<Run, () => void>()

/** Says who has the page. The run goes on as soon as it is the assistant. */
export function handTo(run: Run, owner: Run['owner']): void {
  Object.assign(run, { owner, since: Date.now() })
  if (owner === 'ai') parked.get(run)?.()
}

/** Comes back once the assistant may go on in the page, or the run has ended. */
export async function untilOurs(run: Run): Promise<void> {
  while (run.owner !== 'ai' && !run.stopped) {
    await new Promise<void>((goOn) => {
      parked.set(run, goOn)
      run.stop.signal.addEventListener('abort', () => goOn(), { once: true })
    })
  }
}

/** Another one each time the user has said what they want. */
export const orderOf = ({ jobId107, instructions145 = [] }: BrowserTask): string =>
  [jobId107, instructions145.at(-1)?.at].join(' ')

export function chatOf(message: Message): Chat | null {
  return state.chats[vexoChatOfMsg70(message) ?? ''] ?? null
}

const unsaved = new Set<Message>()

/** All that changes at once becomes one save and one repaint. */
export function lvTaskSave5(message: Message): void {
  if (unsaved.size === 0) queueMicrotask(saveAll)
  unsaved.add(message)
}

function saveAll(): void {
  const messages = [...unsaved]
  unsaved.clear()
  for (const message of messages) {
    guard('Saving a task of the browser', () => saveTask(message), undefined)
  }
  bwPublish27()
  repaint()
}

function saveTask(message: Message): void {
  const chat = chatOf(message)
  if (!chat) return
  // A change in another tab puts copies in the place of a chat's messages.
  const kept = chat.messages.findLast((other) => messageKey(other) === messageKey(message))
  if (kept && kept !== message) Object.assign(kept, { lvTask: message.lvTask, content: message.content })
  save(chat)
}

/** What the card shows once the page is gone. */
export function keepPicture(message: Message): void {
  if (lv102.taskMsg !== message) return
  const keep = async () => {
    const shot = await smallPicture(bw27.shot)
    if (!shot || !message.lvTask) return
    message.lvTask.shot = shot
    lvTaskSave5(message)
  }
  void guard('Keeping the picture of a task', keep, undefined)
}

/** The one place where a task lets go of all that it holds. Ends its page too. The caller saves. */
export function invalidateLiveviewTask20(message: Message): void {
  const task = message.lvTask
  if (!task) return
  const chatId = vexoChatOfMsg70(message) ?? ''
  if (lvActive32.get(chatId) === message) lvActive32.delete(chatId)
  endRuns(task)
  forgetPages(task)
  clearWait107(codeStore, task.jobId107 || messageKey(message))
  const isOpen = isLive(task)
  if (isOpen) keepPicture(message)
  task.ended = true
  if (task.status === 'working' || task.status === 'needs-you') task.status = 'cancelled'
  task.gen32 = (task.gen32 ?? 0) + 1
  if (isOpen && !task.mcMode19) endSession(task.sessionId!)
  else if (lv102.taskMsg === message) takeOffScreen()
  bwPublish27()
}

/** A task that runs is among those that models are told of. */
export function lvStatusRestart30(task: BrowserTask): void {
  const known = getTask(task.statusTaskId30 ?? null)
  if (known && !known.finishedAt) return
  task.statusTaskId30 = createTask(task.instruction || task.url || 'Browse')
  startTask(task.statusTaskId30)
}

const ends: Record<NonNullable<BrowserTask['status']>, TaskEnd> = {
  completed: 'completed',
  partly: 'partial',
  failed: 'failed',
  working: 'cancelled',
  'needs-you': 'cancelled',
  cancelled: 'cancelled',
}

export function lvStatusFinish30({ statusTaskId30: id, status, failReason }: BrowserTask): void {
  if (id && status) finishTask(id, ends[status], failReason || null)
}
