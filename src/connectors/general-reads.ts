import type { Parameters } from '#connectors/ask-service'
import { daysOf, inCalendar, mayBeLongAgo, type Search, searchesFor } from '#connectors/calendar-days'
import { fewerWords } from '#connectors/fewer-words'
import { fewerInMail, mailQuery } from '#connectors/mail-asks'
import { permissionValue } from '#connectors/may-do'
import { moduleWith, serviceTile112 } from '#connectors/operation-tables'
import { connectorRecord } from '#connectors/records'
import { repositoriesIn } from '#connectors/repositories'
import { isReadable } from '#connectors/saved-copy'
import { userZone } from '#core/zone'
import { wordsOf103 } from '#rules/language/words'
import { escapePattern } from '#rules/phrases'
import { serviceName } from '#rules/services'
import { textOf } from '#rules/text'
import { partsIn } from '#rules/time/calendar'
import { periodIn, withoutPeriods } from '#rules/time/periods'
import { is, type Mark, said } from '#wishes/said'
import { servicesMeant } from '#wishes/services'

/** How each service is asked by somebody who knows only what they want to find, and none of its operations. */
export interface GeneralRead {
  /** By its tile. */
  name: string
  holds: string
  op: string
  /** All that may be meant, whatever it is called. */
  list?(words: string, question: string): Parameters
  /** The list can't hold what is asked for, however little is on it. */
  isShort?(words: string, question: string): boolean
  /** What holds the words. Each is tried in turn, until something is found. */
  searches?(words: string, question: string): Search[]
  /** What came last, for when nothing holds the words: a parcel may be called "your shipment" there. */
  latest?: Parameters
  /** Reads one of those that were found. Null where that can't be done. */
  opens?(found: Readonly<Record<string, unknown>>): Opened | null
}

export interface Opened {
  op: string
  inputs: Parameters
  service?: string
}

const asQuery = (name: string) => (words: string) => searchesFor(words, name)

/** "Card payments in December" are mails of those days, and then of any. A model may also write as a mailbox searches. */
function inMails(words: string, question: string): Search[] {
  const [zone, about] = [userZone(), besidesPeriods(words)]
  const today = partsIn(Date.now(), zone)
  const period = periodIn(words, today) ?? periodIn(question, today)
  if (!period || !about || /\w:\S/.test(words)) return inOtherWords(words)
  const onDays = fewerWords(about).map((about) => ({ about, params: { q: mailQuery({ about, period }, zone) } }))
  return [...onDays, { about, params: { q: about } }]
}

/** As they were written: a name is known by its capital. */
function besidesPeriods(words: string): string {
  const left = new Set(wordsOf103(withoutPeriods(words)))
  return words
    .split(/\s+/)
    .filter((word) => wordsOf103(word).some((one) => left.has(one)))
    .join(' ')
}

/** Whoever wrote it may have called it something else. */
function inOtherWords(words: string): Search[] {
  const [sender] = /(?<!\S)from:(?:"[^"]*"|\([^)]*\)|\S+)/i.exec(words) ?? []
  const tries = [...fewerInMail(words), ...(sender ? [{ about: sender, q: sender }] : [])]
  return tries.map(({ q }) => ({ about: q, params: { q } }))
}

const calendar = { holds: 'plans', op: 'listEvents', list: daysOf, searches: inCalendar, isShort: mayBeLongAgo }

const ofMine = 'involves:@me'

/** "What is open in ann/lakes?" is about all of it, and otherwise the user's own are meant. */
function openIssues(words: string, question: string): Parameters {
  const [named] = repositoriesIn(`${words} ${question}`)
  const kind = /pull|\bprs?\b/i.test(question) ? 'pull-request' : 'issue'
  return { q: `is:${kind} is:open ${named ? `repo:${named.owner}/${named.repo}` : ofMine}` }
}

/** What an issue is about, without the words that say which are meant: "open issues" names nothing that one would hold. */
const issueWords = (words: string): string =>
  said(words.replace(/\S+[:/]\S+/g, ' '))
    .pieces.filter((piece) => !is(piece, ...ofIssues))
    .map(({ text }) => text)
    .join(' ')

const ofIssues: readonly Mark[] = [
  ...(['repo', 'ticket', 'open', 'newly', 'last', 'all', 'own', 'little', 'it', 'asks', 'show', 'whatever'] as const),
  ...(['when', 'time', 'end'] as const),
]

/** Others may have written it in the user's own repositories, and it may be settled by now: each line says so. */
function inIssues(words: string, question: string): Search[] {
  const about = issueWords(words)
  if (!about) return []
  const [kind, , place] = textOf(openIssues(words, question).q).split(' ')
  const places = place === ofMine ? [ofMine, 'user:@me'] : [place]
  return fewerWords(about).flatMap((about) =>
    places.map((place) => ({ about, params: { q: `${about} ${kind} ${place}` } })),
  )
}

/** What lives in Google Docs is no file that could be fetched, which whoever isn't connected there is told. */
function openedInDrive({ id, mimeType }: Readonly<Record<string, unknown>>): Opened | null {
  const app = /^application\/vnd\.google-apps\.(\w+)/.exec(textOf(mimeType))?.[1]
  if (app === 'folder') return null
  const isThere = app === 'document' && isReadable('gdocs')
  return isThere ? { service: 'gdocs', op: 'getDoc', inputs: { id } } : { op: 'downloadFile', inputs: { id } }
}

/** A new service that holds something of the user's own is a row here. */
const reads: Readonly<Record<string, Omit<GeneralRead, 'name'>>> = {
  gcal: calendar,
  'outlook-calendar': calendar,
  gmail: {
    ...{ holds: 'mail', op: 'searchMessages', searches: inMails },
    latest: { q: 'in:inbox' },
    opens: ({ threadId: id }) => ({ op: 'getThread', inputs: { id } }),
  },
  'outlook-mail': {
    ...{ holds: 'mail', op: 'searchMessages', searches: inOtherWords },
    latest: {},
    opens: ({ id }) => ({ op: 'getMessage', inputs: { id } }),
  },
  gdrive: {
    ...{ holds: 'files', op: 'searchFiles', searches: asQuery('q') },
    opens: openedInDrive,
  },
  onedrive: { holds: 'files', op: 'searchFiles', searches: asQuery('query') },
  dropbox: {
    ...{ holds: 'files', op: 'searchFiles', searches: asQuery('query') },
    opens: ({ path_lower: path }) => (path ? { op: 'downloadFile', inputs: { path } } : null),
  },
  box: {
    ...{ holds: 'files', op: 'searchFiles', searches: asQuery('query') },
    opens: ({ id: fileId, type }) => (type === 'folder' ? null : { op: 'downloadFile', inputs: { fileId } }),
  },
  notion: {
    ...{ holds: 'notes', op: 'search', searches: asQuery('query') },
    opens: ({ id }) => ({ op: 'getPage', inputs: { id } }),
  },
  github: {
    ...{ holds: 'issues', op: 'searchIssues', list: openIssues, searches: inIssues },
    isShort: (words) => issueWords(words) !== '',
  },
  gtasks: { holds: 'tasks', op: 'listTasks', list: () => ({}) },
  todoist: { holds: 'tasks', op: 'listTasks', list: () => ({}) },
  asana: { holds: 'tasks', op: 'listTasks', list: () => ({ limit: 100 }) },
  linear: { holds: 'tasks', op: 'listMyIssues', list: () => ({ limit: 100 }) },
}

export const generalReads: Readonly<Record<string, GeneralRead>> = Object.fromEntries(
  Object.entries(reads).map(([id, read]) => [id, { name: serviceName(id), ...read }]),
)

/** It may be read without a question, also by a model that nobody has told to look there. */
export function mayReadUnasked(id: string): boolean {
  const { op } = generalReads[id] ?? {}
  const spec = op && moduleWith(id, op)?.opSpec(id, op)
  return spec ? permissionValue(connectorRecord(serviceTile112(id) || id), spec.perm) === 'allow' : false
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

/**
 * Who has two calendars or mailboxes says in neither question which is meant, and a model names the first of them: all that
 * hold the same are looked into, unless the user has named one.
 */
export function readsMeant(wanted: string, question: string): string[] {
  const [ids, all] = [readsNamed(wanted), there()]
  const isNamed = ({ name }: GeneralRead) =>
    new RegExp(`(?<!\\w)${escapePattern(name.replace(/^(?!Google)(\\w+) .*/, '$1'))}(?!\\w)`, 'i').test(question)
  const holds = ids.map((id) => generalReads[id]!.holds)
  if (all.some(([, read]) => isNamed(read))) return ids
  return [...ids, ...all.flatMap(([id, read]) => (holds.includes(read.holds) && !ids.includes(id) ? [id] : []))]
}
