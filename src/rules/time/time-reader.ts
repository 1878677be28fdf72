import type { Said } from '#rules/time/said-time'
import type { Piece } from '#rules/time/time-pieces'
import type { Sense } from '#rules/time/time-words'

/** Goes through the pieces of a text. Each step of `spoken-time.ts` takes what it knows, and what it has found stays in `said`. */
export class Reader {
  said: Said = {}
  fullDays = 0
  /** Up to here everything belongs to the time. */
  accepted: number
  at: number

  constructor(
    readonly pieces: readonly Piece[],
    first: number,
    readonly isBare: boolean,
    /** Behind how many a "from" it stands. */
    readonly starts: number,
  ) {
    this.accepted = first
    this.at = first
  }

  accept(): void {
    this.accepted = this.at
  }

  /** The value of the next piece, when it says such a thing. */
  take(sense: Sense): number | null {
    const value = this.look(sense)
    if (value !== null) this.at += 1
    return value
  }

  look(sense: Sense, ahead = 0): number | null {
    return this.pieces[this.at + ahead]?.words.find((word) => word.sense === sense)?.value ?? null
  }

  /** Each step begins where the last one has ended. */
  begin(): void {
    this.at = this.accepted
  }
}

export type Step = (reader: Reader) => boolean

export const number: (reader: Reader) => number | null = (reader) => {
  const value = reader.take('number')
  const ones = value !== null && value >= 20 && value % 10 === 0 ? reader.look('number') : null
  if (ones === null || ones > 9) return value
  reader.at += 1
  return value! + ones
}

/** What was said in nothing but days and weeks tells a day, and may have an hour of its own. */
export const wholeDays = (minutes: number | undefined, fullDays = 0): number | null =>
  minutes && fullDays * 1440 === minutes && Number.isInteger(fullDays) ? fullDays : null

/** "In three days at eight" and "at eight in three days" */
export function onDay(said: Said, days: number): true {
  delete said.fromNow
  delete said.fullDays
  said.plusDays = days
  return true
}

export const amount = (reader: Reader): number | null => {
  const before = reader.at
  const span = reader.take('span')
  if (span !== null && span >= 1440) reader.fullDays += span / 1440
  if (span !== null) return span
  const told = reader.take('article') ?? number(reader)
  // "Two and a half hours", "deux heures et demie"
  const first = told === null ? 0 : partOfOne(reader, 'unit')
  const unit = told === null ? null : reader.take('unit')
  if (unit === null) {
    reader.at = before
    return null
  }
  const minutes = (told! + (first || partOfOne(reader))) * unit
  if (unit < 1440) return minutes
  // Half of a week would end at night.
  const days = unit > 1440 ? Math.ceil(minutes / 1440) : minutes / 1440
  reader.fullDays += days
  return days * 1440
}

/** "And a half", before what it is a half of where that is named. "Et demie" is one piece or two. */
function partOfOne(reader: Reader, behind?: Sense): number {
  for (const length of [3, 2, 1]) {
    const pieces = reader.pieces.slice(reader.at, reader.at + length)
    const said = pieces.map(({ form }) => form).join(' ')
    const part = pieces.length === length && parts.find(([forms]) => forms.test(said))?.[1]
    if (!part || (behind && reader.look(behind, length) === null)) continue
    reader.at += length
    return part
  }
  return 0
}
const parts = [
  [/^(?:and a half|(?:et|y|e) (?:demie?|medi[ao]|mezz[ao]|mei[ao]))$/, 0.5],
  [/^(?:and a quarter|(?:et|y|e) (?:un )?(?:quart|cuarto|quarto))$/, 0.25],
] as const

/** "On the", "de la". A long row of them leads to nothing, and would be gone through from each of its words. */
export function skipOn(reader: Reader): void {
  for (let count = 0; count < mostLeads && reader.take('on') !== null; count += 1);
}
export const mostLeads = 8

/** In minutes */
export const [week, twoWeeks, month] = [10_080, 20_160, 43_200]

/** Before the first and the last of some days */
export const from = /^(?:from|von|vom|del?|du|dal?)$/
export const until = /^(?:to|till|until|through|thru|bis|al?|hasta|à|au|jusqu\p{L}*|fino|até|ate|tot|do|[-–—]|到|至)$/u

/** "Monday to Friday", "lunes a viernes", "Mo–Fr", "montags bis freitags". "Move it from Mondays to Fridays" names no stretch. */
export function isStretch(reader: Reader): boolean {
  const isNamed = (ahead: number) => (reader.look('weekday', ahead) ?? reader.look('eachWeekday', ahead)) !== null
  if (!isNamed(0) || !isNamed(2)) return false
  const link = reader.pieces[reader.at + 1]!.form
  return until.test(link) && (reader.isBare || reader.look('eachWeekday') === null || onlyUntil.test(link))
}
const onlyUntil = /^(?:till|until|through|thru|bis|hasta|jusqu\p{L}*|fino|até|[-–—])$/u

const dayNamed = (reader: Reader) => reader.take('weekday') ?? reader.take('eachWeekday')

export function weekdays(reader: Reader): number[] {
  const found: number[] = []
  if (isStretch(reader)) {
    const first = dayNamed(reader)!
    reader.at += 1
    const last = dayNamed(reader)!
    return Array.from({ length: ((last - first + 7) % 7) + 1 }, (_, more) => ((first + more - 1) % 7) + 1)
  }
  for (;;) {
    const before = reader.at
    if (found.length > 0) reader.take('and')
    const day = dayNamed(reader)
    if (day === null) {
      reader.at = before
      return found
    }
    found.push(day)
  }
}
