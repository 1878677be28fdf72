/**
 * The records that are saved and that many rooms share. A room that hangs fields of its own on one of them
 * declares them beside its code, so that this file stays the common ground:
 *
 *   declare module '#core/records' {
 *     interface Message { lvTask?: BrowserTask }
 *   }
 */

export type { CalendarEntry, Contact } from '#rules/records/device-data'
export type { Device } from '#rules/records/devices'
export type { ItemRules } from '#rules/records/item-rules'
export type {
  Course,
  Feed,
  FeedDraft,
  FeedPost,
  Goal,
  Idea,
  Meeting,
  Note,
  TrackedItem,
} from '#rules/records/life-records'
export type { Approval, TaskRun, Watch } from '#rules/records/status-records'

export interface Chat {
  id: string
  title: string
  /** Oldest first. */
  messages: Message[]
  pinned: boolean
  /** Place among the pinned chats, smallest first. */
  pinOrder164?: number
  projectId: string | null
  /** A temporary chat: shown, never saved. */
  ephemeral: boolean
  /** The chat's own choice of model; null lets the walk choose. */
  model76: string | null
  channel76: ChannelId
  mode?: 'imagine' | 'research'
  build?: true
  archived?: boolean
  /** It was deleted then, and stands in no list. All it holds goes once that can't be taken back any more. */
  deletedAt?: number
  created: number
  updated: number
}

export interface Message {
  /** "system" marks entries of the Main chat and turns that the system carried; no search finds them. */
  role: 'user' | 'assistant' | 'system'
  content: string
  ts: number
  id20?: string
  /** The same as `id20`, except on entries of the Main chat, which have only this one. */
  id?: string
  /** Never shown, never searched, never given to a model. */
  hidden71?: true
}

export type ChannelId = 'personal' | 'work'

export interface Channel {
  instructions: string
  members: string[]
}

/** Build workspaces stand among the projects without an `id` and a `name`; the lists pass them over. */
export interface Project {
  id?: string
  name?: string
}

export interface LongTerm {
  identity: string
  preferences: string
  relationships: string
  notes: string
  /** The time zone the user has settled on. */
  tz?: string
}

/** Where a fact came from. The short names are those of stored files. */
export interface FactSource {
  /** Who stated it: "user", "import", "file" or "background". */
  s: string
  /** The chat in which it was learnt. */
  c: string | null
  /** When it was learnt. */
  t: number
  /** When it was last stated again. */
  last?: number
  /** The user has asked to have it remembered. */
  isWanted?: true
}

/** What was true before. */
export interface FormerFact {
  t: string
  /** When it ceased to be true. */
  at: number
  /** Who had stated it. */
  s: string
  /** The fact that took its place. */
  by?: string
}

/** A message that nobody has learnt from yet, because no model had time for it. */
export interface PendingFact {
  t: string
  /** How often it has been tried. */
  n?: number
  /** The chat in which it was said. */
  c?: string | null
}

export interface Persona {
  id: string
  name: string
  instruction: string
}

/** A record whose content belongs to one room, which declares its fields. */
interface Owned {
  id?: string
}
export interface AutoReplyRule extends Owned {}
export interface Hook extends Owned {}
export interface TeamAgent extends Owned {}
export interface VaultModel extends Owned {}
export interface PermissionRule extends Owned {}
export interface Agent extends Owned {}
export interface SubagentJob extends Owned {}
export interface OutboxRow extends Owned {}
export interface PodcastSeries extends Owned {}
export interface Connector extends Owned {}
export interface WidgetState {
  updatedAt?: number
}

export interface ListOf<T> {
  list: T[]
}

export interface LibraryPreferences {
  pinned?: string[]
}
