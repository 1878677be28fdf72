import { wasJustChanged } from '#files/edit-target'
import { statesMore } from '#wishes/answers'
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

const kindOf = (text: string) =>
  /slide|deck|power|pr[äeé]s/i.test(text) ? 'slides' : /sheet|excel|table|work/i.test(text) ? 'sheet' : 'word'
