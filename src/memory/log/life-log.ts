import { deviceList } from '#core/device-list'
import { readDeviceText, removeDevice, writeDeviceText } from '#core/device-store'
import { isRecord } from '#core/readers'
import { todayKey104, validDay } from '#memory/log/days'
import { noteWritten } from '#memory/of-others'
import { timedId } from '#rules/ids'
import { convert } from '#rules/records/amounts'
import { measureOf, settled } from '#rules/records/measures'
import { cut, safely } from '#rules/text'

/**
 * What the user counts of their days: money spent, kilometres run, hours slept. It lies on this device alone, each entry
 * for itself, so that two tabs never write over one another, and what one of them can't read stays where it is.
 */

interface Common {
  id: string
  note: string
  /** The day that it counts for, as "2026-06-30". */
  date: string
  /** When it was written. */
  ts: number
  /** Who has slept, run or paid, where that is somebody else than the user. */
  of?: string
  /** It came in a file that anybody may have written. */
  isOfFile?: true
  /** Whose word it is, as "from the mail of ben@lake.example". */
  source?: string
}

export interface BudgetEntry extends Common {
  kind: 'budget'
  amount: number
  /** Three letters. */
  currency: string
}

export interface HealthEntry extends Common {
  kind: 'health'
  /** A key of the measures, or whatever else the user counts, such as "push-ups". */
  metric: string
  value: number
  /** That of the measure, where it is missing. */
  unit?: string
}

export type LifeEntry = BudgetEntry | HealthEntry

/** As it comes from a form or a sentence. */
export interface Candidate {
  kind?: string
  amount?: unknown
  currency?: string
  metric?: string
  value?: unknown
  unit?: string
  note?: string
  date?: string
  of?: string | undefined
  source?: string
  /** The part of a message that has asked for it. Sent once more, it asks for the same entry, not for another one. */
  askedBy?: string
}

/** Each is a few hundred characters, and the browser has room for some millions. */
export const LIFE98_CAP = 5000
const longestNote = 200
const longestName = 60
const mostAmount = 1e12

const byDay = (one: LifeEntry, other: LifeEntry) => one.date.localeCompare(other.date) || one.ts - other.ts
const store = deviceList<LifeEntry>('vexora_life_notes_v1:', readEntry, byDay)

/** Reading thousands of them takes a moment, which is too long at each letter of a search. */
let known: LifeEntry[] | null = null

const forget = () => {
  known = null
}
window.addEventListener('storage', ({ key }) => {
  if (key === null || key.startsWith('vexora_life_notes_v1')) forget()
})
// A page that comes back from the browser's own cache has heard of nothing meanwhile.
window.addEventListener('pageshow', ({ persisted }) => persisted && forget())

/** By their days, the oldest first. */
export function lifeLog98List(): readonly LifeEntry[] {
  if (!known) takeInWhole()
  known ??= store.all()
  return known
}

/** Why a candidate can't be kept; empty for one that can. */
export function lifeLog98Validate(given: Candidate): string {
  const { kind, note = '', date = '' } = given
  if (kind !== 'budget' && kind !== 'health') return 'Choose budget or health first.'
  if (note.length > longestNote) return 'Keep the note under 200 characters.'
  if (date && !validDay(date)) return 'That date does not look right — use year-month-day.'
  return kind === 'budget' ? refusedAmount(given) : refusedValue(given)
}

function refusedAmount({ amount, currency = '' }: Candidate): string {
  const number = Number(amount || Number.NaN)
  if (!Number.isFinite(number) || number <= 0) return 'Enter an amount above zero.'
  if (number > mostAmount) return 'That amount is too large to save.'
  return /^[A-Z]{3}$/.test(currency.trim().toUpperCase()) ? '' : 'Enter a 3-letter currency, like KES.'
}

function refusedValue({ metric = '', value, unit = '', of }: Candidate): string {
  if (!metric.trim()) return 'Say what it counts.'
  const measure = measureOf(metric)
  const label = measure?.label ?? metric.trim()
  const number = value === '' || value === null || value === undefined ? Number.NaN : Number(value)
  if (!Number.isFinite(number)) return `Enter a number for ${label.toLowerCase()}.`
  if (!measure) return Math.abs(number) <= mostAmount ? '' : 'That number is too large to save.'
  if (measure.isWhole && !Number.isInteger(number)) return `${label} must be a whole number.`
  const { least, most } = measure
  const { value: kept, unit: own } = settled(metric, number, unit)
  const inOwn = convert(kept, own, measure.unit)
  // A baby weighs four kilograms.
  return of || (inOwn >= least && inOwn <= most) ? '' : `${label} must be between ${least} and ${most} ${measure.unit}.`
}

export type Kept = { entry: LifeEntry; error: '' } | { entry: null; error: string }

/** Nothing makes way for it: a log that forgets its beginning counts wrong. */
export function lifeLog98Add(given: Candidate): Kept {
  const id = given.askedBy && `life-${given.askedBy}`
  const known = id && store.get(id)
  if (known) return { entry: known, error: '' }
  if (lifeLog98List().length >= LIFE98_CAP) {
    return { entry: null, error: 'The log is full. Export it, then delete what you no longer need.' }
  }
  const now = Date.now()
  return keep(given, { id: id || timedId('life-', 6, now, Math.random), date: todayKey104(now), ts: now })
}

/** The entry keeps its id and the moment when it was first written. */
export function correctEntry(before: LifeEntry, given: Candidate): Kept {
  if (!store.get(before.id)) return { entry: null, error: 'That entry is already gone.' }
  return keep(given, before)
}

function keep(given: Candidate, { id, date, ts }: Pick<Common, 'id' | 'date' | 'ts'>): Kept {
  const refused = lifeLog98Validate(given)
  if (refused) return { entry: null, error: refused }
  const whose = cut((given.of ?? '').trim(), longestName)
  const about = {
    ...{ note: cut((given.note ?? '').trim(), longestNote), date: validDay(given.date ?? '') || date, ts },
    ...(whose && { of: whose }),
    ...(given.source && { source: cut(given.source, longestNote) }),
  }
  const entry: LifeEntry =
    given.kind === 'budget'
      ? { id, kind: 'budget', amount: Number(given.amount), currency: given.currency!.trim().toUpperCase(), ...about }
      : { id, kind: 'health', ...healthOf(given), ...about }
  noteWritten(entry.note)
  return putBack(entry) ? { entry, error: '' } : { entry: null, error: 'Could not save this on this device.' }
}

function healthOf({ metric = '', value, unit = '' }: Candidate): Pick<HealthEntry, 'metric' | 'value' | 'unit'> {
  const name = cut(metric.trim(), longestName)
  return { metric: name, ...settled(name, Number(value), cut(unit.trim(), 20) || unitBefore(name, Number(value))) }
}

/** "2,6", days after 1.18 g/l, is as much too high as the same number would be too low in mmol/l. */
function unitBefore(metric: string, value: number): string {
  if (!measureOf(metric)?.smaller) return ''
  const last = lifeLog98List().findLast((one) => one.kind === 'health' && one.metric === metric) as
    | HealthEntry
    | undefined
  return last?.unit && value < 3 * last.value && last.value < 3 * value ? last.unit : ''
}

/** As it was: for Undo. */
export function putBack(entry: LifeEntry): boolean {
  forget()
  return store.put(entry)
}

/** False when it was gone already. */
export function lifeLog98Remove(id: string): boolean {
  forget()
  return store.remove(id)
}

/** Another version may have written it; numbers may stand there as text. */
export function readEntry(value: unknown): LifeEntry | null {
  if (!isRecord(value) || typeof value.id !== 'string') return null
  const { id, kind, note, date, ts } = value
  const text = (found: unknown) => (typeof found === 'string' ? found : '')
  const written = Number(ts) || 0
  const about = {
    ...{ id, note: text(note), date: validDay(text(date)) || todayKey104(written), ts: written },
    ...(text(value.of) && { of: text(value.of) }),
    ...(value.isOfFile === true && { isOfFile: true as const }),
    ...(text(value.source) && { source: text(value.source) }),
  }
  if (kind === 'budget') {
    const amount = Number(value.amount)
    return Number.isFinite(amount) ? { ...about, kind, amount, currency: text(value.currency) || 'KES' } : null
  }
  if (kind !== 'health' || !text(value.metric) || !Number.isFinite(Number(value.value))) return null
  const { metric, unit } = value
  return { ...about, kind, metric: text(metric), value: Number(value.value), ...(text(unit) && { unit: text(unit) }) }
}

/** Once, all entries were one text. It goes when each of them has its own place; what can't be read is put aside. */
function takeInWhole(): void {
  const whole = readDeviceText('vexora_life_notes_v1')
  if (whole === null) return
  const found = safely(() => JSON.parse(whole) as unknown, null)
  const entries: unknown[] = isRecord(found) && Array.isArray(found.entries) ? found.entries : []
  const read = entries.map(readEntry)
  const isWhole = entries.length > 0 && read.every((entry) => entry !== null)
  const isTaken = read.every((entry) => !entry || store.get(entry.id) || store.put(entry))
  if (isTaken && (isWhole || writeDeviceText('vexora_life_notes_v1_kept', whole))) removeDevice('vexora_life_notes_v1')
}
