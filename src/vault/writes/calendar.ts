/*
 * Describes how calendar events are added, changed and deleted, and how the outcome is proved and
 * told. `prepare` comes first: it rewrites the times in `values` and, for an existing event, looks
 * it up and stores its id and name there. The target line and the closing sentences read those
 * same values.
 */
import { dayWordsOf, momentOf } from '#core/when'
import { userZone } from '#core/zone'
import { nearestTime } from '#rules/asks/reminder-asks'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { instantIn, wallTimeOf } from '#rules/time/calendar'
import { ruleArgumentsOf } from '#rules/time/spoken-time'
import { writeErrorLine127 } from '#vault/writes/lines'
import { thingsNamed, whichOne } from '#vault/writes/named'
import type { Changes, Write } from '#vault/writes/row'

/**
 * There is no anchor at the end, so a time with seconds or a zone behind it also passes unchanged.
 */
const asTyped = /^\d{4}-\d\d-\d\d(?:[T ]\d\d:\d\d)?/

/** Also where a model has only written "tomorrow 3pm". Without an hour it's the whole day. */
export function asCalendarsTake(value: unknown): string {
  const text = textOf(value).trim()
  if (!text || asTyped.test(text)) return text
  const { time } = nearestTime(text) ?? {}
  const at = time && textOf([ruleArgumentsOf(time, Date.now(), userZone())?.at].flat()[0])
  // “tomorrow 3pm” keeps 16 characters, as in “2031-05-06T15:00”, and “tomorrow” only the 10 of
  // the date. Text without a readable time becomes empty.
  return at ? at.slice(0, time.said.clock || time.said.fromNow ? 16 : 10) : ''
}

function inWords(start: string): string {
  const time = wallTimeOf(start)
  // Only what follows the minutes is tested: “2031-05-06T15:00+02:00” leaves “+02:00”, so it is
  // returned as it stands and not read as a time in the user's zone.
  const isMoment = /(?:Z|[+-]\d\d:?\d\d)$/.test(start.slice(16))
  if (!time || isMoment) return start
  return (start.length > 10 ? momentOf : dayWordsOf)(instantIn(time, userZone()))
}

/** The one that is meant, by its name. */
async function find({ values, read, service }: Write): Promise<string | undefined> {
  // At this point `eventId` holds the name the event was called by. A returned text tells why no
  // single event was settled on.
  const name = textOf(values.eventId).trim()
  if (!name) return undefined
  const { ok, result, error, detail } = await read('listEvents', { q: name })
  if (!ok) return writeErrorLine127(error, detail)
  const events = listOf(recordOf(result).items)
    .map(recordOf)
    .map(({ id, summary }) => ({ id: textOf(id), name: textOf(summary) }))
  // For `gcal` a lone hit is taken even if its title doesn't match the name, and several lead to a
  // question. Elsewhere only matching names count.
  const named = thingsNamed(events, name)
  // Google has looked for the words, and Outlook lists all that is coming.
  const found = named.length > 0 || service !== 'gcal' ? named : events
  const [event, ...others] = found
  if (!event) return `I found no event called “${name}” in your calendar.`
  if (others.length > 0) return whichOne('event', name, found)
  // The id replaces the name, so a second run would search for the id. `called` keeps the title
  // for the sentences.
  values.eventId = event.id
  values.called = event.name
  return undefined
}

const isNew = ({ op }: Write) => op === 'createEvent'
const titleOf = (write: Write) => textOf(isNew(write) ? write.values.title : write.values.called)

export const gcal: Changes = {
  rows: {
    createEvent: {
      name: 'Add an event',
      proof: { kind: 'match', op: 'listEvents', field: 'summary', value: 'title' },
      lookFor: { op: 'listEvents', field: 'summary', value: 'title' },
      done: (write) => `Done — “${titleOf(write)}” is in your calendar, ${inWords(textOf(write.values.start))}.`,
    },
    updateEvent: {
      name: 'Change an event',
      proof: { kind: 'hasField', field: 'id' },
      done: ({ values }) => `Done — “${values.called}” is changed.`,
    },
    deleteEvent: {
      name: 'Delete an event',
      warning: 'Whoever was invited hears that it is cancelled. This cannot be undone.',
      proof: { kind: 'said' },
      done: ({ values }) => `Done — “${values.called}” is deleted.`,
    },
  },
  also: {
    addevent: { op: 'createEvent' },
    moveevent: { op: 'updateEvent' },
    cancelevent: { op: 'deleteEvent' },
    removeevent: { op: 'deleteEvent' },
  },
  prepare(write) {
    const { values } = write
    for (const name of ['start', 'end']) if (values[name]) values[name] = asCalendarsTake(values[name])
    return isNew(write) ? undefined : find(write)
  },
  target: (write) => [titleOf(write), isNew(write) && inWords(textOf(write.values.start))].filter(Boolean).join(' · '),
  unsaid: (write) => ['eventId', ...(isNew(write) ? ['title', 'start'] : [])],
  // The search begins at the day of the start, without its hour.
  place: ({ values }) => ({ q: values.title, timeMin: textOf(values.start).slice(0, 10) }),
  recordIn: (result, { answer }) => listOf(recordOf(result).items).find((event) => recordOf(event).id === answer.id),
  // Google calls the link `htmlLink`, Outlook `webLink`.
  linkTo: ({ answer }) => textOf(answer.htmlLink ?? answer.webLink),
}
