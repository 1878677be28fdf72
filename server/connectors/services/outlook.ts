/*
 * Serves Outlook's calendar, mail and contacts over Microsoft Graph, in shapes close to what
 * Google's services give. Events are read for a span of time and then sifted here by words and
 * dates, since the calendar can't be searched; mail is searched by Microsoft, and contacts are all
 * fetched and compared here. An event or calendar may be given by id or by name, and a name is
 * looked up by listing first. Times pass through written on the way out and eventOf on the way
 * back, both relying on zoneOf for the user's clock.
 */
import type {
  outlookCalendar as calendarLeg,
  outlookContacts as contactsLeg,
  outlookMail as mailLeg,
} from '#connectors/operations/outlook'
import { holdsWords, type SearchWord, searchForm, searchWords } from '#rules/language/words'
import { listOf, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { clockText, DAY_MS } from '#rules/time/calendar'
import { itemsWithin } from '../all-calendars-and-lists'
import { allValues, askGraph, graphBase } from '../graph'
import { addressesIn, textOfHtml } from '../mail'
import { asSignedIn, idNamed } from '../named'
import { type Api, at, type Parameters, type Raw, Refused, type Service } from '../service'
import { later, spanOf, type Typed, timeIn, typedEnd, usualEnd } from '../times'
import { atMost, filled } from '../values'

const known = { base: graphBase, headers: asSignedIn }
const eventShown = {
  $select:
    'id,subject,bodyPreview,start,end,isAllDay,location,attendees,organizer,isOrganizer,responseStatus,webLink,type,seriesMasterId,iCalUId',
}

/**
 * Graph's ids are long, so forty or more of these characters in a row count as one. Anything
 * shorter or with a space is taken for a name.
 */
const isId = /^[\w=-]{40,}$/
const mostEvents = 2000

async function calendars(api: Api) {
  const query = { $select: 'id,name,canEdit,isDefaultCalendar,owner', $top: 100 }
  const all = (await allValues(api, at`/me/calendars`, query)).map(recordOf)
  const addressOf = ({ owner }: Record<string, unknown> = {}) => textOf(recordOf(owner).address)
  // The owner of the default calendar is taken to be the user, which is how calendars shared by
  // others are recognised.
  const user = addressOf(all.find(({ isDefaultCalendar }) => isDefaultCalendar))
  return {
    items: all.map(({ owner, ...calendar }) => {
      const address = addressOf({ owner })
      // The owner is named just where it is somebody else. Taking owner out of the rest keeps
      // Microsoft's raw object from coming through for the user's own calendars.
      return { summary: calendar.name, ...calendar, ...(user && address && address !== user && { owner: address }) }
    }),
  }
}

/**
 * The listing is passed as a function, so it is there for idNamed to call where a name has to be
 * looked up.
 */
const calendarIn = (api: Api, { calendarId }: Parameters) => idNamed(calendarId, isId, () => calendars(api))

/** Of one calendar, or of all of them. */
async function events(api: Api, asked: Parameters) {
  // Made once and shared by all the calendars, so the zone isn't asked for again with each.
  const headers = await inZone(api)
  const read = (id: string) => eventsIn(api, id, asked, headers)
  if (asked.calendarId) return read(await calendarIn(api, asked))
  const all = (await calendars(api)).items.map((one: Record<string, unknown>) => ({
    id: textOf(one.id),
    name: textOf(one.name),
    isOwn: one.isDefaultCalendar === true,
    owner: textOf(one.owner),
  }))
  // The user's default calendar goes first, and the others follow in the order that Microsoft
  // gave.
  return itemsWithin([...all.filter(({ isOwn }) => isOwn), ...all.filter(({ isOwn }) => !isOwn)], read)
}

/**
 * All of a span, and without one of the next four weeks. What is looked for by its words may be a year away: Microsoft
 * doesn't search in calendars. Repeated events are listed each time that they happen.
 */
async function eventsIn(api: Api, calendar: string, { timeMin, timeMax, q }: Parameters, headers: Raw['headers']) {
  // Without a start the span begins now.
  const span = spanOf(timeMin || new Date().toISOString(), timeMax)
  const startDateTime = span.from!
  // This reach counts just where no end was given: 366 days when looking for words, 28 otherwise.
  const ahead = (textOf(q) ? 366 : 28) * DAY_MS
  const endDateTime = span.to ?? new Date(Date.parse(startDateTime) + ahead).toISOString()
  const query = { ...eventShown, startDateTime, endDateTime, $orderby: 'start/dateTime', $top: 500 }
  // Stops at 2000 events, which the result then marks as incomplete.
  const found = await allValues(api, at`/me/calendars/${calendar}/calendarView`, query, mostEvents, headers)
  // Each word may match a part of a longer one, so "lun" finds "Lunch".
  const words = searchWords(textOf(q)).map((word): SearchWord => ({ ...word, as: 'part' }))
  const isMeant = (event: unknown) => words.length === 0 || holdsWords(searchForm(textIn(event)), words)
  // The words are checked on the raw event, as eventOf drops or renames some of what textIn reads.
  // The dates are checked on the shaped one, because the span asked of Microsoft can be wider: for
  // 2 to 3 May it runs from 1 May to 4 May in UTC, and holds cuts off the excess.
  return {
    items: found.filter(isMeant).map(eventOf).filter(span.holds),
    // There is no end to what comes later.
    ...((found.length === mostEvents || !(timeMax || q)) && { incomplete_results: true }),
  }
}

/** Where Google looks as well. */
function textIn(event: unknown): string {
  const { subject, bodyPreview, location, attendees } = recordOf(event)
  const people = listOf(attendees).map((one) => recordOf(recordOf(one).emailAddress))
  return [
    subject,
    bodyPreview,
    recordOf(location).displayName,
    ...people.flatMap(({ name, address }) => [name, address]),
  ]
    .map(textOf)
    .join(' ')
}

/**
 * Something that isn't an id is used as search words over all calendars, within the coming year.
 */
const eventIn = async (api: Api, { eventId }: Parameters) =>
  at`/me/events/${await idNamed(eventId, isId, () => events(api, { q: eventId }))}`

export const outlookCalendar: Service<typeof calendarLeg> = {
  ...known,
  ops: {
    listEvents: events,
    listCalendars: calendars,
    async getEvent(api, asked) {
      const headers = await inZone(api)
      return eventOf(await askGraph(api, await eventIn(api, asked), { query: eventShown, headers }))
    },
    async createEvent(api, asked) {
      const start = timeIn(asked.start)!
      // Without an end the event gets the usual length: a start at 12:00 ends at 13:00.
      const times = await written(api, start, typedEnd(asked.end) ?? usualEnd(start))
      const path = asked.calendarId ? at`/me/calendars/${await calendarIn(api, asked)}/events` : at`/me/events`
      return eventOf(await api.post(path, { ...wordsIn(asked), ...times, ...guestsIn(asked) }))
    },
    async updateEvent(api, asked) {
      // The path is worked out before the event is read, and both before the change, since the new
      // end and the guest list depend on what is there.
      const path = await eventIn(api, asked)
      const event = recordOf(await api.get(path, eventShown))
      const start = timeIn(asked.start)
      // A new start alone moves the event and keeps its length: one from 12:00 to 13:30 put on
      // another day at 12:00 still ends at 13:30. With neither start nor end the times stay
      // untouched.
      const end = typedEnd(asked.end) ?? (start && asLongAs(event, start))
      const times = await written(api, start, end)
      return eventOf(
        await api.patch(path, { ...wordsIn(asked), ...times, ...guestsIn(asked, listOf(event.attendees)) }),
      )
    },
    deleteEvent: async (api, asked) => api.delete(await eventIn(api, asked)),
  },
}

/**
 * Graph gives event times in the zone named by this header, and in UTC without it.
 */
const inZone = async (api: Api) => ({ Prefer: `outlook.timezone="${await zoneOf(api)}"` })

/** The user's own clock, or else that of the mailbox, as Microsoft names it. */
async function zoneOf(api: Api): Promise<string> {
  if (api.zone) return api.zone
  // A mailbox that won't tell its zone isn't a reason to fail, and the clock falls back to UTC. A
  // token that doesn't work is still thrown, as the calls after it would fail too.
  const told = await api.get(at`/me/mailboxSettings/timeZone`).catch((error: unknown) => {
    if (error instanceof Refused && error.code !== 'token_invalid') return null
    throw error
  })
  // The name goes between quotation marks in a header, where a quote or a line break would spoil
  // it.
  return textOf(recordOf(told).value).replace(/["\r\n]/g, '') || 'UTC'
}

function eventOf(value: unknown) {
  // What is named here is reshaped or left out; the rest passes through as Microsoft gave it.
  const { subject, start, end, isAllDay, location, seriesMasterId, type, organizer, isOrganizer, ...event } =
    recordOf(value)
  const time = (moment: unknown) => {
    const { dateTime, timeZone } = recordOf(moment)
    // Nineteen characters end at the seconds: "2026-05-02T12:00:00.0000000" loses its decimals. An
    // all-day event keeps the first ten, the date alone.
    const wall = textOf(dateTime).slice(0, 19)
    return isAllDay ? { date: wall.slice(0, 10) } : { dateTime: wall, timeZone }
  }
  return {
    summary: subject,
    start: time(start),
    end: time(end),
    location: recordOf(location).displayName,
    ...event,
    // As Google tells of it.
    ...(organizer ? { organizer: { ...recordOf(organizer), ...(isOrganizer !== false && { self: true }) } } : {}),
    ...seriesOf(type, seriesMasterId),
  }
}

/** As Google tells of it. */
const seriesOf = (type: unknown, master: unknown) =>
  master ? { recurringEventId: master } : type === 'seriesMaster' ? { recurrence: [type] } : {}

function wordsIn({ title, location, description }: Parameters) {
  // Location and description are wrapped just when they have a value, so an absent one doesn't
  // turn into an empty object.
  return filled({
    subject: title,
    location: location && { displayName: location },
    body: description && { contentType: 'text', content: description },
  })
}

/** Whoever was invited before stays so, and is invited once. */
function guestsIn({ attendees }: Parameters, there: unknown[] = []) {
  const addressOf = (guest: unknown) => textOf(recordOf(recordOf(guest).emailAddress).address).toLowerCase()
  const known = there.map(addressOf)
  const invited = recipients(attendees)
    .filter((guest) => !known.includes(addressOf(guest)))
    .map((guest) => ({ ...guest, type: 'required' }))
  // Graph replaces the whole list of attendees, so those already there are sent again with the new
  // ones. With nobody new the key is left out and the list isn't touched.
  return invited.length > 0 ? { attendees: [...there, ...invited] } : {}
}

function asLongAs(event: Record<string, unknown>, start: Typed): Typed {
  // Both times are read as if they were UTC. That is enough, because just the distance between
  // them is used.
  const [from, to] = [event.start, event.end].map((time) =>
    Date.parse(`${textOf(recordOf(time).dateTime).slice(0, 19)}Z`),
  )
  // "in" binds tighter than "===", so this compares isAllDay with whether the new start is a day.
  // If the event changes between all-day and timed, or its old length isn't above zero, the old
  // length means nothing and the usual one is taken.
  return event.isAllDay === 'day' in start && to! > from! ? later(start, to! - from!) : usualEnd(start)
}

/** As Microsoft takes times: what a clock shows, and which clock. */
async function written(api: Api, start: Typed | null, end: Typed | null) {
  // A moment is already fixed in time and goes out as UTC. The zone is looked up just when a day
  // or a wall time has to be placed on a clock, which may save a request.
  const needsZone = [start, end].some((time) => time && !('moment' in time))
  const timeZone = needsZone ? await zoneOf(api) : 'UTC'
  // A day becomes its midnight, and a wall time such as "2026-05-02T12:00" gets its seconds.
  const time = (typed: Typed) =>
    'moment' in typed
      ? { dateTime: new Date(typed.moment).toISOString().slice(0, 19), timeZone: 'UTC' }
      : { dateTime: 'day' in typed ? `${typed.day}T00:00:00` : `${typed.wall}:00`, timeZone }
  // isAllDay goes along with the start, so moving an all-day event to an hour also turns it into a
  // timed one.
  return {
    ...(start && { start: time(start), isAllDay: 'day' in start }),
    ...(end && { end: time(end) }),
  }
}

/** Microsoft tells no number of what it finds. */
const mostCounted = 100
const mailShown = { $select: 'id,conversationId,subject,from,toRecipients,receivedDateTime,bodyPreview,isRead' }

export const outlookMail: Service<typeof mailLeg> = {
  ...known,
  ops: {
    async searchMessages(api, { q, per_page }) {
      // Fetches up to a hundred however few are shown, because the total is counted from what was
      // fetched. Exactly a hundred means that there may be more.
      const found = await mails(api, q, mostCounted)
      return {
        messages: found.slice(0, atMost(per_page)).map(mailOf),
        total_count: found.length,
        incomplete_results: found.length === mostCounted,
      }
    },
    async getMessage(api, { id }) {
      // Microsoft's own text of a mail holds what that hides, too.
      const headers = { Prefer: 'outlook.body-content-type="html"' }
      const query = { $select: `${mailShown.$select},body`, $expand: 'attachments($select=name,size)' }
      // Text that isn't an id is searched for, and the first mail found is the one opened.
      const [found] = isId.test(textOf(id)) ? [{ id }] : await mails(api, id, 1)
      if (!found) throw new Refused('not_found')
      const mail = await askGraph(api, at`/me/messages/${recordOf(found).id}`, { query, headers })
      // The time is shown on the user's clock where the zone and a readable date are known, and
      // otherwise as the UTC text.
      const { subject, from, date, at: sentAt } = mailOf(mail)
      const { contentType, content } = recordOf(mail.body)
      const text = contentType === 'html' ? textOfHtml(textOf(content)) : textOf(content).trim()
      const files = listOf(mail.attachments).map((file) => textOf(recordOf(file).name))
      const lines = [
        subject,
        `From ${from}, ${sentAt && api.zone ? clockText(sentAt, api.zone) : date}`,
        files.length > 0 && `Attached: ${files.join(', ')}`,
      ]
      // Lines with nothing to say, such as an empty subject or no attachments, are dropped. The
      // text is cut at 20,000 so that one long mail can't fill the answer.
      return `${lines.filter(Boolean).join('\n')}\n\n${cut(text, 20_000)}`
    },
    async countUnread(api) {
      const { unreadItemCount } = recordOf(await api.get(at`/me/mailFolders/inbox`, { $select: 'unreadItemCount' }))
      // A count that is missing or isn't a number becomes 0.
      return { count: Number(unreadItemCount) || 0 }
    },
    send(api, { to, cc, bcc, subject, body, replyTo }) {
      // Used by both ways of sending. A reply takes these people and the text, but not the
      // subject, which isn't passed on there.
      const people = { toRecipients: recipients(to), ccRecipients: recipients(cc), bccRecipients: recipients(bcc) }
      // Microsoft puts the mail that is answered below it.
      if (replyTo) return api.post(at`/me/messages/${replyTo}/reply`, { message: people, comment: textOf(body) })
      const message = { subject: textOf(subject), body: { contentType: 'Text', content: body }, ...people }
      return api.post(at`/me/sendMail`, { message })
    },
  },
}

/** Those that hold the words, or the latest of the inbox. */
function mails(api: Api, q: unknown, most: number): Promise<unknown[]> {
  // The words go inside quotation marks in $search, so quotes and backslashes turn into spaces:
  // 'the "blue" lake' is sent as 'the  blue  lake'.
  const words = textOf(q).replace(/["\\]/g, ' ').trim()
  // "in:sent" is understood here and never sent as words; it lists the sent mail, newest first.
  const folder = words === 'in:sent' ? 'sentitems' : 'inbox'
  const query = { ...mailShown, $top: most }
  // Microsoft can't put what it finds into another order than its own.
  return words && folder === 'inbox'
    ? allValues(api, at`/me/messages`, { ...query, $search: `"${words}"` }, most)
    : allValues(api, at`/me/mailFolders/${folder}/messages`, { ...query, $orderby: 'receivedDateTime desc' }, most)
}

function recipients(value: unknown) {
  // The name is left out where the address came without one.
  return addressesIn(value).map(({ name, address }) => ({ emailAddress: { address, ...(name && { name }) } }))
}

/**
 * Times are kept twice: as text to read, "2026-05-01 08:30 UTC", and as milliseconds for showing
 * on another clock, with 0 where the date can't be read. A mail counts as unread just when
 * Microsoft says so outright.
 */
function mailOf(value: unknown) {
  const { id, conversationId, subject, from, toRecipients, receivedDateTime, bodyPreview, isRead } = recordOf(value)
  return {
    id,
    threadId: conversationId,
    subject,
    from: asWritten(from),
    to: listOf(toRecipients).map(asWritten).join(', '),
    date: `${textOf(receivedDateTime).slice(0, 16).replace('T', ' ')} UTC`,
    at: Date.parse(textOf(receivedDateTime)) || 0,
    isUnread: isRead === false,
    snippet: bodyPreview,
  }
}

function asWritten(person: unknown) {
  const { name, address } = recordOf(recordOf(person).emailAddress)
  // Quotes within the name are removed first, since the name may get its own around it.
  const plain = textOf(name).replaceAll('"', '')
  if (!plain || plain === address) return address
  // A comma or bracket would break up a list of addresses, so Lee, Ann is written as "Lee, Ann"
  // before the address.
  return `${/[,;<>]/.test(plain) ? `"${plain}"` : plain} <${address}>`
}

const contactShown = { $select: 'id,displayName,emailAddresses,mobilePhone,businessPhones,homePhones' }

export const outlookContacts: Service<typeof contactsLeg> = {
  ...known,
  ops: {
    searchContacts: async (api, { query }) => {
      // Both sides are in lower case and the whole contact is searched, so "LEE" finds Ann Lee by
      // her last name, and a part of a phone number works too.
      const words = textOf(query).toLowerCase()
      // Microsoft finds contacts by the beginning of their names alone.
      return asPeople((await everybody(api)).filter((contact) => JSON.stringify(contact).toLowerCase().includes(words)))
    },
    listContacts: async (api) => asPeople(await everybody(api)),
  },
}

const everybody = (api: Api) =>
  allValues(api, at`/me/contacts`, { ...contactShown, $orderby: 'displayName', $top: 500 }, 5000)

/** As Microsoft gives them, and as rows that can be read. */
function asPeople(contacts: unknown[]) {
  const records = contacts.map((contact) => {
    // A row shows the first address and one number: the mobile phone if there is one, then
    // business, then home. The others remain in the raw contacts returned beside the rows.
    const { displayName, emailAddresses, mobilePhone, businessPhones, homePhones } = recordOf(contact)
    return {
      fields: filled({
        Name: displayName,
        Email: recordOf(listOf(emailAddresses)[0]).address,
        Phone: mobilePhone || listOf(businessPhones)[0] || listOf(homePhones)[0],
      }),
    }
  })
  return { contacts, records }
}
