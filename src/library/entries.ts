import type { LibraryPreferences } from '#core/records'
import { state } from '#core/state'
import { fmtBytes } from '#files/byte-size'
import type { ListedFile } from '#files/store'
import { dayInWords, todayKey104 } from '#memory/days'
import { liveNotes, titleOf } from '#memory/notes'
import { line } from '#memory/record-list'
import { courseFields } from '#memory/study'
import { cut, oneLine, shorten } from '#rules/text'

declare module '#core/records' {
  interface LibraryPreferences {
    sort?: string
    /** When each was last opened. */
    opened105?: Record<string, number>
  }
}

/** Everything that is kept, wherever it lives. Nothing here is a copy: each entry leads to its own place. */

export type Kind = 'build' | 'document' | 'media' | 'file' | 'note' | 'goal' | 'task' | 'idea' | 'meeting' | 'course'

export interface LibraryEntry {
  /** "note:" and the id of the note. */
  id: string
  kind: Kind
  title: string
  about: string
  /** When it was made or last written to. */
  at: number
  /** What the search looks through. */
  text: string
}

export const kindNames: Readonly<Record<Kind, string>> = {
  build: 'Builds',
  document: 'Documents',
  media: 'Media',
  file: 'Files',
  note: 'Notes',
  goal: 'Goals',
  task: 'Tasks',
  idea: 'Ideas',
  meeting: 'Meetings',
  course: 'Courses',
}

/** A transcript may be as long as a book, and is looked through at each letter. */
const longestText = 20_000

function entry(kind: Kind, id: string, title: string, at: number | undefined, about: string, text = ''): LibraryEntry {
  const name = title.trim() || 'Untitled'
  // What has no title of its own is called by its words.
  const more = about === name ? '' : about
  return {
    id: `${kind}:${id}`,
    kind,
    title: name,
    about: more,
    at: at || 0,
    text: `${name}\n${cut(text, longestText)}`,
  }
}

const short = (text: string) => shorten(oneLine(text.replace(/^[-*] /gm, '')), 120)

export function keptEntries(files: readonly ListedFile[]): LibraryEntry[] {
  const { goals104, tracked104, ideas105, meetings105, studyShelf91, jobShelf20, notes74 } = state
  return [
    ...(jobShelf20 as { id?: string; name?: string; at?: number }[]).map(({ id = '', name = 'Build', at }) =>
      entry('build', id, name, at, 'Finished build'),
    ),
    ...files.map(ofFile),
    ...liveNotes(notes74).map((note) => entry('note', note.id, titleOf(note), note.at, short(note.text), note.text)),
    ...goals104.list
      .filter(({ parentId }) => !parentId)
      .map(({ id, title, updatedAt, status, timeframe, description }) => {
        const about = line(status === 'active' ? 'active' : 'done', timeframe && `by ${dayInWords(timeframe)}`)
        return entry('goal', id, title, updatedAt, about, description)
      }),
    ...tracked104.list.map(({ id, title, updatedAt, status, due, nextAction }) =>
      entry('task', id, title, updatedAt, line(status, due && `due ${dayInWords(due)}`), nextAction),
    ),
    ...ideas105.list.map(({ id, title, createdAt, body }) => entry('idea', id, title, createdAt, short(body), body)),
    ...meetings105.list.map(({ id, title, createdAt, date, transcript }) =>
      entry('meeting', id, title, createdAt, date === todayKey104(createdAt) ? '' : dayInWords(date), transcript),
    ),
    ...studyShelf91.courses.map((course) => {
      const text = courseFields.map((field) => course[field]).join('\n')
      return entry('course', course.id, course.name, timeIn(course.id), short(course.notes), text)
    }),
  ]
}

/** Of a record that notes no time, its id tells when it was made. */
function timeIn(id: string): number {
  const at = Number.parseInt(id.split('-')[1] ?? '', 36)
  return at > 0 && at < Date.now() ? at : 0
}

const documents = /\.(?:docx?|xlsx?|pptx?|pdf|txt|md|rtf|od[tsp])$/i
const documentTypes = /word|spreadsheet|presentation|pdf|text\/plain|markdown/i

function ofFile({ id, name, type, size, ts }: ListedFile): LibraryEntry {
  const isMedia = /^(?:image|video|audio)\//.test(type)
  const isDocument = documents.test(name) || documentTypes.test(type)
  const kind = isMedia ? 'media' : isDocument ? 'document' : 'file'
  return entry(kind, id, name || 'File', ts, size > 0 ? fmtBytes(size) : '')
}

const isStoredFile = (kind: string) => kind === 'document' || kind === 'media' || kind === 'file'

/** The id in the file store; nothing for what is no file. */
export function fileIdOf(entryId: string): string {
  const [kind = '', ...rest] = entryId.split(':')
  return isStoredFile(kind) ? rest.join(':') : ''
}

/** The one that was opened or changed last comes first, unless the titles are to be in order. */
export function sortEntries105(entries: readonly LibraryEntry[], { sort, opened105 = {} }: LibraryPreferences) {
  if (sort === 'title') return entries.toSorted((one, other) => one.title.localeCompare(other.title))
  const last = ({ id, at }: LibraryEntry) => Math.max(at, (sort !== 'created' && openedAt(opened105, id)) || 0)
  return entries.toSorted((one, other) => last(other) - last(one))
}

const openedAt = (opened: Record<string, number>, id: string) => (Object.hasOwn(opened, id) ? Number(opened[id]) : 0)
