import { isOnlyHere } from '#builder/delivery/only-here'
import type { BuildJob } from '#builder/job/job-record'
import { FAIL_REASON20 } from '#builder/job/job-status'
import type { Chat, LibraryPreferences } from '#core/records'
import { state } from '#core/state'
import { fmtBytes } from '#files/byte-size'
import type { ListedFile } from '#files/store'
import { textOfFile } from '#library/file-texts'
import { dayInWords, todayKey104 } from '#memory/log/days'
import { besideTitle, liveNotes, titleOf } from '#memory/notes/notes'
import { courseFields } from '#memory/notes/study'
import { line } from '#memory/record-list'
import { isInFlightJobStatus1, isUnfinishedJobStatus } from '#rules/builds/job-states'
import { begunLarge, cut, listInLine, oneLine, shorten, textOf } from '#rules/text'
import { fmtDur } from '#rules/time/durations'

declare module '#core/records' {
  interface LibraryPreferences {
    sort?: string
    /** Unless somebody has chosen, a phone shows a list and a desk a grid. */
    view?: 'grid' | 'list'
    /** Only what came by itself is shown. */
    sys121?: boolean
    /** When each was last opened. */
    opened105?: Record<string, number>
  }
}

export type Kind = keyof typeof kindNames

/** Where an entry lives: before the colon in its id. */
export type Place = Exclude<Kind, 'media' | 'document'> | 'made'

export interface LibraryEntry {
  /** "note:" and the id of the note. */
  id: string
  kind: Kind
  title: string
  /** When it was made or last written to. */
  at: number
  /** For those that are shown. */
  about(): string
  /** What it says: the search looks through it. */
  text(): string
  /** The address of a picture of it, where there is one already. */
  picture?: string
}

/** In the order in which they are offered. */
export const kindNames = {
  build: ['App', 'Apps'],
  media: ['Media', 'Media'],
  document: ['Document', 'Documents'],
  file: ['File', 'Files'],
  note: ['Note', 'Notes'],
  goal: ['Goal', 'Goals'],
  task: ['Task', 'Tasks'],
  idea: ['Idea', 'Ideas'],
  meeting: ['Meeting', 'Meetings'],
  course: ['Course', 'Courses'],
  project: ['Project', 'Projects'],
} as const satisfies Record<string, readonly [one: string, many: string]>

/** A transcript may be as long as a book, and is looked through at each letter. */
const longestText = 20_000

interface More {
  at?: number | undefined
  about(): string
  text?(): string | undefined
  picture?: string
}

export function entry(kind: Kind, id: string, name: string, { at, about, text, picture }: More): LibraryEntry {
  const title = name.trim() || 'Untitled'
  return {
    ...{ id, kind, title, at: at || 0 },
    about() {
      const said = about()
      // What has no title of its own is called by its words.
      return said === title ? '' : said
    },
    text: () => cut(text?.() ?? '', longestText),
    ...(picture && { picture }),
  }
}

const short = (text: string) => shorten(listInLine(cut(text, 400)), 120)

/** Everything there is, wherever it lives. Only what the list is sorted by is worked out at once. */
export function keptEntries(files: readonly ListedFile[]): LibraryEntry[] {
  const { goals104, tracked104, ideas105, meetings105, studyShelf91, notes74 } = state
  return [
    ...buildEntries(),
    ...fileEntries(files),
    ...madeEntries(),
    ...liveNotes(notes74).map((note) =>
      entry('note', `note:${note.id}`, titleOf(note), {
        at: note.at,
        about: () => (note.isSecret ? '' : short(besideTitle(note))),
        text: () => note.text,
      }),
    ),
    ...goals104.list
      .filter(({ parentId }) => !parentId)
      .map(({ id, title, updatedAt: at, status, timeframe, description }) =>
        entry('goal', `goal:${id}`, title, {
          at,
          about: () => line(status === 'active' ? 'active' : 'done', timeframe && `by ${dayInWords(timeframe)}`),
          text: () => description,
        }),
      ),
    ...tracked104.list.map(({ id, title, updatedAt: at, status, due, nextAction }) =>
      entry('task', `task:${id}`, title, {
        at,
        about: () => line(status, due && `due ${dayInWords(due)}`),
        text: () => nextAction,
      }),
    ),
    ...ideas105.list.map(({ id, title, createdAt: at, body }) =>
      entry('idea', `idea:${id}`, title, { at, about: () => short(body), text: () => body }),
    ),
    ...meetings105.list.map(({ id, title, createdAt: at, date, transcript }) =>
      entry('meeting', `meeting:${id}`, title, {
        at,
        about: () => (date === todayKey104(at) ? '' : dayInWords(date)),
        text: () => transcript,
      }),
    ),
    ...studyShelf91.courses.map((course) =>
      entry('course', `course:${course.id}`, course.name, {
        at: timeIn(course.id),
        about: () => short(course.notes),
        text: () => courseFields.map((field) => course[field]).join('\n'),
      }),
    ),
  ]
}

/** Of a record that notes no time, its id tells when it was made. */
function timeIn(id: string): number {
  const at = Number.parseInt(id.split('-')[1] ?? '', 36)
  return at > 0 && at < Date.now() ? at : 0
}

/** What a build is at, where that isn't plain. */
const stages: Readonly<Record<string, string>> = {
  ...{ planning: 'being planned', building: 'being built', verifying: 'being tried out', paused: 'paused' },
  ...{ incomplete: 'not finished', partial: 'not finished', error: 'not finished', 'gate-blocked': 'needs a look' },
}

/** Finished builds, and those that are on their way or have stopped, each once. */
function buildEntries(): LibraryEntry[] {
  const live = new Map(
    Object.values(state.chats).flatMap((chat) => (chat.buildJob?.jobId20 ? [[chat.buildJob.jobId20, chat]] : [])),
  )
  const finished = state.jobShelf20.map((record) => {
    const { id, name, at, files, workerUrl, nodeUrl } = record
    const job = live.get(id ?? '')?.buildJob
    const versions = job?.versions116?.length ?? record.versions116 ?? 0
    return entry('build', `build:${id}`, begunLarge(name || 'App'), {
      at,
      about: () =>
        line(
          job && progressOf(job),
          [workerUrl, nodeUrl].some((page) => page && !isOnlyHere(page)) && 'online',
          versions > 1 && `${versions} versions`,
          job && timeOf(job),
        ),
      text: () => files.join('\n'),
    })
  })
  const known = new Set(finished.map(({ id }) => id))
  const others = Array.from(live.values()).flatMap((chat) => {
    const { buildJob: job } = chat
    const isThere = job && !job.hiddenFromChat20 && (stages[job.status ?? ''] || hasFiles(job))
    return isThere && !known.has(`build:${job.jobId20}`) ? [ofJob(chat, job)] : []
  })
  return [...others, ...finished]
}

/** What it is at, and what has stopped it. */
function progressOf({ status = '', failures20, stoppedParts116 = [], activity }: BuildJob): string {
  const failure = isUnfinishedJobStatus(status) ? failures20?.at(-1) : undefined
  const quiet = isInFlightJobStatus1(status) ? Date.now() - (activity?.at(-1)?.t ?? Date.now()) : 0
  return line(
    stages[status],
    failure && FAIL_REASON20[failure.code],
    stoppedParts116.length > 0 &&
      `${stoppedParts116.length} ${stoppedParts116.length === 1 ? 'part' : 'parts'} stopped`,
    quiet > 5000 && `idle ${fmtDur(quiet)}`,
  )
}

const timeOf = ({ startedAt = 0, finishedAt }: BuildJob) =>
  startedAt && finishedAt && finishedAt > startedAt ? `took ${fmtDur(finishedAt - startedAt)}` : ''

const hasFiles = ({ files }: BuildJob) => files !== undefined && Object.keys(files).length > 0

function ofJob(chat: Chat, job: BuildJob): LibraryEntry {
  const { jobId20, projectName, files = {}, updatedAt20, finishedAt, startedAt } = job
  const at = Math.max(updatedAt20 ?? 0, finishedAt ?? 0, startedAt ?? 0) || chat.updated
  return entry('build', `build:${jobId20}`, begunLarge(projectName || chat.title), {
    at,
    about: () => progressOf(job),
    text: () => Object.keys(files).join('\n'),
  })
}

/** Pictures and videos that were made here. */
function madeEntries(): LibraryEntry[] {
  return state.genRuns136.list.flatMap(({ prompt, createdAt: at, modelLabel, rows, isTemporary }) =>
    rows.flatMap(({ id, status, url: picture }) =>
      // Nothing of a temporary chat is kept.
      status === 'completed' && picture && !isTemporary
        ? entry('media', `made:${id}`, shorten(oneLine(prompt), 80), {
            ...{ at, picture, text: () => prompt },
            about: () => line('Made here', modelLabel),
          })
        : [],
    ),
  )
}

const documents = /\.(?:docx?|xlsx?|pptx?|pdf|txt|md|rtf|od[tsp])$/i
const documentTypes = /word|spreadsheet|presentation|pdf|text\/plain|markdown/i

/** Which kind a stored file is of, by its name and type. */
export function docKind105(name: string, type: string): 'document' | 'file' {
  return documents.test(name) || documentTypes.test(type) ? 'document' : 'file'
}

function fileEntries(files: readonly ListedFile[]): LibraryEntry[] {
  /** Each change of a file is one more of the same name: then their hours tell them apart. Only what is shown asks. */
  const hasCopies = (name: string) => {
    const copied = copiedIn.get(files) ?? namesOfMany(files)
    copiedIn.set(files, copied)
    return copied.has(name)
  }
  return files.map(({ id, name, type, size, isWhole, ts: at }) => {
    // Nobody would look for five words behind "50 MB".
    const isHeard = !isWhole && /^(?:video|audio)\//.test(type)
    const kind = /^(?:image|video|audio)\//.test(type) ? 'media' : docKind105(name, type)
    return entry(kind, `file:${id}`, textOf(name) || 'File', {
      at,
      about: () =>
        line(isHeard ? 'only its words are kept' : size > 0 && fmtBytes(size), hasCopies(name) && hour.format(at)),
      text: () => textOfFile(id),
    })
  })
}

const copiedIn = new WeakMap<readonly ListedFile[], Set<string>>()

function namesOfMany(files: readonly ListedFile[]): Set<string> {
  const known = new Set<string>()
  const many = new Set<string>()
  for (const { name } of files) {
    if (known.has(name)) many.add(name)
    known.add(name)
  }
  return many
}

const hour = new Intl.DateTimeFormat(undefined, { timeStyle: 'short' })

/** The one that was opened or changed last comes first, unless the titles are to be in order. */
export function sortEntries105(
  entries: readonly LibraryEntry[],
  { sort, opened105 = {} }: LibraryPreferences,
): LibraryEntry[] {
  if (sort === 'title') return entries.toSorted((one, other) => inOrder.compare(one.title, other.title))
  const last = ({ id, at }: LibraryEntry) => Math.max(at, (sort !== 'created' && openedAt(opened105, id)) || 0)
  return entries
    .map((entry) => [last(entry), entry] as const)
    .sort(([one], [other]) => other - one)
    .map(([, entry]) => entry)
}

/** Made once: for each pair of titles anew, thousands of them would take a second. */
const inOrder = new Intl.Collator(undefined, { numeric: true })

const openedAt = (opened: Record<string, number>, id: string) => (Object.hasOwn(opened, id) ? Number(opened[id]) : 0)
