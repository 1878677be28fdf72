/*
 * Declares the part of the app's state that holds what is remembered for the user, and says for
 * each entry how it starts and how a stored value is read back. The interface is merged into the
 * shared `State`, so other modules reach these entries through `state`. General builders cover the
 * plain entries, while feed and meetings have readers of their own, since they hold records within
 * records that are read in a second step.
 */
import { emptyList, type Field, type Fields, listed, off, record, rows, words } from '#core/fields'
import { isRecord, listWhere, type Reader, rowsLike, shape } from '#core/readers'
import type {
  Course,
  FactSource,
  Feed,
  FormerFact,
  Goal,
  Idea,
  LibraryPreferences,
  ListOf,
  LongTerm,
  Meeting,
  Note,
  PendingFact,
  TrackedItem,
} from '#core/records'
import { readFactSources } from '#core/stored-forms'
import {
  emptyCourse,
  emptyDraft,
  emptyFeed,
  emptyGoal,
  emptyIdea,
  emptyMeeting,
  emptyNote,
  emptyPost,
  emptyRecap,
  emptyTracked,
} from '#rules/records/life-records'
import { oneOfEachName } from '#rules/records/one-of-each-name'

interface Saved {
  longTerm: LongTerm
  /** Plain sentences of 8 to 200 characters, at most 60. */
  facts: string[]
  factMeta72: Record<string, FactSource>
  formerFacts85: FormerFact[]
  pendingFacts87: PendingFact[]
  notes74: Note[]
  studyShelf91: { courses: Course[]; activeId: string }
  goals104: ListOf<Goal>
  tracked104: ListOf<TrackedItem>
  feed104: Feed
  library105: LibraryPreferences
  ideas105: ListOf<Idea>
  meetings105: ListOf<Meeting>
  translationGlossary76: { source: string; translated: string }[]
  /** Of what is kept, the records with words of strangers, by how models are told of them. */
  keptOfOthers: string[]
  /** A file has brought some of them, and the user hasn't said that its words are theirs. */
  hasFileOfOthers: boolean
}

/**
 * Merging works on types alone and creates no values; those come from the table of fields below.
 */
declare module '#core/state' {
  interface State extends Saved {}
}

/**
 * A list of `never` fits every list type, so this reader can serve `PendingFact[]`. The check
 * covers `t` alone, so it vouches for no other member of a row.
 */
const sentences: Reader<never[]> = listWhere<never>((row) => isRecord(row) && typeof row.t === 'string')
/** Earlier versions only hid what was to be forgotten. */
const former: Reader<never[]> = listWhere<never>((row) => isRecord(row) && typeof row.t === 'string' && !row.forgotten)

/**
 * Kept apart from the table because `readMeetings` calls its `read` first and then goes on to the
 * recaps.
 */
const meetings = listed(emptyList(), 'list', emptyMeeting) as Field<ListOf<Meeting>>

/**
 * The readers for feed and meetings use constants that are set further down, so no `read` may run
 * before this module has been evaluated to its end. `meetings` is spread while the table is built
 * and has to stand above it.
 */
export const fields: Fields<Saved> = {
  longTerm: { ...record({ identity: '', preferences: '', relationships: '', notes: '' }), reset: true },
  facts: { ...words, reset: true },
  factMeta72: { first: () => readFactSources({}), read: readFactSources, reset: true },
  formerFacts85: { first: () => [], read: former, reset: true },
  pendingFacts87: { first: () => [], read: sentences, reset: true },
  notes74: { first: () => [], read: rowsLike(emptyNote), rows: (notes) => notes, unite: oneOfEachName },
  studyShelf91: listed({ courses: [], activeId: '' }, 'courses', emptyCourse),
  goals104: listed(emptyList(), 'list', emptyGoal, 'entries', 'briefings', 'files'),
  tracked104: listed(emptyList(), 'list', emptyTracked, 'entries'),
  feed104: { first: emptyFeed, read: readFeed },
  library105: record({}),
  ideas105: listed(emptyList(), 'list', emptyIdea),
  meetings105: { ...meetings, read: readMeetings },
  translationGlossary76: rows,
  keptOfOthers: { ...words, reset: true, changesByItself: true },
  hasFileOfOthers: { ...off, reset: true, changesByItself: true },
}

const readRecap = shape(emptyRecap, ['actions'])

/**
 * The override in the table replaces `read` and leaves the rest of the field as built. An
 * unreadable list stays undefined, and a readable one gets the recap of each meeting read anew.
 */
function readMeetings(value: unknown): ListOf<Meeting> | undefined {
  const stored = meetings.read(value)
  return stored && { list: stored.list.map((meeting) => ({ ...meeting, recap: readRecap(meeting.recap)! })) }
}

const readPosts = rowsLike(emptyPost)
const readDrafts = rowsLike(emptyDraft)

/**
 * The outer record is read first, then its two lists, each by itself. If the posts can't be read
 * they become an empty list, while the queue and the other members are kept.
 */
function readFeed(value: unknown): Feed | undefined {
  const stored = shape(emptyFeed)(value)
  return (
    stored && {
      ...stored,
      posts: readPosts(stored.posts) ?? [],
      queue: readDrafts(stored.queue) ?? [],
    }
  )
}
