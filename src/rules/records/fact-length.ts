import { shorten, textOf } from '#rules/text'

const LONGEST_FACT = 200

/** The form in which a learnt fact is kept. What fits stays as it is, since its source is filed under the same words. */
export function truncateMemoryValue(text: string): string {
  return shorten(textOf(text), LONGEST_FACT)
}
