import type { Point } from '#browser/live/record'
import type { TaskEntry } from '#browser/task-history'
import type { BrowserTask } from '#chats/browser-cards'
import type { TabNamed } from '#rules/wire/live-view-routes'

export interface ComparedTab {
  img: string
  url: string
}

export interface HistoryView {
  open: boolean
  query: string
  items: { url: string; host: string; at: number }[]
  tasks: TaskEntry[]
  /** The list of this device, since the shared one could not be had. */
  offline: boolean
}

export interface Workspace {
  /** The task that is followed, also after it has ended, and its message. */
  task: BrowserTask | null
  taskMsgId: string | null
  /** A line that passes, and until when it stands in place of the usual one. */
  statusText: string
  transientUntil: number
  /** The latest address on each of the last hosts, the latest first. */
  visited: string[]
  /** What Back and Forward go through. */
  hist: string[]
  histIdx: number
  navPending: 'back' | 'forward' | null
  /** The page has come back: the browser knows only where it has been since, and not this list. */
  isAnew: boolean
  /** The latest picture: a long text, passed on and never copied into anything that is kept. */
  shot: string
  /** The address of the page that it shows. Empty where another one came while it was taken. */
  shotOf: string
  /** Raised with each picture: only a newer one is painted. */
  shotGen: number
  /** Where was clicked last, in pixels of the page, and how often a place was marked. */
  cursor: Point | null
  cursorGen: number
  compare77: { a: ComparedTab; b: ComparedTab } | null
  history78: HistoryView
  /** What a page has just sent, until the user has it or doesn't want it. */
  file: { url: string; name: string; from: TabNamed } | null
  /** Where the user goes on without being signed in, as `siteNow` names it. */
  guestAt: string
}

/** What the workspace shows beside the page itself. Nothing of it is stored. */
export const bw27: Workspace = {
  task: null,
  taskMsgId: null,
  statusText: '',
  transientUntil: 0,
  visited: [],
  hist: [],
  histIdx: -1,
  navPending: null,
  isAnew: false,
  shot: '',
  shotOf: '',
  shotGen: 0,
  cursor: null,
  cursorGen: 0,
  compare77: null,
  history78: { open: false, query: '', items: [], tasks: [], offline: false },
  file: null,
  guestAt: '',
}
