import { isRecord, recordOf } from '#rules/record'
import { peopleIn, withAddress } from '#rules/records/mails'
import type { SayTime } from '#rules/says'
import { cut, oneLine, safely, textOf } from '#rules/text'
import { type AutoReply, autoReplyIn } from '#rules/time/auto-replies'
import { hourText, partsIn } from '#rules/time/calendar'
import { standWord } from '#rules/time/stand-word'

/** One look into a connected service, done again and again by the server. */
export interface ServiceWatch {
  service: string
  op: string
  params: Readonly<Record<string, unknown>>
  /** What counts as news: how a flight or a job stands, or whatever is new. */
  change: 'flight' | 'status' | 'any'
  /** What is watched, as the user knows it. */
  label: string
  /** Of a flight that comes each day, the one that is meant: when it was to leave, as the service writes it. */
  departAt?: string
  /** The flight that is to be reached with it. */
  connecting?: { ident: string; departAt: string }
  /** The language in which news are told. */
  tongue?: string
  /** What is written there is answered as well. */
  reply?: AutoReply
}

export function serviceWatchIn(value: unknown): ServiceWatch | null {
  const { service, op, params, change, label, departAt, connecting, tongue, reply } = recordOf(value)
  if (typeof service !== 'string' || typeof op !== 'string' || !service || !op) return null
  const known = change === 'flight' || change === 'status' ? change : 'any'
  const answer = autoReplyIn(reply)
  const { ident, departAt: leaves } = recordOf(connecting)
  return {
    ...{ service, op, params: recordOf(params), change: known, label: textOf(label) || `${service} ${op}` },
    ...(typeof departAt === 'string' && departAt && { departAt }),
    ...(typeof ident === 'string' && ident && { connecting: { ident, departAt: textOf(leaves) } }),
    ...(typeof tongue === 'string' && tongue && { tongue }),
    ...(answer && { reply: answer }),
  }
}

/** "KQ 100" and "kq100", and "flight kq 100", but not "flights to 300 places", "10 AM 25 December" or "gate B2 12:40". */
const flightNumbers = [
  // Chinese puts no blanks around it.
  /(?<!(?!\p{Script=Han})[\p{L}\d]|\d )([A-Z][A-Z\d]|\d[A-Z])\s?(\d{1,4})(?!(?!\p{Script=Han})[\p{L}\d]|:\d)/u,
  /(?<![\p{L}\d])([a-z]{2})(\d{1,4})(?![\p{L}\d])/u,
  /(?:flight|flug|vuelo|vol|volo|voo)\s+([a-z]{2}) (\d{3,4})\s*[.!?]*$/iu,
]
const speaksOfFlight = /flight|plane|flug|flieger|vuelo|\bvols?\b|volo|v[oô]o|航班|フライト/i

/** The number of the flight that a message speaks of. Where nothing says that it does, many things are called so. */
export function flightIn(text: string, isOfFlight: boolean = speaksOfFlight.test(text)): string {
  if (!isOfFlight) return ''
  const [, airline = '', number = ''] = flightNumbers.map((form) => form.exec(text)).find(Boolean) ?? []
  return `${airline}${number}`.toUpperCase()
}

/** "My connection is KQ210": the flight that is named behind the first one. */
export function nextFlightIn(text: string, first: string): string {
  const all = flightNumbers.flatMap((form) => Array.from(text.matchAll(new RegExp(form.source, `${form.flags}g`))))
  const named = all.sort((one, other) => one.index - other.index).map(([, airline, number]) => `${airline}${number}`)
  return named.map((ident) => ident.toUpperCase()).find((ident) => ident !== first) ?? ''
}

type Flight = Readonly<Record<string, unknown>>

/** As the service writes it. */
export const departureOf = ({ scheduled_out, estimated_out, scheduled_off }: Flight): string =>
  textOf(scheduled_out || estimated_out || scheduled_off)
/** When it is there, as far as is known now. */
export const arrivesAt = ({ actual_in, estimated_in, estimated_on, scheduled_in }: Flight): number =>
  Date.parse(textOf(actual_in || estimated_in || estimated_on || scheduled_in)) || 0
/** Whoever has less to change planes is likely to miss the next one. */
const leastToChange = 30 * 60_000
const leavesAt = (flight: Flight) => Date.parse(departureOf(flight)) || 0
const hasLanded = ({ actual_in, actual_on }: Flight) => Boolean(actual_in || actual_on)
const longestFlight = 36 * 3_600_000

/**
 * The same number flies each day, and a service lists those of many days. Of these, the one that leaves on the day that is
 * named, or else the next one, which may be in the air.
 */
export function nextFlight(
  result: unknown,
  now: number,
  day?: { from: number; to: number } | null,
): Flight | undefined {
  const isMeant = (flight: Flight) => {
    const at = leavesAt(flight)
    if (day) return at >= day.from && at < day.to
    return !hasLanded(flight) && at >= (flight.cancelled === true ? now : now - longestFlight)
  }
  return flightsIn(result)
    .filter(isMeant)
    .sort((one, other) => leavesAt(one) - leavesAt(other))[0]
}

function flightsIn(result: unknown): Flight[] {
  const { flights } = recordOf(result)
  return Array.isArray(flights) ? flights.map(recordOf) : [recordOf(result)]
}

/** An airline may have moved it a little since. */
function flightAt(result: unknown, departAt = ''): Flight {
  const moment = Date.parse(departAt)
  const apart = (flight: Flight) => Math.abs(leavesAt(flight) - moment)
  const [first = {}, ...others] = flightsIn(result)
  return moment ? others.reduce((best, one) => (apart(one) < apart(best) ? one : best), first) : first
}

/** Nothing more is to be heard of it. */
export function isFlightOver({ departAt }: Pick<ServiceWatch, 'departAt'>, result: unknown, now: number): boolean {
  const flight = flightAt(result, departAt)
  const isLate = now > (Date.parse(departAt ?? '') || now) + longestFlight
  return hasLanded(flight) || flight.cancelled === true || isLate
}

/** What of an answer counts, by what it is. */
export type Stand = Readonly<Record<string, string>>

const flightFields = {
  status: 'Status',
  gate_origin: 'Gate',
  gate_destination: 'Arrival gate',
  cancelled: 'Cancelled',
  diverted: 'Diverted',
} as const

/** These change by themselves, or with every look. Who has written a task is no news of it. */
const restless = /(?:^|_)(?:at|time|date|url|id|sha|etag|node|token|count)$|[a-z](?:At|Time|Url|Id)$|^written_by$/
const mostKept = 200

export function standOf(
  { change, departAt, connecting }: Pick<ServiceWatch, 'change' | 'departAt' | 'connecting'>,
  result: unknown,
  before: Stand = {},
): Stand {
  if (change === 'flight') return standOfFlight(flightAt(result, departAt), connecting, before)
  if (change === 'status') return { Status: textOf(recordOf(result).status) }
  const rows = rowsIn(result)
  if (rows) return standOfRows(rows)
  const fields = Object.entries(recordOf(result)).filter(
    ([name, value]) => value !== null && typeof value !== 'object' && !restless.test(name),
  )
  return Object.fromEntries(fields.slice(0, 50).map(([name, value]) => [name, cut(oneLine(textOf(value)), 200)]))
}

/**
 * What was there at that moment, though further down than a look reaches: it comes up when something above it goes, and is
 * no news.
 */
export function standBefore(result: unknown, moment: number): Stand {
  return standOfRows((rowsIn(result) ?? []).filter((row) => changedAt(row) < moment))
}

/** What services call the time of the latest change, and after that the time at which something was made. */
const datedBy = [
  ...['updated_at', 'updated', 'updatedAt', 'modified_at', 'modifiedTime', 'lastModifiedDateTime'],
  ...['last_edited_time', 'last_modified', 'server_modified', 'created_at', 'createdTime', 'created_time'],
]

/** When an entry of a list was changed last, as its service says it. */
export const changeOf = (row: Readonly<Record<string, unknown>>): string =>
  textOf(datedBy.map((name) => row[name]).find(Boolean))

const changedAt = ({ at, ...row }: Record<string, unknown>) =>
  typeof at === 'number' && at > 0 ? at : Date.parse(changeOf(row))

/** The entries of a list. An issue has lists in it as well, and is one thing. */
function rowsIn(result: unknown): Record<string, unknown>[] | undefined {
  const { id, number } = recordOf(result)
  const isOne = id !== undefined || number !== undefined
  const entries = Array.isArray(result)
    ? result
    : isOne
      ? undefined
      : Object.values(recordOf(result)).find(Array.isArray)
  return entries?.filter(isRecord).slice(0, mostKept)
}

function standOfRows(rows: readonly Record<string, unknown>[]): Stand {
  return Object.fromEntries(rows.map((row) => [textOf(row.id ?? row.number) || lineOf(row), lineOf(row)]))
}

/** Anybody may write as “My accountant”. */
function writerOf(from: string): string {
  const [person] = peopleIn(from)
  return person ? withAddress(person) : oneLine(from)
}

/** In minutes. A little more or less is no news. */
const leastDelay = 10

/** "95 minutes, 11:05": how late it is, and when it leaves by the clocks where it does. */
function delayOf(flight: Flight, before = ''): string {
  const late = Math.round(Number(flight.departure_delay ?? 0) / 60)
  const earlier = Number.parseInt(before, 10) || 0
  if (before && Math.abs(late - earlier) < leastDelay && earlier > 0 === late > 0) return before
  if (late < leastDelay) return 'none'
  const leaves = Date.parse(textOf(flight.estimated_out || flight.estimated_off)) || leavesAt(flight) + late * 60_000
  const zone = textOf(recordOf(flight.origin).timezone)
  const at = leaves > late * 60_000 && safely(() => clockAt(leaves, zone), '')
  return [`${late} minutes`, at].filter(Boolean).join(', ')
}

function clockAt(time: number, zone: string): string {
  return `${hourText(partsIn(time, zone || 'UTC'))}${zone ? '' : ' UTC'}`
}

function standOfFlight(flight: Flight, connecting: ServiceWatch['connecting'], before: Stand): Stand {
  const told = Object.entries(flightFields).flatMap(([name, label]) => {
    const value = flight[name]
    return value === false || textOf(value) === '' ? [] : [[label, value === true ? 'yes' : textOf(value)]]
  })
  const [arrival, next] = [arrivesAt(flight), Date.parse(connecting?.departAt ?? '')]
  const isMissed = flight.cancelled === true || flight.diverted === true || arrival + leastToChange > next
  return {
    ...Object.fromEntries(told),
    Delay: delayOf(flight, before.Delay),
    ...(arrival && next ? { [`Connection ${connecting!.ident}`]: isMissed ? 'looks missed' : 'in time' } : {}),
  }
}

function lineOf(row: Record<string, unknown>): string {
  const { title, subject, name, summary, from, written_by, fields } = row
  const writer = textOf(from || written_by)
  // Some come as the fields that people read, with the name first.
  const [what] = [title, subject, summary, name, ...Object.values(recordOf(fields))].map(textOf).filter(Boolean)
  return cut(oneLine([writer && writerOf(writer), what].filter(Boolean).join(': ')), 160)
}

/** What is wrong already when it is ordered: no later look would tell it as news. */
export function troubleAtStart(watch: ServiceWatch, result: unknown, say: SayTime): string {
  const isWrong = ([name, how]: [string, string]) =>
    ['Cancelled', 'Diverted'].includes(name) || (name === 'Delay' && how !== 'none') || how === 'looks missed'
  return Object.entries(standOf(watch, result))
    .filter(isWrong)
    .map(([name, how]) => `${namedIn(name, say)}: ${standWord(how, say)}.`)
    .join(' ')
}

/** "Connection KQ210" names a flight behind the word. */
function namedIn(key: string, say: SayTime): string {
  const [name = '', ...rest] = key.startsWith('Connection ') ? key.split(' ') : [key]
  return [standWord(name, say), ...rest].join(' ')
}

const mostTold = 3

/** What is told of a change: a title and its lines. Nothing where there is no news. */
export function newsIn(
  { label, change }: Pick<ServiceWatch, 'label' | 'change'>,
  before: Stand,
  now: Stand,
  result: unknown,
  say: SayTime,
): string {
  const isList = change === 'any' && rowsIn(result) !== undefined
  const changed = Object.entries(now).filter(([key, line]) => before[key] !== line)
  const lines = isList
    ? changed.filter(([key]) => !(key in before)).map(([, line]) => line)
    : changed.map(([key, line]) => {
        return `${namedIn(key, say)}: ${[before[key], line].flatMap((one) => (one ? standWord(one, say) : [])).join(' → ')}`
      })
  if (lines.length === 0) return ''
  const more = lines.length > mostTold ? [say('news.more', { count: lines.length - mostTold })] : []
  return [say('news.of', { label }), ...lines.slice(0, mostTold), ...more].join('\n')
}
