import { asNumber, isRecord, listOf } from '#rules/record'
import { textOf } from '#rules/text'
import { changeOf } from '#rules/time/service-watches'
import { type Received, Refused } from './service'

/** What people type into a field, or a model gives, in the kind that a service wants. */

/** Without what nobody has filled in. */
export function filled(fields: Readonly<Record<string, unknown>>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value != null && value !== ''))
}

export function asFlag(value: unknown): boolean | undefined {
  if (typeof value === 'boolean') return value
  const [isYes, isNo] = [/^(true|yes|on|1)$/i, /^(false|no|off|0)$/i].map((words) => words.test(String(value).trim()))
  return isYes ? true : isNo ? false : undefined
}

/** A list, or a text with commas between. Nothing where nothing was given. */
export function asList(value: unknown): unknown[] | undefined {
  if (Array.isArray(value)) return value
  const texts = typeof value === 'string' ? value.split(',').map((text) => text.trim()) : []
  return texts.some(Boolean) ? texts.filter(Boolean) : undefined
}

/** A record, or one in JSON. */
export function asFields(value: unknown, name: string): Record<string, unknown> {
  const fields = typeof value === 'string' ? parsed(value) : value
  if (!isRecord(fields)) throw new Refused('invalid_request', { missing: name })
  return fields
}

export function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** What a request of its own kind has brought: JSON as a value, anything else as text. */
export function answerIn({ bytes }: Pick<Received, 'bytes'>): unknown {
  return asMeant(bytes.toString())
}

/** What was typed as JSON, or given as it is meant. */
export function asMeant(typed: unknown): unknown {
  const value = typeof typed === 'string' ? parsed(typed) : undefined
  return value === undefined ? typed : value
}

/** The records of a list in an answer. */
export function rowsOf(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : []
}

/**
 * Entries as the app lists them: its first three fields are shown, so the name comes first and the id, by which one is
 * asked for, third at the latest.
 */
export function asRecords(
  rows: unknown,
  fieldsOf: (row: Record<string, unknown>) => Record<string, unknown>,
  writerOf: (row: Record<string, unknown>) => string = () => '',
): { records: { id: unknown; fields: Record<string, unknown>; updated_at?: string; written_by?: string }[] } {
  return {
    records: rowsOf(rows).map((row) => {
      const [fields, changed, writer] = [filled(fieldsOf(row)), changeOf(row), writerOf(row)]
      // Nobody reads it, but a watch tells by it what is new.
      return { id: fields.ID, fields, ...(changed && { updated_at: changed }), ...(writer && { written_by: writer }) }
    }),
  }
}

/** By their address: anybody may call themselves “Mum”, or by the address of somebody else. */
export const personIn = ({ email, name }: Record<string, unknown>): string =>
  textOf(email) || textOf(name).replaceAll('@', ' @ ')

export function atMost(value: unknown, usual = 10, most = 100): number {
  return Math.min(Math.max(1, Math.round(asNumber(value) ?? usual)), most)
}

/** A list, or the JSON of one. */
export function listIn(value: unknown): unknown[] {
  return listOf(typeof value === 'string' ? parsed(value) : value)
}

/** Refused as a request that lacks something, in words that say what is wanted. */
export function wanted(missing: string): Refused {
  return new Refused('invalid_request', { missing })
}
