import { listOf, recordOf } from '#rules/record'
import { timeOf } from '#rules/records/devices'
import { DAY_MS } from '#rules/time/calendar'

/** Contacts and calendar of the user's account, kept so that a question about them needs no request. */
export interface DeviceData {
  contacts: Contact[]
  calendar: CalendarEntry[]
  /** When they were fetched; 0 for never. */
  updatedAt: number
  /** "google" when fetched here, "paired" when another device did, and "unpaired" once that may be somebody else's. */
  source: string
  /** When the user has last deleted them here. */
  deletedAt: number
}

export interface Contact {
  name: string
  emails: string[]
  phones: string[]
  resourceName: string
}

export interface CalendarEntry {
  id: string
  summary: string
  /** Date or date and time, as the service writes them. */
  start: string
  end: string
  calendarId: string
  /** Whoever has put it there by inviting the user, and whether they have agreed, as the service writes it. */
  organizer?: { email: string }
  attendees?: { self?: true; responseStatus?: string }[]
}

export type Found = { hit: false } | { hit: true; data: Contact | (Contact | CalendarEntry)[]; stale: boolean }

type Fields = Record<string, unknown>

const mostContacts = 500
const mostEvents = 200
const usualCalendar = 'primary'

export function normDeviceData150(value: unknown): DeviceData {
  const { contacts, calendar, updatedAt, source, deletedAt } = recordOf(value)
  return {
    contacts: take(contacts, mostContacts, readContact),
    calendar: take(calendar, mostEvents, readEntry),
    updatedAt: timeOf(updatedAt),
    source: ['google', 'paired', 'unpaired'].includes(text(source)) ? text(source) : '',
    deletedAt: timeOf(deletedAt),
  }
}

/**
 * What a paired device has fetched, unless it is empty, older than what is here, or than the user's deletion of it. What is said
 * to come from the future would stand against all that is fetched here.
 */
export function adoptSharedData150(local: unknown, shared: unknown, now: number = Date.now()): DeviceData | null {
  const mine = normDeviceData150(local)
  const theirs = normDeviceData150(shared)
  if (isEmpty(theirs) || mine.deletedAt > theirs.updatedAt || theirs.updatedAt > now) return null
  if (mine.updatedAt >= theirs.updatedAt && !isEmpty(mine)) return null
  return { ...theirs, source: 'paired', deletedAt: 0 }
}

/** The data with what a connector has just answered, or null when there is nothing to keep in it. */
export function withAnswer(
  data: DeviceData,
  service: string,
  operation: string,
  params: unknown,
  answer: unknown,
  now: number,
): DeviceData | null {
  const fetched = { updatedAt: now, source: 'google', deletedAt: 0 }
  if (service === 'gcontacts' && operation === 'listConnections') {
    const contacts = take(listIn(answer, 'connections'), mostContacts, contactOf)
    return contacts.length > 0 ? { ...data, ...fetched, contacts } : null
  }
  if (service === 'gcal' && operation === 'listEvents') {
    const calendarId = calendarOf(params)
    const calendar = take(listIn(answer, 'items'), mostEvents, (event) => entryOf(event, calendarId))
    return calendar.length > 0 ? { ...data, ...fetched, calendar } : null
  }
  return null
}

/** Answers a connector's question from what is kept. No hit means that the service has to be asked. */
export function answerFrom(
  { contacts, calendar, updatedAt }: DeviceData,
  service: string,
  operation: string,
  params: unknown,
  now: number,
): Found {
  const hit = (data: Contact | (Contact | CalendarEntry)[]): Found => ({
    hit: true,
    data,
    stale: now - updatedAt > DAY_MS,
  })
  const none: Found = { hit: false }
  const asked = recordOf(params)
  if (service === 'gcal' && operation === 'listEvents') {
    return calendar.length > 0 ? hit(calendar.filter((entry) => isAskedFor(entry, asked))) : none
  }
  if (service !== 'gcontacts' || contacts.length === 0) return none
  if (operation === 'listConnections') return hit(contacts)
  if (operation === 'getContact') {
    const contact = contacts.find(({ resourceName }) => resourceName === asked.resourceName)
    return contact ? hit(contact) : none
  }
  const query = text(asked.query).trim().toLowerCase()
  if (operation !== 'searchContacts' || !query) return none
  return hit(contacts.filter(({ name, emails }) => [name, ...emails].join(' ').toLowerCase().includes(query)))
}

function isAskedFor({ calendarId, start }: CalendarEntry, asked: Fields): boolean {
  const { timeMin, timeMax } = asked
  return (
    (calendarId || usualCalendar) === calendarOf(asked) &&
    !(typeof timeMin === 'string' && timeMin && start < timeMin) &&
    !(typeof timeMax === 'string' && timeMax && start >= timeMax)
  )
}

function isEmpty({ contacts, calendar }: DeviceData): boolean {
  return contacts.length === 0 && calendar.length === 0
}

function readContact(value: unknown): Contact | null {
  const { name, emails, phones, resourceName } = recordOf(value)
  if (typeof name !== 'string') return null
  return { name, emails: texts(emails), phones: texts(phones), resourceName: text(resourceName) }
}

function readEntry(value: unknown): CalendarEntry | null {
  const { id, summary, start, end, calendarId, ...event } = recordOf(value)
  if (typeof id !== 'string') return null
  return {
    ...{ id, summary: text(summary), start: text(start), end: text(end), calendarId: text(calendarId) },
    ...invitationIn(event),
  }
}

/** From the form of the service: its names, addresses and numbers are lists of records. */
function contactOf(value: unknown): Contact | null {
  const { names, name, emailAddresses, emails, phoneNumbers, phones, resourceName } = recordOf(value)
  const shown = text(recordOf(listOf(names)[0]).displayName) || text(name)
  if (!shown) return null
  return {
    name: shown,
    emails: valuesOf(emailAddresses ?? emails),
    phones: valuesOf(phoneNumbers ?? phones),
    resourceName: text(resourceName),
  }
}

function entryOf(value: unknown, calendarId: string): CalendarEntry | null {
  const { id, summary, start, end, ...event } = recordOf(value)
  if (typeof id !== 'string' || !id) return null
  return {
    ...{ id, summary: text(summary), start: momentOf(start), end: momentOf(end), calendarId },
    ...invitationIn(event),
  }
}

/** Anybody may invite the user, under any name. Of the guests only that there are some, and what the user has answered. */
function invitationIn({ organizer, attendees }: Fields): Pick<CalendarEntry, 'organizer' | 'attendees'> {
  const { email, self } = recordOf(organizer)
  if (!text(email) || self === true) return {}
  const guests = listOf(attendees).map(recordOf)
  const own = guests.find((guest) => guest.self === true)
  const answered = own ? { self: true as const, responseStatus: text(own.responseStatus) } : {}
  return { organizer: { email: text(email) }, ...(guests.length > 0 && { attendees: [answered] }) }
}

function momentOf(value: unknown): string {
  const { dateTime, date } = recordOf(value)
  return text(value) || text(dateTime) || text(date)
}

function calendarOf(params: unknown): string {
  return text(recordOf(params).calendarId) || usualCalendar
}

function valuesOf(value: unknown): string[] {
  return texts(listOf(value).map((entry) => (typeof entry === 'string' ? entry : recordOf(entry).value)))
}

/** An answer is the list itself or has it under a name. */
function listIn(answer: unknown, name: string): unknown[] {
  return listOf(Array.isArray(answer) ? answer : recordOf(answer)[name])
}

function take<Entry>(values: unknown, most: number, read: (value: unknown) => Entry | null): Entry[] {
  const entries: Entry[] = []
  for (const value of listOf(values)) {
    const entry = entries.length < most ? read(value) : null
    if (entry) entries.push(entry)
  }
  return entries
}

function texts(value: unknown): string[] {
  return listOf(value).filter((entry): entry is string => typeof entry === 'string' && entry !== '')
}

function text(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
