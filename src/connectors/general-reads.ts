import type { Parameters } from '#connectors/call'
import { repositoriesIn } from '#connectors/repositories'
import { isReadable } from '#connectors/saved-copy'
import { userZone } from '#core/zone'
import { isHour, timesIn } from '#rules/asks/reminder-asks'
import { partsIn } from '#rules/time/calendar'
import { aheadIn, monthAheadIn } from '#rules/time/periods'
import { dayOfList } from '#schedule/day-of-list'

/** How each service is asked by somebody who knows only what they want to find, and none of its operations. */
interface GeneralRead {
  /** By its tile. */
  name: string
  holds: string
  op: string
  params(words: string, question: string): Parameters
}

const asQuery = (name: string) => (words: string) => ({ [name]: words })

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

/** "What is open in ann/lakes?" is about all of it, and otherwise the user's own are meant. */
function openIssues(words: string, question: string): Parameters {
  const [named] = repositoriesIn(`${words} ${question}`)
  const kind = /pull|\bprs?\b/i.test(question) ? 'pull-request' : 'issue'
  return { q: `is:${kind} is:open ${named ? `repo:${named.owner}/${named.repo}` : 'involves:@me'}` }
}

const files = { holds: 'files', op: 'searchFiles' }

/** A new service that holds something of the user's own is a row here. */
export const generalReads: Readonly<Record<string, GeneralRead>> = {
  gcal: { name: 'Google Calendar', holds: 'plans', op: 'listEvents', params: daysOf },
  'outlook-calendar': { name: 'Outlook Calendar', holds: 'plans', op: 'listEvents', params: daysOf },
  gmail: { name: 'Gmail', holds: 'mail', op: 'searchMessages', params: asQuery('q') },
  'outlook-mail': { name: 'Outlook Mail', holds: 'mail', op: 'searchMessages', params: asQuery('q') },
  gdrive: { name: 'Google Drive', ...files, params: asQuery('q') },
  onedrive: { name: 'OneDrive', ...files, params: asQuery('query') },
  dropbox: { name: 'Dropbox', ...files, params: asQuery('query') },
  box: { name: 'Box', ...files, params: asQuery('query') },
  notion: { name: 'Notion', holds: 'notes', op: 'search', params: asQuery('query') },
  github: {
    ...{ name: 'GitHub', holds: 'issues', op: 'searchIssues' },
    params: openIssues,
  },
  gtasks: { name: 'Google Tasks', holds: 'tasks', op: 'listTasks', params: () => ({}) },
  todoist: { name: 'Todoist', holds: 'tasks', op: 'listTasks', params: () => ({}) },
}

/** Those that can be looked into now. */
export const lookedInto = (): GeneralRead[] =>
  Object.entries(generalReads).flatMap(([id, read]) => (isReadable(id.replace(/^outlook-.*/, 'outlook')) ? read : []))
