import { type Mark, said } from '#wishes/said'

const longest = 80

/** Whether a message says this and nothing else, however often: "Yes, please do!" is a yes, and "Yes, but …" is more. */
export function saysOnly(text: string, ...marks: readonly Mark[]): boolean {
  if (text.length > longest || /[?？]\s*$/.test(text)) return false
  const { pieces } = said(text)
  const isOf = (one: readonly Mark[]) => (piece: { marks: ReadonlySet<Mark> }) =>
    one.some((mark) => piece.marks.has(mark))
  return pieces.some(isOf(marks)) && pieces.every(isOf([...marks, 'it', 'please', 'end']))
}

/** Of "Yes, the second one", what it says yes to. */
export function behindYes(text: string): string | null {
  const { pieces } = said(text)
  const next = pieces.find(({ marks }) => !marks.has('yes') && !marks.has('end') && !marks.has('please'))
  return pieces[0]?.marks.has('yes') ? text.trim().slice(next?.start ?? text.length) : null
}

export const saysYes = (text: string): boolean => saysOnly(text, 'yes')
export const saysNo = (text: string): boolean => saysOnly(text, 'no')
/** Also "Ja, schick sie ab", where something is ready to be sent. */
export const saysSend = (text: string): boolean => saysOnly(text, 'yes', 'send') && !saysNo(text)

/** "Great, thank you" and "Hello" ask for nothing. */
export const saysThanks = (text: string): boolean => saysOnly(text, 'yes', 'please')

/** "How does it work?" and "Explain it" want an answer in words. "Can you …" and "How about …" want something done. */
export function wantsWords(text: string): boolean {
  const { pieces, marks } = said(text)
  const first = pieces.find(({ marks }) => !marks.has('end') && !marks.has('please') && !marks.has('and'))?.marks
  const isAsked = /[?？]\s*$/.test(text) || (first?.has('asks') && !first.has('little'))
  return Boolean((isAsked && !marks.has('please') && !first?.has('goes')) || first?.has('words'))
}

/** No question and no thanks: of an app that is there, “It doesn't work” asks for a change. */
export const statesMore = (text: string): boolean => !wantsWords(text) && !saysThanks(text)

const verbs: readonly Mark[] = [
  'remind',
  'alarm',
  'put',
  'take',
  'keep',
  'know',
  'drop',
  'count',
  'open',
  'search',
  'watch',
]

/**
 * Whether a message may order something that changes anything. "I spend 300 a month, is that much?" asks, "Translate …"
 * wants words, and "My granddad kept a list" tells a story. In a language that isn't known here a model decides alone.
 */
export function mayOrder(message: string): boolean {
  const { pieces, marks, known } = said(message)
  if (known < 0.5) return true
  const first = pieces.find((piece) => !piece.marks.has('end') && !piece.marks.has('please'))
  const isAsked = /[?？]\s*$/.test(message) || (first?.marks.has('asks') && !first.marks.has('little'))
  if ((isAsked && !marks.has('please')) || first?.marks.has('words')) return false
  return verbs.some((verb) => marks.has(verb)) || !first?.marks.has('little')
}
