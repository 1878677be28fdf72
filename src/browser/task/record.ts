import type { BrowserTask, TaskGoal } from '#chats/browser-cards'
import type { Message } from '#core/records'
import type { PageSnapshot } from '#rules/live-view-routes'

/**
 * A task in the browser is three things: the record that is saved with its message (`BrowserTask`), what one run of it
 * knows (`Run`), and the page as it was seen last (`Snapshot`). Each field stands in exactly one of them. Nothing here
 * starts or drives anything, so that whoever judges a page can import it.
 */
declare module '#chats/browser-cards' {
  interface TaskGoal {
    /** How a page proves it. Without one no page can. */
    check?: GoalCheck
    /** Never counted as done merely because a later one is. */
    unverifiable?: boolean
  }

  interface BrowserTask {
    /** Where it began. */
    url?: string
    /** The user's words, 300 characters at most. */
    instruction?: string
    /** The user named no address, and this one was chosen for them. */
    startPage143?: boolean
    origin107?: TaskOrigin
    jobId107?: string
    displayTitle107?: string
    /** The browser's profile, whose sign-ins it has. */
    profile107?: string
    /** The profile that its session was opened with. */
    profile77?: string
    browserChoice19?: 'mychrome' | 'cloud' | null
    /** All addresses in the user's order, and how it went with them. */
    urls170?: string[]
    currentIndex170?: number
    completedUrls170?: string[]
    failedUrls170?: string[]
    /** It asks what a product costs, and whether it can be had. */
    liveCheck106?: boolean
    /** Its record among those that models are told of. */
    statusTaskId30?: string
    /** Another number after each start and each end: who has waited can tell whether it is still the same run. */
    gen32?: number
    workerJobId145?: string
    sessionId?: string | null
    engine?: string
    viewUrl?: string
    viewMintedAt20?: number
    startedAt?: number
    endedAt14?: number
    /** A newer task has taken over its page. */
    sessionShared14?: boolean
    /** What the first ten goals have left over. */
    goalsOverflow76?: TaskGoal[]
    /** Everything that was found on the way. */
    found14?: string[]
    /** What answers the user's question: lines of the page, three at most. */
    answerLines26?: string[]
    /** The page as it was seen last. */
    finalSnapText21?: string
    finalSnapUrl21?: string
    /** Whether the page that was asked for is the one that came. */
    navVerified20?: { ok: boolean; reason: string }
    /** A form or a question was sent. */
    submitted28?: boolean
    /** What the page said before that, and all words of three letters and more that it had shown until then. */
    preSubmitText26?: string
    preTokens28?: string[]
    uploads76?: { id: string; name: string; bytes: number }[]
    downloads76?: { name: string; url: string; bytes?: number }[]
    /** What the user is to do in the page. */
    wallWhy143?: string
    /** The user's latest answer, and instructions that no plan has read yet. */
    lastNote76?: string
    askAnswer76?: string
    userNote77?: string
    instructions145?: { text: string; at: number }[]
    /** Why it failed, in a word or a sentence. */
    failReason?: string | null
    /** Why a run that looked complete is not called so. */
    invalidCompletionReason14?: string
    /** The chat was told how it ended: never twice. */
    resultPosted14?: boolean
  }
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

/** Something that this run has done. */
export interface Performed {
  kind: 'click' | 'type' | 'navigate' | 'key' | 'wait' | 'screenshot' | 'setfile' | 'runcode'
  /** What was typed, or what stands on the control. */
  text: string
  tag: string
}

/** What one run of a task knows. Never saved. */
export interface Run {
  /** Only while it is "ai" does the run touch the page. */
  owner: 'ai' | 'user' | 'paused'
  /** Ended, or run anew: whatever it still waits for comes too late. */
  stopped: boolean
  performed: Performed[]
  /** By goal: how far the step that needs no model has come. */
  detUsed: Record<string, 'typed' | 'sent'>
  /** A page was seen that a sign-in no longer stands before. */
  loginCleared?: boolean
  /** The user had control and gave it back: that counts as something done. */
  userReturnedControl?: boolean
  /** The planner called it done, and the page didn't prove it. */
  blockedComplete?: boolean
  failoverTried?: boolean
  remints76?: number
  /** The last wait found the page at rest. */
  settled76?: boolean
  /** Of the last look at the page, once the steps are over. */
  pollSig76?: string
  settledPoll76?: boolean
  verifyWaited19?: boolean
}

/** The latest run of each task, by its message. Empty after a reload. */
export const lvRt5 = new Map<Message, Run>()

export function newRun(owner: Run['owner'] = 'ai'): Run {
  return { owner, stopped: false, performed: [], detUsed: {} }
}
