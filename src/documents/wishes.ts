import { wasJustChanged } from '#files/edit-target'
import type { OfficeKind } from '#files/office-writer/of-answer'
import { mayOrder, statesMore } from '#wishes/answers'
import { said } from '#wishes/said'
import type { Wish } from '#wishes/wish'

export const wishes: Wish[] = [
  {
    name: 'document',
    told: { kind: 'word, slides or sheet', what: 'what about' },
    signs: ['make office', 'office'],
    isMeant: (_, message) => said(message).marks.has('office'),
    // Nothing is lost by a file too many.
    reads: () => true,
    order: ({ kind = '' }) => ({ intent: 'office_file', office: kindOf(kind) }),
  },
  {
    name: 'rework',
    told: { change: 'what to change in the file that was made or changed last' },
    isNear: wasJustChanged,
    isOrdered: statesMore,
    order: () => ({ intent: 'file_edit' }),
  },
]

/** The file that a message orders in so many words, for a model that writes it at once instead of ordering it first. */
export function officeOrdered(message: string): OfficeKind | null {
  const { marks } = said(message)
  return marks.has('make') && marks.has('office') && mayOrder(message) ? kindOf(message) : null
}

const kindOf = (text: string): OfficeKind =>
  /slide|deck|power|pr[äeé]s/i.test(text) ? 'slides' : /sheet|excel|table|work/i.test(text) ? 'sheet' : 'word'
