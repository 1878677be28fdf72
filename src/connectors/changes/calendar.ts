/*
 * Turns an order to add, change or delete a calendar event into exact values, and words the card
 * before it and the reply after it. All steps share write.values: prepare resolves the calendar,
 * the clock, the event, the times and the guests and writes them there, and target, aside and done
 * read them back. These therefore depend on prepare having run. A text returned by prepare is a
 * reply that ends the order, such as a question, and undefined lets it go on. Times are reckoned
 * on the clock that the user named and stored on the user's own.
 */
import { holdsOthersWords } from '#chats/others-words'
import { calendarNamed } from '#connectors/changes/calendar-meant'
import { type ClockAsked, clockAsked, hourThere } from '#connectors/changes/clock-asked'
import { type Event, findEvent } from '#connectors/changes/event-meant'
import { eventTime } from '#connectors/changes/event-time-in-words'
import { newAmong, peopleMeant } from '#connectors/changes/people-meant'
import type { Changes, Write } from '#connectors/changes/row'
import { tellsOwner } from '#connectors/changes/shared-thing-meant'
import {
  asCalendarsTake,
  beginningAndEnd,
  endAfter,
  firstOf,
  isRepeated,
  newTime,
  onClock,
} from '#connectors/changes/times-asked'
import { listener } from '#core/when'
import { userZone } from '#core/zone'
import { tellingOf } from '#rules/language/languages'
import { listOf, recordOf } from '#rules/record'
import { withAddress } from '#rules/records/mails'
import { textOf } from '#rules/text'
import type { Listener } from '#rules/time/when-words'
import { saying } from '#wishes/patterns'
import { said, says } from '#wishes/said'

/** Whose days and hours are told. */
const listenerOf = ({ chat, said }: Write): Listener => listener(tellingOf(said, chat.messages))

/** Calendars invite addresses, and people say names. */
async function invite(write: Write): Promise<string | undefined> {
  // A text from peopleMeant is a question to the user and is passed on. Otherwise the names are
  // replaced by bare addresses for the service, while invited keeps name and address together for
  // the card.
  const { values } = write
  const people = await peopleMeant(write, values.attendees)
  if (typeof people === 'string') return people
  if (people.length === 0) return undefined
  values.attendees = people.map(({ address }) => address).join(', ')
  values.invited = people.map(withAddress)
  return undefined
}

/** "Yes", "add it", "add the invitation", and nothing that a calendar could be told. */
const saysNothing = (text: string): boolean =>
  said(text.replace(invites, ' ')).pieces.every(({ marks }) => marks.size > 0) &&
  (!invitesHer.test(text) || says(text, 'not'))
/**
 * The g flag lets replace take out each mention of an invitation, so that "add the invitation" is
 * left with "add the". Both patterns exist once the module has loaded, before saysNothing is first
 * called.
 */
const [invites, invitesHer] = [saying('invites', 'giu'), saying('invitesHer')]

/** What guests read of an event. */
const readByAll = ['title', 'description', 'location', 'notes']

/**
 * Three things have to come together: the user said something, the chat holds words of others, and
 * the user's words carry no content. Empty words are no yes, so an order without any isn't held
 * back here.
 */
const isMereYes = ({ said, chat }: Write) => said !== '' && holdsOthersWords(chat) && saysNothing(said)

/**
 * A mail may have had a model ask "Shall I put it in?". To that a mere yes changes the user's own calendar; what others get to
 * read, and who they are, the user says themselves.
 */
function keepFromOthers(write: Write): string | undefined {
  const { values, words } = write
  if (!isMereYes(write)) return undefined
  // Guests are dropped and the event is still made, with a note in the reply. A change to what
  // present guests or a calendar's owner can read is refused as a whole further down.
  if (values.attendees) {
    delete values.attendees
    write.note = words('event.nobodyInvited')
  }
  // A new event has no found event, so it counts as read by nobody here, and its title passes.
  const { guests = [], calendar } = eventOf(write) ?? {}
  const isRead = guests.length > 0 || Boolean(calendar?.owner)
  return isRead && readByAll.some((name) => textOf(values[name])) ? words('event.readByOthers') : undefined
}

/**
 * For a new event name and calendar come from the values, for others from the event that prepare
 * found. A renamed event is thus still called by its old name on the card.
 */
const isNew = ({ op }: Write) => op === 'createEvent'
const eventOf = (write: Write) => (isNew(write) ? undefined : (write.values.found as Event | undefined))
/** Unless it is the user's own. */
const calendarOf = (write: Write) =>
  isNew(write) ? textOf(write.values.calendar) : (eventOf(write)?.calendar.name ?? '')
const titleOf = (write: Write) => (isNew(write) ? textOf(write.values.title) : (eventOf(write)?.name ?? ''))

/** "Fri 1 Jan, 10:00 → 15:00" */
function whenOf(write: Write): string {
  const { start, end } = write.values
  const reader = listenerOf(write)
  const event = eventOf(write)
  const there = clockOf(write)
  // The earlier time goes along to eventTime so that a day already told can be left out: "Fri 1
  // Jan, 10:00 → 15:00", but "→ Mon 28 Dec, 8:00" where the day changes.
  const span = (from: string, to: unknown, before = '') =>
    [eventTime(from, reader, before), to && eventTime(textOf(to), reader, from)].filter(Boolean).join(' – ')
  if (!event) return span(textOf(start), end) + there
  // Nothing about the time is changed, as with a new title or a deletion, so the present beginning
  // is enough.
  if (!start && !end) return span(event.start, '')
  // The old end is shown only if a new one is set, so that both sides of the arrow have the same
  // form. If just the end changes, the old beginning stands in for the new one.
  return `${span(event.start, end && event.end)} → ${span(textOf(start || event.start), end, event.start)}${there}`
}

/** " (New York: 9:00)", where the time was said by another clock than the user's own. */
function clockOf(write: Write): string {
  const { start, clock } = write.values
  const hour = clock && start ? hourThere(textOf(start), clock as ClockAsked, listenerOf(write)) : ''
  return hour && ` (${hour})`
}

/** Who gets a mail, and how much of a repeated event is changed. */
function asideOf(write: Write): string {
  const { words } = write
  const { guests = [], series, isSeries } = eventOf(write) ?? {}
  const invited = listOf(write.values.invited).map(textOf)
  // Parts that don't apply are false, empty or undefined and are filtered out; the rest stand as
  // paragraphs. An event taken as a whole series is never also said to be changed on this day
  // only.
  return [
    isNew(write) && isRepeated(write.said) && words('event.onlyOnce'),
    isSeries ? words('event.wholeSeries') : series && words('event.onlyThisDay'),
    invited.length > 0 && words('event.invites', { who: invited.join(', ') }),
    newAmong(write),
    guests.length > 0 && words('event.tells', { who: guests.join(', ') }),
    tellsOwner(write),
  ]
    .filter(Boolean)
    .join('\n\n')
}

export const gcal: Changes = {
  speaksAll: true,
  rows: {
    createEvent: {
      name: 'Add an event',
      proof: { kind: 'match', op: 'listEvents', field: 'summary', value: 'title' },
      lookFor: { op: 'listEvents', field: 'summary', value: 'title' },
      done(write) {
        const when = eventTime(textOf(write.values.start), listenerOf(write)) + clockOf(write)
        const calendar = calendarOf(write)
        return write.words('event.added', { name: titleOf(write), when: calendar ? `${when} (${calendar})` : when })
      },
    },
    updateEvent: {
      name: 'Change an event',
      edits: true,
      hears: ['dayNow'],
      proof: { kind: 'seen', op: 'getEvent' },
      done(write) {
        const { start } = write.values
        const when = start ? eventTime(textOf(start), listenerOf(write)) + clockOf(write) : ''
        return write.words(start ? 'event.moved' : 'event.changed', { name: titleOf(write), when })
      },
    },
    deleteEvent: {
      name: 'Delete an event',
      hears: ['dayNow'],
      warning: 'This cannot be undone.',
      proof: { kind: 'seen', op: 'getEvent', isGone: true },
      // The event is gone by now, but prepare has kept it in the values, so its name and time can
      // still be told.
      done: (write) => write.words('event.deleted', { name: titleOf(write), when: whenOf(write) }),
    },
  },
  also: {
    addevent: { op: 'createEvent' },
    moveevent: { op: 'updateEvent' },
    cancelevent: { op: 'deleteEvent' },
    removeevent: { op: 'deleteEvent' },
  },
  async prepare(write) {
    const { values, said } = write
    const named = await calendarNamed(write)
    if (named === null || typeof named === 'string') return named
    // Into that of somebody else it goes once the user has said so.
    const calendar = named?.owner && isNew(write) && isMereYes(write) ? undefined : named
    // Writes undefined as well, so a calendar name from the model doesn't stay behind when the
    // user's own calendar is meant.
    Object.assign(values, { calendarId: calendar?.id, calendar: calendar?.name, belongsTo: calendar?.owner })
    // Without a time nothing would be moved, and that be told as done.
    const unclear = `When is “${textOf(values.start)}”? Tell me its date, and I will go ahead.`
    // Undefined means that the clock couldn't be made out, and the user is asked. Without a clock
    // of its own the order is reckoned in the user's zone.
    const clock = await clockAsked(write, 'start', 'end')
    if (clock === undefined) return unclear
    const [here, zone] = [userZone(), clock?.zone ?? userZone()]
    if (clock) values.clock = clock
    // "tomorrow 2–4pm" holds both times in one text. The end found in it is used only if the model
    // gave none itself.
    const [begins, ends] = beginningAndEnd(values.start)
    values.end ||= ends
    let from = ''
    if (isNew(write)) {
      from = asCalendarsTake(begins, zone) || firstOf(begins, zone)
      if (values.start && !from) return unclear
    } else {
      // Whoever deletes an event says when it is.
      if (write.op === 'deleteEvent') {
        // A time given with a deletion tells which event is meant, not where it should go. It is
        // moved to dayNow before the search, and start and end are removed so that the card shows
        // no move.
        values.dayNow ??= values.start ?? values.date ?? values.when
        for (const name of ['start', 'end']) delete values[name]
      }
      const event = await findEvent(write, listenerOf(write), calendar)
      if (!event || typeof event === 'string') return event
      Object.assign(values, {
        ...{ found: event, eventId: event.id, calendarId: event.calendar.id, belongsTo: event.calendar.owner },
      })
      // The present beginning is first put on the named clock, since "11:00 New York time" needs
      // the day as it is there. 10:30 in Berlin is 4:30 in New York on 1 January, so the new time
      // is 11:00 that day, and the conversion below makes it 17:00 in Berlin.
      from = values.start ? newTime(begins, onClock(event.start, here, zone), said, zone) : ''
      if (values.start && !from) return unclear
    }
    if (from) values.start = onClock(from, zone, here)
    if (values.end) {
      // The end is reckoned while from is still on the named clock, and converted only afterwards.
      // If just the end is changed, the event's present beginning is used, put on that same clock.
      const start = from || onClock(textOf(eventOf(write)?.start), here, zone)
      values.end = onClock(endAfter(start, values.end, zone), zone, here)
    }
    // The order matters: keepFromOthers may remove the guests, and invite then finds nobody to
    // look up or to ask about.
    return keepFromOthers(write) ?? invite(write)
  },
  target: (write) =>
    [titleOf(write), (eventOf(write) || write.values.start) && whenOf(write), calendarOf(write)]
      .filter(Boolean)
      .join(' · '),
  aside: asideOf,
  unsaid: (write) => ['eventId', 'calendarId', 'start', 'end', 'attendees', ...(isNew(write) ? ['title'] : [])],
  // The search begins with the day of the event: the first ten characters of "2026-12-26 12:00"
  // are "2026-12-26". Without a calendarId the key is left out rather than sent empty.
  place: ({ values }) => ({
    ...{ q: values.title, timeMin: textOf(values.start).slice(0, 10) },
    ...(textOf(values.calendarId) && { calendarId: values.calendarId }),
  }),
  itself: ({ values }) => ({
    eventId: values.eventId,
    ...(textOf(values.calendarId) && { calendarId: values.calendarId }),
  }),
  // Events can share a title, so the one just made is picked out by the id in the service's
  // answer. If it isn't listed, the result is undefined.
  recordIn: (result, { answer }) => listOf(recordOf(result).items).find((event) => recordOf(event).id === answer.id),
  linkTo: ({ answer }) => textOf(answer.htmlLink ?? answer.webLink),
}
