import { commitLine } from '#connectors/commit-in-lines'
import { timeOfEvent, unansweredFrom } from '#connectors/invitations'
import { fieldsOf, searchedNote } from '#connectors/result-for-people'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/**
 * What a model needs besides the lines that people get below a button: when an event ends and who is there, and of a
 * commit what it did. Nothing where those lines say it all.
 */
const shapes: readonly ((result: Readonly<Record<string, unknown>>) => string | undefined)[] = [
  ({ items, incomplete_results: isMore }) => {
    const events = Array.isArray(items) ? items.map(recordOf) : []
    return events.some(({ start, end }) => isRecord(start) && isRecord(end))
      ? listedUp(events, eventLine, 0, isMore === true)
      : undefined
  },
  ({ records, total_count: total, incomplete_results: isMore }) =>
    Array.isArray(records) && records.length > 0
      ? listedUp(records.map(recordOf), fieldsOf, Number(total), isMore === true)
      : undefined,
  ({ items, total_count: total, incomplete_results: isMore }) => {
    const found = Array.isArray(items) ? items.map(recordOf) : []
    return found.some(({ html_url }) => issue.test(textOf(html_url)))
      ? listedUp(found, issueLine, Number(total), isMore === true)
      : undefined
  },
  ({ start, end, ...event }) => (isRecord(start) && isRecord(end) ? eventLine({ ...event, start, end }) : undefined),
  ({ commits }) => (Array.isArray(commits) ? listedUp(commits.map(recordOf), commitLine) : undefined),
]

const issue = /^https:\/\/github\.com\/([^/]+\/[^/]+)\/(?:issues|pull)\/(\d+)$/

/** "The oven is off — ann/bakery-site #7", or nobody could count those of one repository. */
function issueLine({ title, html_url, state }: Record<string, unknown>): string {
  const [, place = '', number = ''] = issue.exec(textOf(html_url)) ?? []
  return [textOf(title), number && `${place} #${number}`, textOf(state)].filter(Boolean).join(' — ')
}

const mostListed = 30

const listedUp = (
  all: readonly Record<string, unknown>[],
  lineOf: (one: Record<string, unknown>) => string,
  total = 0,
  isMore = false,
) => {
  const shown = all.slice(0, mostListed)
  const note = cutNote(shown.length, Math.max(total || 0, all.length), isMore)
  return [...shown.map((one) => `• ${lineOf(one)}`), note].filter(Boolean).join('\n')
}

/** Whoever counts the lines has to know that there are more. */
function cutNote(shown: number, all: number, isMore = false): string {
  if (all > shown) return `(showing the first ${shown} of ${all}${isMore ? ' or more' : ''})`
  return isMore ? `(showing the first ${shown}, and there may be more)` : ''
}

/** What a service lists: an answer is the list itself, or has it under a name. */
export function entriesIn(result: unknown): readonly unknown[] {
  const list = Array.isArray(result) ? result : Object.values(recordOf(result)).find(Array.isArray)
  return (list as unknown[] | undefined) ?? []
}

/** Whether a model sees all that there is. */
export function isWhole(result: unknown): boolean {
  const { total_count: total, incomplete_results: isMore } = recordOf(result)
  const count = entriesIn(result).length
  return isMore !== true && count <= mostListed && !(Number(total) > count)
}

/** The same answer with the beginning of its list, which then says that it goes on. */
export function firstOf(result: unknown, most: number): unknown {
  const entries = entriesIn(result)
  if (entries.length <= most) return result
  const cut = withEntries(result, entries.slice(0, most))
  return Array.isArray(cut) ? cut : { ...recordOf(cut), incomplete_results: true }
}

/** The same answer, with those that are meant at the top of its list. */
export function foremost(result: unknown, isMeant: (entry: Record<string, unknown>) => boolean): unknown {
  const entries = entriesIn(result)
  const meant = entries.filter((entry) => isMeant(recordOf(entry)))
  return withEntries(result, [...meant, ...entries.filter((entry) => !meant.includes(entry))])
}

function withEntries(result: unknown, entries: readonly unknown[]): unknown {
  if (Array.isArray(result)) return entries
  const before = entriesIn(result)
  const parts = Object.entries(recordOf(result)).map(([name, value]) => [name, value === before ? entries : value])
  return Object.fromEntries(parts)
}

/** A silent calendar may hold the one thing that nobody should miss. */
function unreadNote(result: unknown): string {
  const places = listOf(recordOf(result).unread).map((place) => `“${textOf(place)}”`)
  const names = places.join(' and ')
  return names && `(${names} could not be read just now. Tell the user so, and never that nothing is planned.)`
}

/**
 * The same answer with one entry for all the days on which something comes again: a daily stand-up would fill a month, and
 * hide what else is in it.
 */
export function oncePerSeries(result: unknown): unknown {
  const { items } = recordOf(result)
  if (!Array.isArray(items) || !items.some((item) => recordOf(item).recurringEventId)) return result
  const series = new Map<string, string[]>()
  const first = items.map(recordOf).flatMap((event) => {
    const at = startOf(event)
    // One that was put off to another hour stands by itself.
    const id = event.recurringEventId ? `${textOf(event.recurringEventId)} ${at.slice(11)}` : ''
    const days = series.get(id)
    if (days) {
      days.push(at.slice(0, 10))
      return []
    }
    const againOn: string[] = []
    if (id) series.set(id, againOn)
    return [{ ...event, againOn }]
  })
  return { ...recordOf(result), items: first }
}

const startOf = ({ start }: Record<string, unknown>) => textOf(recordOf(start).dateTime ?? recordOf(start).date)
const mostDays = 8

/** "also on 2027-01-05, 2027-01-12 and 9 more days until 2027-03-16" */
function daysAgain(days: readonly string[]): string {
  const more = days.length > mostDays ? ` and ${days.length - mostDays} more days until ${days.at(-1)}` : ''
  return days.length > 0 ? `also on ${days.slice(0, mostDays).join(', ')}${more}` : ''
}

/** "Budget review — Friday 2027-01-01, 10:30 to 11:30 — with Ben Carter" */
function eventLine(event: Record<string, unknown>): string {
  const { againOn, summary, start, end, attendees, recurringEventId, status, within } = event
  const inviter = unansweredFrom(event)
  const [from, to] = [start, end].map(timeOfEvent) as [string, string]
  const isDay = from.length === 10
  // Calendars end a whole day where the next one begins.
  const last = isDay && Date.parse(to) ? new Date(Date.parse(to) - 86_400_000).toISOString().slice(0, 10) : to
  const until = isDay ? (last > from ? ` to ${last}` : ', all day') : ` to ${last.replace(`${from.slice(0, 10)} `, '')}`
  const guests = listOf(attendees)
    .map((one) => ({ ...recordOf(one), ...recordOf(recordOf(one).emailAddress) }) as Record<string, unknown>)
    .filter(({ self }) => self !== true)
    .map(({ displayName, name, email, address }) => textOf(displayName || name || email || address))
  return [
    textOf(summary) || 'Busy',
    `${weekdayIn(from)} ${from.replace(' ', ', ')}${to && until}`,
    guests.length > 0 && `with ${guests.slice(0, 10).join(', ')}`,
    recordOf(within).name && `in the calendar “${textOf(recordOf(within).name)}”`,
    recurringEventId && (daysAgain(listOf(againOn).map(textOf)) || 'repeated'),
    status === 'tentative' && 'not settled yet',
    inviter && `only an invitation by ${inviter}, which the user has not answered`,
  ]
    .filter(Boolean)
    .join(' — ')
}

const weekdayIn = (day: string) =>
  Date.parse(day.slice(0, 10))
    ? new Intl.DateTimeFormat('en', { weekday: 'long', timeZone: 'UTC' }).format(Date.parse(day.slice(0, 10)))
    : ''

/** What a model reads of an answer, where people get these lines. */
export function linesForModel(result: unknown, lines: string): string {
  const own = isRecord(result) ? shapes.map((shape) => shape(result)).find((text) => text !== undefined) : undefined
  const { total_count: total, incomplete_results: isMore } = recordOf(result)
  const shown = lines.split('\n').filter((line) => line.startsWith('• ')).length
  const all = Math.max(Number(total) || 0, entriesIn(result).length)
  const note = !own && shown > 0 ? cutNote(shown, all, isMore === true) : ''
  const found = own || (lines === '[]' ? 'Nothing was found.' : lines)
  const searched = searchedNote(result) && `(${searchedNote(result)} Tell the user so.)`
  return [found, note, searched, unreadNote(result)].filter(Boolean).join('\n')
}
