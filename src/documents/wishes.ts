import type { OfficeKind } from '#files/office-writer/of-answer'
import { anyOf } from '#rules/phrases'
import { said } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Wish } from '#wishes/wish'

export const wishes: Wish[] = [
  {
    name: 'document',
    told: { kind: 'word, slides, sheet or pdf', what: 'what about, or “this” for what stands above' },
    signs: ['make office', 'office'],
    isNear: (_, message) => /pdf/i.test(message),
    makes: () => true,
    offer: 'Write the file',
    order: ({ kind = '', what = '' }, clause) => ({
      intent: 'office_file',
      office: /pdf/i.test(kind) ? 'pdf' : kindOf(kind),
      what_user_wants: what || clause,
    }),
  },
]

/** The file that a message may order, for a model that writes it at once instead of ordering it first. */
export function officeNamed(message: string): OfficeKind | null {
  const { marks, pieces } = said(message)
  const piece = pieces.find((one) => one.marks.has('office'))
  return piece && marks.has('make') && isToldAsOrder(message) ? (officeForm(message) ?? kindOf(piece.text)) : null
}

/** In which form something is wanted: "… as a Word file, please", "…, als Excel" or "… en Word". */
export function officeForm(message: string): OfficeKind | null {
  const { marks, pieces } = said(message)
  const at = pieces.findLastIndex((piece) => !piece.marks.has('please') && !piece.marks.has('end'))
  const piece = pieces[at]
  if (!piece?.marks.has('office') || marks.has('asks') || marks.has('not')) return null
  const before = pieces[at - 1]?.marks.has('some') ? pieces[at - 2] : pieces[at - 1]
  const isForm =
    /^(?:en|em) /i.test(piece.text) || /^(?:as|als|como|comme|come|en|em|jako|[,;])$/i.test(before?.text ?? '')
  return isForm ? kindOf(piece.text) : null
}

const leads = anyOf(
  'about, for, of, to, in, on, with, from, my, your, über, für, von, zu, mit, aus, mein, meine, sobre, para, de, con, mi, sur, pour, avec, mon, ma, mes',
  'i',
)

/** "Make a presentation about …" leaves no doubt. Null for "Write an Excel formula" and "Write a mail about my presentation". */
export function officeOrdered(text: string): OfficeKind | null {
  const { pieces, marks } = said(text)
  const first = pieces.findIndex((piece) => !piece.marks.has('please') && !piece.marks.has('end'))
  const at = pieces.findIndex((piece, place) => place > first && piece.marks.has('office'))
  if (at < 0 || !pieces[first]!.marks.has('make') || marks.has('app') || /[?？]\s*$/.test(text)) return null
  const between = text.slice(pieces[first]!.end, pieces[at]!.start)
  const next = pieces[at + 1]
  const isItself = !next || next.marks.has('little') || next.marks.has('end') || next.marks.has('and')
  return isItself && at - first <= 4 && !leads.test(between) ? kindOf(pieces[at]!.text) : null
}

const kindOf = (text: string): OfficeKind =>
  /slide|folie|diapo|deck|power|ppt|pr[äeé]s|幻灯|演示/i.test(text)
    ? 'slides'
    : /sheet|excel|xlsx|tab|work|hoja|feuille|表/i.test(text)
      ? 'sheet'
      : 'word'
