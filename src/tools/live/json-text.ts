/*
 * Turns an answer of unknown shape into text of limited length, empty where it is missing or
 * reports a failure.
 */
import { isRecord } from '#rules/record'
import { cut, safely } from '#rules/text'

/** Whatever a collection of services has answered, as text. */
export function jsonText(answer: unknown, most: number = 1500): string {
  // Zero also means 1500, not an empty text.
  const limit = most || 1500
  if (answer === null || answer === undefined) return ''
  if (isRecord(answer) && (answer.success === false || answer.ok === false)) return ''
  const said = isRecord(answer) ? (answer.data ?? answer.result ?? answer) : answer
  return cut(typeof said === 'string' ? said : safely(() => JSON.stringify(said) ?? '', ''), limit)
}
