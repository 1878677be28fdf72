/*
 * Turns a check of figures into one text: its own note when nothing is bad, otherwise a warning
 * with the faults strung together.
 */
import type { Told } from '#core/says'
import { filesSays } from '#files/says'
import type { FigureCheck } from '#files/tables/check-figures'

/** The note, for whoever asked. */
export function noteFor(told: Told, { bad, note }: FigureCheck): string {
  const { retell } = filesSays(told)
  if (bad.length === 0) return retell('figure', note)
  return filesSays(told)('figure.wrong', { faults: bad.map((one) => retell('figure', one)).join('; ') })
}
