/** What the user keeps: the form of each record, with what it holds before anything was written into it. */

/** A dated line: progress, what blocks something, how it ended. */
export interface LogLine {
  id: string
  at: number
  text: string
}

/** A letter on how a goal stands. */
export interface Letter {
  id: string
  at: number
  title: string
  body: string
}

export interface Goal {
  id: string
  title: string
  description: string
  status: 'active' | 'completed'
  createdAt: number
  updatedAt: number
  /** "2026-06-30", or empty. */
  timeframe: string
  /** The date whose passing the user has been told of. */
  timeframeEndNoted149: string
  muted: boolean
  /** Of a step: the goal that it leads to. Steps have no steps of their own. */
  parentId: string | null
  entries: LogLine[]
  briefings: Letter[]
  files: { attachmentId20: string; name: string }[]
  reflection: string
}

export const emptyGoal = (): Goal => ({
  id: '',
  title: '',
  description: '',
  status: 'active',
  createdAt: 0,
  updatedAt: 0,
  timeframe: '',
  timeframeEndNoted149: '',
  muted: false,
  parentId: null,
  entries: [],
  briefings: [],
  files: [],
  reflection: '',
})

export const trackedTypes = ['reservation', 'delivery', 'reminder', 'project', 'task'] as const

/** Something that the user has to see to. */
export interface TrackedItem {
  id: string
  type: (typeof trackedTypes)[number]
  title: string
  status: 'open' | 'blocked' | 'done'
  createdAt: number
  updatedAt: number
  due: string
  priority: 'high' | 'normal' | 'low'
  /** The message that it came from. */
  source: { chatId: string; msgId: string } | null
  nextAction: string
  routine: boolean
  entries: LogLine[]
  jobId: string | null
  goalId: string | null
}

export const emptyTracked = (): TrackedItem => ({
  id: '',
  type: 'task',
  title: '',
  status: 'open',
  createdAt: 0,
  updatedAt: 0,
  due: '',
  priority: 'normal',
  source: null,
  nextAction: '',
  routine: false,
  entries: [],
  jobId: null,
  goalId: null,
})

export interface Idea {
  id: string
  title: string
  body: string
  status: 'new' | 'read' | 'building' | 'published' | 'rejected'
  feedback: '' | 'like' | 'dislike'
  createdAt: number
  shareId: string
  publishedAt: number
  rejectReason: string
}

export const emptyIdea = (): Idea => ({
  id: '',
  title: '',
  body: '',
  status: 'new',
  feedback: '',
  createdAt: 0,
  shareId: '',
  publishedAt: 0,
  rejectReason: '',
})

/** What a meeting came to, in the words of its notes. */
export interface Recap {
  decisions: string[]
  proposals: string[]
  openQuestions: string[]
  actions: { text: string; owner: string; quote: string }[]
  disagreements: string[]
  background: string[]
}

export const emptyRecap = (): Recap => ({
  decisions: [],
  proposals: [],
  openQuestions: [],
  actions: [],
  disagreements: [],
  background: [],
})

export interface Meeting {
  id: string
  title: string
  /** "2026-06-30", or empty. */
  date: string
  attendees: string[]
  transcript: string
  recap: Recap
  createdAt: number
}

export const emptyMeeting = (): Meeting => ({
  id: '',
  title: '',
  date: '',
  attendees: [],
  transcript: '',
  recap: emptyRecap(),
  createdAt: 0,
})

export interface Note {
  id: string
  title: string
  text: string
  /** When it was last written to. */
  at?: number
  /** Where it is filed: a section or a folder. */
  structure: string
  summary: string
  links: string[]
  /** Thrown away: it is kept, but no longer among the others. */
  trashed?: boolean
  /** Holds a password or a code that the user has confided: no model is told it, whatever it looks like. */
  isSecret?: true
  /** Notes of the same name that it has taken in, by their ids, with the hashes of their lines as they were then. */
  taken?: Record<string, string[]>
}

export const longestNote = 10_000

export const emptyNote = (): Note => ({ id: '', title: '', text: '', structure: '', summary: '', links: [] })

/** The notes of one course. */
export interface Course {
  id: string
  name: string
  /** The address of its page. */
  platform: string
  notes: string
  groupDraft: string
  myDraft: string
}

export const emptyCourse = (): Course => ({
  id: '',
  name: '',
  platform: '',
  notes: '',
  groupDraft: '',
  myDraft: '',
})

/** A short note for the user to read. */
export interface FeedPost {
  id: string
  title: string
  body: string
  /** Why it was written. */
  why: string
  at: number
  seen: boolean
  loved: boolean
  /** "2026-06-30", or empty. */
  deadline: string
  kind: 'note' | 'action' | 'deadline' | 'intro'
  source: 'brief' | 'proactive' | 'intro'
  /** The page that it rests on. */
  page?: { title: string; url: string }
}

export const emptyPost = (): FeedPost => ({
  id: '',
  title: '',
  body: '',
  why: '',
  at: 0,
  seen: false,
  loved: false,
  deadline: '',
  kind: 'note',
  source: 'brief',
})

export const deliveryFormats = ['text', 'options', 'letter', 'widget'] as const
export type DeliveryFormat = (typeof deliveryFormats)[number]

/** Why something was told to the user, or was not. */
export const SKIP_REASONS104 = [
  'time_sensitive',
  'changed',
  'requested',
  'ready_for_decision',
  'new_opportunity',
  'moot',
  'already_handled',
  'unconfirmed',
  'preferences',
  'not_useful_now',
] as const
export type DeliveryReason = (typeof SKIP_REASONS104)[number]

/** A suggestion that waits for the user to take it up. */
export interface FeedDraft {
  id: string
  /** What has looked at the records and found it. */
  scaffold: string
  title: string
  body: string
  format: DeliveryFormat
  reason: string
  status: 'pending' | 'accepted' | 'skipped'
  skipReason: DeliveryReason | ''
  /** The record that it is about, or two with a "+" between them. */
  subjectKey: string
  /** "2026-06-30": the day on which it was found. */
  dayKey: string
  createdAt: number
  decision149?: 'send' | 'skip'
  decisionReason149?: DeliveryReason
}

export const emptyDraft = (): FeedDraft => ({
  id: '',
  scaffold: '',
  title: '',
  body: '',
  format: 'text',
  reason: '',
  status: 'pending',
  skipReason: '',
  subjectKey: '',
  dayKey: '',
  createdAt: 0,
})

export interface Feed {
  posts: FeedPost[]
  /** Their ids as the user has put them. Empty until one was moved. */
  order: string[]
  queue: FeedDraft[]
  /** What the user wants it to cover, in the user's own words. */
  brief: string
  taste: {
    /** Kinds of suggestions that the user doesn't want. */
    mutedScaffolds: string[]
    /** Titles of notes that were not for the user, the latest last. */
    unwanted: string[]
  }
  /** When notes were last written; 0 for never. */
  lastGen: number
  /** When they were last looked for without being asked for, also in vain. */
  lastTry: number
  /** Nothing comes by itself until the user turns it on again. */
  isOff: boolean
  /** The notes that explain it have been put there once. */
  introShown: boolean
  /** The user has seen what the brief is for. */
  briefAck173: boolean
  /** What the web is searched for, and the brief from which that was made. */
  searches: { brief: string; words: string[] }
}

export const emptyFeed = (): Feed => ({
  posts: [],
  order: [],
  queue: [],
  brief: '',
  taste: { mutedScaffolds: [], unwanted: [] },
  lastGen: 0,
  lastTry: 0,
  isOff: false,
  introShown: false,
  briefAck173: false,
  searches: { brief: '', words: [] },
})
