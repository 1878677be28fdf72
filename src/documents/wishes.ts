import type { PaperKind } from '#files/office-writer/of-answer'
import { anyOf } from '#rules/phrases'
import { is, said } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Wish } from '#wishes/wish'

export const wishes: Wish[] = [
  {
    name: 'document',
    told: { kind: 'word, slides, sheet or pdf', what: 'what about, or “this” for what stands above' },
    signs: ['make office', 'office'],
    // "Now as a PDF, please", "pásalo a PDF" and "en Word", behind an answer
    sure: ['and? when? within office', 'convert onto/within office', 'office'],
    isSure: (found, clause, chat) =>
      chat?.messages.some(({ role }) => role === 'assistant') === true &&
      (found.within ?? found.convert ?? officeForm(clause)) != null,
    needsNoOrder: () => true,
    makes: () => true,
    offer: 'Write the file',
    order: ({ kind, office = '', what = '' }, clause) => ({
      intent: 'office_file',
      office: kindOf(kind ?? office),
      what_user_wants: what || clause,
    }),
  },
]

/** The file that a message may order, for a model that writes it at once instead of ordering it first. */
export function officeNamed(message: string): PaperKind | null {
  const { marks, pieces } = said(message)
  const piece = pieces.find((one) => one.marks.has('office'))
  return piece && marks.has('make') && isToldAsOrder(message) ? (officeForm(message) ?? kindOf(piece.text)) : null
}

/** In which form something is wanted: "… as a Word file, please", "…, als Excel" or "… en Word". */
export function officeForm(message: string): PaperKind | null {
  const { marks, pieces } = said(message)
  const at = pieces.findLastIndex((piece) => !piece.marks.has('please') && !piece.marks.has('end'))
  const piece = pieces[at]
  const before = pieces[at - 1]?.marks.has('some') ? pieces[at - 2] : pieces[at - 1]
  // "Como PDF" asks nothing.
  const isQuestion = pieces.some((one) => one !== before && one.marks.has('asks'))
  if (!piece?.marks.has('office') || isQuestion || marks.has('not')) return null
  const isForm = /^(?:en|em) /i.test(piece.text) || is(before, 'within') || /^(?:en|[,;])$/i.test(before?.text ?? '')
  return isForm ? kindOf(piece.text) : null
}

const leads = anyOf(
  'about, for, of, to, in, on, with, from, my, your, über, für, von, zu, mit, aus, mein, meine, sobre, para, de, con, mi, sur, pour, avec, mon, ma, mes',
  'i',
)

/** "Make a presentation about …" leaves no doubt. Null for "Write an Excel formula" and "Write a mail about my presentation". */
export function officeOrdered(text: string): PaperKind | null {
  const { pieces, marks } = said(text)
  const first = pieces.findIndex((piece) => !piece.marks.has('please') && !piece.marks.has('end'))
  const at = pieces.findIndex((piece, place) => place > first && piece.marks.has('office'))
  if (at < 0 || !pieces[first]!.marks.has('make') || marks.has('app') || /[?？]\s*$/.test(text)) return null
  const between = text.slice(pieces[first]!.end, pieces[at]!.start)
  const next = pieces[at + 1]
  const isItself = !next || next.marks.has('little') || next.marks.has('end') || next.marks.has('and')
  return isItself && at - first <= 4 && !leads.test(between) ? kindOf(pieces[at]!.text) : null
}

const kinds: readonly [PaperKind, RegExp][] = [
  ['pdf', /pdf/i],
  ['slides', /slide|folie|diapo|deck|power|ppt|pr[äeé]s|幻灯|演示/i],
  ['sheet', /sheet|excel|xlsx|tab|work|hoja|feuille|表/i],
]
const kindOf = (text: string): PaperKind => kinds.find(([, names]) => names.test(text))?.[0] ?? 'word'
