/*
 * Writes a time stamp as a date or a clock time in the reader's locale; what isn't a valid date
 * becomes plain text in the first case and an empty text in the second.
 */
import { textOf } from '#rules/text'

export function fmtDate68(date?: unknown): string {
  if (typeof date !== 'number' || Number.isNaN(new Date(date).getTime())) return textOf(date)
  return new Date(date).toLocaleDateString(undefined, { year: 'numeric', month: 'short', day: 'numeric' })
}

export function fmtTime68(time?: unknown): string {
  // Number() turns "" and null into 0, which would show a time from 1970.
  const date = new Date(time === '' || time === null ? Number.NaN : Number(time))
  if (Number.isNaN(date.getTime())) return ''
  return date.toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
}
