import type { Parameters } from '#connectors/call'
import { mailQuery } from '#connectors/mail-asks'
import { repositoriesIn } from '#connectors/repositories'
import { isReadable } from '#connectors/saved-copy'
import { userZone } from '#core/zone'
import { isHour, timesIn } from '#rules/asks/reminder-asks'
import { fewerWords } from '#rules/language/words'
import { oneLine, textOf } from '#rules/text'
import { partsIn } from '#rules/time/calendar'
import { aheadIn, monthAheadIn, periodIn, withoutPeriods } from '#rules/time/periods'
import { dayOfList } from '#schedule/day-of-list'
import { servicesMeant } from '#wishes/services'

/** How each service is asked by somebody who knows only what they want to find, and none of its operations. */
export interface GeneralRead {
  /** By its tile. */
  name: string
  holds: string
  op: string
  /** All that may be meant, whatever it is called. */
  list?(words: string, question: string): Parameters
  /** What holds the words. Each is tried in turn, until something is found. */
  searches?(words: string, question: string): Search[]
  /** Reads one of those that were found. Null where that can't be done. */
  opens?(found: Readonly<Record<string, unknown>>): Opened | null
}

interface Search {
  about: string
  params: Parameters
}

export interface Opened {
  op: string
  inputs: Parameters
  service?: string
}

/** "Booking code Lisbon flight" may stand nowhere as a whole. */
const asQuery =
  (name: string) =>
  (words: string): Search[] =>
    fewerWords(words).map((about) => ({ about, params: { [name]: about } }))

/** "Card payments in December" are mails of those days, and then of any. A model may also write as Gmail searches. */
function inMails(words: string, question: string): Search[] {
  const [zone, about] = [userZone(), oneLine(withoutPeriods(words))]
  const today = partsIn(Date.now(), zone)
  const period = periodIn(words, today) ?? periodIn(question, today)
  if (!period || !about || /\w:\S/.test(words)) return asQuery('q')(words)
  const onDays = fewerWords(about).map((about) => ({ about, params: { q: mailQuery({ about, period }, zone) } }))
  return [...onDays, { about, params: { q: about } }]
}

/** The days that a question names, or else those of the model's words; otherwise all that is coming. */
const daysOf = (words: string, question: string): Parameters => daysIn(question) ?? daysIn(words) ?? {}

/** "When is the parents' evening?" names none, and of several days all are listed. */
function daysIn(text: string): Parameters | null {
  const today = partsIn(Date.now(), userZone())
  const [day, ...others] = timesIn(text).filter((time) => !isHour(time))
  const period = aheadIn(text, today) ?? (day ? null : monthAheadIn(text, today))
  if (period) return { timeMin: period.from, timeMax: `${period.to} 23:59` }
  const span = day && others.length === 0 ? dayOfList(text.slice(day.start, day.end)) : null
  const moment = (at: number) => new Date(at).toISOString()
  return span ? { timeMin: moment(span.from), timeMax: moment(span.to) } : day ? {} : null
}

/** What holds the words, on the days of a question if it names some. */
const inCalendar = (words: string, question: string): Search[] =>
  asQuery('q')(words).map(({ about, params }) => ({ about, params: { ...daysOf(words, question), ...params } }))

/** "What is open in ann/lakes?" is about all of it, and otherwise the user's own are meant. */
function openIssues(words: string, question: string): Parameters {
  const [named] = repositoriesIn(`${words} ${question}`)
  const kind = /pull|\bprs?\b/i.test(question) ? 'pull-request' : 'issue'
  return { q: `is:${kind} is:open ${named ? `repo:${named.owner}/${named.repo}` : 'involves:@me'}` }
}

const inIssues = (words: string, question: string): Search[] =>
  fewerWords(words).map((about) => ({ about, params: { q: `${about} ${openIssues(words, question).q}` } }))

/** What lives in Google Docs is no file that could be fetched. */
function openedInDrive({ id, mimeType }: Readonly<Record<string, unknown>>): Opened | null {
  const app = /^application\/vnd\.google-apps\.(\w+)/.exec(textOf(mimeType))?.[1]
  if (!app) return { op: 'downloadFile', inputs: { id } }
  return app === 'document' && isReadable('gdocs') ? { service: 'gdocs', op: 'getDoc', inputs: { id } } : null
}

/** A new service that holds something of the user's own is a row here. */
export const generalReads: Readonly<Record<string, GeneralRead>> = {
  gcal: { name: 'Google Calendar', holds: 'plans', op: 'listEvents', list: daysOf, searches: inCalendar },
  'outlook-calendar': {
    name: 'Outlook Calendar',
    holds: 'plans',
    op: 'listEvents',
    list: daysOf,
    searches: inCalendar,
  },
  gmail: {
    ...{ name: 'Gmail', holds: 'mail', op: 'searchMessages', searches: inMails },
    opens: ({ threadId: id }) => ({ op: 'getThread', inputs: { id } }),
  },
  'outlook-mail': {
    ...{ name: 'Outlook Mail', holds: 'mail', op: 'searchMessages', searches: asQuery('q') },
    opens: ({ id }) => ({ op: 'getMessage', inputs: { id } }),
  },
  gdrive: {
    ...{ name: 'Google Drive', holds: 'files', op: 'searchFiles', searches: asQuery('q') },
    opens: openedInDrive,
  },
  onedrive: { name: 'OneDrive', holds: 'files', op: 'searchFiles', searches: asQuery('query') },
  dropbox: {
    ...{ name: 'Dropbox', holds: 'files', op: 'searchFiles', searches: asQuery('query') },
    opens: ({ path_lower: path }) => (path ? { op: 'downloadFile', inputs: { path } } : null),
  },
  box: {
    ...{ name: 'Box', holds: 'files', op: 'searchFiles', searches: asQuery('query') },
    opens: ({ id: fileId, type }) => (type === 'folder' ? null : { op: 'downloadFile', inputs: { fileId } }),
  },
  notion: {
    ...{ name: 'Notion', holds: 'notes', op: 'search', searches: asQuery('query') },
    opens: ({ id }) => ({ op: 'getPage', inputs: { id } }),
  },
  github: { name: 'GitHub', holds: 'issues', op: 'searchIssues', list: openIssues, searches: inIssues },
  gtasks: { name: 'Google Tasks', holds: 'tasks', op: 'listTasks', list: () => ({}) },
  todoist: { name: 'Todoist', holds: 'tasks', op: 'listTasks', list: () => ({}) },
}

const there = () => Object.entries(generalReads).filter(([id]) => isReadable(id.replace(/^outlook-.*/, 'outlook')))

/** Those that can be looked into now. */
export const lookedInto = (): GeneralRead[] => there().map(([, read]) => read)

/** Whatever name was told to a model is understood again. "Outlook" alone means its mail and its calendar. */
export function readsNamed(wanted: string): string[] {
  const all = there().map(([id, { name }]) => ({ id, name }))
  const said = wanted.toLowerCase()
  const exact = all.filter(({ id, name }) => [id, name.toLowerCase()].includes(said))
  const named = exact.length > 0 ? exact : all.filter(({ name }) => said && name.toLowerCase().includes(said))
  return named.length > 0 ? named.map(({ id }) => id) : servicesMeant(wanted, all)
}
