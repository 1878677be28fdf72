import { askOnce74 } from '#chats/ask-once'
import type { ConnectorAnswer, Parameters } from '#connectors/ask-service'
import { stretchIn } from '#connectors/calendar-days'
import { eventTime } from '#connectors/changes/event-time-in-words'
import type { Read, Write } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { askOfChange } from '#connectors/changes/service-meant'
import type { Shared } from '#connectors/changes/shared-thing-meant'
import { thingsNamed, thingsNear } from '#connectors/changes/thing-meant'
import { asCalendarsTake, daysSaid } from '#connectors/changes/times-asked'
import { fewerWords } from '#connectors/fewer-words'
import { mayReadUnasked } from '#connectors/general-reads'
import { timeOfEvent, unansweredFrom } from '#connectors/invitations'
import { userZone } from '#core/zone'
import { thoseMeant } from '#memory/ask-which-is-meant'
import { thoseToldApart } from '#memory/told-apart'
import { timesIn } from '#rules/asks/reminder-asks'
import { listOf, recordOf } from '#rules/record'
import { nameOf, type Person, withAddress } from '#rules/records/mails'
import { oneLine, textOf } from '#rules/text'
import { addDays, type Day, dayOf, instantIn } from '#rules/time/calendar'
import { isInPart } from '#rules/time/time-words'
import type { Listener } from '#rules/time/when-words'
import { sayingOf } from '#wishes/patterns'
import { is, said } from '#wishes/said'

/** An event as it stands. Its times are those of the user's clocks: "2027-01-01 10:00", or a day alone. */
export interface Event {
  id: string
  name: string
  start: string
  end: string
  /** Whoever hears of each change, as the service does by itself. */
  guests: string[]
  /** Of a day of a repeated event: by which all its days are changed. */
  series: string
  isSeries: boolean
  /** The calendar that it lies in. The user's own one has no name. */
  calendar: Shared
  about: string
  /** Whoever has put it there by inviting the user. */
  inviter?: string
  /** They haven't said yet whether they come. */
  isUnanswered?: true
}

/** Google names this one where a file has told of none. */
const ofImported = 'unknownorganizer@calendar.google.com'

function personIn(value: unknown): Person & { isUser: boolean } {
  const { self, displayName, email, emailAddress } = recordOf(value)
  const { name, address } = recordOf(emailAddress)
  return { name: textOf(displayName || name), address: textOf(email || address), isUser: self === true }
}

function eventIn(value: unknown): Event {
  const { id, summary, start, end, attendees, organizer, recurringEventId, recurrence, within } = recordOf(value)
  const host = personIn(organizer)
  const guests = listOf(attendees)
    .map(personIn)
    .filter(({ isUser, address }) => !isUser && (!address || address !== host.address))
    .map(nameOf)
  // Whoever has invited the user reads it too, also where they hide the guests. Anybody may do so, under any name.
  const isInvited = host.address !== '' && host.address !== ofImported && !host.isUser
  const [calendarId, name, owner] = ['id', 'name', 'owner'].map((field) => textOf(recordOf(within)[field]))
  const calendar = { id: calendarId!, name: name!, owner: owner! }
  return {
    ...{ id: textOf(id), name: oneLine(textOf(summary)), start: timeOfEvent(start), end: timeOfEvent(end), calendar },
    guests: [...(isInvited ? [withAddress(host)] : []), ...guests],
    ...{ series: textOf(recurringEventId), isSeries: listOf(recurrence).length > 0 },
    ...(isInvited && { inviter: withAddress(host) }),
    ...(unansweredFrom(recordOf(value)) && { isUnanswered: true }),
    about: [calendar.name, ...(isInvited ? [nameOf(host)] : []), ...guests].join(' '),
  }
}

/**
 * The days on which an event may be now. "Skip yoga next week" is about all of that week, of which many a model names the
 * first day alone.
 */
function daysMeant({ values, said, op }: Order): Parameters {
  const now = textOf(values.dayNow ?? values.day ?? (op === 'deleteEvent' ? values.start : ''))
  const stretch = op === 'deleteEvent' && stretchIn(said)
  if (stretch) return stretch
  const zone = userZone()
  const from = dayOf(asCalendarsTake(now).slice(0, 10))
  if (!from) return stretchIn(now) ?? {}
  const startOf = (day: Day) => new Date(instantIn({ ...day, h: 0, mi: 0 }, zone)).toISOString()
  return { timeMin: startOf(from), timeMax: startOf(addDays(from, 1)) }
}

type Order = Pick<Write, 'values' | 'said' | 'op'>

/**
 * How an event is looked for, each way where the one before has found nothing. The second is to look at all that is coming, as no
 * calendar finds "Zahnärztin" by "Zahnarzt", and "Tuesday evening" by anything. What is further away may stand there in fewer words.
 */
export function waysToFind(name: string): (string | null)[] {
  const [whole, ...fewer] = tellingOf(name) ? fewerWords(name) : []
  return [...(whole ? [whole] : []), null, ...fewer]
}

/** What one of these ways finds there. Nothing as well where nobody could say. */
export async function eventsFound(read: Read, way: string | null, name: string, order: Order): Promise<Event[]> {
  const byId = way !== null && isId.test(way) ? await eventById(read, way) : undefined
  const found = byId ? [byId] : await eventsBy(read, way, name, order)
  return Array.isArray(found) ? found : []
}

async function eventsBy(
  read: Read,
  way: string | null,
  name: string,
  order: Order,
  calendar?: Shared,
): Promise<Event[] | ConnectorAnswer> {
  const events = await eventsListed(read, way, order, calendar)
  return way === null && Array.isArray(events) ? amongAll(events, name, order.said) : events
}

async function eventsListed(
  read: Read,
  way: string | null,
  order: Order,
  calendar?: Shared,
): Promise<Event[] | ConnectorAnswer> {
  const within = calendar && { calendarId: calendar.id }
  const answer = await read('listEvents', { ...(way !== null && { q: way }), ...daysMeant(order), ...within })
  const events = listOf(recordOf(answer.result).items).map(eventIn)
  return answer.ok ? events.map((event) => (calendar ? { ...event, calendar } : event)) : answer
}

/** What a name says of an event besides its time: nothing in "Tuesday evening". */
function tellingOf(name: string): string {
  const rest = timesIn(name).reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, name)
  return said(rest).pieces.every((piece) => is(piece, 'little', 'end', 'time', 'when')) ? '' : rest
}

const open = ['little', 'end', 'calendar', 'asks', 'all'] as const

/** "Lo de mañana" is of tomorrow, and "de mañana" of the morning. */
const thatOf = new RegExp(`^(?:${sayingOf('thatOf')}) `, 'iu')

/** "The appointment on Friday" is whatever is planned then. */
function amongAll(events: readonly Event[], called: string, order: string): Event[] {
  const name = called.replace(thatOf, '')
  const rest = tellingOf(name)
  const { pieces } = said(rest)
  const named = rest ? thingsNamed(events, rest) : []
  if (named.length > 0) return named
  // "The appointment with Tom" may be lunch, and "the annual meeting" is none of the annual report.
  const telling = pieces.filter((piece) => !is(piece, ...open) || is(piece, 'meeting'))
  if (!pieces.every((piece) => is(piece, ...open)))
    return thingsNamed(events, telling.map(({ text }) => text).join(' '))
  const days = daysSaid(`${name} ${order}`)
  const part = timesIn(name).find((time) => time.said.part !== undefined)?.said.part
  const isThen = (start: string) =>
    part === undefined || (start.length > 10 && isInPart(part, Number(start.slice(11, 13))))
  return events.filter(({ start }) => days.includes(start.slice(0, 10)) && isThen(start))
}

/**
 * Those that may be meant, by their name and the day on which they are now. What has only some of its words is near: it is asked about,
 * and as well whatever else is like it.
 */
async function eventsNamed(write: Write, name: string, calendar?: Shared): Promise<Meant | string> {
  const near: Event[] = []
  for (const [place, way] of waysToFind(name).entries()) {
    const events = await eventsBy(write.read, way, name, write, calendar)
    if (!Array.isArray(events)) return failureIn(write.words, events.error, events.detail)
    const named = way === null ? events : thingsNamed(events, name)
    // The whole name may stand in what is written below it.
    const found = named.length > 0 || place > 0 ? named : events
    if (found.length > 0) return { found }
    near.push(...events)
  }
  if (near.length > 0) return { found: near, isNear: true }
  const [order = ''] = write.said.split(/[,;.!]/, 1)
  // "Cancel the checkup, we'll go in January": the month is that of another one.
  if (order && order.length < write.said.length && stretchIn(write.said) && !stretchIn(order))
    return eventsNamed({ ...write, said: order }, name, calendar)
  const coming = await eventsListed(write.read, null, write, calendar)
  return { found: Array.isArray(coming) ? thingsNear(coming, tellingOf(name)) : [], isNear: true }
}

interface Meant {
  found: Event[]
  /** They are only like what was named. */
  isNear?: true
}

/** A model that has read the calendar names an event by its id. */
const isId = /^[\w=-]{20,}$/

async function eventById(read: Read, eventId: string, calendar?: Shared): Promise<Event | undefined> {
  const { ok, result } = await read('getEvent', { eventId, ...(calendar?.id && { calendarId: calendar.id }) })
  return ok ? { ...eventIn(result), ...(calendar && { calendar }) } : undefined
}

/** "Haircut" may be "Hair with Simone": a model reads what is coming, if it may. */
async function pickedAmongAll(write: Write, name: string, like: readonly Event[], calendar?: Shared) {
  if (!mayReadUnasked(write.service)) return null
  const coming = await eventsListed(write.read, null, write, calendar)
  const others = Array.isArray(coming) ? coming.filter(({ id }) => like.every((one) => one.id !== id)) : []
  const lineOf = (event: Event) => `${event.name} (${[event.start, event.about].filter(Boolean).join(', ')})`
  return thoseMeant(write.chat, name, [...like, ...others], lineOf, true)
}

/** What is coming is gone through by the name, for what is like it, and by a model. */
function eachOnce(read: Write['read']): Write['read'] {
  const answers = new Map<string, ReturnType<Read>>()
  return (...asked) => {
    const key = JSON.stringify(asked)
    const answer = answers.get(key) ?? read(...asked)
    answers.set(key, answer)
    return answer
  }
}

const mostOffered = 5

/** Whoever invites the user chooses the name: it may be that of an appointment of theirs, and to move it tells the other one. */
async function ownLike(write: Write, name: string, event: Event, calendar?: Shared): Promise<Event[]> {
  const wanted = event.isUnanswered ? tellingOf(name) : ''
  const coming = wanted && (await eventsListed(write.read, null, write, calendar))
  return Array.isArray(coming)
    ? thingsNamed(
        coming.filter(({ isUnanswered }) => !isUnanswered),
        wanted,
      )
    : []
}

/** The one that is meant, as it stands now. What can't be told apart is shown with its day, to choose from. */
export async function findEvent(
  order: Write,
  reader: Listener,
  calendar?: Shared,
): Promise<Event | string | null | undefined> {
  const write = { ...order, read: eachOnce(order.read) }
  const { values, said, chat, service, words } = write
  const name = textOf(values.eventId).trim()
  if (!name) return undefined
  const byId = isId.test(name) ? await eventById(write.read, name, calendar) : undefined
  if (byId) return byId
  const named = await eventsNamed(write, name, calendar)
  if (typeof named === 'string') return named
  const meant = thoseToldApart(named.found, (event) => event.name, name, chat)
  // "Friday's call to Monday" is that of Friday.
  const onDays = [daysSaid(name), daysSaid(said)].map((days) =>
    meant.filter(({ start }) => days.includes(start.slice(0, 10))),
  )
  const like = (meant.length > 1 && onDays.find(({ length }) => length > 0)) || meant
  const isPlain = like.length === 1 && !named.isNear
  const own = isPlain ? await ownLike(write, name, like[0]!, calendar) : []
  if (isPlain && own.length === 0) return like[0]
  const isOneSeries = Boolean(like[0]?.series) && like.every(({ series }) => series === like[0]!.series)
  const picked = isOneSeries || own.length > 0 ? null : await pickedAmongAll(write, name, like, calendar)
  if (picked?.meant.length === 1) return picked.meant[0]
  const isTold = (picked?.several.length ?? 0) > 0
  const found = isTold ? picked!.several : [...like, ...own]
  if (found.length === 0) return words('event.none', { name })
  const which = words('event.which', { name })
  const answer = await askOnce74(chat, {
    kind: 'which-event',
    // It may be answered in words as well, which are then an order.
    text: askOfChange(chat, service, `${named.isNear && !isTold ? `${words('event.none', { name })} ` : ''}${which}`),
    outsideText: true,
    buttons: [
      ...found.slice(0, mostOffered).map(({ name, start, inviter }, place) => ({
        id: String(place),
        label: [name, eventTime(start, reader), inviter].filter(Boolean).join(' · '),
      })),
      ...(isOneSeries ? [{ id: 'all', label: words('event.all') }] : []),
      { id: 'none', label: words('event.neither') },
    ],
  })
  if (answer === 'all')
    return (await eventById(write.read, found[0]!.series, found[0]!.calendar)) ?? words('event.none', { name })
  return answer === null ? null : (found[Number(answer)] ?? words('write.notDone'))
}
