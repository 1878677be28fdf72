import type { Chat } from '#core/records'
import { state } from '#core/state'
import { corrected } from '#memory/lists/correct-line'
import { isLine } from '#memory/lists/lines-of-list'
import { holdsAll } from '#memory/notes/joins-note'
import { isSecretNote, liveNotes } from '#memory/notes/notes'
import { putsRight, saysTheSameOf } from '#memory/puts-right'
import { notesAtHand } from '#memory/record-kinds'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { begunLarge } from '#rules/text'
import type { Order } from '#wishes/wish'

/** What is said after a note of one sentence may put that right, or tell the same of another place. A model writes another note. */
export function besideLastNote(text: string, clause: string, chat?: Chat): Order | null {
  const [hit, ...others] = notesAtHand(chat)
  const line = hit?.kind.textOf(hit.id).trim() ?? ''
  if (!hit || others.length > 0 || !isSentence(line)) return putRightLater(text, clause)
  if (saysTheSameOf(clause, text, line)) return hit.kind.order(hit.id, 'add', begunLarge(text))
  const place = { note: { id: hit.id, text: line }, line }
  const isSaidAnew = contentWords104(line).size > 1 && holdsAll(text, line)
  return isSaidAnew || putsRight(clause, text, line) ? corrected(place, text, clause) : putRightLater(text, clause)
}

const isSentence = (text: string) => text !== '' && !text.includes('\n') && !isLine(text)

/** "Actually the spare key is at Tom's now", after a lot of other talk: it names what was kept itself, and no other note says the like. */
function putRightLater(text: string, clause: string): Order | null {
  const [note, ...others] = liveNotes(state.notes74).filter((one) => {
    const line = one.text.trim()
    return !isSecretNote(one) && isSentence(line) && wordsShared(line, clause) > 1 && putsRight(clause, text, line)
  })
  return note && others.length === 0 ? corrected({ note, line: note.text }, text, clause) : null
}
