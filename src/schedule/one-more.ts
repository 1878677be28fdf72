import type { Chat } from '#core/records'
import type { SpokenReminder } from '#rules/asks/reminder-asks'
import { numberWords } from '#rules/records/amounts'
import { lastBefore } from '#schedule/reminder-said'
import { othersIn } from '#wishes/kin'
import { is, isThe, type Piece, said } from '#wishes/said'

/**
 * "And one with Tom at 12", behind the meeting with Anna, is a meeting, and "and mum at 7", behind "Call dad", is a call: what is left out was said
 * just before.
 */
export function likeLast(spoken: SpokenReminder, clause: string, chat?: Chat): SpokenReminder {
  const last = lastBefore(clause, chat)?.text
  const text = last && (another(spoken.text, last) ?? insteadOf(spoken.text, last, clause))
  return text ? { ...spoken, text } : spoken
}

function another(text: string, last: string): string | null {
  const { pieces } = said(text)
  const link = pieces.findIndex((piece) => is(piece, 'sought'))
  const isOne = (piece: Piece) =>
    is(piece, 'some', 'other', 'same', 'too') || numberWords.get(piece.text.toLowerCase()) === 1
  if (link < 1 || !pieces.slice(0, link).every(isOne)) return null
  const end = said(last).pieces.find((piece, at) => at > 0 && is(piece, 'sought'))?.start
  return `${last.slice(0, end).trim()} ${text.slice(pieces[link]!.start)}`
}

/** Somebody alone takes the place of the one who was named before. "The money" is nobody, though it may be written like a name. */
function insteadOf(text: string, last: string, clause: string): string | null {
  const isThing = said(clause).pieces.some(
    (piece, at, all) => isThe(all[at - 1]) && piece.text.toLowerCase() === text.toLowerCase(),
  )
  const isAlone = !isThing && said(text).pieces.length === 1 && othersIn(`with ${text}`).length === 1
  const [before, ...others] = isAlone ? othersIn(last) : []
  return before && others.length === 0 && before !== last ? last.replace(before, text) : null
}
