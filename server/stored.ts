import type { Reader } from '#core/readers'
import { isRecord } from '#rules/record'
import { safely } from '#rules/text'

/**
 * JSON that this server has stored, perhaps years ago and in another form. Null where it can't be read: that costs its own
 * row, and none of the others.
 */
export function stored<T>(text: string | null | undefined, read: (value: unknown) => T | null | undefined): T | null {
  return safely(() => read(JSON.parse(text ?? 'null')), undefined) ?? null
}

export const record: Reader<Record<string, unknown>> = (value) => (isRecord(value) ? value : undefined)
